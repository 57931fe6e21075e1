// The K7167 read channel module, the bit error rate tester: writes and reads sectors through a read channel IC and
// counts what comes back wrong. Revisions A and B have a driver of their own and differ widely from the later ones.
// Seconds and hertz; lengths in read channel bytes. The members stand in read_channel/, one file for each paragraph.
#pragma once

#include "core/module/module_driver.h"
#include "core/module/segment_id.h"

#include <cstdint>
#include <vector>

namespace core {

enum class BertPatType : std::int32_t { repetitive = 0, chirp = 1, erase = 2, pseudoRandom = 3, block = 4 };
/// Whether the steps of an optimisation need the track written again.
enum class BertOptSeqType : std::int32_t { writeAndRead = 0, read = 1, none = 2 };
// The meaning of these numbers is the read channel IC's.
enum class BertWindModeType : std::int32_t {}; // 0, 1
enum class BertOutpGateType : std::int32_t {}; // bits of 0x77
enum class BertEndecType : std::int32_t {};    // 0 to 18
enum class BertPrecPatType : std::int32_t {};  // 0 to 3
enum class BertRegConfType : std::int32_t {};  // 0 to 3
enum class BertDetType : std::int32_t {};      // 0 to 3
enum class BertOptCategType : std::int32_t {}; // 0 to 3

class TKR7300CORE_API CBertModule {
public:
    CBertModule();

    // Session, abilities and the board's memory. Texts hold 256 characters.

    void bertInit(RsrcType& record, int count, const char* revision);
    void bertReset(RsrcType& record);
    void bertClose(RsrcType& record) { driver_.close(record); }
    void bertSelftest(RsrcType& record) { driver_.selfTest(record); }
    void qryBertRevision(char* driver, char* instrument) const { driver_.revisions(driver, instrument); }
    bool checkBertMod() const { return driver_.present(); }
    std::uint32_t qryBertSession() const { return driver_.session(); }
    void qryBertSubModuleIdn(SubModuleType type, char* text1, char* text2, char* text3) const;
    void updateBertState();
    void setBertRomData(std::int32_t address, std::int32_t count, const std::int32_t* data);
    void qryBertRomData(std::int32_t address, std::int32_t count, std::int32_t* data) const;
    void qryBertRomAddrRange(std::int32_t* first, std::int32_t* last) const;
    void setBertUserIoData(std::int32_t address, std::int32_t value);
    std::int32_t qryBertUserIoData(std::int32_t address) const;
    // A module that was never opened counts as one of revision A.
    bool qryBertInpRangeSupport() const { return driver_.isOlder(); }
    bool qryBertHistogramSupport() const { return driver_.isOlder(); }
    bool qryBertOptimizeRegisterSupport() const { return driver_.isOlder(); }
    bool qryBertSaveRecallRegisterSupport() const { return driver_.isOlder(); }
    bool qryBertOutpFlipFlopSupport() const { return driver_.isOlder(); }
    bool qryBertWriteGatePolSupport() const { return driver_.isOlder(); }
    bool qryBertReadGatePolSupport() const { return driver_.isOlder(); }
    bool qryBertTrackGatePeriodSupport() const { return driver_.isOlder(); }
    bool qryBertReadChanParameterSupport() const { return driver_.isOlder(); }
    bool qryBertUserDataRateSupport() const { return driver_.isOlder(); }
    bool qryBertTracPreambleSupport() const { return driver_.isOlder(); }
    bool qryBertGapLengthSupport() const { return driver_.isOlder(); }
    bool qryBertTrigDelaySupport() const { return driver_.isOlder(); }
    bool qryBertRefClockSettingSupport() const { return driver_.isOlder(); }
    bool qryBertGateSettingSupport() const { return !driver_.isOlder(); }
    bool qryBertArmingSupport() const { return !driver_.isOlder(); }
    bool qryBertBurstSupport() const { return !driver_.isOlder(); }
    bool qryBertSectorStateSupport() const { return !driver_.isOlder(); }
    bool qryBertUserSyncSupport() const { return !driver_.isOlder(); }
    bool qryBertUserIoAccessSupport() const { return !driver_.isOlder(); }
    bool qryBertEepromAccessSupport() const { return !driver_.isOlder(); }
    bool qryBertAdaptRegisterSupport() const { return !driver_.isOlder(); }
    bool qryBertErrThresholdSupport() const { return !driver_.isOlder(); }
    bool qryBertInfoFileSupport() const { return !driver_.isOlder(); }
    bool qryBertOutpGateSupport() const { return !driver_.isOlder(); }
    bool qryBertInpGateSupport() const { return !driver_.isOlder(); }
    bool qryBertExtSectSupport() const { return !driver_.isOlder(); }
    std::int16_t qryBertPatCoun() const { return driver_.isOlder() ? 6 : 4; }
    int qryBertPatDataSizeMax() const { return driver_.isOlder() ? 131060 : 32768; }
    std::int16_t qryBertRegElemCounMax() const { return 16; }
    std::int32_t qryBertMaxRepCoun() const { return INT32_MAX; }
    std::int32_t qryBertMaxWavePoin() const { return 1024; }

    // Gates, triggers and clocks

    void setBertTrigPort(ModuleTrigLineType line);
    double qryBertRefCloc() const;
    // From revision C on.
    void setBertArmPort(ModuleTrigLineType line);
    void setBertWritGateDest(ModuleWriteGateType destination);
    void setBertGatePeriod(double period);
    double qryBertGatePeriod() const;
    void setBertWritGate(double delay, double aperture);
    void qryBertWritGate(double* delay, double* aperture) const;
    void setBertReadGate(double delay, double aperture);
    void qryBertReadGate(double* delay, double* aperture) const;
    void setBertSyncWindow(double window);
    double qryBertSyncWindow() const;
    void setBertSyncWindowMode(BertWindModeType mode);
    BertWindModeType qryBertSyncWindowMode() const;
    void setBertOutpGateSel(BertOutpGateType selection);
    BertOutpGateType qryBertOutpGateSel() const;
    void setBertOutpGatePol(ModulePolarityType polarity);
    ModulePolarityType qryBertOutpGatePol() const;
    void setBertInpGatePol(ModulePolarityType polarity);
    ModulePolarityType qryBertInpGatePol() const;
    void setBertSectTrigSourExt(std::uint16_t external);
    std::uint16_t qryBertSectTrigSourExt() const;
    void setBertSectTrigEnableDelay(double delay);
    double qryBertSectTrigEnableDelay() const;
    void setBertUserSyncPatt(std::int16_t position, std::int16_t bits, std::uint32_t pattern);
    void qryBertUserSyncPatt(std::int16_t* position, std::int16_t* bits, std::uint32_t* pattern) const;
    void setBertUserSyncPattStat(std::uint16_t on);
    std::uint16_t qryBertUserSyncPattStat() const;
    // Revisions A and B.
    void setBertWritGatePol(ModulePolarityType polarity);
    ModulePolarityType qryBertWritGatePol() const;
    void setBertReadGatePol(ModulePolarityType polarity);
    ModulePolarityType qryBertReadGatePol() const;
    void setBertOutpFlipFlop(std::uint16_t on);
    std::uint16_t qryBertOutpFlipFlop() const;
    void setBertRefCloc(double frequency);
    void setBertTrigDel(double delay);
    double qryBertTrigDel() const;
    void setBertGateJitter(double jitter);
    double qryBertGateJitter() const;
    void setBertTracGatePer(double period);
    double qryBertTracGatePer() const;
    void setBertInpRang(double volts);
    double qryBertInpRang() const;
    void setBertUserDataRate(double rate);
    void qryBertUserDataRate(double* rate) const;

    // Patterns and sectors. The caller keeps the number of a pattern, -1 for none; a new pattern takes the place of
    // the one that the number names. Bits stand eight a byte, most significant first.

    void setBertPatPran(std::int32_t coefficient, std::int32_t initialValue, std::int16_t* pattern);
    void qryBertPatPran(std::int16_t pattern, std::int32_t* coefficient, std::int32_t* initialValue) const;
    void setBertPatBloc(std::int32_t count, const char* bits, std::int16_t* pattern);
    void qryBertPatBloc(std::int16_t pattern, std::int32_t* count, char* bits) const;
    void freeBertPat(std::int16_t* pattern);
    BertPatType qryBertPatType(std::int16_t pattern) const;
    void qryBertPatBitData(std::int16_t pattern, std::int32_t* count, char* bits) const;
    void setBertSectCoun(std::int32_t sectors);
    std::int32_t qryBertSectCoun() const;
    std::int32_t qryBertSectByteCoun() const;
    void setBertSectDataLeng(std::int32_t length);
    std::int32_t qryBertSectDataLeng() const;
    void setBertSectPrePattLeng(std::int32_t length);
    std::int32_t qryBertSectPrePattLeng() const;
    std::int16_t qryBertByteLeng() const;
    std::int16_t qryBertPrePattRepPer() const;
    // From revision C on.
    void setBertSectStat(std::int16_t sector, std::uint16_t on);
    std::uint16_t qryBertSectStat(std::int16_t sector) const;
    void resetBertSectStat();
    // Revisions A and B.
    void setBertPatRep(std::int16_t period, std::int16_t* pattern);
    std::int16_t qryBertPatRep(std::int16_t pattern) const;
    void setBertPatChir(std::int16_t start, std::int16_t stop, std::int16_t* pattern);
    void qryBertPatChir(std::int16_t pattern, std::int16_t* start, std::int16_t* stop) const;
    void setBertPatErase(ModuleErasType kind, std::int16_t* pattern);
    ModuleErasType qryBertPatErase(std::int16_t pattern) const;
    void setBertErasFreq(double frequency);
    double qryBertErasFreq() const;
    void qryBertErasFreqRange(double* min, double* max) const;
    void setBertTracPrePattLeng(std::int32_t length);
    std::int32_t qryBertTracPrePattLeng() const;
    void setBertGapLeng(std::int32_t length);
    std::int32_t qryBertGapLeng() const;
    void setBertWritDataMode(BertEndecType encoding, std::uint16_t value1, std::uint16_t value2);
    void qryBertWritDataMode(BertEndecType* encoding, std::uint16_t* value1, std::uint16_t* value2) const;
    void setBertPrecVal(BertPrecPatType pattern, double value);
    double qryBertPrecVal(BertPrecPatType pattern) const;
    void setBertPrecStat(std::uint16_t on);
    std::uint16_t qryBertPrecStat() const;

    // The read channel IC

    void qryBertReadChanIdn(char* name) const;
    void setBertReadChanReg(std::int32_t address, std::int32_t upperBit, std::int32_t lowerBit, std::int32_t value);
    void qryBertReadChanReg(std::int32_t address, std::int32_t upperBit, std::int32_t lowerBit,
                            std::int32_t* value) const;
    void setBertReadChanMultReg(std::int32_t count, const std::int32_t* addresses, const std::int32_t* values);
    void qryBertReadChanMultReg(std::int32_t count, const std::int32_t* addresses, std::int32_t* values) const;
    /// Keep and put back the registers that the IC adapts while it reads.
    void collectBertReadChanAdaptReg();
    void resumeBertReadChanAdaptReg();
    // From revision C on. There are 256 adaptive registers at most.
    void qryBertReadChanInfoFileName(char* name) const;
    void setBertReadChanAdaptReg(std::int32_t count, const std::int32_t* addresses);
    void qryBertReadChanAdaptReg(std::int32_t* count, std::int32_t* addresses) const;
    // Revisions A and B.
    void qryBertCodeRate(double* rate) const;
    std::int16_t qryBertReadChanRegCoun() const;
    void qryBertReadChanRegAddr(std::int16_t* addresses) const;
    std::int16_t qryBertReadChanRegBitLeng() const;
    void resetBertReadChan();
    void resetBertReadChanFirCoef();
    void saveBertReadChanReg(BertRegConfType configuration);
    void recallBertReadChanReg(BertRegConfType configuration);
    void setBertFiltProgFc(double frequency);
    void qryBertFiltProgFc(double* frequency) const;
    void setBertFiltProgBoost(double boost);
    void qryBertFiltProgBoost(double* boost) const;
    void setBertDetType(BertDetType detector);
    BertDetType qryBertDetType() const;
    void setBertReadChanProp(std::int32_t property, const double* values);
    void qryBertReadChanProp(std::int32_t property, double* values) const;
    void qryBertTestSignCoun(std::int16_t* count) const;
    void qryBertTestSignStr(std::int16_t index, char* text1, char* text2) const;
    void setBertTestSignSel(std::int16_t selection);
    void qryBertTestSignSel(std::int16_t* selection) const;
    // Their optimisation. A result that is not 0 asks for another run of the sequence.
    std::int16_t qryBertChanOptSwpSize() const;
    std::int16_t qryBertChanOptReadChanRegSize(BertOptCategType category) const;
    void qryBertChanOptReadChanReg(BertOptCategType category, std::int16_t index, BertOptSeqType* kind,
                                   std::int16_t* value1, std::int16_t* value2, std::int16_t* value3,
                                   std::int16_t* value4, std::int16_t* values) const;
    BertOptSeqType qryBertChanOptSeqType(BertOptCategType category) const;
    void setBertInitChanOpt(std::int16_t count, const BertOptCategType* categories);
    void setBertInitChanQualLevel();
    std::uint16_t setBertAdjustChanQualLevel(double level);
    std::uint16_t adjustBertChanQualLevel();
    std::uint32_t defBertChanOptHndl(BertOptCategType category, const CBertSegId* id);
    void delBertChanOptHndl(std::uint32_t handle);
    std::uint16_t execBertChanOpt(std::uint32_t handle);

    // Sequences. A segment has `count` values, one a point; without values the default.

    std::int16_t qryBertOperType(BertOperType operation) const;
    void setBertSegOper(CBertSegId* id, int count, const std::int16_t* operations);
    void setBertSegDataSeg(CBertSegId* id, int count, const std::int16_t* patterns);
    /// Each point sets `registers` fields; `count` is the length of the lists, points times registers.
    void setBertSegReadChanReg(CBertSegId* id, std::int16_t registers, int count, const std::int32_t* addresses,
                               const std::int32_t* upperBits, const std::int32_t* lowerBits,
                               const std::int32_t* values);
    void setBertSegExtWritGateDel(CBertSegId* id, int count, const double* delays);
    void setBertSegExtWritGateAper(CBertSegId* id, int count, const double* apertures);
    void delBertSegOper(CBertSegId* id);
    void delBertSegDataSeg(CBertSegId* id);
    void delBertSegReadChanReg(CBertSegId* id);
    void delBertSegExtWritGateDel(CBertSegId* id);
    void delBertSegExtWritGateAper(CBertSegId* id);
    void setBertSeq(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points, const std::uint32_t* oper,
                    const std::uint32_t* dataSeg, const std::uint32_t* regs, const std::uint32_t* extWritGateDel,
                    const std::uint32_t* extWritGateAper);
    void delBertSeq(CTestSeqId* sequence);
    void bertInitImm(const CTestSeqId* sequence);
    void bertWai(const CTestSeqId* sequence);
    void bertAbor();

    // Results of the last sequence, for each read point or, in the Sect forms, each sector. A fetch returns the status
    // of the measurement; an absent module writes nothing and returns 0.

    std::int32_t qryBertFetch(std::int16_t* count, std::int32_t* statuses, std::int32_t* errorBytes,
                              std::int32_t* sectors, std::int32_t* notCounted) const;
    std::int32_t qryBertFetchSect(std::int16_t* count, std::int32_t* statuses, std::int32_t* errorBytes,
                                  std::int32_t* reads, std::int32_t* notCounted) const;
    std::int32_t qryBertFetchBurst(std::int16_t* count, std::int32_t* statuses, std::int32_t* bursts,
                                   std::int32_t* sectors, std::int32_t* notCounted) const;
    std::int32_t qryBertFetchSectBurst(std::int16_t* count, std::int32_t* statuses, std::int32_t* bursts,
                                       std::int32_t* reads, std::int32_t* notCounted) const;
    std::int32_t qryBertFetchChanQual(std::int16_t* count, double* quality, std::int32_t* sectors,
                                      std::int32_t* notCounted) const;
    std::int32_t qryBertFetchRawChanQual(std::int16_t* count, double* quality) const;
    std::int16_t qryBertFetchErrLengHistSize() const;
    std::int32_t qryBertFetchErrLengHist(std::int32_t* histogram) const;
    /// One record for each wrong byte; the arrays hold what the size queries announce.
    std::int32_t qryBertFetchRawDataSize() const;
    std::int32_t qryBertFetchRawData(std::int32_t* sectors, std::int32_t* positions, std::int32_t* read,
                                     std::int32_t* written) const;
    std::int32_t qryBertFetchSectRawDataSize(std::int32_t sector) const;
    std::int32_t qryBertFetchSectRawData(std::int32_t sector, std::int32_t* positions, std::int32_t* read,
                                         std::int32_t* written) const;
    /// What was read in a sector and what a pattern writes there: qryBertSectDataLeng() bytes.
    std::int32_t qryBertFetchSectReadData(std::int32_t sector, std::int32_t* data) const;
    void qryBertSectUserData(std::int16_t pattern, std::int32_t sector, std::int32_t* data) const;
    void setBertErrThreshold(double threshold);
    double qryBertErrThreshold() const;
    void setBertBurstThreshold(std::int16_t length, std::int16_t flag);
    void qryBertBurstThreshold(std::int16_t* length, std::int16_t* flag) const;
    void setBertReadErrRep(std::int32_t repetitions);
    std::int32_t qryBertReadErrRep() const;
    void setBertDataLogMode(std::uint16_t mode, std::uint16_t on);
    void qryBertDataLogMode(std::uint16_t* mode, std::uint16_t* on) const;

private:
    ModuleDriver driver_;
    // What the driver of revisions A and B keeps itself.
    std::uint16_t dataLogMode_ = 1;
    std::vector<std::int32_t> adaptRegAddr_, adaptRegValue_;
    struct {
        std::uint32_t oper = 0, dataSeg = 0, regs = 0, extWritGateDel = 0, extWritGateAper = 0;
    } shared_; // default segments in the module, which forgets them at a reset
};

} // namespace core
