#include "core/sequence/primitive/data_pattern.h"

#include "core/sequence/base/environment.h"
#include "core/sequence/base/errors.h"
#include "core/sequence/system_view.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace core {
namespace {

using Type = TestDataPatternType;

/// The data generator's clock has a lower limit, so slow patterns are written with several clocks to a bit.
constexpr int kRepetitions[] = {1, 4, 16};
std::size_t repetitionIndex(double frequency) { return frequency < 1.3e7 ? 2 : frequency < 5.2e7 ? 1 : 0; }
int repetitionFor(double frequency) { return kRepetitions[repetitionIndex(frequency)]; }

constexpr double kMinDcEraseClock = 5e7;
constexpr int kNlts5thPeriod = 15;

std::int64_t prbsPeriod(std::int32_t length) {
    return (std::int64_t{1} << std::bit_width(static_cast<std::uint32_t>(length))) / 2 - 1;
}

} // namespace

CTestDataPattern::CTestDataPattern(CTestEnvironment* environment, TestModule module)
    : CTestObjectHndl(environment, kObjectType), module_(module) {
    environment->system().qryChanBitRateRange(&minBitRate_, &maxBitRate_);
    environment->system().qryRepPerRange(&minPeriod_, &maxPeriod_);
}

CTestDataPattern::~CTestDataPattern() {
    ignoreErrors([this] { close(); });
}

void CTestDataPattern::close() {
    reference_.reset();
    content_ = {}; // the module holds nothing that a setter could find unchanged
    freeIds();
}

/// They are forgotten whatever the module answers.
void CTestDataPattern::freeIds() {
    ISysModule& system = environment().system();
    FirstError error;
    for (std::int16_t& id : ids_) {
        if (id == kNoId) continue;
        error.attempt([&] { module_ == TestModule::readChannel ? system.freeBertPat(&id) : system.freePat(&id); });
        id = kNoId;
    }
    error.raise();
}

// Changes

/// Makes a change and tells the environment of it.
template <typename Change>
void CTestDataPattern::announce(Change change) {
    const bool hadOwnClock = hasOwnClock();
    change();
    environment().updateDataPattern(this, hadOwnClock || hasOwnClock());
}

/// False if this pattern stands for no other and must make the change itself.
template <typename Setter>
bool CTestDataPattern::handOn(Setter setter) {
    if (reference_) announce([&] { setter(*reference_.get()); });
    return isPatTypeContainer();
}

void CTestDataPattern::set(CTestDataPattern* other) {
    kTestSource.require(other && !chainHolds(other, this));
    if (other != reference_.get()) announce([&] { reference_.reset(other); });
}

void CTestDataPattern::change(const Content& content, std::int64_t period) {
    if (lost_ || content != content_) replace(content, period);
}

void CTestDataPattern::replace(const Content& content, std::int64_t period) {
    programOrRecover(content);
    announce([&] {
        content_ = content;
        period_ = clampPeriod(period);
    });
}

/// Segments name a pattern by its id, and the module may give another one to the same content.
void CTestDataPattern::programOrRecover(const Content& content) {
    const auto formerIds = ids_;
    FirstError error;
    error.attempt([&] { program(content); });
    lost_ = error.occurred();
    if (lost_) error.attempt([&] { recoverPattern(); });
    if (ids_ != formerIds) environment().updateDataPattern(this, false);
    error.raise();
}

/// A command that failed may still have been carried out. Then an id names a place that is empty, which cannot be
/// freed again, and from which a sequence would write nothing.
void CTestDataPattern::recoverPattern() {
    try {
        program(content_);
    } catch (const CTestErrorInfo&) {
        ignoreErrors([this] { freeIds(); });
        program(content_);
    }
    lost_ = false;
}

void CTestDataPattern::program(const Content& content) {
    if (module_ == TestModule::readChannel)
        programReadChannel(content);
    else
        programDataGenerator(content);
}

void CTestDataPattern::programDataGenerator(const Content& content) {
    ISysModule& system = environment().system();
    std::int16_t* id = &ids_[0];
    switch (content.type) {
    case Type::erase:
        if (content.eraseType == ModuleErasType::ac) return system.setPatRep(content.repetition, id);
        return system.setPatErase(content.eraseType == ModuleErasType::dcPositive, id);
    case Type::repetitive:
    case Type::repetitiveFlux:
        return system.setPatRep(content.repetition, id);
    case Type::prbs:
        return system.setPatPrbs(content.length, id);
    case Type::nlts5th:
        return system.setPatNlts5th(id);
    case Type::user:
        return system.setPatUser(content.length, content.bits.data(), id);
    case Type::rollOff:
        for (std::size_t i = 0; i < ids_.size(); ++i)
            system.setPatRep(kRepetitions[i], &ids_[i]);
        return;
    default:
        return;
    }
}

void CTestDataPattern::programReadChannel(const Content& content) {
    ISysModule& system = environment().system();
    std::int16_t* id = &ids_[0];
    switch (content.type) {
    case Type::erase:
        return system.setBertPatErase(content.eraseType, id);
    case Type::repetitive:
    case Type::repetitiveFlux:
        return system.setBertPatRep(content.repetition, id);
    case Type::prbs:
        return system.setBertPatPrbs(content.length, content.seed, id);
    case Type::user:
        return system.setBertPatBloc(content.length, content.bits.data(), id);
    case Type::chirp:
        return system.setBertPatChir(content.chirpStart, content.chirpStop, id);
    default:
        return;
    }
}

void CTestDataPattern::setPatErase(ModuleErasType type) {
    if (handOn([&](auto& other) { other.setPatErase(type); })) return;
    if (!lost_ && isPatErase() && eraseTypeQ() == type) return;
    if (type == ModuleErasType::ac && module_ == TestModule::dataGenerator)
        replace({.type = Type::erase, .eraseType = type, .fluxRate = environment().qryErasFreq()}, 1);
    else
        replace({.type = Type::erase, .eraseType = type, .fluxRate = minBitRate_}, minPeriod_);
}

void CTestDataPattern::setDatGenPatEraseAc(double frequency) {
    if (handOn([&](auto& other) { other.setDatGenPatEraseAc(frequency); })) return;
    if (!isAcErase()) kTestSource.raise(tkr7300_ERROR_PAT_MISMATCH);
    if (module_ != TestModule::dataGenerator) return;
    Content content = content_;
    content.repetition = repetitionFor(frequency);
    content.fluxRate = content.repetition * frequency;
    replace(content, period_);
}

void CTestDataPattern::setPatRep(int repetition) {
    if (handOn([&](auto& other) { other.setPatRep(repetition); })) return;
    kTestSource.require(minPeriod_ <= repetition && repetition <= maxPeriod_);
    change({.type = Type::repetitive, .repetition = repetition}, repetition);
}

void CTestDataPattern::setPatRepFlux(double frequency) {
    if (handOn([&](auto& other) { other.setPatRepFlux(frequency); })) return;
    kTestSource.require(minBitRate_ <= frequency && frequency <= maxBitRate_);
    change({.type = Type::repetitiveFlux, .fluxRate = frequency}, 1);
}

void CTestDataPattern::setPatPrbs(std::int32_t length) {
    if (handOn([&](auto& other) { other.setPatPrbs(length); })) return;
    requireModule(TestModule::dataGenerator, tkr7300_ERROR_PAT_MISMATCH);
    change({.type = Type::prbs, .length = length}, prbsPeriod(length));
}

void CTestDataPattern::setPatPrbs(std::int32_t length, std::int32_t seed) {
    if (handOn([&](auto& other) { other.setPatPrbs(length, seed); })) return;
    requireModule(TestModule::readChannel, tkr7300_ERROR_PAT_MISMATCH);
    change({.type = Type::prbs, .length = length, .seed = seed}, prbsPeriod(length));
}

void CTestDataPattern::setPatNlts5th() {
    if (handOn([&](auto& other) { other.setPatNlts5th(); })) return;
    requireModule(TestModule::dataGenerator, tkr7300_ERROR_PAT_MISMATCH);
    change({.type = Type::nlts5th}, kNlts5thPeriod);
}

void CTestDataPattern::setPatUser(std::int32_t bits, const char* data) {
    if (handOn([&](auto& other) { other.setPatUser(bits, data); })) return;
    kTestSource.require(bits >= 0 && data);
    const Content content{.type = Type::user, .length = bits, .bits = {data, data + (std::int64_t{bits} + 7) / 8}};
    if (content == content_)
        programOrRecover(content);
    else
        replace(content, bits);
}

void CTestDataPattern::setPatChirp(std::int16_t start, std::int16_t stop) {
    if (handOn([&](auto& other) { other.setPatChirp(start, stop); })) return;
    requireModule(TestModule::readChannel, tkr7300_ERROR_PAT_MISMATCH);
    change({.type = Type::chirp, .chirpStart = start, .chirpStop = stop}, std::max(start, stop));
}

void CTestDataPattern::setPatRollOff() {
    if (handOn([&](auto& other) { other.setPatRollOff(); })) return;
    requireModule(TestModule::dataGenerator, tkr7300_ERROR_INV_PARAMETER);
    change({.type = Type::rollOff}, 1);
}

void CTestDataPattern::setRepPer(int period) {
    if (period == period_) return;
    period_ = clampPeriod(period);
    environment().updateDataPattern(this, false);
}

void CTestDataPattern::setPrecompState(bool on) {
    if (reference_) {
        reference_->setPrecompState(on);
    } else {
        if (on == precompensated_) return;
        const auto support = on ? environment().system().qryPrecSupportInfo() : ModulePrecInfoType::available;
        if (support == ModulePrecInfoType::noOption) kTestSource.raise(tkr7300_ERROR_NO_OPTION);
        if (support == ModulePrecInfoType::notSupported) kTestSource.raise(tkr7300_ERROR_NSUP_PREC);
        precompensated_ = on;
    }
    environment().updateDataPattern(this, false);
}

int CTestDataPattern::clampPeriod(std::int64_t period) const {
    return static_cast<int>(std::min<std::int64_t>(std::max<std::int64_t>(period, minPeriod_), maxPeriod_));
}

// Queries

bool CTestDataPattern::cmpDataPattern(const CTestDataPattern* other, bool both) const {
    if (!both) return chainHolds(this, other);
    return other && &chainEnd(*this) == &chainEnd(*other);
}

void CTestDataPattern::requireModule(TestModule module, std::int32_t otherwise) const {
    if (qryTestModule() != module) kTestSource.raise(otherwise);
}

const CTestDataPattern::Content& CTestDataPattern::contentOf(Type type) const {
    if (qryPatType() != type) kTestSource.raise(tkr7300_ERROR_PAT_MISMATCH);
    return content();
}

bool CTestDataPattern::isAcErase() const { return isPatErase() && eraseTypeQ() == ModuleErasType::ac; }

bool CTestDataPattern::isPatTypeFlux() const { return qryPatType() == Type::repetitiveFlux || isAcErase(); }

bool CTestDataPattern::hasOwnClock() const {
    return isPatTypeFlux() || qryPatType() == Type::rollOff ||
           (isPatErase() && eraseTypeQ() == ModuleErasType::dcPositive);
}

double CTestDataPattern::clockFor(double bitRate) const {
    if (!hasOwnClock()) return bitRate;
    if (isPatTypeFlux()) return content().fluxRate;
    return isPatErase() ? qryDatGenPatErasDCPosFreq(bitRate) : qryPatRollOff(bitRate);
}

double CTestDataPattern::frequencyAt(double bitRate) const {
    return (qryPatType() == Type::repetitiveFlux ? qryPatRepFlux() : bitRate) / qryRepPer();
}

int CTestDataPattern::qryPatRep() const { return contentOf(Type::repetitive).repetition; }

double CTestDataPattern::qryPatRepFlux() const { return contentOf(Type::repetitiveFlux).fluxRate; }

double CTestDataPattern::qryDatGenPatEraseAcFreq() const {
    if (!isAcErase()) kTestSource.raise(tkr7300_ERROR_PAT_MISMATCH);
    return content().fluxRate;
}

std::int32_t CTestDataPattern::qryPatPrbs() const { return contentOf(Type::prbs).length; }

void CTestDataPattern::qryPatPrbs(std::int32_t* length, std::int32_t* seed) const {
    requireModule(TestModule::readChannel, tkr7300_ERROR_PAT_MISMATCH);
    *length = qryPatPrbs();
    *seed = content().seed;
}

const char* CTestDataPattern::qryPatUser(std::int32_t* bits) const {
    *bits = contentOf(Type::user).length;
    return content().bits.data();
}

void CTestDataPattern::qryPatChirp(std::int16_t* start, std::int16_t* stop) const {
    *start = contentOf(Type::chirp).chirpStart;
    *stop = content().chirpStop;
}

double CTestDataPattern::qryPatRollOff(double bitRate) const {
    requireModule(TestModule::dataGenerator, tkr7300_ERROR_INV_PARAMETER);
    contentOf(Type::rollOff);
    return repetitionFor(bitRate) * bitRate;
}

double CTestDataPattern::qryDatGenPatErasDCPosFreq(double bitRate) const { return std::max(bitRate, kMinDcEraseClock); }

void CTestDataPattern::qryPatData(std::int32_t* bits, char* data) const {
    if (qryTestModule() == TestModule::readChannel)
        environment().system().qryBertPatBitData(qryBertDatPatId(), bits, data);
    else
        environment().system().qryPatData(qryDatGenDatPatId(), bits, data);
}

std::int16_t CTestDataPattern::qryDatGenDatPatId() const {
    requireModule(TestModule::dataGenerator, tkr7300_ERROR_INV_PARAMETER);
    return chainEnd(*this).ids_[0];
}

std::int16_t CTestDataPattern::qryDatGenDatPatRollOffId(double bitRate) const {
    kTestSource.require(qryPatType() == Type::rollOff);
    return chainEnd(*this).ids_[repetitionIndex(bitRate)];
}

std::int16_t CTestDataPattern::qryBertDatPatId() const {
    requireModule(TestModule::readChannel, tkr7300_ERROR_INV_PARAMETER);
    return chainEnd(*this).ids_[0];
}

} // namespace core
