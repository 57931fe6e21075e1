// The K7161 head interface module: positions the head with a piezo, drives write current and sense stimulus, carries
// the head amplifier, and triggers all other modules in time with the track. Revision A has a driver of its own.
// Metres, amperes, ohms and seconds. The members stand in head_interface/, one file for each paragraph here.
#pragma once

#include "core/module/module_driver.h"
#include "core/module/segment_id.h"

#include <array>
#include <cstdint>
#include <optional>

namespace core {

/// Which input of the buffer board feeds the writer.
enum class SsIfWritDataSourType : std::int32_t { readChannel = 0, dataGenerator = 1 };

class TKR7300CORE_API CSsIfModule {
public:
    CSsIfModule();

    // Session

    void ssIfInit(RsrcType& record, int count, const char* revision);
    void ssIfReset(RsrcType& record);
    void ssIfClose(RsrcType& record) { driver_.close(record); }
    void ssIfSelftest(RsrcType& record) { driver_.selfTest(record); }
    void qrySsIfRevision(char* driver, char* instrument) const { driver_.revisions(driver, instrument); }
    bool checkSsIfMod() const { return driver_.present(); }
    std::uint32_t qrySsIfSession() const { return driver_.session(); }
    /// All texts of this class hold 256 characters.
    void qrySsIfSubModuleIdn(SubModuleType type, char* text1, char* text2, char* text3) const;
    void setSsIfDebug(std::uint32_t) {}

    // Piezo fine positioner

    void ssIfHeadPosImm(double position);
    int qrySsIfPiezCalPoinMax() const { return driver_.isOlder() ? 11 : 51; }
    void setSsIfPiezCalDataOffset(std::uint16_t on);
    /// Fewer than two points stand for a straight line of 0.75 um a volt.
    void setSsIfPiezCalData(std::int16_t count, const double* volts, const double* positions);
    void setSsIfDataPiezCont(double value1, double value2, double value3);
    void qrySsIfDataPiezCont(double* value1, double* value2, double* value3) const;
    std::uint16_t qrySsIfHeadPosMoveConfigSupport() const { return driver_.present() && !driver_.isOlder(); }
    void setSsIfHeadPosMoveConfig(std::int32_t type, std::int32_t order, const double* coefficients);
    void qrySsIfHeadPosMoveConfig(std::int32_t* type, std::int32_t* order, double* coefficients) const;
    void setSsIfHeadPosStat(std::uint16_t on);
    std::uint16_t qrySsIfHeadPosStat() const;
    void setSsIfHeadPosUserSettleTime(double seconds);
    double qrySsIfHeadPosUserSettleTime() const;
    void setSsIfHeadPosContCoef(double coefficient);
    void setSsIfHeadPosContPol(bool positive);
    void setSsIfHeadPosZero(double position);
    double qrySsIfHeadPosZero() const;
    // The head loader, which only revision A has.
    void setSsIfHeadLoad(std::uint16_t state);
    std::uint16_t qrySsIfHeadLoad() const;
    void waitSsIfHeadLoad(std::uint16_t state, std::uint32_t timeoutMs) const;
    bool isSsIfHlmUpFace(bool quiet) const;

    // Currents and resistances. A stimulus mode is 0 for amperes, 1 for volts, 2 for watts.

    void ssIfWritCurrImm(double current);
    void ssIfSensCurrImm(std::int16_t mode, double value);
    void setSsIfCurrStat(std::uint16_t on);
    std::uint16_t qrySsIfCurrStat() const;
    void qrySsIfWritCurrRange(double* min, double* max) const;
    void qrySsIfSensStimSupport(std::int16_t mode, std::uint16_t* supported, std::uint16_t* calibrated) const;
    void qrySsIfSensStimRange(std::int16_t mode, double* min, double* max) const;
    void setSsIfWritRefDcr(double resistance);
    double qrySsIfWritRefDcr() const;
    void setSsIfSensRefDcr(double resistance);
    double qrySsIfSensRefDcr() const;
    /// A result beyond the range is a status of these, not an error.
    std::int32_t measSsIfReadHeadDcr(double stimulus, double* resistance);
    std::int32_t measSsIfReadHeadDcrEx(std::int16_t mode, double stimulus, double* resistance);
    std::int32_t measSsIfWriteHeadDcr(double stimulus, double* resistance);
    std::int32_t measSsIfHeadAmpReadDcv(double* volts);
    /// These two try every polarity mode on the installed head amplifier; the support queries tell what they found.
    void chkSsIfSensCurrPolMode();
    void chkSsIfWritDataPolMode();
    bool qrySsIfSensCurrPolModeSupport(ModuleSensCurrPolModeType mode) const;
    ModuleSensCurrPolModeType qrySsIfSensCurrPolModeDefault() const;
    void setSsIfSensCurrPolMode(ModuleSensCurrPolModeType mode);
    ModuleSensCurrPolModeType qrySsIfSensCurrPolMode() const;
    bool qrySsIfWritDataPolModeSupport(ModuleWritDataPolModeType mode) const;
    void setSsIfWritDataPolMode(ModuleWritDataPolModeType mode);
    ModuleWritDataPolModeType qrySsIfWritDataPolMode() const;
    void setSsIfWritGateSour(ModuleWriteGateType source);
    void setSsIfWritDataSour(SsIfWritDataSourType source);

    // Head amplifier and its buffer board. Gains in dB.

    void qrySsIfHeadAmpInfo(char* name, ModuleSignalLevelType& level, ModulePolarityType& polarity,
                            std::uint16_t* flipFlop, double* gain, double* impedance) const;
    void qrySsIfHeadAmpBufferInfo(char* name, ModuleSignalLevelType& level, ModulePolarityType& polarity,
                                  std::uint16_t* flipFlop, double* gain, double* impedance) const;
    void qrySsIfHeadAmpSerialNumber(char* serialNumber) const;
    void qrySsIfHeadAmpBufferSerialNumber(char* serialNumber) const;
    void qrySsIfHeadAmpIcName(char* name, char* description) const;
    /// A status of the core, 0 while the amplifier is in order.
    std::int32_t qrySsIfHeadampStatus() const;
    void qrySsIfHeadAmpFaultStat(std::uint16_t* faults) const;
    void updateSsIfHeadAmp();
    /// Loads a definition file; one without a directory lies in that of the setting "HampConfigDir".
    void setSsIfHeadAmpInfoFile(const char* file);
    void setSsIfHeadampProperty(std::int32_t property, std::int32_t value);
    void setSsIfHeadampProperty(std::int32_t property, double value);
    void qrySsIfHeadampProperty(std::int32_t property, std::int32_t* value) const;
    void qrySsIfHeadampProperty(std::int32_t property, double* value) const;
    void setSsIfHeadAmpReg(std::int16_t reg, std::int16_t upperBit, std::int16_t lowerBit, std::int32_t value);
    void qrySsIfHeadAmpReg(std::int16_t reg, std::int16_t upperBit, std::int16_t lowerBit, std::int32_t* value) const;
    bool qrySsIfHeadAmpMultiChannelSupport() const;
    void setSsIfHeadAmpChannel(std::int16_t active, std::int16_t dummy);
    void qrySsIfHeadAmpChannel(std::int16_t* active, std::int16_t* dummy) const;
    void qrySsIfHeadAmpChannelRange(std::int16_t* min, std::int16_t* max) const;
    /// The arrays of the two gain queries hold this many points, and at least two.
    int qrySsIfCalDataHaPoinMax() const { return driver_.isOlder() ? 0 : 51; }
    int qrySsIfCalDataOnsPoinMax() const { return qrySsIfCalDataHaPoinMax(); }
    void qrySsIfCalDataHaGain(std::int16_t* count, double* frequencies, double* gains) const;
    void qrySsIfCalDataOnsGain(std::int16_t* count, double* frequencies, double* gains) const;
    /// The driver tells what changed when it has read the amplifier's information again, and asks whether a head
    /// cassette is mounted. convUpFlag() makes its changes those of the core; -1 is everything.
    using UpdateHeadampCallback = void (*)(std::uint32_t session, std::int32_t changes, void* user);
    using HeadCassStatQueryHandler = std::uint16_t (*)(void* user);
    void setSsIfUpdateHeadampCallback(UpdateHeadampCallback callback, void* user);
    void setSsIfHeadCassStatQueryHandler(HeadCassStatQueryHandler handler, void* user);
    std::int32_t convUpFlag(std::int32_t changes) const { return changes == -1 ? -1 : changes & 0xFF; }

    // Track timing and triggers. Speed, sectors and trigger delay together must leave a possible sector time.

    void setSsIfRpm(std::int32_t rpm);
    std::int32_t qrySsIfRpm() const;
    void qrySsIfRpmRange(std::int32_t* min, std::int32_t* max) const;
    void setSsIfOutTrigSectCoun(std::int16_t sectors);
    void qrySsIfOutTrigSectCounRange(std::int16_t* min, std::int16_t* max) const;
    void setSsIfMainTriggerDelay(double delay);
    double qrySsIfMainTriggerDelay() const;
    double qrySsIfMainTriggerDelayMin() const;
    void qrySsIfMainTriggerDelayRange(double* min, double* max) const;
    void qrySsIfBNCTrigRange(double* delayMin, double* delayMax, double* widthMin, double* widthMax) const;
    void setSsIfSectSourExt(std::uint16_t external);
    std::uint16_t qrySsIfSectSourExt() const;
    void setSsIfInpSectCoun(std::int16_t sectors);
    std::int16_t qrySsIfInpSectCoun() const;
    void setSsIfIndPol(ModulePolarityType polarity);
    ModulePolarityType qrySsIfIndPol() const;
    void setSsIfTrigSourExt(std::uint16_t external);
    std::uint16_t qrySsIfTrigSourExt() const;
    bool qrySsIfMeasTrigSupport() const { return driver_.present() && !driver_.isOlder(); }
    void setSsIfMeasTrigDest(ModuleTrigLineType line);
    void setSsIfMeasTrigDel(double delay);
    double qrySsIfMeasTrigDel() const;
    /// Values for the two trigger segments: the interval of a point, and the bit of a line in its pattern.
    std::int32_t qrySsIfTrigInt(bool sectored) const { return sectored ? 0 : 1; }
    std::uint16_t qrySsIfTrigPat(bool used, ModuleTrigLineType line) const;
    std::int32_t qrySsIfTrigRepCounMax() const { return 1000000; }

    // Sequences. A segment has `count` values, one a point; without values the default.

    void setSsIfSegLoopMode(std::uint16_t mode);
    void setSsIfSegTrigInt(CTrigSegId* id, int count, const std::int32_t* intervals);
    void setSsIfSegTrigPat(CTrigSegId* id, int count, const std::int16_t* patterns);
    void setSsIfSegHeadPos(CHeadPosSegId* id, int count, const double* positions);
    void setSsIfSegWritCurr(CWritCurrSegId* id, int count, const double* currents);
    void setSsIfSegSensCurr(CSensCurrSegId* id, int count, const double* values, std::int16_t mode);
    void setSsIfSegBnc1(CBncSegId* id, int count, const double* delays, const double* widths);
    void setSsIfSegBnc2(CBncSegId* id, int count, const double* delays, const double* widths);
    void delSsIfSegTrigInt(CTrigSegId* id);
    void delSsIfSegTrigPat(CTrigSegId* id);
    void delSsIfSegHeadPos(CHeadPosSegId* id);
    void delSsIfSegWritCurr(CWritCurrSegId* id);
    void delSsIfSegSensCurr(CSensCurrSegId* id);
    void delSsIfSegBnc1(CBncSegId* id);
    void delSsIfSegBnc2(CBncSegId* id);
    void setSsIfSeqTrig(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points,
                        const std::uint32_t* intervals, const std::uint32_t* patterns);
    void setSsIfSeqHeadPos(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points,
                           const std::uint32_t* segments);
    void setSsIfSeqWritCurr(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points,
                            const std::uint32_t* segments);
    void setSsIfSeqSensCurr(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points,
                            const std::uint32_t* segments);
    void setSsIfSeqBnc1(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points,
                        const std::uint32_t* segments);
    void setSsIfSeqBnc2(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points,
                        const std::uint32_t* segments);
    void delSsIfSeqTrig(CTestSeqId* sequence);
    void delSsIfSeqHeadPos(CTestSeqId* sequence);
    void delSsIfSeqWritCurr(CTestSeqId* sequence);
    void delSsIfSeqSensCurr(CTestSeqId* sequence);
    void delSsIfSeqBnc1(CTestSeqId* sequence);
    void delSsIfSeqBnc2(CTestSeqId* sequence);
    /// With the trigger sequence's spectrum flag they repeat until ssIfAborFrun().
    void ssIfInitImm(const CTestSeqId* trigger, const CTestSeqId* writCurr, const CTestSeqId* sensStim,
                     const CTestSeqId* headPos, const CTestSeqId* bnc1, const CTestSeqId* bnc2);
    void ssIfWai(const CTestSeqId* trigger);
    void ssIfAbor();
    /// Enable bits: 0x0400 BNC 1, 0x0800 BNC 2, 0x1000 write current, 0x2000 sense stimulus, 0x4000 head position.
    void ssIfInitFrun(std::int16_t selector, std::int16_t enable, double bnc1Delay, double bnc1Width, double bnc2Delay,
                      double bnc2Width, double writeCurrent, std::int16_t mode, double stimulus, double position);
    void ssIfAborFrun();

private:
    void setDefault(std::int32_t& status);
    void chkHaCtrlUnitRevision();
    bool isAccepted(std::int32_t status, ModuleDriver::Where where = {}) const;
    std::int16_t sensStimModeTo35(std::int16_t mode) const;
    double calcSectTimeAndCheck(double triggerDelay, double trackTime, std::int16_t sectors) const;

    ModuleDriver driver_;
    std::array<bool, 3> sensCurrPolModeSupport_ = {true, true, true};
    std::array<bool, 2> writDataPolModeSupport_ = {true, false};
    std::optional<std::int16_t> writDataPolModeBeforeTrial_; // until the module has it back
    char haCtrlUnitRevision_ = 0; // 'A' has a flip-flop in the write data and two inputs for it, 'B' neither
    bool freeRun_ = false;
    struct {
        std::uint32_t trigInt = 0, trigPat = 0, headPos = 0, writCurr = 0, bnc1 = 0, bnc2 = 0;
        std::array<std::uint32_t, 3> sensStim = {}; // by stimulus mode
    } shared_;                                      // default segments in the module, which forgets them at a reset
};

} // namespace core
