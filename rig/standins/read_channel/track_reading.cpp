#include "rig/standins/read_channel/track_reading.h"

#include "rig/standins/read_channel/statuses.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <utility>

namespace rig::standins::read_channel {

namespace {

constexpr std::size_t kMostWrongBytes = 0x4000;

/// The counters stop at their end.
Count counted(double errorBytes, double sectors, double quality) {
    constexpr double kEnd = INT32_MAX;
    return {.status = errorBytes >= kEnd || sectors >= kEnd ? kOverflow : 0,
            .errorBytes = static_cast<std::int32_t>(std::min(errorBytes, kEnd)),
            .sectors = static_cast<std::int32_t>(std::min(sectors, kEnd)),
            .quality = quality};
}

} // namespace

TrackReading::TrackReading(Format format, std::vector<std::uint16_t> data, double bitErrorRate, double quality,
                           std::mt19937& chance)
    : data_(std::move(data)), repetitions_(format.repetitions),
      byteErrorRate_(1 - std::pow(1 - bitErrorRate, kByteBits)) {
    std::binomial_distribution<std::int64_t> errors(std::int64_t{format.bytes} * format.repetitions, byteErrorRate_);
    for (std::int32_t sector = 0; sector < format.sectors; ++sector)
        sectors_.push_back(counted(static_cast<double>(errors(chance)), format.repetitions, quality));
}

Count TrackReading::total() const {
    double errorBytes = 0, reads = 0;
    for (const Count& sector : sectors_) {
        errorBytes += sector.errorBytes;
        reads += sector.sectors;
    }
    return counted(errorBytes, reads, sectors_.front().quality);
}

std::array<std::int32_t, 10> TrackReading::errorLengths() const {
    std::array<std::int32_t, 10> runs;
    double atLeastSoLong = total().errorBytes * (1 - byteErrorRate_);
    for (std::int32_t& count : runs) {
        const double longer = &count == &runs.back() ? 0 : atLeastSoLong * byteErrorRate_;
        count = static_cast<std::int32_t>(std::lround(atLeastSoLong) - std::lround(longer));
        atLeastSoLong = longer;
    }
    return runs;
}

std::vector<TrackReading::WrongByte> TrackReading::wrongBytes(std::int32_t sector) const {
    if (sector < 0 || sector >= std::ssize(sectors_)) throw Failure{kOutOfRange};
    const std::size_t count = std::min<std::size_t>(sectors_[sector].errorBytes / repetitions_, kMostWrongBytes);
    std::vector<WrongByte> wrong;
    for (std::size_t i = 0; i < count; ++i) {
        const std::size_t position = (2 * i + 1) * data_.size() / (2 * count); // spread evenly
        const auto read = static_cast<std::uint16_t>(data_[position] ^ 1 << (sector + i) % kByteBits);
        wrong.push_back({sector, static_cast<std::int32_t>(position), read, data_[position]});
    }
    return wrong;
}

std::vector<TrackReading::WrongByte> TrackReading::wrongBytes() const {
    std::vector<WrongByte> all;
    for (std::int32_t sector = 0; sector < std::ssize(sectors_) && all.size() < kMostWrongBytes; ++sector) {
        const std::vector<WrongByte> wrong = wrongBytes(sector);
        all.insert(all.end(), wrong.begin(), wrong.end());
    }
    all.resize(std::min(all.size(), kMostWrongBytes));
    return all;
}

std::vector<std::uint16_t> TrackReading::readData(std::int32_t sector) const {
    std::vector<std::uint16_t> data = data_;
    for (const WrongByte& wrong : wrongBytes(sector))
        data[wrong.position] = wrong.read;
    return data;
}

} // namespace rig::standins::read_channel
