#include "capi/meas/alignment/auto_alignment.h"

#include "alignment/procedure.h"
#include "capi/errors.h"
#include "core/errors/recovery.h"
#include "platform/text.h"
#include "tkr7300/session.h"

#include <vector>

namespace capi {
namespace {

constexpr std::int16_t kDcErase = 0;

} // namespace

CAutoAlignment::CAutoAlignment(CTkr7300MeasBase& meas)
    : CSeqJob(meas, MeasJobType::autoAlignment), head_(meas), spinstand_(meas.core),
      stage_(spinstand_.stage(meas.core)), log_(meas.core, stage_) {}

void CAutoAlignment::run() {
    try {
        alignAndLog();
    } catch (const alignment::Error& error) {
        kAlignmentSource.raise(error.status, error.description);
    }
}

void CAutoAlignment::alignAndLog() {
    // Nothing begins that could not be put back.
    const std::int16_t eraseType = answer(meas.core, &Core::eraseTypeQ);
    const alignment::Counts before = stage_.calData_Q();
    log_.clearRecords();

    bool isLogged = false;
    core::FirstError first;
    first.attempt([&] {
        meas.core.eraseType(kDcErase);
        core::undoingOnFailure([&] { findCentre(); }, [&] { stage_.calData(before); });
        storeCentre(before);
        isLogged = log_.writeLog();
    });
    first.attempt([&] { meas.core.eraseType(eraseType); });
    if (first.occurred()) reportFailure(kBorder.statusOf([&] { first.raise(); }));
    first.raise();

    stateEntered("Finished");
    if (!isLogged) kAlignmentSource.raise(tkr7300_ERROR_FILE_ACCESS, log_.logPath().c_str());
}

void CAutoAlignment::findCentre() {
    std::vector<alignment::SkewPair> skews;
    for (const auto& [positive, negative] : meas.settings.alignmentSkews)
        skews.push_back({positive, negative});

    alignment::TrackTraits track;
    alignment::Procedure procedure(alignment::kInSession, stage_, head_, *this, track);
    stateEntered("Preprocessing");
    procedure.preprocess();
    stateEntered("Rough tune");
    procedure.roughTune();
    procedure.fineTune(meas.settings.alignmentRadius, skews);
    meas.runner.checkAbort();
}

/// A centre that can't be stored is right all the same, and stays in force. Storing takes seconds, and who aborts
/// meanwhile is told "aborted", so then the old one is stored again.
void CAutoAlignment::storeCentre(alignment::Counts before) {
    stateEntered("Storing data");
    stage_.storeCalData();
    core::undoingOnFailure([&] { meas.runner.checkAbort(); },
                           [&] {
                               stage_.calData(before);
                               stage_.storeCalData();
                           });
}

void CAutoAlignment::reportFailure(std::int32_t status) {
    if (status == kAborted) return stateEntered("Aborted");
    stateEntered("Error occurred");
    core::ignoreErrors([this] { log_.writeErrorLog(); });
}

void CAutoAlignment::stateEntered(const char* text) {
    const std::lock_guard lock(stateMutex_);
    state_ = text;
}

void CAutoAlignment::currentState(char* text) const {
    const std::lock_guard lock(stateMutex_);
    platform::copyText(text, tkr7300_LONG_TEXT_SIZE, state_);
}

} // namespace capi
