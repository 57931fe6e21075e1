// The driver's model of one K7167 read-channel module. Settings of one number are rows of settings.h, run by set() and
// query(); what is more than that has a member of its own. Every failure is recorded with a text that names the
// member, and thrown as a Failure. A number that the module sends is checked before it sizes anything in a
// caller's memory.
#pragma once

#include "modules/common/module.h"
#include "modules/common/module_store.h"
#include "modules/common/segment_kind.h"
#include "modules/common/seq_set.h"
#include "modules/vmxt7167/count_fetches.h"
#include "modules/vmxt7167/definition.h"
#include "modules/vmxt7167/settings.h"

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace modules::k7167 {

struct test_t {
    std::int16_t code = 0;
    std::string text;
};

class CVmxt7167 : public CVmxt716x {
public:
    CVmxt7167(const char* resource, std::uint16_t idQuery, std::uint16_t reset);
    /// The session closes; also releases what the module keeps for it.
    void close();

    void reset();

    // Settings of one number
    void set(const Setting& setting, double value);
    std::int32_t query(const Setting& setting);
    double kept(const Setting& setting) const;
    void burstThr(std::int16_t length, std::int16_t flag);
    void sectStat(std::int16_t sector, std::uint16_t state);
    std::uint16_t sectStatQ(std::int16_t sector);
    std::int32_t sectByteCounQ();

    // Data segments (data_segments.cpp)
    std::int16_t segPran(std::int32_t coefficient, std::int32_t initialValue);
    void segPranQ(std::int16_t segment, std::int32_t* coefficient, std::int32_t* initialValue);
    std::int16_t segBloc(std::int32_t bits, const std::uint8_t* data);
    void segBlocQ(std::int16_t segment, std::int32_t* bits, std::uint8_t* data);
    void segCle(std::int16_t segment);
    std::int16_t segTypeQ(std::int16_t segment);
    void segDataBitQ(std::int16_t segment, std::int32_t* bits, std::uint8_t* data);

    // Patterns that frame a sector (patterns.cpp)
    void userSyncPatt(std::int16_t position, std::int16_t bits, std::uint32_t pattern);
    void userSyncPattQ(std::int16_t* position, std::int16_t* bits, std::uint32_t* pattern);
    void byteLeng(std::int16_t bits);
    void prePatt(std::uint32_t pattern);
    std::uint32_t prePattQ();
    void firstSyncPatt(std::int16_t count, const std::uint32_t* bytes);
    /// The patterns by the module's numbers.
    enum Pattern : std::uint16_t { kDataSegment, kPreamble, kSync, kFirstSync, kUserSync };
    void syncMarkQ(Pattern pattern, std::int16_t* count, std::uint32_t* bytes);
    std::int16_t prePattRepPerQ();
    void updateState();

    // Segments and sequences (sequences.cpp)
    struct RegisterEntry {
        std::int32_t address;
        std::uint32_t field; // upper bit, lower bit (8 bits each), value (16 bits)
    };
    std::uint32_t seqSegReadChanRegDef(std::int16_t setting, std::int16_t count, const std::int32_t* addresses,
                                       const std::int32_t* upperBits, const std::int32_t* lowerBits,
                                       const std::int32_t* values);
    void seqSegReadChanRegRedef(std::uint32_t handle, std::int16_t setting, std::int16_t count,
                                const std::int32_t* addresses, const std::int32_t* upperBits,
                                const std::int32_t* lowerBits, const std::int32_t* values);
    void seqSegReadChanRegQ(std::uint32_t handle, std::int16_t* setting, std::int16_t* count, std::int32_t* addresses,
                            std::int32_t* upperBits, std::int32_t* lowerBits, std::int32_t* values);

    /// Handles of segments, one array for each kind in the order of the lists below.
    template <typename Handle>
    using SegmentArrays = std::array<Handle*, 5>;
    std::uint32_t seqDef(std::int16_t steps, const std::int16_t* counts, SegmentArrays<const std::uint32_t> segments);
    void seqQ(std::uint32_t sequence, std::int16_t* steps, std::int16_t* counts, SegmentArrays<std::uint32_t> segments);
    void seqDel(std::uint32_t sequence) { seqSet_.deleteSeq(sequence); }
    void initImmSeq(std::uint32_t sequence);

    // Results (results.cpp)
    /// Fills the arrays also when the module reports a failure with its numbers. `sectors` are all that were read.
    void fetch(const CountFetch& what, std::int16_t* count, std::int32_t* statuses, std::int32_t* errors,
               std::int32_t* sectors, std::int32_t* notCounted);
    void fetchChanQualQ(std::int16_t* count, double* quality, std::int32_t* sectors, std::int32_t* notCounted);
    void fetchRawChanQualQ(std::int16_t* count, double* quality);
    void fetchLast(const LastFetch& what, std::int32_t* errors, std::int32_t* notCounted, std::int32_t* counted);
    void fetchLastChanQualQ(double* quality, std::int32_t* notCounted, std::int32_t* counted);
    std::int32_t fetchRawDataSizeQ();
    std::int32_t fetchSectRawDataSizeQ(std::int32_t sector);
    void fetchRawDataQ(std::int32_t* sectors, std::int32_t* positions, std::int32_t* read, std::int32_t* written);
    void fetchSectRawDataQ(std::int32_t sector, std::int32_t* positions, std::int32_t* read, std::int32_t* written);
    void sectUserDataQ(std::int16_t segment, std::int32_t sector, std::int32_t* data);
    void fetchSectReadDataQ(std::int32_t sector, std::int32_t* data);

    // Read channel IC and its definition (read_channel.cpp)
    void readChanReg(std::int32_t address, std::int32_t upperBit, std::int32_t lowerBit, std::int32_t value);
    std::int32_t readChanRegQ(std::int32_t address, std::int32_t upperBit, std::int32_t lowerBit);
    void readChanMultReg(std::int32_t count, const std::int32_t* addresses, const std::int32_t* values);
    void readChanMultRegQ(std::int32_t count, const std::int32_t* addresses, std::int32_t* values);
    std::string readChanIdnQ(std::int32_t* revision);
    void readChanInfoFileName(const char* name);
    std::string readChanInfoFileNameQ() const { return readChanFileName_; }
    bool readChanInfoFileStatQ() const { return readChanInfo_.has_value(); }

    // Board (board.cpp)
    /// Keeps the driver's own blocks out of reach.
    void writeUserRom(std::int32_t address, std::int32_t count, const std::int32_t* data);
    void readRom(std::int32_t address, std::int32_t count, std::int32_t* data);
    void writeIo(std::int32_t address, std::int32_t value);
    std::int32_t readIo(std::int32_t address);
    void readChanBdInfo(std::int32_t romWords, double referenceClock);
    void readChanBdInfoQ(std::int32_t* romWords, double* referenceClock) const;
    double refClocQ() const { return refClocVal_; }
    void saveReadChanBdInfo();
    /// The texts of the product information, in the order in which the board keeps them.
    enum ProductText { prodText1, prodText2, prodText3, serialNumber, chipName, chipDescription, cpldRevision };
    static constexpr std::array<std::size_t, 7> kProductTextSizes{6, 6, 14, 12, 16, 32, 6}; // with terminator
    void setProductText(ProductText which, const char* text);
    const std::string& productText(ProductText which) const { return productTexts_[which]; }
    void saveProdInfo();

    // Tests (board_tests.cpp)
    test_t self_test();
    struct SelfTestReport {
        std::int16_t total = 0, passed = 0, failed = 0, skipped = 0;
        std::vector<std::string> lines;
    };
    SelfTestReport self_test_resultQ() { return selfTestReport("in self_test_result_Q"); }
    void memTest(std::int16_t selection);
    void memTestResultQ(std::int16_t* result, std::int32_t* value1, std::int32_t* value2, std::int32_t* value3);
    void memTestTimeout(std::int32_t seconds);
    std::int32_t memTestTimeoutQ() const { return memTestTimeoutVal_; }
    double dcBusQ(std::int16_t bus);
    void statLED(std::int16_t state);
    enum class Operation { write = 1, read = 2 };
    enum class Repeat { once, untilAbort };
    void operate(Operation operation, Repeat repeat, std::int16_t segment);

private:
    // Failures
    /// Where one was found, as the error query shows it.
    static std::string place(int line = __builtin_LINE());
    [[noreturn]] void refuse(std::string_view refusal, int line);
    void require(bool good, int line = __builtin_LINE()) {
        if (!good) refuse(kRange, line);
    }

    /// Runs a command; a refusal is reported with `text`.
    template <typename... Numbers>
    CDspExecParam exec(std::uint32_t command, const std::string& text, Numbers... parameters) {
        CDspExecParam list(dsp_);
        check(list.pushParam(parameters...).exec(command), text);
        return list;
    }
    SelfTestReport selfTestReport(const char* text);

    std::vector<std::uint32_t> showPattern(Pattern pattern, std::int16_t dataSegment, std::size_t mostBits,
                                           std::size_t& bits, const char* text, const char* readText = nullptr);
    void sendPattern(std::uint32_t command, std::span<const std::uint32_t> bytes, const char* text);
    std::vector<std::uint32_t> syncMark(Pattern pattern);
    void updateHeaderPatt(bool force);

    CSegList<RegisterEntry>::Segment registerSegment(std::int16_t setting, std::int16_t count,
                                                     const std::int32_t* addresses, const std::int32_t* upperBits,
                                                     const std::int32_t* lowerBits, const std::int32_t* values);
    void checkReadChanRegRang(std::int32_t address, std::int32_t upperBit, std::int32_t lowerBit);

    struct Fetched {
        platform::Status status;
        std::size_t count;
    };
    Fetched fetchCount(std::uint32_t operation, const char* text);
    template <typename Number>
    std::vector<Number> readArea(std::uint32_t address, std::size_t count);
    void checkQuality(platform::Status status, const char* text);
    template <std::size_t Words, typename Take, typename... Numbers>
    void fetchChunks(const char* text, const char* readText, std::size_t announced, Take take, Numbers... command);
    std::size_t sectRefDataQ(std::int32_t segment, std::int32_t sector, std::int32_t* data);

    void updateFilePath();
    std::filesystem::path definitionFile();
    void loadReadChanInfoFile();
    void updateReadChanInfo();
    void allocReadChanRegs();
    void freeReadChanRegs();

    void writeRom(std::int32_t address, std::span<const std::int32_t> words);
    void saveRomBlock(std::int32_t address, std::vector<std::int32_t> content, const char* text);
    std::vector<std::int32_t> loadRomBlock(std::int32_t address, std::int32_t words, const char* text);
    void loadProdInfo();
    void loadReadChanBdInfo();

    static constexpr StoreCommands kStore{StoreCommands::createsEmpty, 100, 101, 102, 105, 106, 107, 103, 108};
    ModuleStore store_{dsp_, kStore};

public:
    // The segment kinds of a sequence. They outlive the sequences.
    SegmentKind<std::int16_t> operSegList;
    SegmentKind<std::int16_t> dataSegList;
    SegmentKind<RegisterEntry> readChanRegSegList;
    SegmentKind<double> extWritGateDelSegList;
    SegmentKind<double> extWritGateAperSegList;

private:
    CSeqSet seqSet_;

    std::map<std::uint16_t, double> kept_; // by the command that sets them; others are as after a reset

    // What the module was told last of the framing patterns; a byte stands at the low end of its element.
    std::int16_t byteLengVal_ = 8;
    std::uint32_t prePattVal_ = 0;
    std::vector<std::uint32_t> firstSyncPattVal_{0};

    std::optional<ReadChanInfoXmlReader> readChanInfo_; // the definition in use
    std::string readChanFileName_;
    std::string readChanFileDir_;

    std::array<std::string, kProductTextSizes.size()> productTexts_;
    std::int32_t romSizeVal_ = 0x2000; // words of 16 bits
    double refClocVal_ = 0;
    std::int32_t memTestTimeoutVal_ = 30; // seconds
};

} // namespace modules::k7167
