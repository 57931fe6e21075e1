#include "spinstand/micro/usb_port.h"

#include "spinstand/micro/statuses.h"

#include <array>

namespace spinstand::micro {

CK7849UsbPort::CK7849UsbPort(std::string_view path) : pipes_(platform::visa::openUsb(path)) {
    if (!pipes_) throw Failure{kCommunicationFailure};
    run(command::kOpen);
}

std::size_t CK7849UsbPort::transfer(Pipe pipe, std::span<std::uint8_t> buffer, std::size_t needed) {
    const auto moved = pipes_->transfer(pipe, buffer);
    if (!moved || *moved < needed) throw Failure{kCommunicationFailure};
    return *moved;
}

std::int32_t CK7849UsbPort::run(const Command& command, std::uint32_t arguments, std::span<std::uint8_t> block) {
    std::array<std::uint8_t, 4> packetBytes = {command.opcode}, answerBytes = {};
    const auto packet = std::span(packetBytes).first(1u + command.argumentBytes);
    const auto answer = std::span(answerBytes).first(1u + command.replyBytes);
    putNumber(packet.subspan(1), arguments);

    std::lock_guard lock(mutex_);
    if (command.bulk == Bulk::out) transfer(kBlockOutPipe, block, block.size());
    transfer(kCommandPipe, packet, packet.size());
    const std::size_t answered = transfer(kReplyPipe, answer, 1);
    if (const Status status = answer[0]) {
        if (command.bulk == Bulk::inEvenAfterRefusal) pipes_->transfer(kBlockInPipe, block);
        throw Failure{status};
    }
    if (command.bulk == Bulk::in || command.bulk == Bulk::inEvenAfterRefusal)
        transfer(kBlockInPipe, block, block.size() - command.unusedBytes);
    else if (answered < answer.size() - command.unusedBytes)
        throw Failure{kCommunicationFailure};
    return static_cast<std::int32_t>(numberIn(answer.subspan(1)));
}

} // namespace spinstand::micro
