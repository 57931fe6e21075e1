#include "capi/session.h"

#include "capi/errors.h"
#include "core/errors/recovery.h"
#include "platform/text.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <vector>

namespace capi {
namespace {

constexpr std::int16_t kOptionalModules[] = {instrument::kReadChannel, instrument::kOscilloscope,
                                             instrument::kDualCounter, instrument::kOptionalAnalyser};

using Statuses = std::array<std::int32_t, core::kMaxResources>;

/// A text for each resource, as long as any that the core writes.
class Texts {
public:
    Texts() : buffers_(core::kMaxResources) {
        for (auto& buffer : buffers_)
            pointers_.push_back(buffer.data());
    }

    char** data() { return pointers_.data(); }
    bool anyBeginsWith(std::string_view start) const {
        return std::ranges::any_of(pointers_, [&](std::string_view text) { return text.starts_with(start); });
    }

private:
    std::vector<std::array<char, 1024>> buffers_;
    std::vector<char*> pointers_;
};

void closeUnseen(Core& core) {
    Statuses statuses{};
    core::ignoreErrors([&] { core.close(statuses.data()); });
}

} // namespace

std::shared_ptr<CTkr7300App> CTkr7300App::open(std::shared_ptr<Core> core, std::int16_t resources) {
    try {
        const std::shared_ptr<CTkr7300App> app(new CTkr7300App(core, resources));
        app->startDriveCheck();
        return app;
    } catch (...) {
        closeUnseen(*core);
        throw;
    }
}

CTkr7300App::CTkr7300App(std::shared_ptr<Core> core, std::int16_t resources)
    : core_(std::move(core)), resources_(resources),
      meas_(*core_, [this](const CTestErrorInfo& error) { jobFailed(error); }) {
    for (std::int16_t module : kOptionalModules)
        if (answer(*core_, &Core::instrSessionQ, module) != 0) present_.insert(module);
}

void CTkr7300App::startDriveCheck() {
    driveCheck_.start({
        .check = [core = core_] { core->chkDrvStat(); },
        .makeSafe =
            [session = weak_from_this()] {
                if (const auto app = session.lock()) app->makeSafe();
            },
        .report = [errors = errors_](const CTestErrorInfo& fault) { errors->push(fault); },
    });
}

// A call that is past the gate may still be building its job. If that job got the core first, the outputs would stay on
// and the gate closed for as long as it runs, which for a free-running write is for ever.
void CTkr7300App::makeSafe() {
    lock_.closeGate();
    core::ignoreErrors([this] { meas_.runner.halt(); });
    core::ignoreErrors([this] { core_->outputState(false); });
    meas_.runner.resume();
    lock_.openGate();
}

// The list's thread is ended by `close`, so it does not outlive the runner.
void CTkr7300App::jobFailed(const CTestErrorInfo& error) {
    errors_->pushFromJob(error, [this, job = meas_.runner.jobNumber()] { meas_.runner.awaitEndOf(job); });
}

void CTkr7300App::recordError(const CTestErrorInfo& error) {
    if (meas_.runner.isInsideJob())
        jobFailed(error);
    else
        errors_->push(error);
}

std::unique_lock<SessionLock> CTkr7300App::enter() {
    if (meas_.runner.isInsideJob()) return {};
    std::unique_lock lock(lock_);
    if (closed_) throw SessionClosed();
    meas_.runner.abort();
    return lock;
}

// Also when the core fails, the session gets its defaults back and the drive is watched again.
template <typename Step>
void CTkr7300App::startAnew(Step resetsCore) {
    meas_.runner.makeIdle();
    driveCheck_.pause();
    core::FirstError first;
    first.attempt([this] { meas_.reset(); });
    first.attempt(resetsCore);
    first.attempt([this] {
        meas_.init();
        userMeasurements_.callInitHandler();
    });
    driveCheck_.resume();
    first.raise();
}

void CTkr7300App::reset(std::int32_t* statuses) {
    kAppSource.require(resources_ == 0 || statuses);
    startAnew([&] {
        driveCheck_.defaultMode();
        core_->reset(statuses);
    });
}

void CTkr7300App::selfTest(std::int16_t* results, char** messages, std::int32_t* statuses) {
    kAppSource.require(resources_ == 0 || (results && statuses));
    requireTexts(messages);
    startAnew([&] {
        Texts whole;
        core::FirstError first;
        first.attempt([&] { core_->self_test(results, whole.data(), statuses); });
        for (int i = 0; i < resources_; ++i)
            platform::copyText(messages[i], tkr7300_TEXT_SIZE, whole.data()[i]);
        first.raise();
    });
}

void CTkr7300App::subIdnQ(char** models, char** firmwareRevisions, char** serialNumbers) {
    for (char** texts : {models, firmwareRevisions, serialNumbers})
        requireTexts(texts);
    core_->subIdnQ(models, firmwareRevisions, serialNumbers);
}

void CTkr7300App::requireTexts(char* const* texts) const {
    kAppSource.require(resources_ == 0 || (texts && std::count(texts, texts + resources_, nullptr) == 0));
}

bool CTkr7300App::checkPositionControlOption() {
    const auto entered = enter();
    Texts models, firmwareRevisions, serialNumbers;
    subIdnQ(models.data(), firmwareRevisions.data(), serialNumbers.data());
    return models.anyBeginsWith("K7161B") && (models.anyBeginsWith("K7163C") || models.anyBeginsWith("K7163D")) &&
           models.anyBeginsWith("K7164B");
}

void CTkr7300App::endMeasurements() {
    if (meas_.runner.isInsideJob()) kAppSource.raise(tkr7300_ERROR_INTERNAL, "Sequeunce is in Progress");
    const std::lock_guard lock(lock_);
    if (closed_) throw SessionClosed();
    meas_.runner.close();
    core::ignoreErrors([this] { meas_.reset(); });
    core::ignoreErrors([this] { userMeasurements_.callCloseHandler(); });
    closed_ = true;
}

void CTkr7300App::close(std::int32_t* statuses) {
    // Without the lock, for which a call-back on one of these two threads may be waiting.
    const bool coreIsFree = driveCheck_.stop([core = core_] { closeUnseen(*core); });
    errors_->close();

    Statuses unwanted{};
    if (!statuses) statuses = unwanted.data();
    std::fill_n(statuses, resources_, 0);
    if (coreIsFree)
        core_->close(statuses);
    else
        core_->outputState(false); // the check closes the core when it ends, and that may be never
}

void CTkr7300App::quieten() noexcept {
    errors_->setCallback(0, nullptr, nullptr);
    core::ignoreErrors([this] { meas_.runner.abort(); });
    driveCheck_.pause();
}

void CTkr7300App::moduleInit(std::int16_t module) {
    kAppSource.require(std::ranges::count(kOptionalModules, module) != 0, "moduleInit");
    present_.insert(module);
}

} // namespace capi
