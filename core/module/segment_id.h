// What the core knows of the hardware segments and sequences that it defined in the module drivers. A segment
// identifier keeps the driver's handle and the values last programmed, so that a module class defines a segment
// again only when something changed:
//
//     if (id.update(values)) { ...define or redefine the segment...; id.setValid(); }
#pragma once

#include "core/drivers/instruments.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

namespace core {

/// The permitted range of a value and its default. A range whose ends are equal restricts nothing.
template <typename T>
struct CTestSegParamInfo {
    T min;
    T max;
    T def;

    T clipData(T value) const { return min == max ? value : std::min(std::max(value, min), max); }
    T defData() const { return def; }

    /// A range whose default is 0, moved into it.
    static CTestSegParamInfo within(T min, T max) {
        T def = std::max(min, T{0});
        return {min, max, std::min(def, max)};
    }
};

/// One kind of value in a segment of one module. Most hold one list of values; some hold several under one handle.
template <typename T>
class CTestSegId {
public:
    explicit CTestSegId(std::vector<CTestSegParamInfo<T>> ranges)
        : ranges_(std::move(ranges)), stored_(ranges_.size()) {}
    CTestSegId(const CTestSegId&) = delete;
    CTestSegId& operator=(const CTestSegId&) = delete;

    /// The driver's handle of the segment; 0 as long as none is defined. The module classes set it.
    std::uint32_t driverId = 0;

    T clipData(T value) const { return clipData(0, value); }
    T clipData(std::size_t list, T value) const {
        return list < ranges_.size() ? ranges_[list].clipData(value) : value;
    }
    T defData(std::size_t list = 0) const { return list < ranges_.size() ? ranges_[list].defData() : T{0}; }

    /// Whether the segment must be programmed. Values are kept only once there is a segment, so the first
    /// definition keeps none; calling again as soon as driverId is set keeps them at once.
    bool update(std::span<const T> values) { return update(0, values); }
    bool update(std::size_t list, std::span<const T> values) {
        std::vector<T>& stored = stored_.at(list);
        if (driverId == 0) {
            stored.clear();
            valid_ = false;
        } else if (!std::ranges::equal(stored, values)) {
            stored.assign(values.begin(), values.end());
            valid_ = false;
        }
        return !valid_;
    }

    /// Some segments hold one number beside their values that says how to read them: the unit of the sense stimulus,
    /// the registers for each point. Another one is a change, too.
    void updateForm(std::int16_t form) {
        if (std::exchange(form_, form) != form) valid_ = false;
    }

    /// The driver has taken the values.
    void setValid() { valid_ = true; }
    /// The driver must take them again although they are the same: what they name has changed.
    void setInvalid() { valid_ = false; }

private:
    std::vector<CTestSegParamInfo<T>> ranges_;
    std::vector<std::vector<T>> stored_; // one list for each range
    std::int16_t form_ = 0;
    bool valid_ = false;
};

/// A hardware sequence of one module.
struct CTestSeqId {
    std::uint32_t driverId = 0;  // the driver's handle, 0 for none
    std::int32_t pointCount = 0; // measurement points; 0: the module takes no part
    std::int16_t spectrum = 0;   // not 0: the module runs freely, or measures a spectrum instead of a level
};

/// The hardware sequences of one test sequence.
class CTestSequenceId {
public:
    CTestSequenceId() = default;
    CTestSequenceId(const CTestSequenceId&) = delete;
    CTestSequenceId& operator=(const CTestSequenceId&) = delete;

    CTestSeqId& operator[](ModuleSeqTypeList kind) { return ids_.at(static_cast<std::size_t>(kind)); }
    const CTestSeqId& operator[](ModuleSeqTypeList kind) const { return ids_.at(static_cast<std::size_t>(kind)); }

private:
    std::array<CTestSeqId, kModuleSeqTypes> ids_;
};

// The segment identifiers of each module: minimum, maximum, default. Times in seconds, rates in bit/s.

struct CTrigSegId {
    CTestSegId<std::int32_t> trigInt{{{-1000000, 128, 1}}};
    CTestSegId<std::int16_t> trigPat{{{0, 0, 0}}};
};

struct CHeadPosSegId {
    CTestSegId<double> headPos{{{0.0, 0.0, 0.0}}};
};

struct CWritCurrSegId {
    CWritCurrSegId() = default;
    CWritCurrSegId(double min, double max) : writCurr({CTestSegParamInfo<double>::within(min, max)}) {}

    CTestSegId<double> writCurr{{{0.0, 0.0, 0.0}}};
};

struct CSensCurrSegId {
    CSensCurrSegId() = default;
    CSensCurrSegId(double min, double max) : sensCurr({CTestSegParamInfo<double>::within(min, max)}) {}

    CTestSegId<double> sensCurr{{{0.0, 0.0, 0.0}}};
};

struct CBncSegId {
    CTestSegId<double> bnc{{{0.0, 0.025, 0.0}, {1e-7, 0.025, 1e-7}}}; // delay, width
};

struct CDatGenSegId {
    CDatGenSegId() = default;
    CDatGenSegId(double bitRateMin, double bitRateMax)
        : bitRate({CTestSegParamInfo<double>::within(bitRateMin, bitRateMax)}) {}

    CTestSegId<std::int16_t> datPat{{{0, 0, 0}}};
    CTestSegId<double> bitRate{{{0.0, 0.0, 2e6}}};
    CTestSegId<double> precVal0{{{0.0, 0.0, -2e-9}}};
    CTestSegId<double> precVal1{{{0.0, 0.0, -2e-9}}};
    CTestSegId<double> precVal2{{{0.0, 0.0, -2e-9}}};
    CTestSegId<double> precVal3{{{0.0, 0.0, -2e-9}}};
    CTestSegId<double> gateDel{{{0.0, 0.025, 0.0}}};
    CTestSegId<double> dataDel{{{0.0, 0.025, 0.0}}};
    CTestSegId<double> gateAper{{{1e-7, 0.026, 1e-7}}};
    CTestSegId<double> dataAper{{{1e-7, 0.026, 1e-7}}};
};

struct CParamSegId {
    CParamSegId() = default;
    CParamSegId(double bitRateMin, double bitRateMax, std::int16_t repPerMin, std::int16_t repPerMax, double rangeMin,
                double rangeMax, double trigDelMin, double trigDelMax, double aperMin, double aperMax)
        : repPer({CTestSegParamInfo<std::int16_t>::within(repPerMin, repPerMax)}),
          bitRate({CTestSegParamInfo<double>::within(bitRateMin, bitRateMax)}),
          range({CTestSegParamInfo<double>::within(rangeMin, rangeMax)}),
          trigDel({CTestSegParamInfo<double>::within(trigDelMin, trigDelMax)}),
          aper({CTestSegParamInfo<double>::within(aperMin, aperMax)}) {}

    CTestSegId<std::int16_t> repPer{{{1, 128, 1}}};
    CTestSegId<double> bitRate{{{0.0, 0.0, 4e6}}};
    CTestSegId<std::int16_t> measPar{{{0, 2, 0}}};
    CTestSegId<double> range{{{0.08, 0.8, 0.08}}}; // volts
    CTestSegId<double> trigDel{{{0.0, 0.025, 0.0}}};
    CTestSegId<double> aper{{{5e-6, 0.025, 5e-6}}};
};

struct CBertSegId {
    CBertSegId() = default;
    CBertSegId(std::int32_t addrMin, std::int32_t addrMax, std::int32_t bitMin, std::int32_t bitMax,
               std::int32_t valueMin, std::int32_t valueMax)
        : regs({{addrMin, addrMax, -1}, {bitMin, bitMax, 0}, {bitMin, bitMax, 0}, {valueMin, valueMax, 0}}) {}

    CTestSegId<std::int16_t> oper{{{1, 3, 1}}};
    CTestSegId<std::int16_t> dataSeg{{{0, 0, 0}}};
    /// Address, most significant bit, least significant bit and value of read channel registers.
    CTestSegId<std::int32_t> regs{{{0, 0, -1}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}}};
    CTestSegId<double> extWritGateDel{{{1.25e-7, 0.025, 1.25e-7}}};
    CTestSegId<double> extWritGateAper{{{1e-6, 0.025, 1e-6}}};
};

// These instruments keep no values for a segment.
struct CDsoSegId {};
struct CSaSegId {};
struct CDualCounSegId {};
struct COptSaSegId {};

} // namespace core
