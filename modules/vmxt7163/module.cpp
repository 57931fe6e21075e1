// The module object as a whole: opening, reset, closing, and the commands of a few numbers.
#include "modules/vmxt7163/module.h"

#include "modules/vmxt7163/statuses.h"
#include "platform/settings.h"

#include <cmath>

namespace modules::k7163 {

using platform::Status;

namespace {

constexpr std::uint16_t kModelCode = 0x28A;

std::uint32_t toWord(Form form, double value) {
    if (form == Form::real) return toDspWord(value);
    if (form == Form::nanoseconds) value = std::floor(value * 1e9 + 0.5);
    return toDspWord(static_cast<std::int64_t>(value));
}

double fromWord(Form form, std::uint32_t word) {
    if (form == Form::real) return fromDspWord<double>(word);
    return fromDspWord<std::int32_t>(word) * (form == Form::nanoseconds ? 1e-9 : 1);
}

template <typename T>
auto wordsAs(Form form) {
    return [form](const typename CSegList<T>::Segment& segment) {
        std::vector<std::uint32_t> words;
        for (T value : segment.values)
            words.push_back(toWord(form, value));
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
    : CVmxt716x(kModelCode, resource, idQuery != 0, CErrorSys::Order::latestFirst, kReturnCodes),
      maxBitRate_(isRevisionC() ? kHighestBitRateOfRevisionC : kHighestBitRate),
      bitRateSegments(
          textsOf("seq_seg_chan_bit_rate"), errors_,
          {.type = 1, .allowed = within(kLowestBitRate, maxBitRate_), .encode = wordsAs<double>(Form::real)}, store_),
      dataSegments(textsOf("seq_seg_data"), errors_,
                   {.type = 2, .allowed = within<std::int16_t>(1, 256), .encode = wordsAs<std::int16_t>(Form::integer)},
                   store_),
      gateDelaySegments(textsOf("seq_seg_gate_del"), errors_, times(3, 0), store_),
      gateApertureSegments(textsOf("seq_seg_gate_aper"), errors_, times(4, kLeastAperture), store_),
      dataDelaySegments(textsOf("seq_seg_data_del"), errors_, times(5, 0), store_),
      dataApertureSegments(textsOf("seq_seg_data_aper"), errors_, times(6, kLeastAperture), store_),
      seqSet_({.sequences = 64},
              {&bitRateSegments.list, &dataSegments.list, &gateDelaySegments.list, &gateApertureSegments.list,
               &dataDelaySegments.list, &dataApertureSegments.list},
              store_) {
    dsp_.dspOpen();
    if (reset != 0) this->reset();
}

void CVmxt7163::close() {
    CVmxt716x::close();
    try {
        abort();
    } catch (const DriverError&) {
        // Recorded; the session ends all the same.
    }
}

void CVmxt7163::reset() {
    trigger_.initCont(false);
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

    dsp_.dspReset();
    blockPatternHandle_ = 0;
    if (!isRevisionC()) run(loadCalData);
    dsp_.chkFWRevision(platform::kDriverRevision, 7);
    run(makeExistPattern);
    kept_.clear();

    auto sendDefaults = [this](std::initializer_list<const Command*> commands) {
        for (const Command* command : commands)
            set(*command, command->atReset());
    };
    sendDefaults({&clocRefSour});
    chan_bit_rate_imm(chanBitRateImm.atReset()[0]);
    sendDefaults({&selDcBus, &clocOutSour, &repPatt, &chirPatt, &pranPatt});
    block_patt(4, "0101");
    sendDefaults({&selPatt, &prePatt, &preDataPol, &postDataPol, &trigSour, &gateDel, &gateAper, &gateDest, &dataDel,
                  &dataAper});
    data_del_offset(0);
    data_aper_offset(0);
    sendDefaults({&gateContMode, &segLoopMode, &writeDataPolMode});
    triggerCount_ = 1;
}

std::string CVmxt7163::error_message(Status status) const {
    std::string_view text = textOf(kErrorTable, status);
    return text.empty() ? CErrorSys::error_message(status) : std::string(text);
}

void CVmxt7163::set_error_callback(CErrorSys::Callback callback, void* userData) {
    if (callback != errors_.errorCallback()) setErrorCallback(callback, userData);
}

void CVmxt7163::checkRange(const Command& command, const Values& values) {
    for (std::size_t i = 0; i < command.count(); ++i) {
        const Number& parameter = command.parameters[i];
        if (parameter.allows(values[i])) continue;
        std::string text = parameter.outside ? parameter.outside : command.failure;
        if (auto place = text.find("%d"); place != std::string::npos)
            text.replace(place, 2, std::to_string(static_cast<std::int32_t>(values[i])));
        errorReport(driver_status::kOutOfRange, text);
    }
}

CDspExecParam CVmxt7163::send(const Command& command, const Values& values, std::span<const std::uint32_t> words) {
    CDspExecParam list(dsp_);
    if (command.number.operation != 0) list.pushParam(command.number.operation);
    for (std::size_t i = 0; i < command.count(); ++i)
        list.pushParam(toWord(command.parameters[i].form, values[i]));
    check(list.pushWords(words).exec(command.number.command), command.failure);
    return list;
}

CDspExecParam CVmxt7163::run(const Command& command, Values values) {
    checkRange(command, values);
    return send(command, values);
}

void CVmxt7163::set(const Command& command, Values values) {
    run(command, values);
    keep(command, values);
}

Values CVmxt7163::query(const Command& command) {
    if (command.query == 0) return kept(command);
    CDspExecParam list = ask(command, {});
    return takeValues(list, command);
}

CDspExecParam CVmxt7163::ask(const Command& command, std::span<const std::uint32_t> words) {
    std::string text = command.failure;
    text.insert(text.find('('), "_Q");
    CDspExecParam list(dsp_);
    check(list.pushWords(words).exec(command.query), text);
    return list;
}

Values CVmxt7163::takeValues(CDspExecParam& list, const Command& command) {
    Values values{};
    for (std::size_t i = 0; i < command.count(); ++i)
        values[i] = fromWord(command.parameters[i].form, list.popReturnValue<std::uint32_t>());
    return values;
}

std::int32_t CVmxt7163::takeCount(CDspExecParam& list, std::int32_t most, const Command& command) {
    auto count = list.popReturnValue<std::int32_t>();
    if (count < 0 || count > most) errorReport(kHardwareError, command.failure);
    return count;
}

Values CVmxt7163::kept(const Command& command) const {
    auto found = kept_.find(command.number.command);
    return found == kept_.end() ? command.atReset() : found->second;
}

} // namespace modules::k7163
