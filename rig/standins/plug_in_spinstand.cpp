// A spinstand of another maker, as its plug-in library of version 1. It holds the head of the rig over a disk of 95 mm.
// The library comes in two forms: one moves and loads the head step by step and has nearly all optional functions;
// the other, built with OWN_SEQUENCES, has a load and an unload sequence and nothing else that it could leave out.
// The rig's instrument on the resource logs each call, as "vsp_track 1000", makes it fail, and takes note of harm.
#include "platform/code_table.h"
#include "platform/failure.h"
#include "platform/handle_table.h"
#include "platform/text.h"
#include "rig/instrument.h"
#include "rig/signal/signal_model.h"
#include "vsp.h"

#include <array>
#include <mutex>
#include <optional>
#include <sstream>
#include <string>
#include <tuple>

namespace {

using platform::Failure;
using platform::status;

constexpr auto kNoAnswer = status(0xBFFC0D43), kNoSession = status(0xBFFC0D44), kNotInitialised = status(0xBFFC0D46);
constexpr auto kBadParameter = status(0xBFFC0D61), kNoMemory = status(0xBFFC0D62), kNoPosition = status(0xBFFC0D83);
constexpr auto kUnexpected = status(0xBFFC0E00), kHeadLoaded = status(0xBFFC0E01), kNotClamped = status(0xBFFC0E02);
constexpr auto kSpinning = status(0xBFFC0E03), kRefused = status(0xBFFC0E04), kOffDisk = status(0xBFFC0E05);
constexpr platform::StatusText kTexts[] = {
    {kHeadLoaded, "The head is loaded"},         {kNotClamped, "The disk is not clamped"},
    {kSpinning, "The spindle is running"},       {kRefused, "The command was refused"},
    {kOffDisk, "The head would leave the disk"},
};
constexpr platform::Border kBorder = {.noMemory = kNoMemory, .unexpected = kUnexpected};

constexpr std::size_t kTextSize = 256;
constexpr double kHubRadius = 0.0125, kDiskRadius = 0.0475;
constexpr std::int32_t kLowestRpm = 3000, kHighestRpm = 12000;
#ifdef OWN_SEQUENCES
constexpr bool kHasClamp = false;
#else
constexpr bool kHasClamp = true;
constexpr std::int32_t kLowestAcceleration = 1000, kHighestAcceleration = 8000;
#endif

void require(bool condition, platform::Status otherwise) {
    if (!condition) throw Failure{otherwise};
}

bool isOnDisk(double radius) { return kHubRadius <= radius && radius <= kDiskRadius; }

struct Spinstand {
    struct Position {
        double radius, skew;
        bool operator==(const Position&) const = default;
    };

    std::string resource;
    double innerRadius = 0.03, pitch = 1e-6;
    std::int32_t tracks = 10000;
    std::int32_t rpm = kLowestRpm, acceleration = 4000;
    bool spinning = false, clamped = !kHasClamp, loaded = false;
    std::optional<Position> position; // none at home
    std::optional<std::int32_t> track;
    std::array<double, 2> pivot{};
    std::array<double, 5> dimensions{};
    std::string cassette;

    /// Track 0 is the outermost.
    Position positionOf(std::int32_t number) const {
        require(0 <= number && number <= tracks, kBadParameter);
        return {innerRadius + (tracks - number) * pitch, 0};
    }
    void harm(const char* what) const {
        if (const auto instrument = rig::instrument(resource)) instrument->harm(what);
    }
    /// This plug-in refuses to drag its head off the disk. Another maker's may not, so the attempt counts as harm.
    void leaveDisk(platform::Status refusal) const {
        if (loaded) harm("the lowered head was sent across the disk's edge");
        require(!loaded, refusal);
    }
    void move(Position target) {
        if (!isOnDisk(target.radius)) leaveDisk(kOffDisk);
        if (loaded && !spinning && target != position) harm("the lowered head was moved over a disk that stands");
        position = target;
        track.reset();
        rig::signalModel().setHeadRadius(target.radius);
    }
    void load() {
        require(position && isOnDisk(position->radius), kOffDisk);
        require(clamped, kNotClamped);
        loaded = true;
    }
    void goHome() {
        leaveDisk(kHeadLoaded);
        position.reset();
        track.reset();
    }
};

Spinstand spinstandOn(const std::string& resource) {
    Spinstand fresh;
    fresh.resource = resource;
    return fresh;
}

struct Session {
    explicit Session(const char* name) : resource(name ? name : "") {}

    const std::string resource;
    std::mutex mutex;                   // guards the spinstand
    std::optional<Spinstand> spinstand; // from vsp_init() on
};
auto& sessions = *new platform::HandleTable<Session>; // never destroyed: a program may close its session at its end

/// A call as the log shows it.
struct Request {
    Request(std::uint32_t handle, const char* function, auto... arguments) : session(handle) {
        std::ostringstream words;
        words << function;
        ((words << ' ' << arguments), ...);
        text = words.str();
    }

    std::uint32_t session;
    std::string text;
};

template <typename Work>
std::int32_t withSession(const Request& request, Work work) {
    return kBorder.statusOf([&] {
        auto session = sessions.find(request.session);
        require(session != nullptr, kNoSession);
        const auto instrument = rig::instrument(session->resource);
        const rig::Fault fault = instrument ? instrument->command(request.text) : rig::Fault::none;
        require(fault != rig::Fault::refuse, kRefused);
        require(fault != rig::Fault::timeOut, kNoAnswer);
        std::lock_guard lock(session->mutex);
        work(*session);
        require(fault == rig::Fault::none, kNoAnswer);
    });
}

template <typename Work>
std::int32_t call(const Request& request, Work work) {
    return withSession(request, [&](Session& session) {
        require(session.spinstand.has_value(), kNotInitialised);
        work(*session.spinstand);
        rig::signalModel().setHeadLifted(!session.spinstand->loaded);
    });
}

template <typename T>
std::int32_t answer(const Request& request, T* result, std::type_identity_t<T> value) {
    return call(request, [&](Spinstand&) { *result = value; });
}

template <typename T, typename Member>
std::int32_t answer(const Request& request, T* result, Member Spinstand::*member) {
    return call(request, [&](Spinstand& s) { *result = s.*member; });
}

} // namespace

// Session, errors and identification

int32_t vsp_open(const char* resource, uint32_t* session) {
    return kBorder.statusOf([&] { *session = sessions.add(std::make_shared<Session>(resource)); });
}
int32_t vsp_init(uint32_t session) {
    return withSession({session, __func__}, [](Session& s) { s.spinstand = spinstandOn(s.resource); });
}
int32_t vsp_reset(uint32_t session) {
    return call({session, __func__}, [](Spinstand& s) { s = spinstandOn(s.resource); });
}
int32_t vsp_close(uint32_t session) {
    if (!sessions.remove(session)) return kNoSession;
    rig::signalModel().setHeadLifted(false);
    return 0;
}

int32_t vsp_error_query(uint32_t session, int32_t* code, char* text) {
    platform::copyText(text, kTextSize, "No error");
    return answer({session, __func__}, code, 0);
}
int32_t vsp_error_message(uint32_t, int32_t code, char* text) {
    platform::copyText(text, kTextSize, platform::lookUp(kTexts, code).value_or("Unknown error"));
    return 0;
}
int32_t vsp_self_test(uint32_t session, int16_t* result, char* message) {
    platform::copyText(message, kTextSize, "Passed");
    return answer({session, __func__}, result, 0);
}
int32_t vsp_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision) {
    return call({session, __func__}, [&](Spinstand&) {
        platform::copyText(driverRevision, kTextSize, "1.0");
        platform::copyText(firmwareRevision, kTextSize, "2.3");
    });
}
int32_t vsp_idn_Q(uint32_t session, char* model, char* driverRevision, char* firmwareRevision, char* serialNumber) {
    platform::copyText(model, kTextSize, "Simulated spinstand");
    platform::copyText(serialNumber, kTextSize, "SIM0001");
    return vsp_revision_query(session, driverRevision, firmwareRevision);
}
int32_t vsp_apiVersion_Q(uint32_t session, int32_t* version) { return answer({session, __func__}, version, 1); }

// Disk, tracks and spindle

int32_t vsp_indexPolarity_Q(uint32_t session, int16_t* positive) { return answer({session, __func__}, positive, 1); }
int32_t vsp_dutType_Q(uint32_t session, int32_t* type) { return answer({session, __func__}, type, 0); }
int32_t vsp_diskSize_Q(uint32_t session, double* diameter, double* hubRadius, double* diskRadius) {
    std::tie(*hubRadius, *diskRadius) = std::pair(kHubRadius, kDiskRadius);
    return answer({session, __func__}, diameter, 2 * kDiskRadius);
}
int32_t vsp_dataArea(uint32_t session, double innerRadius, int32_t tracks, double pitch) {
    return call({session, __func__, innerRadius, tracks, pitch}, [&](Spinstand& s) {
        require(isOnDisk(innerRadius) && tracks >= 0 && pitch >= 0, kBadParameter);
        std::tie(s.innerRadius, s.tracks, s.pitch) = std::tie(innerRadius, tracks, pitch);
    });
}
int32_t vsp_dataArea_Q(uint32_t session, double* innerRadius, int32_t* tracks, double* pitch) {
    return call({session, __func__}, [&](Spinstand& s) {
        std::tie(*innerRadius, *tracks, *pitch) = std::tie(s.innerRadius, s.tracks, s.pitch);
    });
}
int32_t vsp_track(uint32_t session, int32_t track) {
    return call({session, __func__, track}, [&](Spinstand& s) {
        s.move(s.positionOf(track));
        s.track = track;
    });
}
int32_t vsp_track_Q(uint32_t session, int32_t* track) {
    return call({session, __func__}, [&](Spinstand& s) {
        require(s.track.has_value(), kNoPosition);
        *track = *s.track;
    });
}
int32_t vsp_track2RadiusSkew(uint32_t session, int32_t track, double* radius, double* skew) {
    return call({session, __func__}, [&](Spinstand& s) {
        const Spinstand::Position position = s.positionOf(track);
        std::tie(*radius, *skew) = std::tie(position.radius, position.skew);
    });
}
int32_t vsp_headPosition_Q(uint32_t session, double* radius, double* skew) {
    return call({session, __func__}, [&](Spinstand& s) {
        require(s.position.has_value(), kNoPosition);
        std::tie(*radius, *skew) = std::tie(s.position->radius, s.position->skew);
    });
}
int32_t vsp_spindleSpeed(uint32_t session, int32_t rpm) {
    return call({session, __func__, rpm}, [&](Spinstand& s) {
        require(kLowestRpm <= rpm && rpm <= kHighestRpm, kBadParameter);
        s.rpm = rpm;
    });
}
int32_t vsp_spindleSpeed_Q(uint32_t session, int32_t* rpm) { return answer({session, __func__}, rpm, &Spinstand::rpm); }
int32_t vsp_spindleSpeedRange_Q(uint32_t session, int32_t* minimum, int32_t* maximum) {
    *minimum = kLowestRpm;
    return answer({session, __func__}, maximum, kHighestRpm);
}
int32_t vsp_spindleMotor(uint32_t session, int16_t on) {
    return call({session, __func__, on}, [&](Spinstand& s) {
        require(!on || s.clamped, kNotClamped);
        s.spinning = on;
    });
}
int32_t vsp_spindleMotor_Q(uint32_t session, int16_t* on) {
    return answer({session, __func__}, on, &Spinstand::spinning);
}

#ifdef OWN_SEQUENCES

int32_t vsp_headLoadSequence(uint32_t session) {
    return call({session, __func__}, [](Spinstand& s) {
        s.move({kDiskRadius, 0});
        s.load();
        s.move(s.positionOf(0));
        s.track = 0;
    });
}
int32_t vsp_headUnloadSequence(uint32_t session) {
    return call({session, __func__}, [](Spinstand& s) {
        s.loaded = false;
        s.goHome();
    });
}

#else

int32_t vsp_spindleShroud_Q(uint32_t session, int16_t* open) { return answer({session, __func__}, open, 0); }
int32_t vsp_headFace_Q(uint32_t session, int16_t* up) { return answer({session, __func__}, up, 1); }
int32_t vsp_spindleAcceleration(uint32_t session, int32_t acceleration) {
    return call({session, __func__, acceleration}, [&](Spinstand& s) {
        require(kLowestAcceleration <= acceleration && acceleration <= kHighestAcceleration, kBadParameter);
        s.acceleration = acceleration;
    });
}
int32_t vsp_spindleAcceleration_Q(uint32_t session, int32_t* acceleration) {
    return answer({session, __func__}, acceleration, &Spinstand::acceleration);
}
int32_t vsp_spindleAccelerationRange_Q(uint32_t session, int32_t* minimum, int32_t* maximum) {
    *minimum = kLowestAcceleration;
    return answer({session, __func__}, maximum, kHighestAcceleration);
}
int32_t vsp_diskClamp(uint32_t session, int16_t clamped) {
    return call({session, __func__, clamped}, [&](Spinstand& s) {
        require(clamped || !s.spinning, kSpinning);
        s.clamped = clamped;
    });
}
int32_t vsp_diskClamp_Q(uint32_t session, int16_t* clamped) {
    return answer({session, __func__}, clamped, &Spinstand::clamped);
}

int32_t vsp_headPosition(uint32_t session, double radius, double skew) {
    return call({session, __func__, radius, skew}, [&](Spinstand& s) { s.move({radius, skew}); });
}
int32_t vsp_homePos(uint32_t session) {
    return call({session, __func__}, [](Spinstand& s) { s.goHome(); });
}
int32_t vsp_headLoad(uint32_t session, int16_t loaded) {
    return call({session, __func__, loaded}, [&](Spinstand& s) {
        if (loaded) s.load();
        s.loaded = loaded;
    });
}
int32_t vsp_headLoad_Q(uint32_t session, int16_t* loaded) {
    return answer({session, __func__}, loaded, &Spinstand::loaded);
}

int32_t vsp_driveConfigPivot(uint32_t session, double pivotToCenter, double pivotToGap) {
    return call({session, __func__}, [&](Spinstand& s) { s.pivot = {pivotToCenter, pivotToGap}; });
}
int32_t vsp_driveConfigPivot_Q(uint32_t session, double* pivotToCenter, double* pivotToGap) {
    return call({session, __func__},
                [&](Spinstand& s) { std::tie(*pivotToCenter, *pivotToGap) = std::tuple_cat(s.pivot); });
}
int32_t vsp_hgaCassette(uint32_t session, const char* name) {
    return call({session, __func__}, [&](Spinstand& s) { s.cassette = name; });
}
int32_t vsp_hgaCassette_Q(uint32_t session, char* name) {
    return call({session, __func__}, [&](Spinstand& s) { platform::copyText(name, kTextSize, s.cassette); });
}
int32_t vsp_hgaDimension(uint32_t session, double a, double b, double c, double d, double e) {
    return call({session, __func__}, [&](Spinstand& s) { s.dimensions = {a, b, c, d, e}; });
}
int32_t vsp_hgaDimension_Q(uint32_t session, double* a, double* b, double* c, double* d, double* e) {
    return call({session, __func__},
                [&](Spinstand& s) { std::tie(*a, *b, *c, *d, *e) = std::tuple_cat(s.dimensions); });
}

#endif
