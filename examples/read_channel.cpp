// Writes a track with the read channel module and reads it back, with the reader further and further beside it.
#include "examples/sections.h"
#include "rig/signal/signal_model.h"
#include "vmxt7167.h"

#include <cstdint>
#include <cstdio>
#include <stdexcept>

namespace {

/// A session on the read channel module that closes itself.
class ReadChannel {
public:
    ReadChannel() { check(vmxt7167_init("VXI0::5::INSTR", 1, 1, &session_)); }
    ~ReadChannel() { vmxt7167_close(session_); }
    ReadChannel(const ReadChannel&) = delete;
    ReadChannel& operator=(const ReadChannel&) = delete;

    void check(std::int32_t status) const {
        if (status >= 0) return;
        char text[256] = "the read channel module can't be opened";
        vmxt7167_error_message(session_, status, text);
        throw std::runtime_error(text);
    }

    /// Runs one point of an operation, 1 to write and 2 to read, on a data segment.
    void run(std::int16_t operation, std::int16_t dataSegment) const {
        const std::int16_t once = 1;
        const std::int32_t noRegister = -1, none = 0;
        const double gateDelay = 1e-6, gateAperture = 1e-5; // seconds
        std::uint32_t operations, data, registers, delays, apertures, sequence;
        check(vmxt7167_seqSegOper(session_, &operations, 1, &operation));
        check(vmxt7167_seqSegDataSeg(session_, &data, 1, &dataSegment));
        check(vmxt7167_seqSegReadChanReg(session_, &registers, 1, 1, &noRegister, &none, &none, &none));
        check(vmxt7167_seqSegExtWritGateDel(session_, &delays, 1, &gateDelay));
        check(vmxt7167_seqSegExtWritGateAper(session_, &apertures, 1, &gateAperture));
        check(vmxt7167_seq(session_, &sequence, 1, &once, &operations, &data, &registers, &delays, &apertures));
        check(vmxt7167_initImmSeq(session_, sequence));
        check(vmxt7167_wai(session_));
    }

    std::uint32_t session() const { return session_; }

private:
    std::uint32_t session_ = 0;
};

} // namespace

void errorsBesideTheTrack() {
    constexpr std::int32_t sectors = 16, bytes = 4096, repetitions = 200;
    const ReadChannel channel;
    const std::uint32_t session = channel.session();
    channel.check(vmxt7167_sectCoun(session, sectors));
    channel.check(vmxt7167_sectDataLeng(session, bytes));
    channel.check(vmxt7167_readErrRep(session, repetitions));
    std::int16_t pattern = 0;
    channel.check(vmxt7167_segPran(session, &pattern, 0x1021, 1));
    channel.run(1, pattern);

    std::printf("Read channel: wrong bytes of %d million beside a written track\n",
                sectors * bytes / 1000 * repetitions / 1000);
    for (int nanometres = 0; nanometres <= 500; nanometres += 125) {
        rig::signalModel().setHeadOffset(nanometres * 1e-9);
        channel.run(2, pattern);
        std::int16_t points = 0;
        std::int32_t status = 0, errors = 0, read = 0, notCounted = 0;
        channel.check(vmxt7167_fetch_Q(session, &points, &status, &errors, &read, &notCounted));
        std::printf("  %3d nm off  %7d\n", nanometres, errors);
    }
    rig::signalModel().setHeadOffset(0);
}
