#include "capi/error_list.h"

#include "core/errors/recovery.h"
#include "platform/text.h"

namespace capi {
namespace {

thread_local int callbacksOnThisThread = 0; // a call that fails inside one begins another

} // namespace

bool CErrorList::isInsideCallback() { return callbacksOnThisThread > 0; }

void CErrorList::setCallback(std::uint32_t session, tkr7300_ErrorCallback function, void* userData) {
    const std::lock_guard lock(mutex_);
    callback_ = {session, function, userData};
}

void CErrorList::push(const CTestErrorInfo& error) {
    if (error.qryCode() == 0) return;
    keep(error);
    callBack(error.qryCode());
}

void CErrorList::pushFromJob(const CTestErrorInfo& error, std::function<void()> awaitTurn) {
    if (error.qryCode() == 0) return;
    keep(error);
    const std::lock_guard lock(mutex_);
    if (closed_ || !callback_.function) return;
    notices_.push_back({error.qryCode(), std::move(awaitTurn)});
    if (!messenger_.joinable()) messenger_ = std::jthread([list = shared_from_this()] { list->deliverNotices(); });
    changed_.notify_all();
}

void CErrorList::pop(std::int32_t* code, char* message) {
    char text[tkr7300_TEXT_SIZE];
    *code = 0;
    if (const auto error = entries_.pop())
        error->qryTestErrorDesc(*code, text);
    else
        CTestErrorInfo::qryTestErrorMsg(0, text);
    platform::copyText(message, tkr7300_TEXT_SIZE, text);
}

void CErrorList::close() {
    std::unique_lock lock(mutex_);
    closed_ = true;
    changed_.notify_all();
    std::jthread messenger = std::move(messenger_);
    if (messenger.get_id() == std::this_thread::get_id()) {
        notices_.clear();
        messenger.detach();
    } else if (messenger.joinable()) {
        lock.unlock();
        messenger.join();
        lock.lock();
    }
    callback_ = {};
}

void CErrorList::keep(const CTestErrorInfo& error) {
    entries_.push(error, {tkr7300_ERROR_QUEUE_OVERFLOW, "", error.qryFile(), error.qryFunc(), error.qryLine()});
}

void CErrorList::callBack(std::int32_t code) {
    std::unique_lock lock(mutex_);
    const Callback callback = callback_;
    lock.unlock();
    if (!callback.function) return;
    ++callbacksOnThisThread;
    core::ignoreErrors([&] { callback.function(callback.session, code, callback.userData); });
    --callbacksOnThisThread;
}

void CErrorList::deliverNotices() {
    std::unique_lock lock(mutex_);
    while (true) {
        changed_.wait(lock, [this] { return closed_ || !notices_.empty(); });
        if (notices_.empty()) return;
        const Notice notice = std::move(notices_.front());
        notices_.pop_front();
        lock.unlock();
        notice.awaitTurn();
        callBack(notice.code);
        lock.lock();
    }
}

} // namespace capi
