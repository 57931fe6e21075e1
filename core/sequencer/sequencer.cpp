#include "core/sequencer/sequencer.h"

#include "core/errors/recovery.h"
#include "core/sequencer/register_field.h"

namespace core {
namespace {

using ObjectType = CTestObjectHndl::ObjectType;

// What the modules report of a head amplifier that changed.
constexpr std::int32_t kGainChanged = 0x01;
constexpr std::int32_t kRangesChanged = 0x20;

constexpr double kLongestWait = 4e6; // seconds; as milliseconds they still fit 32 bits

} // namespace

void CTkr7300Seq::init() {
    context.environment.init(&context.system, &context.run);
    position.readLimits();
    precompensation.init();
    context.environment.getRegisterInfo().setMinMax({CBertRegParam{}}, {kLargestRegisterField});
}

void CTkr7300Seq::reset() {
    abort();
    context.environment.reset();
    patterns.create();
    bertPatterns.create();
    write.reset();
    position.readLimits();
    headAmp.forgetInfoFile();
    context.system.setUpdateHeadAmpInfoCallback(
        [](std::int32_t changes, void* self) { static_cast<CTkr7300Seq*>(self)->updateHeadAmp(changes); }, this);
}

void CTkr7300Seq::close() {
    abort();
    context.system.setUpdateHeadAmpInfoCallback(nullptr, nullptr);
    FirstError first;
    first.attempt([&] { deleteUserObjects(); });
    first.attempt([&] { patterns.destroy(); });
    first.attempt([&] { bertPatterns.destroy(); });
    first.raise();
}

void CTkr7300Seq::wai(double seconds) {
    kInterfaceSource.require(seconds <= kLongestWait);
    context.run.wai(seconds < 0 ? CSeqThread::kNoLimit : static_cast<std::uint32_t>(seconds * 1000 + 0.1));
}

void CTkr7300Seq::checkLastSequenceStatus() {
    abort();
    context.run.checkLastSequenceStatus();
}

void CTkr7300Seq::updateHeadAmp(std::int32_t changes) {
    if (changes == 0) return;
    abort();
    if (changes & kGainChanged) context.updateAmpGain();
    if (changes & kRangesChanged) write.followHeadAmp();
}

// Each kind holds on to the next.
void CTkr7300Seq::deleteUserObjects() {
    for (const ObjectType type : {ObjectType::sequence, ObjectType::segment, ObjectType::primitive, ObjectType::module})
        context.environment.deleteAll(type);
}

} // namespace core
