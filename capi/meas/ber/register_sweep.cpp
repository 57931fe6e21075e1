#include "capi/meas/ber/register_sweep.h"

namespace capi {
namespace {

constexpr Range kSweepTypes{seq_type::kWriteRead, seq_type::kRead};
constexpr Range kSteps{1, 128};
constexpr Range kValuesInAll{1, 500};
constexpr std::int16_t kFieldsForMultipleSweeps = 16; // that a module must be able to set in one step

} // namespace

void RegisterSweep::Field::require(const char* addressName, const char* upperName, const char* lowerName) const {
    requireWithin({0, 0x3FFFF}, address, addressName, kBerSource);
    requireWithin({0, 15}, upperBit, upperName, kBerSource);
    kBerSource.require(0 <= lowerBit && lowerBit <= upperBit, lowerName);
}

void RegisterSweep::build(std::int16_t seqType, std::int16_t steps, const std::int32_t* values) {
    std::vector<std::int32_t> addresses, upperBits, lowerBits;
    for (std::size_t i = 0; i < steps * fields.size(); ++i) {
        requireWithin({0, 0xFFFF}, values[i], "reg_list[]", kBerSource);
        const Field& field = fields[i % fields.size()];
        addresses.push_back(field.address);
        upperBits.push_back(field.upperBit);
        lowerBits.push_back(field.lowerBit);
    }

    const CMeasPrimitiveSet& p = meas.primitives();
    const Segment preparation(meas.core, 1, {p.moveWriteOffset, p.bertWrite, p.moveReadOffset, p.bertReadOption0});
    const Segment step = seqType == seq_type::kWriteRead
                             ? Segment(meas.core, steps, {p.moveWriteOffset, p.bertWrite, p.moveReadOffset})
                             : Segment(meas.core, steps);
    meas.core.segListRegParam(step.handle(), steps, static_cast<std::int16_t>(fields.size()), addresses.data(),
                              upperBits.data(), lowerBits.data(), values);
    read_.emplace(meas, std::vector{preparation}, step, p.bertReadOption12B);
}

void RegisterSweep::run() {
    steps_.reset();
    meas.core.storeChannelIcAdaptiveRegister();
    const std::vector<std::int32_t> saved = save();
    CountList steps;
    const auto sweep = [&] {
        read_->run();
        steps = read_->points();
    };
    // Tried twice, since the next sweep would take for the user's what it finds.
    const auto putBack = [&] { restore(saved); };
    resumingAdaptiveRegisters(meas.core, [&] { platform::followedBy(sweep, [&] { platform::tryTwice(putBack); }); });
    steps_ = std::move(steps);
}

void RegisterSweep::print(std::uint32_t fileDescriptor) {
    meas.core.printSequence(fileDescriptor, read_->sequence.handle());
}

std::int32_t RegisterSweep::registerSweepDataQ(double* qualities, std::int32_t* errorBytes,
                                               std::int32_t* sectorsNotCounted) const {
    const CountList& steps = completed(steps_);
    steps.copyQualities(qualities);
    steps.copy(&Counts::errorBytes, errorBytes);
    steps.copy(&Counts::sectorsNotCounted, sectorsNotCounted);
    return steps.status;
}

CBerRegisterSweepSeq::CBerRegisterSweepSeq(CTkr7300MeasBase& meas, std::int16_t seqType, std::int32_t address,
                                           std::int32_t upperBit, std::int32_t lowerBit, std::int16_t points,
                                           const std::int32_t* values)
    : RegisterSweep(meas, MeasJobType::registerSweep) {
    requireWithin(kSweepTypes, seqType, "seqType", kBerSource);
    requireWithin(kSteps, points, "points", kBerSource);
    fields.push_back({address, upperBit, lowerBit});
    fields.back().require("addr", "upperBitPos", "lowerBitPos");
    build(seqType, points, values);
}

std::vector<std::int32_t> CBerRegisterSweepSeq::save() const {
    std::int32_t value = 0;
    meas.core.channelIcRegisterQ(fields[0].address, fields[0].upperBit, fields[0].lowerBit, &value);
    return {value};
}

void CBerRegisterSweepSeq::restore(const std::vector<std::int32_t>& saved) const {
    meas.core.channelIcRegister(fields[0].address, fields[0].upperBit, fields[0].lowerBit, saved[0]);
}

CBerMultipleRegisterSweepSeq::CBerMultipleRegisterSweepSeq(CTkr7300MeasBase& meas, std::int16_t seqType,
                                                           std::int16_t regPoints, const std::int32_t* addresses,
                                                           const std::int32_t* upperBits, const std::int32_t* lowerBits,
                                                           std::int16_t sweepPoints, const std::int32_t* values)
    : RegisterSweep(meas, MeasJobType::multipleRegisterSweep) {
    const std::int16_t mostFields = answer(meas.core, &Core::channelIcRegisterElementSizeMaxQ);
    if (mostFields < kFieldsForMultipleSweeps) kBerSource.raise(tkr7300_ERROR_NSUP_FUNC);
    requireWithin(kSweepTypes, seqType, "seqType", kBerSource);
    kBerSource.require(1 <= regPoints && regPoints <= mostFields, "regPoints");
    requireWithin(kSteps, sweepPoints, "sweepPoints", kBerSource);
    requireWithin(kValuesInAll, regPoints * sweepPoints, "regPoints * sweepPoints", kBerSource);
    for (std::int16_t i = 0; i < regPoints; ++i) {
        fields.push_back({addresses[i], upperBits[i], lowerBits[i]});
        fields.back().require("addr[]", "upperBitPos[i]", "lowerBitPos[i]");
    }
    addresses_.assign(addresses, addresses + regPoints);
    build(seqType, sweepPoints, values);
}

std::vector<std::int32_t> CBerMultipleRegisterSweepSeq::save() const {
    std::vector<std::int32_t> values(addresses_.size());
    meas.core.channelIcMultipleRegistersQ(static_cast<std::int32_t>(values.size()), addresses_.data(), values.data());
    return values;
}

void CBerMultipleRegisterSweepSeq::restore(const std::vector<std::int32_t>& saved) const {
    meas.core.channelIcMultipleRegisters(static_cast<std::int32_t>(saved.size()), addresses_.data(), saved.data());
}

} // namespace capi
