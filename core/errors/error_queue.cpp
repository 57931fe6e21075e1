#include "core/errors/error_queue.h"

#include "core/errors/error_info.h"
#include "platform/text.h"
#include "tkr7300_status.h"

#include <cstddef>
#include <deque>
#include <mutex>
#include <optional>

namespace core {

namespace {

constexpr std::size_t kCapacity = 2048; // one more place takes the note that the queue overflowed

std::mutex mutex; // guards queue
std::deque<CTestErrorInfo> queue;

} // namespace

void CTestErrorQueue::reportStatus(std::int32_t code, const char* desc, const char* file, const char* func,
                                   std::int32_t line) {
    if (code == 0) return;
    CTestErrorInfo info(code, desc, file, func, line);
    {
        std::lock_guard lock(mutex);
        if (queue.size() < kCapacity)
            queue.push_back(info);
        else if (queue.size() == kCapacity)
            queue.emplace_back(tkr7300_ERROR_QUEUE_OVERFLOW, "", file, func, line);
    }
    if (!isTolerated(code)) throw info;
}

void CTestErrorQueue::query(std::int32_t& code, char (&text)[256]) {
    std::optional<CTestErrorInfo> oldest;
    {
        std::lock_guard lock(mutex);
        if (!queue.empty()) {
            oldest = queue.front();
            queue.pop_front();
        }
    }
    if (oldest) return oldest->qryTestErrorDesc(code, text);
    code = 0;
    platform::copyText(text, "No Error.");
}

void CTestErrorQueue::deleteAll() {
    std::lock_guard lock(mutex);
    queue.clear();
}

} // namespace core
