// The object behind ITkr7300Core, and the library's entry. Every operation takes the lock and goes to the part of the
// test system that the interface's list names for it.
#include "core/facade/facade.h"
#include "core/interface/core.h"
#include "core/interface/forwarding.h"
#include "platform/ordinals.h"

#include <memory>
#include <mutex>

namespace core {
namespace {

/// The parts, under their names in the list. Some first check the drive or end a running sequence.
struct Parts {
    CTkr7300& facade() { return system; }
    ModuleOperations& modules() { return system.modules; }
    TriggerOperations& triggers() { return system.triggers; }

    Ik7300Drv& drive() { return system.drive; }
    Ik7300Drv& idleDrive() { return driveOperations().idle(); }
    Ik7300Drv& driveWhenOff() { return driveOperations().whenOff(); }
    Ik7300Drv& driveAtHome() { return driveOperations().atHome(); }
    DriveOperations& driveOperations() { return system.driveOperations; }

    CTkr7300Ber& ber() { return system.ber; }
    CTkr7300Ber& idleBer() { return berOperations().idle(); }
    BerOperations& berOperations() { return system.berOperations; }

    CTkr7300Seq& sequencer() { return system.sequencer; }
    ReadSettings& read() { return sequencer().read; }
    WriteSettings& write() { return sequencer().write; }
    HeadAmpSettings& headAmp() { return sequencer().headAmp; }
    PositionSettings& position() { return sequencer().position; }
    Precompensation& precompensation() { return sequencer().precompensation; }
    DataPatterns& patterns() { return sequencer().patterns; }
    BertPatterns& bertPatterns() { return sequencer().bertPatterns; }
    BuiltInMeasurements& builtIn() { return sequencer().builtIn; }
    BuiltInMeasurements& builtInWhenOn() { return whenOn(builtIn()); }
    UserSequences& sequences() { return sequencer().sequences; }
    UserSequences& sequencesWhenOn() { return whenOn(sequences()); }
    UserConfiguration& configuration() { return sequencer().configuration; }
    UserPrimitives& primitives() { return sequencer().primitives; }
    UserParameters& parameters() { return sequencer().parameters; }
    UserResults& results() { return sequencer().results; }

    template <typename Part>
    Part& whenOn(Part& part) {
        system.drive.checkDriveOn();
        return part;
    }

    CTkr7300 system;
};

class CTkr7300Core final : public ITkr7300Core {
public:
#define LOCKED const std::lock_guard lock(mutex_);
#define BESIDE_RUN const auto drivers = parts_.system.holdDrivers();
#define FORWARD(locking, Result, part, name, ...)                                                                      \
    Result name(K7300_PARAMETERS(__VA_ARGS__)) override {                                                              \
        locking return parts_.part().name(K7300_ARGUMENTS(__VA_ARGS__));                                               \
    }
#define ANSWER(locking, part, name, ...)                                                                               \
    void name(K7300_PARAMETERS(__VA_ARGS__)) override {                                                                \
        locking* K7300_LAST(__VA_ARGS__) = parts_.part().name(K7300_FRONT(__VA_ARGS__));                               \
    }
#define CALL(...) FORWARD(LOCKED, void, __VA_ARGS__)
#define FETCH(...) FORWARD(LOCKED, int32_t, __VA_ARGS__)
#define QUERY(...) ANSWER(LOCKED, __VA_ARGS__)
#define UNLOCKED_CALL(...) FORWARD(BESIDE_RUN, void, __VA_ARGS__)
#define UNLOCKED_QUERY(...) ANSWER(BESIDE_RUN, __VA_ARGS__)
#include "core/interface/operations.def"

private:
    // Guards the parts. The hooks of a running sequence and the error call-back are called with it held, and may call
    // the core again on their thread.
    std::recursive_mutex mutex_;
    Parts parts_;
};

} // namespace
} // namespace core

int32_t tkr7300core_init(int16_t count, const char* const* names, int32_t* statuses, core::ITkr7300Core** system) {
    return core::kCoreBorder.statusOf([&] {
        platform::requirePointers(tkr7300_ERROR_INV_PARAMETER, system);
        auto opened = std::make_unique<core::CTkr7300Core>();
        opened->init(count, names, statuses);
        *system = opened.release();
    });
}

K7300_EXPORT_ORDINALS({1, "tkr7300core_init"})
