// The module object as a whole: opening, reset, closing, and the settings of one number.
#include "modules/vmxt7167/module.h"

#include "modules/vmxt7167/statuses.h"
#include "platform/settings.h"

namespace modules::k7167 {

using platform::Status;

namespace {

constexpr std::uint16_t kModelCode = 0x26D;

template <typename T>
std::vector<std::uint32_t> asWords(const typename CSegList<T>::Segment& segment) {
    std::vector<std::uint32_t> words;
    for (const T& value : segment.values)
        words.push_back(toDspWord(value));
    return words;
}

/// Pairs of address and field, and at the end how many pairs belong to a point.
std::vector<std::uint32_t> registerWords(const CSegList<CVmxt7167::RegisterEntry>::Segment& segment) {
    std::vector<std::uint32_t> words;
    for (const auto& entry : segment.values)
        words.insert(words.end(), {toDspWord(entry.address), entry.field});
    words.push_back(toDspWord(segment.mode));
    return words;
}

SegmentTexts textsOf(const std::string& kind) {
    auto in = [&](const char* operation) { return "in " + kind + operation + "()"; };
    return {.define = in("Def"), .redefine = in("Redef"), .query = in("Q"), .remove = in("Del")};
}

bool anyEntry(const CVmxt7167::RegisterEntry&) { return true; }

} // namespace

CVmxt7167::CVmxt7167(const char* resource, std::uint16_t idQuery, std::uint16_t reset)
    : CVmxt716x(kModelCode, resource, idQuery != 0, {platform::QueueOrder::oldestFirst, kErrorTable}, kReturnCodes),
      operSegList(textsOf("seqSegOper"), errors_,
                  {.type = 1, .allowed = within<std::int16_t>(1, 4), .encode = asWords<std::int16_t>}, store_),
      dataSegList(textsOf("seqSegDataSeg"), errors_,
                  {.type = 2, .allowed = within<std::int16_t>(0, 3), .encode = asWords<std::int16_t>}, store_),
      readChanRegSegList(textsOf("seqSegReadChanReg"), errors_,
                         {.type = 3, .allowed = anyEntry, .encode = registerWords}, store_),
      extWritGateDelSegList(textsOf("seqSegExtWritGateDel"), errors_,
                            {.type = 4, .allowed = within(1.25e-7, 0.025), .encode = asWords<double>}, store_),
      extWritGateAperSegList(textsOf("seqSegExtWritGateAper"), errors_,
                             {.type = 5, .allowed = within(1e-6, 0.025), .encode = asWords<double>}, store_),
      seqSet_({.sequences = 32},
              {&operSegList.list, &dataSegList.list, &readChanRegSegList.list, &extWritGateDelSegList.list,
               &extWritGateAperSegList.list},
              store_) {
    updateFilePath();
    dsp_.dspOpen();
    if (reset != 0) this->reset();
}

void CVmxt7167::close() {
    CVmxt716x::close();
    freeReadChanRegs(); // other calls may still be running, so nothing else changes here
}

void CVmxt7167::reset() {
    trigger_.abor(); // the module may be measuring, or stuck in a command
    seqSet_.deleteSeqAll();
    operSegList.list.deleteSegAll();
    dataSegList.list.deleteSegAll();
    readChanRegSegList.list.deleteSegAll();
    extWritGateDelSegList.list.deleteSegAll();
    extWritGateAperSegList.list.deleteSegAll();

    dsp_.dspReset();
    dsp_.chkFWRevision(platform::kDriverRevision, 7);
    memTestTimeoutVal_ = 30;
    loadProdInfo();
    loadReadChanBdInfo();

    auto sendDefaults = [this](std::span<const Setting* const> settings) {
        for (const Setting* setting : settings)
            set(*setting, setting->atReset);
    };
    sendDefaults(kGatesAtReset);
    for (std::int16_t segment = 0; segment < 4; ++segment)
        segCle(segment);

    // Patterns stay as the module has them until the definition is applied.
    const std::int32_t bits = query(k7167::byteLeng);
    if (!k7167::byteLeng.allows(bits)) errorReport(kDataCorrupt, k7167::byteLeng.queryFailure);
    byteLengVal_ = static_cast<std::int16_t>(bits);
    prePattVal_ = prePattQ();
    firstSyncPattVal_ = syncMark(kFirstSync);

    sendDefaults(kSectorsAtReset);
    userSyncPatt(0, 0, 0);
    sendDefaults(kCountingAtReset);
    sendDefaults(kTriggersAtReset);

    loadReadChanInfoFile();
    updateReadChanInfo();
}

std::string CVmxt7167::place(int line) { return ".\\vmxt7167.cpp (" + std::to_string(line) + ")"; }

/// Texts that name their function stand for themselves.
void CVmxt7167::refuse(std::string_view refusal, int line) {
    std::string text(refusal);
    if (!refusal.starts_with("in ")) text.append(" ").append(place(line));
    errorReport(driver_status::kOutOfRange, text);
}

void CVmxt7167::set(const Setting& setting, double value) {
    if (!setting.allows(value)) refuse(setting.refusal, setting.line);
    std::uint32_t word = setting.isKept() ? toDspWord(value) : toDspWord(static_cast<std::int64_t>(value));
    exec(setting.command, setting.failure ? setting.failure : place(setting.line), word);
    if (setting.isKept()) kept_[setting.command] = value;
}

std::int32_t CVmxt7167::query(const Setting& setting) {
    return exec(setting.query, setting.queryFailure).popReturnValue<std::int32_t>();
}

double CVmxt7167::kept(const Setting& setting) const {
    auto found = kept_.find(setting.command);
    return found == kept_.end() ? setting.atReset : found->second;
}

void CVmxt7167::burstThr(std::int16_t length, std::int16_t flag) {
    require(burstLengThr.allows(length));
    require(burstFlagThr.allows(flag));
    set(burstLengThr, length);
    set(burstFlagThr, flag);
}

void CVmxt7167::sectStat(std::int16_t sector, std::uint16_t state) {
    require(0 <= sector && sector <= 1023);
    exec(370, "in sectStat()", sector, state);
}

std::uint16_t CVmxt7167::sectStatQ(std::int16_t sector) {
    require(0 <= sector && sector <= 1023);
    return exec(371, "in sectStatQ()", sector).popReturnValue<std::uint16_t>();
}

std::int32_t CVmxt7167::sectByteCounQ() { return exec(302, "in sectByteCounQ()").popReturnValue<std::int32_t>(); }

} // namespace modules::k7167
