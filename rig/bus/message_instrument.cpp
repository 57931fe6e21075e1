#include "rig/bus/message_instrument.h"

#include "rig/models.h"

#include <algorithm>

namespace rig {

namespace {

constexpr char kMaker[] = "DELMORE-STANWAY";

const Model<MessageInstrument> kPlainInstruments[] = {Model<MessageInstrument>("611"), Model<MessageInstrument>("613"),
                                                      Model<MessageInstrument>("7720A"),
                                                      Model<MessageInstrument>("7721")};

} // namespace

MessageInstrument::MessageInstrument(const BenchEntry& entry) : Instrument(entry) {}

std::string MessageInstrument::answer(std::string_view command) {
    if (command != "*IDN?") return "";
    return option("idn", std::string(kMaker) + ',' + entry().model + ',' + option("serial", "JP00000001") + ',' +
                             option("firmware", "A.01.00"));
}

void MessageInstrument::execute(std::string_view line) {
    const Fault fault = command(line);
    if (fault == Fault::refuse || fault == Fault::timeOut) return;
    std::string text = answer(line);
    if (text.empty() || fault == Fault::lost) return;
    if (fault == Fault::cut) text.resize(text.size() / 2);
    if (fault == Fault::garbage) std::ranges::fill(text, '\xA5');
    answer_ = text + '\n';
    answered_.notify_all();
}

ViStatus MessageInstrument::write(std::span<const std::uint8_t> data, Clock::time_point, std::size_t& written) {
    std::lock_guard lock(mutex_);
    answer_.clear(); // a new message ends the answer to the last one
    std::string_view message(reinterpret_cast<const char*>(data.data()), data.size());
    while (!message.empty()) {
        std::string_view line = message.substr(0, message.find('\n'));
        message.remove_prefix(std::min(line.size() + 1, message.size()));
        if (!line.empty()) execute(line);
    }
    written = data.size();
    return VI_SUCCESS;
}

ViStatus MessageInstrument::read(std::span<std::uint8_t> data, Clock::time_point deadline, std::size_t& count) {
    std::unique_lock lock(mutex_);
    count = 0;
    if (!platform::waitUntil(answered_, lock, deadline, [this] { return !answer_.empty(); })) return VI_ERROR_TMO;
    count = std::min(data.size(), answer_.size());
    std::copy_n(answer_.begin(), count, data.begin());
    answer_.erase(0, count);
    return answer_.empty() ? VI_SUCCESS : VI_SUCCESS_MAX_CNT;
}

ViStatus MessageInstrument::clear() {
    std::lock_guard lock(mutex_);
    answer_.clear();
    return VI_SUCCESS;
}

} // namespace rig
