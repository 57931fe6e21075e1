// The module object as a whole: opening, reset and closing.
#include "modules/vmxt7163/module.h"

#include "modules/vmxt7163/statuses.h"
#include "platform/settings.h"

namespace modules::k7163 {

namespace {

constexpr std::uint16_t kModelCode = 0x28A;

template <typename T>
auto wordsAs(Form form) {
    return [form](const typename CSegList<T>::Segment& segment) {
        std::vector<std::uint32_t> words;
        for (T value : segment.values)
            words.push_back(toDspWord(form, value));
        return words;
    };
}

CSegList<double>::Rules times(int type, double shortest) {
    return {.type = type, .allowed = within(shortest, kMostDelay), .encode = wordsAs<double>(Form::nanoseconds)};
}

SegmentTexts textsOf(const std::string& kind) {
    return {.define = kind + "(); ",
            .redefine = kind + "_redef(); ",
            .query = kind + "_Q(); ",
            .remove = kind + "_del(); "};
}

} // namespace

CVmxt7163::CVmxt7163(const char* resource, std::uint16_t idQuery, std::uint16_t reset)
    : CVmxt716x(kModelCode, resource, idQuery != 0, {platform::QueueOrder::latestFirst, kErrorTable}, kReturnCodes),
      maxBitRate_(isRevisionC() ? kHighestBitRateOfRevisionC : kHighestBitRate),
      bitRateSegments(
          textsOf("seq_seg_chan_bit_rate"), errors_,
          {.type = 1, .allowed = within(kLowestBitRate, maxBitRate_), .encode = wordsAs<double>(Form::real)}, store_),
      dataSegments(textsOf("seq_seg_data"), errors_,
                   {.type = 2,
                    .allowed = within<std::int16_t>(1, kDataSegments),
                    .encode = wordsAs<std::int16_t>(Form::integer)},
                   store_),
      gateDelaySegments(textsOf("seq_seg_gate_del"), errors_, times(3, 0), store_),
      gateApertureSegments(textsOf("seq_seg_gate_aper"), errors_, times(4, kLeastAperture), store_),
      dataDelaySegments(textsOf("seq_seg_data_del"), errors_, times(5, 0), store_),
      dataApertureSegments(textsOf("seq_seg_data_aper"), errors_, times(6, kLeastAperture), store_),
      seqSet_({.sequences = 64},
              {&bitRateSegments.list, &dataSegments.list, &gateDelaySegments.list, &gateApertureSegments.list,
               &dataDelaySegments.list, &dataApertureSegments.list},
              store_) {
    trigger_.setAbort([this] { dsp_.abortOwn(); });
    trigger_.setRestartFailed([this](platform::Status status) { errors_.recordUnattended(status, "init_cont();"); });
    dsp_.dspOpen();
    if (reset != 0) this->reset();
}

void CVmxt7163::close() {
    CVmxt716x::close();
    try {
        abort();
    } catch (const platform::Failure&) {
        // The session ends all the same.
    }
}

void CVmxt7163::reset() {
    trigger_.initCont(false);
    dsp_.dspAbort(); // whoever's output it is, or a command that hangs
    trigger_.abor(); // whoever waits for the output goes on
    isInitiated_ = false;
    isFreeRunning_ = false;
    seqSet_.deleteSeqAll();
    bitRateSegments.list.deleteSegAll();
    dataSegments.list.deleteSegAll();
    gateDelaySegments.list.deleteSegAll();
    gateApertureSegments.list.deleteSegAll();
    dataDelaySegments.list.deleteSegAll();
    dataApertureSegments.list.deleteSegAll();

    const CDspCore::Hold held = dsp_.hold();
    dsp_.dspReset();
    blockPatternHandle_ = 0;
    if (!isRevisionC()) port_.run(loadCalData);
    dsp_.chkFWRevision(platform::kDriverRevision, 7);
    port_.run(makeExistPattern);
    port_.forgetKept();

    port_.setDefaults({&clocRefSour});
    chan_bit_rate_imm(chanBitRateImm.atReset()[0]);
    port_.setDefaults({&selDcBus, &clocOutSour, &repPatt, &chirPatt, &pranPatt});
    block_patt(4, "0101");
    port_.setDefaults({&selPatt, &prePatt, &preDataPol, &postDataPol, &trigSour, &gateDel, &gateAper, &gateDest,
                       &dataDel, &dataAper});
    data_del_offset(0);
    data_aper_offset(0);
    port_.setDefaults({&gateContMode, &segLoopMode, &writeDataPolMode});
    triggerCount_ = 1;
}

void CVmxt7163::setErrorCallback(CErrorSys::Callback callback, void* userData) {
    if (callback != errors_.errorCallback()) CVmxt716x::setErrorCallback(callback, userData);
}

std::int32_t CVmxt7163::takeCount(CDspExecParam& list, std::int32_t most, const Command& command) {
    auto count = list.popReturnValue<std::int32_t>();
    if (count < 0 || count > most) errorReport(kHardwareError, command.failure);
    return count;
}

} // namespace modules::k7163
