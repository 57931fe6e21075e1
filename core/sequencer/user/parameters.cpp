#include "core/sequencer/user/parameters.h"

#include "core/errors/recovery.h"
#include "core/sequencer/user/lookup.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace core {
namespace {

constexpr TestParameterType kRegisters = TestParameterType::registers;
constexpr TestOperation kAny = TestOperation::any;
constexpr std::int16_t kMostFields = 16;

int fieldsOf(const ParameterSet& owner) { return owner.qryTestParameterElemCoun(kRegisters); }

/// Mode and element size say how the value is meant: if it is refused, the old one keeps its own.
template <typename... Value>
void setParameter(ParameterSet& owner, TestParameterType type, bool absolute, int fields, const Value&... value) {
    const bool oldMode = owner.qryTestParameterMode(type);
    const int oldFields = owner.qryTestParameterElemCoun(type);
    owner.setTestParameterMode(type, absolute);
    owner.setTestParameterElemCoun(type, fields);
    undoingOnFailure([&] { owner.setTestParameter(type, value...); },
                     [&] {
                         owner.setTestParameterMode(type, oldMode);
                         owner.setTestParameterElemCoun(type, oldFields);
                     });
}

void copyLists(const std::vector<CBertRegElem>& elements, int fields, std::int16_t* count, std::int32_t* addresses,
               std::int32_t* highBits, std::int32_t* lowBits, std::int32_t* values) {
    if (elements.empty()) return;
    const RegisterLists lists(elements, fields);
    *count = static_cast<std::int16_t>(fields);
    std::ranges::copy(lists.addresses, addresses);
    std::ranges::copy(lists.highBits, highBits);
    std::ranges::copy(lists.lowBits, lowBits);
    std::ranges::copy(lists.values, values);
}

} // namespace

CTestSegment& UserParameters::idleSegment(std::uint32_t handle) {
    context_.abort();
    return getTestSegment(context_, handle);
}

CTestPrimitive& UserParameters::idlePrimitive(std::uint32_t handle) {
    context_.abort();
    return getTestPrimitive(context_, handle);
}

void UserParameters::segParam(std::uint32_t segment, std::int16_t code, double value) {
    idleSegment(segment).setTestParameter(parameterTypeOf(code), value);
}

void UserParameters::segSweepParam(std::uint32_t segment, std::int16_t code, double start, double stop) {
    idleSegment(segment).setTestParameter(parameterTypeOf(code), start, stop);
}

void UserParameters::segListParam(std::uint32_t segment, std::int16_t code, std::int16_t count, const double* values) {
    idleSegment(segment).setTestParameter(parameterTypeOf(code), int{count}, values);
}

void UserParameters::segParamPoin(std::uint32_t segment, std::int16_t loops) {
    idleSegment(segment).setNumOfLoop(loops);
}

std::int16_t UserParameters::segParamPoinQ(std::uint32_t segment) const {
    return pointCount(getTestSegment(context_, segment).qryNumOfLoop());
}

void UserParameters::segParamQ(std::uint32_t segment, std::int16_t code, double* values) const {
    std::ranges::copy(getTestSegment(context_, segment).qryTestParameterList(parameterTypeOf(code)), values);
}

void UserParameters::prmParam(std::uint32_t handle, std::int16_t code, double value, bool absolute) {
    CTestPrimitive& primitive = idlePrimitive(handle);
    setParameter(primitive, parameterTypeOf(code), absolute, 1, value);
}

std::int16_t UserParameters::prmParamPoinQ(std::uint32_t primitive, std::int16_t sectors) const {
    return pointCount(getTestPrimitive(context_, primitive).qryTestParameterListLen(sectors, kAny, nullptr));
}

void UserParameters::prmParamQ(std::uint32_t handle, std::int16_t code, std::int16_t sectors, double* values) const {
    const CTestPrimitive& primitive = getTestPrimitive(context_, handle);
    std::ranges::copy(primitive.qryTestParameterList(parameterTypeOf(code), sectors, kAny, nullptr, 0.0), values);
}

std::int16_t UserParameters::testParamPoinQ(std::uint32_t handle, std::uint32_t segmentId) const {
    const CTestSequence& sequence = getTestSequence(context_, handle);
    return pointCount(
        segmentOf(context_, sequence, segmentId).qryTestListLen(sequence.qryNumOfSector(), kAny, nullptr));
}

void UserParameters::testParamQ(std::uint32_t handle, std::uint32_t segmentId, std::int16_t code,
                                double* values) const {
    const CTestSequence& sequence = getTestSequence(context_, handle);
    const CTestSegment& segment = segmentOf(context_, sequence, segmentId);
    std::ranges::copy(segment.qryTestList(parameterTypeOf(code), sequence.qryNumOfSector(), kAny, nullptr), values);
}

CBertRegElem UserParameters::elementOf(std::int16_t count, List addresses, List highBits, List lowBits,
                                       List values) const {
    kSequencerSource.require(1 <= count && count <= std::min(kMostFields, context_.system.qryBertRegElemCounMax()));
    CBertRegElem element(count);
    for (std::size_t field = 0; field < element.size(); ++field)
        element[field] = {addresses[field], highBits[field], lowBits[field], values[field]};
    return element;
}

void UserParameters::segSweepRegParam(std::uint32_t handle, std::int16_t count, List addresses, List highBits,
                                      List lowBits, List startValues, List stopValues) {
    CTestSegment& segment = idleSegment(handle);
    setParameter(segment, kRegisters, true, count, elementOf(count, addresses, highBits, lowBits, startValues),
                 elementOf(count, addresses, highBits, lowBits, stopValues));
}

void UserParameters::segListRegParam(std::uint32_t handle, std::int16_t length, std::int16_t count, List addresses,
                                     List highBits, List lowBits, List values) {
    CTestSegment& segment = idleSegment(handle);
    kSequencerSource.require(length >= 1);
    std::vector<CBertRegElem> elements;
    for (int point = 0, at = 0; point < length; ++point, at += count)
        elements.push_back(elementOf(count, addresses + at, highBits + at, lowBits + at, values + at));
    setParameter(segment, kRegisters, true, count, int{length}, std::as_const(elements).data());
}

void UserParameters::prmRegParam(std::uint32_t handle, std::int16_t count, List addresses, List highBits, List lowBits,
                                 List values, bool absolute) {
    CTestPrimitive& primitive = idlePrimitive(handle);
    setParameter(primitive, kRegisters, absolute, count, elementOf(count, addresses, highBits, lowBits, values));
}

std::int16_t UserParameters::segRegParamPoinQ(std::uint32_t segment) const {
    return pointCount(segParamPoinQ(segment) * fieldsOf(getTestSegment(context_, segment)));
}

std::int16_t UserParameters::prmRegParamPoinQ(std::uint32_t primitive) const {
    return pointCount(prmParamPoinQ(primitive, 1) * fieldsOf(getTestPrimitive(context_, primitive)));
}

std::int16_t UserParameters::testRegParamPoinQ(std::uint32_t sequence, std::uint32_t segmentId) const {
    const int points = testParamPoinQ(sequence, segmentId);
    return pointCount(points * getTestSegmentList(context_, segmentId).member()->qryRegistersPerPoint());
}

void UserParameters::segRegParamQ(std::uint32_t handle, std::int16_t* count, ListOut addresses, ListOut highBits,
                                  ListOut lowBits, ListOut values) const {
    const CTestSegment& segment = getTestSegment(context_, handle);
    if (segment.qryNumOfLoop() < 1) return;
    copyLists(segment.qryTestRegisterList(), fieldsOf(segment), count, addresses, highBits, lowBits, values);
}

void UserParameters::prmRegParamQ(std::uint32_t handle, std::int16_t* count, ListOut addresses, ListOut highBits,
                                  ListOut lowBits, ListOut values) const {
    const CTestPrimitive& primitive = getTestPrimitive(context_, handle);
    copyLists(primitive.qryTestRegisterList(1, kAny, nullptr, CBertRegElem()), fieldsOf(primitive), count, addresses,
              highBits, lowBits, values);
}

void UserParameters::testRegParamQ(std::uint32_t handle, std::uint32_t segmentId, std::int16_t* count,
                                   ListOut addresses, ListOut highBits, ListOut lowBits, ListOut values) const {
    const CTestSequence& sequence = getTestSequence(context_, handle);
    const CTestSegment& segment = segmentOf(context_, sequence, segmentId);
    if (testParamPoinQ(handle, segmentId) < 1) return;
    copyLists(segment.qryTestRegisterList(sequence.qryNumOfSector(), kAny, nullptr), segment.qryRegistersPerPoint(),
              count, addresses, highBits, lowBits, values);
}

} // namespace core
