// What one read of the track under the head has found. Only the number of wrong bytes in each sector is drawn by
// chance; their lengths and places follow from it, so that all answers about one read agree with each other.
#pragma once

#include <array>
#include <cstdint>
#include <random>
#include <vector>

namespace rig::standins::read_channel {

constexpr std::int16_t kByteBits = 8;

/// The result of a point, or of one sector of it.
struct Count {
    std::int32_t status = 0, errorBytes = 0, sectors = 0, notCounted = 0;
    double quality = 0; // noise in thousandths of the signal, summed over the bytes of a sector
};

class TrackReading {
public:
    struct Format {
        std::int32_t sectors, bytes, repetitions;
    };
    struct WrongByte {
        std::int32_t sector, position;
        std::uint16_t read, written;
    };

    /// `data` is what each sector should hold.
    TrackReading(Format format, std::vector<std::uint16_t> data, double bitErrorRate, double quality,
                 std::mt19937& chance);

    const std::vector<Count>& sectors() const { return sectors_; }
    Count total() const;
    /// Runs of 1 to 9 wrong bytes, and longer ones.
    std::array<std::int32_t, 10> errorLengths() const;

    // Of the last repetition. The module has room for 16384 wrong bytes.
    std::vector<WrongByte> wrongBytes() const;
    std::vector<WrongByte> wrongBytes(std::int32_t sector) const;
    std::vector<std::uint16_t> readData(std::int32_t sector) const;

private:
    std::vector<std::uint16_t> data_;
    std::int32_t repetitions_;
    double byteErrorRate_;
    std::vector<Count> sectors_;
};

} // namespace rig::standins::read_channel
