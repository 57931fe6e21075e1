#include "capi/meas/alignment/ports.h"
#include "platform/imports.h"

#include "tkr7300ss.h"

namespace capi {
namespace {

using platform::Library;

constexpr std::int32_t kResourceNotFound = platform::status(0xBFFF0011);

std::shared_ptr<Library> load(const char* name, const char* failure) {
    auto library = Library::loadIfInstalled(name);
    if (!library) kAlignmentSource.raise(tkr7300_ERROR_FUNCTION_NOT_LOADED, failure);
    return library;
}

struct Adapter : platform::Imports {
    K7300_IMPORT_OPTIONAL(tkr7300ss_instrSession_Q);
};

std::uint32_t driverSessionOf(Core& core) {
    const std::uint32_t adapterSession = answer(core, &Core::instrSessionQ, instrument::kSpinstand);
    if (adapterSession == 0) kAlignmentSource.raise(tkr7300_ERROR_NSUP_CONF, "tkr7300ss session id");

    const Adapter adapter{{load("tkr7300ss_32.dll", "Load k7300ss Lib"), tkr7300_ERROR_FUNCTION_NOT_LOADED}};
    const auto query = adapter.tkr7300ss_instrSession_Q;
    std::uint32_t session = 0;
    const std::int32_t status = query ? query(adapterSession, &session) : tkr7300_ERROR_FUNCTION_NOT_LOADED;
    if (status < 0) kAlignmentSource.raise(status, "sessionQueryFunc");
    return session;
}

alignment::StageFunctions bindDriver() {
    const auto library = load(alignment::StageFunctions::kLibrary, "Load k7840 lib");
    try {
        return {{library, tkr7300_ERROR_FUNCTION_NOT_LOADED}};
    } catch (const platform::Failure& failure) {
        kAlignmentSource.raise(failure.status, "K7840 function addr");
    }
}

} // namespace

CAlignSpinstandLib::CAlignSpinstandLib(Core& core) : session_(driverSessionOf(core)), driver_(bindDriver()) {}

alignment::CAlignStage CAlignSpinstandLib::stage(Core& core) const {
    const bool isDown = answer(core, &Core::hgaFace_Q) != 0;
    std::int16_t type = 0; // stays none when the query fails
    driver_.tkr7840_spinstandType_Q(session_, &type);
    const auto signs = alignment::signsOf(type);
    if (!signs) kAlignmentSource.raise(kResourceNotFound);
    return {driver_, session_, (*signs)[isDown]};
}

SessionHead::SessionHead(CTkr7300MeasBase& meas)
    : meas_(meas), reach_(trackOffsets(meas.core)), offsets_(alignment::profileOffsets(reach_.min, reach_.max)),
      writeJob_(meas, MeasJobType::write), profileJob_(meas, seq_type::kRead, scan_mode::kForward, meas_func::kTaa,
                                                       alignment::kProfilePoints, offsets_.data()) {}

void SessionHead::seek(double radius, double skew) {
    meas_.runner.checkAbort();
    meas_.core.headPosition(radius, skew);
}

void SessionHead::eraseBand(double pitch) {
    if (!eraseJob_ || pitch != erasePitch_) eraseJob_.emplace(meas_, reach_.max, pitch);
    erasePitch_ = pitch;
    eraseJob_->run();
}

// Most of a profile lies beside the track, so what the instrument says of single points does not count.
alignment::Profile SessionHead::measureProfile() {
    profileJob_.run();
    alignment::Profile amplitudes{};
    profileJob_.profile(direction::kMean, data_type::kTaa).copyTo(amplitudes.data());
    return amplitudes;
}

double SessionHead::measureTrackWidth() {
    profileJob_.run();
    return profileJob_.halfHeight(data_type::kTaa).width();
}

} // namespace capi
