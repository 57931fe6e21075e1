// The data that the data generator or the read channel writes, or that a measurement expects to read. A pattern is
// programmed into its module as soon as it is set. It can stand for another pattern instead: then that one takes
// every change and answers every query.
#pragma once

#include "core/drivers/instruments.h"
#include "core/sequence/base/object.h"

#include <array>
#include <cstdint>
#include <vector>

namespace core {

enum class TestDataPatternType : std::int32_t {
    erase = 0,
    repetitive = 1,
    prbs = 2,
    nlts5th = 3,
    user = 4,
    chirp = 5,
    repetitiveFlux = 6, // given by its frequency, whatever the bit rate
    rollOff = 7,        // repetitive, with a repetition that suits the bit rate
    none = 8,
};

class TKR7300CORE_API CTestDataPattern final : public CTestObjectHndl {
public:
    static constexpr ObjectType kObjectType = ObjectType::dataPattern;

    /// For the data generator or the read channel.
    CTestDataPattern(CTestEnvironment* environment, TestModule module);
    ~CTestDataPattern() override;
    /// Lets go of the pattern that it stands for, and frees its places in the module.
    void close() override;

    /// Stands for another pattern from now on.
    void set(CTestDataPattern* other);
    // When the module refuses, it gets the former pattern back.
    void setPatErase(ModuleErasType type);
    void setDatGenPatEraseAc(double frequency);
    void setPatRep(int repetition);
    void setPatRepFlux(double frequency);
    void setPatPrbs(std::int32_t length);
    void setPatPrbs(std::int32_t length, std::int32_t seed);
    void setPatNlts5th();
    /// Eight bits to a character.
    void setPatUser(std::int32_t bits, const char* data);
    void setPatChirp(std::int16_t start, std::int16_t stop);
    void setPatRollOff();
    /// The bits between two transitions. This one is not handed on to the pattern that is stood for.
    void setRepPer(int period);
    void setPrecompState(bool on);

    const CTestDataPattern* qryReference() const { return reference_.get(); }
    bool isPatTypeContainer() const { return qryReference() != nullptr; }
    /// Whether `other` is this pattern or one that it stands for; with `both`, whether the two stand for the same.
    bool cmpDataPattern(const CTestDataPattern* other, bool both) const;

    TestDataPatternType qryPatType() const { return content().type; }
    TestModule qryTestModule() const { return chainEnd(*this).module_; }
    bool isPatErase() const { return qryPatType() == TestDataPatternType::erase; }
    ModuleErasType eraseTypeQ() const { return content().eraseType; }
    bool isPatTypeFlux() const;
    int qryRepPer() const { return chainEnd(*this).period_; }
    bool qryPrecompState() const { return chainEnd(*this).precompensated_; }

    // Each for a pattern of its kind only.
    int qryPatRep() const;
    double qryPatRepFlux() const;
    double qryDatGenPatEraseAcFreq() const;
    std::int32_t qryPatPrbs() const;
    void qryPatPrbs(std::int32_t* length, std::int32_t* seed) const;
    const char* qryPatUser(std::int32_t* bits) const;
    void qryPatChirp(std::int16_t* start, std::int16_t* stop) const;
    // The clock at which the data generator writes these two kinds, and any kind, for a bit rate.
    double qryPatRollOff(double bitRate) const;
    double qryDatGenPatErasDCPosFreq(double bitRate) const;
    double clockFor(double bitRate) const;
    /// The transitions a second that a read of this pattern expects.
    double frequencyAt(double bitRate) const;

    /// As the module holds it.
    void qryPatData(std::int32_t* bits, char* data) const;
    std::int16_t qryDatGenDatPatId() const;
    std::int16_t qryDatGenDatPatRollOffId(double bitRate) const;
    std::int16_t qryBertDatPatId() const;

private:
    /// All that the module is told; what a type does not use keeps its default.
    struct Content {
        TestDataPatternType type = TestDataPatternType::none;
        ModuleErasType eraseType = ModuleErasType::dcPositive;
        int repetition = 1;
        double fluxRate = 0.0;
        std::int32_t length = 0; // bits of a pseudo-random or a user pattern
        std::int32_t seed = 0;
        std::int16_t chirpStart = 0;
        std::int16_t chirpStop = 0;
        std::vector<char> bits = {};

        bool operator==(const Content&) const = default;
    };
    static constexpr std::int16_t kNoId = -1;

    const Content& content() const { return chainEnd(*this).content_; }
    const Content& contentOf(TestDataPatternType type) const;
    bool isAcErase() const;
    void requireModule(TestModule module, std::int32_t otherwise) const;
    bool hasOwnClock() const;
    int clampPeriod(std::int64_t period) const;
    template <typename Change>
    void announce(Change change);
    template <typename Setter>
    bool handOn(Setter setter);
    void change(const Content& content, std::int64_t period);
    void replace(const Content& content, std::int64_t period);
    void programOrRecover(const Content& content);
    void recoverPattern();
    void freeIds();
    void program(const Content& content);
    void programDataGenerator(const Content& content);
    void programReadChannel(const Content& content);

    TestModule module_;
    Link<CTestDataPattern> reference_;
    Content content_;
    bool lost_ = false; // a failure has left the module without that content
    int period_ = 1;
    bool precompensated_ = false;
    double minBitRate_ = 0.0, maxBitRate_ = 0.0;
    std::int16_t minPeriod_ = 1, maxPeriod_ = 1;
    std::array<std::int16_t, 3> ids_ = {kNoId, kNoId, kNoId}; // in the module; only a roll-off pattern needs three
};

} // namespace core
