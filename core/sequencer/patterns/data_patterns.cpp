#include "core/sequencer/patterns/data_patterns.h"

namespace core {
namespace {

constexpr const ErrorSource& kSource = kSequencerSource;

constexpr Range kRepetitions{1, 50};
constexpr Range kPolynomials{3, 1023};
constexpr Range kUserBits{1, 130048};
constexpr Range kEraseTypes{0, kAcEraseType};
constexpr ModuleErasType kModuleEraseOfType[] = {ModuleErasType::dcNegative, ModuleErasType::dcPositive,
                                                 ModuleErasType::ac};

bool hasOwnBits(const CTestDataPattern& pattern) {
    return !pattern.isPatTypeContainer() && pattern.qryPatType() != TestDataPatternType::none;
}

} // namespace

// An optional pattern may stand for one that the members' own order would delete before it.
DataPatterns::~DataPatterns() {
    for (OwnedPattern& pattern : slots_)
        if (pattern && pattern->isPatTypeContainer()) pattern.reset();
}

OwnedPattern DataPatterns::make() const {
    return std::make_unique<CTestDataPattern>(&context_.environment, TestModule::dataGenerator);
}

void DataPatterns::create() {
    for (const std::int16_t number : kFixedSlots)
        slots_[number] = make();
    selected_ = make();
    selectedSlot_ = pattern::kIsolatedPulse;
    selected_->set(&slot(selectedSlot_));

    for (const std::size_t type : {2, 1, 0}) {
        eraseOfType_[type] = make();
        eraseOfType_[type]->setPatErase(kModuleEraseOfType[type]);
    }
    erase_ = make();
    context_.environment.erasFreq = 0.0; // none yet, so that the first frequency reaches the new pattern
}

// A pattern goes before the one that it stands for.
void DataPatterns::destroy() {
    FirstError errors;
    for (OwnedPattern& pattern : slots_)
        if (pattern && pattern->isPatTypeContainer()) discard(pattern, errors);
    discard(selected_, errors);
    for (OwnedPattern& pattern : slots_)
        discard(pattern, errors);
    discard(erase_, errors);
    for (OwnedPattern& pattern : eraseOfType_)
        discard(pattern, errors);
    errors.raise();
}

CTestDataPattern& DataPatterns::slot(std::int16_t number) const {
    kSource.require(0 <= number && number < pattern::kSlots);
    return existing(slots_[number]);
}

CTestDataPattern& DataPatterns::slotOrEraseOfType(std::int16_t code) const {
    const int type = code - pattern::kEraseOfType0;
    return kEraseTypes.holds(type) ? existing(eraseOfType_[type]) : slot(code);
}

CTestDataPattern& DataPatterns::byCode(std::int16_t code) const {
    if (code == pattern::kSelected) return existing(selected_);
    return code == pattern::kErase ? existing(erase_) : slotOrEraseOfType(code);
}

CTestDataPattern& DataPatterns::optional(std::int16_t number) const {
    kSource.require(isOptional(number));
    return slot(number);
}

CTestDataPattern& DataPatterns::ownOptional(std::int16_t number) const {
    kSource.require(!optional(number).isPatTypeContainer());
    return optional(number);
}

CTestDataPattern& DataPatterns::repetitiveSlot(std::int16_t number, Slots allowed) const {
    if (number == pattern::kRepetitive || (pattern::kRepetitive2 <= number && number <= pattern::kRepetitive4))
        return slot(number);
    kSource.require(allowed == Slots::alsoOptional);
    return ownOptional(number);
}

CTestDataPattern& DataPatterns::userSlot(std::int16_t number, Slots allowed) const {
    if (pattern::kUser <= number && number <= pattern::kLastUser) return slot(number);
    kSource.require(allowed == Slots::alsoOptional);
    return ownOptional(number);
}

CTestDataPattern& DataPatterns::slotWithUserBits(std::int16_t number) const {
    CTestDataPattern& pattern = userSlot(number, Slots::alsoOptional);
    if (pattern.qryPatType() != TestDataPatternType::user) kSource.raise(tkr7300_ERROR_PAT_MISMATCH);
    return pattern;
}

void DataPatterns::selectPattern(std::int16_t number) {
    CTestDataPattern& pattern = slot(number);
    kSource.require(!isOptional(number) || hasOwnBits(pattern));
    context_.abort();
    existing(selected_).set(&pattern);
    selectedSlot_ = number;
    followPeriod(pattern);
}

void DataPatterns::followPeriod(const CTestDataPattern& pattern) {
    if (&pattern == slots_[selectedSlot_].get()) context_.system.setRepPer(pattern.qryRepPer());
}

void DataPatterns::patternDataQ(std::int16_t number, std::int16_t format, std::int32_t* bits, char* text) const {
    *bits = 0;
    *text = '\0';
    readBack(slot(number), context_.system.qryPatDataSizeMax(), format, bits, text);
}

void DataPatterns::eraseType(std::int16_t type) {
    kSource.require(kEraseTypes.holds(type));
    context_.abort();
    existing(erase_).set(&existing(eraseOfType_[type]));
    eraseType_ = type;
}

void DataPatterns::eraseAcFrequency(double hertz) {
    if (hertz == eraseAcFrequencyQ()) return;
    kSource.require(rangeOf(context_.system, &CSysModule::qryChanBitRateRange).holds(hertz));
    context_.abort();
    existing(eraseOfType_[kAcEraseType]).setDatGenPatEraseAc(hertz);
    context_.environment.erasFreq = hertz;
    context_.environment.updateErasFreq();
}

void DataPatterns::repeat(CTestDataPattern& pattern, std::int16_t repetition) {
    kSource.require(kRepetitions.holds(repetition));
    context_.abort();
    pattern.setPatRep(repetition);
    followPeriod(pattern);
}

void DataPatterns::clearAndQuery(std::int16_t number, std::int16_t* repetition) const {
    *repetition = 0;
    *repetition = static_cast<std::int16_t>(slot(number).qryPatRep());
}

void DataPatterns::randomize(CTestDataPattern& pattern, std::int32_t polynomial) {
    kSource.require(kPolynomials.holds(polynomial));
    context_.abort();
    pattern.setPatPrbs(polynomial);
    followPeriod(pattern);
}

void DataPatterns::nlts5thPattern() {
    context_.abort();
    slot(pattern::kNlts5th).setPatNlts5th();
}

void DataPatterns::rollOffPattern(std::int16_t number) {
    CTestDataPattern& pattern = ownOptional(number);
    context_.abort();
    pattern.setPatRollOff();
    followPeriod(pattern);
}

void DataPatterns::setBits(CTestDataPattern& pattern, std::int16_t format, std::int32_t bits, const char* text) {
    checkTextFormat(format);
    kSource.require(kUserBits.holds(bits));
    const std::vector<char> bytes = convModulePatternData(format, bits, text);
    context_.abort();
    pattern.setPatUser(bits, bytes.data());
    followPeriod(pattern);
}

void DataPatterns::queryBits(const CTestDataPattern& pattern, std::int16_t format, std::int32_t* bits, char* text) {
    checkTextFormat(format);
    const char* bytes = pattern.qryPatUser(bits);
    convSystemPatternData(format, *bits, bytes, text);
}

std::int32_t DataPatterns::lengthOf(const CTestDataPattern& pattern) {
    std::int32_t bits = 0;
    pattern.qryPatUser(&bits);
    return bits;
}

void DataPatterns::optUserPattern(std::int16_t number, std::int16_t format, std::int32_t bits, const char* text,
                                  std::int16_t period) {
    CTestDataPattern& pattern = userSlot(number, Slots::alsoOptional);
    setBits(pattern, format, bits, text);
    if (period > 0) pattern.setRepPer(period);
    followPeriod(pattern);
}

void DataPatterns::optUserPatternQ(std::int16_t number, std::int16_t format, std::int32_t* bits, char* text,
                                   std::int16_t* period) const {
    const CTestDataPattern& pattern = userSlot(number, Slots::alsoOptional);
    queryBits(pattern, format, bits, text);
    *period = static_cast<std::int16_t>(pattern.qryRepPer());
}

void DataPatterns::optUserPatternRepPer(std::int16_t number, std::int16_t period) {
    CTestDataPattern& pattern = slotWithUserBits(number);
    kSource.require(rangeOf(context_.system, &CSysModule::qryRepPerRange).holds(period));
    context_.abort();
    pattern.setRepPer(period);
    followPeriod(pattern);
}

std::int16_t DataPatterns::createOptDataPattern() {
    context_.abort();
    for (std::int16_t number = pattern::kFirstOptional; number <= pattern::kLastOptional; ++number) {
        if (slots_[number]) continue;
        slots_[number] = make();
        return number;
    }
    kSource.raise(tkr7300_ERROR_MEM_ALLOC);
}

void DataPatterns::clearOptDataPattern(std::int16_t number) {
    kSource.require(isOptional(number) && !(slots_[number] && slots_[number]->isUsed()));
    context_.abort();
    FirstError errors;
    discard(slots_[number], errors);
    errors.raise();
}

void DataPatterns::optSelectPattern(std::int16_t number, std::int16_t source) {
    CTestDataPattern& target = optional(number);
    kSource.require(!hasOwnBits(target));
    context_.abort();
    CTestDataPattern& wanted = byCode(source);
    kSource.require(source == pattern::kSelected || source == pattern::kErase || hasOwnBits(wanted));
    target.set(&wanted);
}

std::int16_t DataPatterns::optSelectPatternQ(std::int16_t number) const {
    const CTestDataPattern* source = optional(number).qryReference();
    kSource.require(source != nullptr);
    if (source == selected_.get()) return pattern::kSelected;
    if (source == erase_.get()) return pattern::kErase;
    const auto indexIn = [&](const auto& patterns) {
        return std::ranges::find(patterns, source, &OwnedPattern::get) - patterns.begin();
    };
    if (const auto type = indexIn(eraseOfType_); type < std::ssize(eraseOfType_))
        return static_cast<std::int16_t>(pattern::kEraseOfType0 + type);
    return static_cast<std::int16_t>(indexIn(slots_));
}

std::int16_t DataPatterns::optDataPatternTypeQ(std::int16_t number) const {
    if (optional(number).isPatTypeContainer()) return pattern::kSelected;
    switch (optional(number).qryPatType()) {
    case TestDataPatternType::repetitive:
        return pattern::kRepetitive;
    case TestDataPatternType::prbs:
        return pattern::kPrbs;
    case TestDataPatternType::user:
        return pattern::kUser;
    default:
        kSource.raise(tkr7300_ERROR_PAT_MISMATCH);
    }
}

} // namespace core
