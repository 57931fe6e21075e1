#include "rig/bus/serial_instrument.h"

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

std::string SerialInstrument::next(const std::stop_token& stop) {
    std::unique_lock lock(mutex_);
    std::string bytes;
    while (bytes.empty() && !stop.stop_requested()) {
        if (output_.empty())
            sent_.wait(lock, stop, [this] { return !output_.empty(); });
        else
            sent_.wait_until(lock, stop, Clock::machineTime(output_.front().due), [] { return false; });
        for (; !output_.empty() && output_.front().due <= Clock::now(); output_.pop_front())
            bytes += output_.front().value;
    }
    return bytes;
}

void SerialInstrument::send(std::string_view bytes, Clock::duration after) {
    std::lock_guard lock(mutex_);
    Clock::time_point due = Clock::now() + after;
    if (!output_.empty()) due = std::max(due, output_.back().due);
    for (char byte : bytes)
        output_.push_back({byte, due});
    sent_.notify_all();
}

} // namespace rig
