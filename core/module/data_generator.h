// The K7163 data generator module: writes stored bit patterns at a channel bit rate, inside gates of its own, freely or
// as a sequence. Revisions A and B have a driver of their own. Seconds and bit/s. The members stand in
// data_generator/, one file for each paragraph here.
#pragma once

#include "core/module/module_driver.h"
#include "core/module/segment_id.h"

#include <cstdint>

namespace core {

enum class DatGenOptCategType : std::int32_t { bitRate = 0, precompensation = 1 };
enum class DatGenOptInfoType : std::int32_t {
    standardRate = 0,
    lowRate = 1,
    highRate = 2,
    noPrecompensation = 3,
    precompensation = 4,
};

class TKR7300CORE_API CDatGenModule {
public:
    CDatGenModule();

    // Session, abilities and settings

    void datGenInit(RsrcType& record, int count, const char* revision);
    void datGenReset(RsrcType& record);
    void datGenClose(RsrcType& record) { driver_.close(record); }
    void datGenSelftest(RsrcType& record) { driver_.selfTest(record); }
    void qryDatGenRevision(char* driver, char* instrument) const { driver_.revisions(driver, instrument); }
    bool checkDatGenMod() const { return driver_.present(); }
    std::uint32_t qryDatGenSession() const { return driver_.session(); }
    void setDatGenDebug(std::uint32_t) {}
    DatGenOptInfoType qryDatGenOpt(DatGenOptCategType category) const;
    ModulePrecInfoType qryDatGenPrecSupportInfo() const;
    void qryDatGenChanBitRateRange(double* min, double* max) const;
    void qryDatGenTrigRange(double* delayMin, double* delayMax, double* apertureMin, double* apertureMax) const;
    void setDatGenTrigPort(ModuleTrigLineType line);
    void setDatGenRefClockOutput(std::uint16_t on);
    // From revision C on.
    void setDatGenWritGateDest(ModuleWriteGateType destination);
    void setDatGenWritDataPolMode(ModuleWritDataPolModeType mode);
    ModuleWritDataPolModeType qryDatGenWritDataPolMode() const;
    void setDatGenCalSkewInt(std::int32_t interval);
    std::int32_t qryDatGenCalSkewInt() const;
    // Revisions A and B.
    void setDatGenPrec(std::int16_t number, std::int16_t count, const std::int16_t* values);
    void setDatGenOutpStat(std::uint16_t on);
    void setDatGenOutp(ModuleSignalLevelType level);
    ModuleSignalLevelType qryDatGenOutp() const;
    void setDatGenDataSourExt(std::uint16_t external);
    std::uint16_t qryDatGenDataSourExt() const;
    void setDatGenOutpFlipFlop(std::uint16_t on);
    std::uint16_t qryDatGenOutpFlipFlop() const;
    void setDatGenGatePol(ModulePolarityType polarity);
    ModulePolarityType qryDatGenGatePol() const;

    // Writing. The caller keeps the number of a pattern, -1 for none; a new pattern takes the place of the one that
    // the number names. Bits stand eight a byte, most significant first.

    void setDatGenPatErase(bool polarity, std::int16_t* pattern);
    void setDatGenPatRep(int runLength, std::int16_t* pattern);
    void setDatGenPatPrbs(std::int32_t coefficient, std::int16_t* pattern);
    void setDatGenPatNlts5th(std::int16_t* pattern);
    void setDatGenPatUser(std::int32_t count, const char* bits, std::int16_t* pattern);
    void freeDatGenPat(std::int16_t* pattern);
    int qryDatGenPatDataSizeMax() const { return driver_.isOlder() ? 130480 : 130496; }
    void qryDatGenPatData(std::int16_t pattern, std::int32_t* count, char* bits) const;
    /// Without a sequence: without gates, with a gate at every trigger, or for a number of gates. Only revisions A
    /// and B have precompensation values.
    void datGenInitFreeRunWrit(double bitRate, std::int16_t pattern, double prec0, double prec1, double prec2,
                               double prec3);
    void datGenInitTrigFreeRun(double bitRate, std::int16_t pattern, double aperture, double prec0, double prec1,
                               double prec2, double prec3, double delay);
    void datGenInitImm(std::int32_t gates, double bitRate, std::int16_t pattern, double aperture, double prec0,
                       double prec1, double prec2, double prec3, double delay);
    void datGenWai();
    void datGenAborFreeRunWrit();

    // Sequences. A segment has `count` values, one a point; without values the default.

    void setDatGenSegLoopMode(std::uint16_t mode);
    void setDatGenSegDatPat(CDatGenSegId* id, int count, const std::int16_t* patterns);
    void setDatGenSegBitRate(CDatGenSegId* id, int count, const double* rates);
    void setDatGenSegPrecVal0(CDatGenSegId* id, int count, const double* values);
    void setDatGenSegPrecVal1(CDatGenSegId* id, int count, const double* values);
    void setDatGenSegPrecVal2(CDatGenSegId* id, int count, const double* values);
    void setDatGenSegPrecVal3(CDatGenSegId* id, int count, const double* values);
    void setDatGenSegGateDel(CDatGenSegId* id, int count, const double* delays);
    void setDatGenSegDataDel(CDatGenSegId* id, int count, const double* delays);
    void setDatGenSegGateAper(CDatGenSegId* id, int count, const double* apertures);
    void setDatGenSegDataAper(CDatGenSegId* id, int count, const double* apertures);
    void delDatGenSegDatPat(CDatGenSegId* id);
    void delDatGenSegBitRate(CDatGenSegId* id);
    void delDatGenSegPrecVal0(CDatGenSegId* id);
    void delDatGenSegPrecVal1(CDatGenSegId* id);
    void delDatGenSegPrecVal2(CDatGenSegId* id);
    void delDatGenSegPrecVal3(CDatGenSegId* id);
    void delDatGenSegGateDel(CDatGenSegId* id);
    void delDatGenSegDataDel(CDatGenSegId* id);
    void delDatGenSegGateAper(CDatGenSegId* id);
    void delDatGenSegDataAper(CDatGenSegId* id);
    void setDatGenSeq(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points,
                      const std::uint32_t* bitRate, const std::uint32_t* datPat, const std::uint32_t* gateAper,
                      const std::uint32_t* dataAper, const std::uint32_t* prec0, const std::uint32_t* prec1,
                      const std::uint32_t* prec2, const std::uint32_t* prec3, const std::uint32_t* gateDel,
                      const std::uint32_t* dataDel);
    void delDatGenSeq(CTestSeqId* sequence);
    void datGenInitImm(const CTestSeqId* sequence);
    void datGenWai(const CTestSeqId* sequence);
    void datGenAbor();

private:
    void setDefault();

    ModuleDriver driver_;
    char hardRevision_ = 0; // first letter of the board's revision, which is not that of the module
    struct {
        std::uint32_t datPat = 0, bitRate = 0, precVal = 0, gateDel = 0, dataDel = 0, gateAper = 0, dataAper = 0;
        std::int16_t pattern = -1; // that of datPat
    } shared_;                     // default segments in the module, which forgets them at a reset
};

} // namespace core
