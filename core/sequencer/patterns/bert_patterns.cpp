#include "core/sequencer/patterns/bert_patterns.h"

namespace core {
namespace {

constexpr const ErrorSource& kSource = kSequencerSource;

constexpr Range kNumbers{pattern::kFirstBert, pattern::kLastBert};
constexpr Range kPolynomials{3, 65535};
constexpr Range kSeeds{1, 65535};
constexpr Range kUserBits{1, 32768};
constexpr Range kSyncPositions{0, 256};
constexpr int kSyncWordBits = 32; // a sync pattern fills its word from the top
constexpr std::int16_t kPrbsType = 1, kUserType = 2;

} // namespace

void BertPatterns::create() {
    const auto make = [&] {
        return std::make_unique<CTestDataPattern>(&context_.environment, TestModule::readChannel);
    };
    const int last = system_.qryBertPatMax();
    kSource.require(last <= pattern::kLastBert);
    for (std::int16_t number = pattern::kFirstBert; number <= last; ++number) {
        slots_[number - pattern::kFirstBert] = make();
        bertUserPattern(number, kBinaryText, 1, "1");
    }
    selected_ = make();
    selectBertPattern(pattern::kFirstBert);
}

void BertPatterns::destroy() {
    FirstError errors;
    discard(selected_, errors);
    for (OwnedPattern& pattern : slots_)
        discard(pattern, errors);
    errors.raise();
}

CTestDataPattern& BertPatterns::slot(std::int16_t number) const {
    kSource.require(kNumbers.holds(number));
    return existing(slots_[number - pattern::kFirstBert]);
}

void BertPatterns::selectBertPattern(std::int16_t number) {
    CTestDataPattern& pattern = slot(number);
    context_.abort();
    existing(selected_).set(&pattern);
    selectedNumber_ = number;
}

std::int16_t BertPatterns::bertDataPatternTypeQ(std::int16_t number) const {
    const TestDataPatternType type = slot(number).qryPatType();
    if (type == TestDataPatternType::prbs) return kPrbsType;
    if (type == TestDataPatternType::user) return kUserType;
    kSource.raise(tkr7300_ERROR_PAT_MISMATCH);
}

void BertPatterns::bertSectorPatternQ(std::int16_t number, std::int16_t sector, char* text) const {
    const CTestDataPattern& pattern = slot(number);
    kSource.require(0 <= sector && sector < system_.qryBertSectCoun());
    const std::int32_t length = system_.qryBertSectDataLeng();
    const int bitsPerWord = system_.qryBertByteLeng();
    std::vector<std::int32_t> words(length);
    system_.qryBertSectUserData(pattern.qryBertDatPatId(), sector, words.data());
    convSystemPatternData(kHexadecimalText, length * bitsPerWord, packWords(words, bitsPerWord).data(), text);
}

void BertPatterns::bertPrbsPattern(std::int16_t number, std::int32_t polynomial, std::int32_t seed) {
    CTestDataPattern& pattern = slot(number);
    kSource.require(kPolynomials.holds(polynomial) && kSeeds.holds(seed));
    context_.abort();
    pattern.setPatPrbs(polynomial, seed);
}

void BertPatterns::bertUserPattern(std::int16_t number, std::int16_t format, std::int32_t bits, const char* text) {
    CTestDataPattern& pattern = slot(number);
    checkTextFormat(format);
    kSource.require(kUserBits.holds(bits));
    const std::vector<char> bytes = convModulePatternData(format, bits, text);
    context_.abort();
    pattern.setPatUser(bits, bytes.data());
}

void BertPatterns::bertUserPatternQ(std::int16_t number, std::int16_t format, std::int32_t* bits, char* text) const {
    kInterfaceSource.require(format == kHexadecimalText || format == kBinaryText);
    bertPatternDataQ(number, format, bits, text);
}

void BertPatterns::userSyncPattern(std::int16_t format, std::int16_t position, std::int32_t bits, const char* text) {
    checkTextFormat(format);
    kSource.require(kSyncPositions.holds(position) && 0 <= bits && bits <= kSyncWordBits);
    std::vector<char> bytes = convModulePatternData(format, bits, text);
    bytes.resize(kSyncWordBits / 8);
    std::uint32_t word = 0;
    for (const char byte : bytes)
        word = word << 8 | static_cast<unsigned char>(byte);
    context_.abort();
    system_.setBertUserSyncPatt(position, static_cast<std::int16_t>(bits), word);
}

void BertPatterns::userSyncPatternQ(std::int16_t format, std::int16_t* position, std::int32_t* bits, char* text) const {
    checkTextFormat(format);
    std::int16_t count = 0;
    std::uint32_t word = 0;
    system_.qryBertUserSyncPatt(position, &count, &word);
    *bits = std::clamp<std::int32_t>(count, 0, kSyncWordBits);
    convSystemPatternData(format, *bits, packWords({static_cast<std::int32_t>(word)}, kSyncWordBits).data(), text);
}

} // namespace core
