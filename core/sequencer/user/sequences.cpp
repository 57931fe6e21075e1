#include "core/sequencer/user/sequences.h"

#include "core/sequencer/user/lookup.h"

#include <unistd.h>

#include <cerrno>
#include <sstream>
#include <string_view>

namespace core {
namespace {

std::uint32_t handleOf(const CTestObjectHndl* object) { return object ? object->qryObjHndl() : 0; }

void writeAll(int descriptor, std::string_view text) {
    while (!text.empty()) {
        const auto written = ::write(descriptor, text.data(), text.size());
        if (written > 0)
            text.remove_prefix(written);
        else if (written == 0 || errno != EINTR)
            return;
    }
}

} // namespace

void UserSequences::createSequence(std::int16_t sectors, std::uint32_t* sequence) {
    kSequencerSource.require(1 <= sectors && sectors <= kMaxSectors);
    context_.abort();
    *sequence = handleOf(new CTestSequence(&context_.environment, sectors));
}

void UserSequences::deleteSequence(std::uint32_t sequence) {
    context_.endRun();
    delete &getTestSequence(context_, sequence);
}

void UserSequences::createSegment(std::int16_t loops, std::uint32_t* segment) {
    context_.abort();
    *segment = handleOf(new CTestSegment(&context_.environment, loops));
}

void UserSequences::deleteSegment(std::uint32_t segment) {
    context_.abort();
    const CTestSegment& object = getTestSegment(context_, segment);
    if (object.isUsed()) kSequencerSource.raise(tkr7300_ERROR_INV_SEG_HNDL);
    delete &object;
}

void UserSequences::addSegment(std::uint32_t sequence, std::uint32_t segment, std::uint32_t* segmentId) {
    context_.abort();
    CTestSequence& owner = getTestSequence(context_, sequence);
    *segmentId = handleOf(owner.addTestSegment(segment ? &getTestSegment(context_, segment) : nullptr));
}

void UserSequences::addPrimitive(std::uint32_t segment, std::uint32_t primitive, std::uint32_t* primitiveId) {
    context_.abort();
    CTestSegment& owner = getTestSegment(context_, segment);
    *primitiveId = handleOf(owner.addTestPrimitive(primitive ? &getTestPrimitive(context_, primitive) : nullptr));
}

void UserSequences::setupSequence(std::uint32_t sequence) {
    context_.endRun();
    getTestSequence(context_, sequence).setup();
}

void UserSequences::freeSequence(std::uint32_t sequence) {
    context_.endRun();
    getTestSequence(context_, sequence).free();
}

void UserSequences::executeSequence(std::uint32_t sequence, bool) {
    context_.endRun();
    CTestSequence& object = getTestSequence(context_, sequence);
    context_.updateHeadRadius(); // a load may have moved the head
    context_.execute(object);
}

void UserSequences::printSequence(std::uint32_t fileDescriptor, std::uint32_t sequence) const {
    std::ostringstream text;
    getTestSequence(context_, sequence).print(text);
    writeAll(static_cast<int>(fileDescriptor), text.view());
}

} // namespace core
