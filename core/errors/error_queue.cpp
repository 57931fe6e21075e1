#include "core/errors/error_queue.h"

#include "core/errors/error_info.h"
#include "platform/error_queue.h"
#include "platform/text.h"
#include "tkr7300_status.h"

#include <cstddef>

namespace core {

namespace {

constexpr std::size_t kCapacity = 2048;

platform::ErrorQueue<CTestErrorInfo> queue(kCapacity, platform::QueueOrder::oldestFirst,
                                           platform::WhenFull::noteInPlace);

} // namespace

void CTestErrorQueue::reportStatus(std::int32_t code, const char* desc, const char* file, const char* func,
                                   std::int32_t line) {
    if (code == 0) return;
    CTestErrorInfo info(code, desc, file, func, line);
    queue.push(info, {tkr7300_ERROR_QUEUE_OVERFLOW, "", file, func, line});
    if (!isTolerated(code)) throw info;
}

void CTestErrorQueue::query(std::int32_t& code, char (&text)[256]) {
    if (const auto oldest = queue.pop()) return oldest->qryTestErrorDesc(code, text);
    code = 0;
    platform::copyText(text, "No Error.");
}

void CTestErrorQueue::deleteAll() { queue.clear(); }

} // namespace core
