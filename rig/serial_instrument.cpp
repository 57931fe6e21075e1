#include "rig/serial_instrument.h"

#include <algorithm>

namespace rig {

ViStatus SerialInstrument::write(std::span<const std::uint8_t> data, Clock::time_point, std::size_t& written) {
    std::lock_guard lock(receiveMutex_);
    receive({reinterpret_cast<const char*>(data.data()), data.size()});
    written = data.size();
    return VI_SUCCESS;
}

ViStatus SerialInstrument::read(std::span<std::uint8_t> data, Clock::time_point deadline, std::size_t& count) {
    std::unique_lock lock(mutex_);
    count = 0;
    while (count < data.size()) {
        const bool comes = !output_.empty() && output_.front().due <= deadline;
        const Clock::time_point next = comes ? output_.front().due : deadline;
        if (next > Clock::now()) {
            sent_.wait_until(lock, Clock::machineTime(next));
            continue;
        }
        if (!comes) return VI_ERROR_TMO;
        data[count] = static_cast<std::uint8_t>(output_.front().value);
        output_.pop_front();
        if (data[count++] == '\n') return VI_SUCCESS;
    }
    return VI_SUCCESS_MAX_CNT;
}

ViStatus SerialInstrument::clear() {
    std::lock_guard lock(mutex_);
    output_.clear();
    return VI_SUCCESS;
}

void SerialInstrument::connect(std::function<void(std::string_view)> receiver) {
    std::lock_guard lock(mutex_);
    receiver_ = std::move(receiver);
}

void SerialInstrument::send(std::string_view bytes, Clock::duration after) {
    std::unique_lock lock(mutex_);
    if (receiver_ && after > Clock::duration::zero()) {
        lock.unlock();
        platform::sleepFor(after);
        lock.lock();
    }
    if (receiver_) return receiver_(bytes);
    Clock::time_point due = Clock::now() + after;
    if (!output_.empty()) due = std::max(due, output_.back().due);
    for (char byte : bytes)
        output_.push_back({byte, due});
    sent_.notify_all();
}

} // namespace rig
