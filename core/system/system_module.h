// The module aggregate: all instruments of a test system as one machine. It keeps the settings that tie them together
// and passes each change on to every module that it concerns. The drive, the sequencer and the test sequences reach the
// hardware only through it. It has no lock; the core's lock guards it. All values are in SI units unless they say dB.
#pragma once

#include "core/system/cable_calibration.h"
#include "core/system/module_set.h"
#include "platform/text.h"

#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <vector>

namespace core {

class TKR7300CORE_API CSysModule final : public ModuleSet {
public:
    // Life cycle (system_module.cpp). The spinstand module is created first, by CreateSsModule().

    /// After a failure, close() closes what was opened.
    void init(int count, RsrcType* records);
    void reset(int count, RsrcType* records);
    /// Closes every module, then throws the first failure.
    void close(int count, RsrcType* records);
    /// For a step that has failed, and without which the modules are not as this object believes. catchUp() does all
    /// of them, and fails with the first that fails again; it comes before each run and before the currents go on.
    void owe(std::function<void()> step) { owed_.push_back(std::move(step)); }
    void catchUp();

    // The head amplifier and the paths to it (signal_path.cpp). Texts hold 256 characters.

    /// Called after every change of the head amplifier, with the head interface's bits for what changed. A reset
    /// removes it.
    using HeadAmpInfoCallback = void (*)(std::int32_t flags, void* context);
    void setUpdateHeadAmpInfoCallback(HeadAmpInfoCallback callback, void* context);
    void updateHeadAmp();
    void setHeadAmpInfoFile(const char* file);
    void qryHeadAmpName(char* name) const { platform::copyText(name, kTextSize, headAmp_.name); }
    void qryHeadAmpSerialNumber(char* number) const { platform::copyText(number, kTextSize, headAmp_.serialNumber); }
    void qryHeadAmpBufferName(char* name) const { platform::copyText(name, kTextSize, buffer_.name); }
    void qryHeadAmpBufferSerialNumber(char* number) const {
        platform::copyText(number, kTextSize, buffer_.serialNumber);
    }
    /// In dB, with the calibration at 50 MHz.
    double qryHeadAmpGain() const { return headAmp_.gain; }
    double qryHeadAmpInputImpedance() const { return headAmp_.impedance; }
    double qryHeadAmpBufferGain() const { return buffer_.gain; }
    void setHeadAmpChannel(std::int16_t channel);
    std::int16_t qryHeadAmpChannel() const;
    void qryHeadAmpChannelRange(std::int16_t* min, std::int16_t* max) const;
    void updateHeadAmpChannelInfo();

    void setSensCurrPolMode(ModuleSensCurrPolModeType mode);
    void setDefaultSensCurrPolMode(ModuleSensCurrPolModeType mode);
    /// The head amplifier's own default while it lacks the mode that was chosen.
    ModuleSensCurrPolModeType qryDefaultSensCurrPolMode() const override;
    bool qryWritDataPolModeSupport(ModuleWritDataPolModeType mode) const override;
    void setWritDataPolMode(ModuleWritDataPolModeType mode);
    ModuleWritDataPolModeType qryWritDataPolMode() const;
    /// Switches the currents through the head and the write data.
    void setOutputState(std::uint16_t on);
    /// Switches it off against the user's will.
    void cutOutput();
    /// A session answers a failed check of its drive by switching the output off, and that is not the user's will
    /// either. The check may come on any thread.
    void expectCut() { cutIsExpected_ = true; }
    bool takeExpectedCut() { return cutIsExpected_.exchange(false); }
    /// Whether a failure has switched it off, and nobody has switched it since.
    bool isOutputLost() const;
    /// Catches up, and refuses a run that would measure nothing since the output is lost.
    void prepareRun();
    /// Comes before the head moves: a failure may have left it writing, with currents that could not be switched off.
    void endStrayWrite();
    void headPosImm(double position);
    void setOutpFlipFlop(std::uint16_t on);
    std::uint16_t qryOutpFlipFlop() const { return path_.flipFlop; }
    /// Whether the read channel writes in place of the data generator.
    void setDataSourExt(std::uint16_t external);
    std::uint16_t qryDataSourExt() const { return path_.externalData; }
    void setSensStimMode(std::int16_t mode) { path_.stimulusMode = mode; }
    std::int16_t qrySensStimMode() const override { return path_.stimulusMode; }
    void sensCurrImm(double value) { ssIfSensCurrImm(path_.stimulusMode, value); }

    /// Resistances of the head and the voltage over its reader. A query returns the status of the last measurement.
    void measReadHeadDcr(double stimulus);
    void measReadHeadDcrEx(std::int16_t mode, double stimulus);
    void measWriteHeadDcr(double current);
    void measHeadAmpReadDcv();
    std::int32_t qryReadHeadDcr(double* ohms) const { return readHeadDcr_.qry(ohms); }
    std::int32_t qryWriteHeadDcr(double* ohms) const { return writeHeadDcr_.qry(ohms); }
    std::int32_t qryHeadAmpReadDcv(double* volts) const { return readDcv_.qry(volts); }

    // Gain, references and input ranges (gain.cpp). Levels are those at the head; the instruments get them amplified.

    void setFilterSelect(std::int16_t filter);
    void setFilterGain(double decibels);
    double qryFilterGain() const { return qryFMatFilterGain(levels_.outputPort); }
    /// The output of the filter matrix whose gain counts, 1 to 6.
    void setCalibrateOutputPort(std::int16_t port);
    std::int16_t qryCalibrateOutputPort() const { return levels_.outputPort; }
    /// From the head to the instruments, as a factor; the filter matrix comes as near as it can.
    void setAmpGain(double gain);
    double qryAmpGain() const override { return levels_.ampGain; }
    /// The same at a frequency, by the calibration as it is now, which may have been switched since the last update.
    double qryAmpGainAt(double frequency) const;
    void updateHeadAmpGain() override;
    CCalData& calData() { return calData_; }
    const CCalData& calData() const { return calData_; }
    void updateCalDataTable() override { calData_.updateCalDataTable(); }
    double qryCalData(double frequency) const override { return calData_.qryCalData(frequency); }

    void setTaaReference(double volts);
    double qryTaaReference() const { return levels_.taaReference; }
    void setBaselineReference(double volts);
    double qryBaselineReference() const { return levels_.baselineReference; }
    void setPwReference(double seconds);
    double qryPwReference() const { return levels_.pwReference; }
    void setNoiseLevelReference(double volts) { levels_.noise = volts; }
    double qryNoiseLevelReference() const { return levels_.noise; }
    /// With auto range, gain and ranges follow from the isolated pulse, whose width is a length on the track.
    void setAutoRangeMode(bool on);
    bool qryAutoRangeMode() const { return levels_.autoRange; }
    void setIsolatedPulseReference(double amplitude, double width);
    void qryIsolatedPulseReference(double* amplitude, double* width) const;
    void setInputRange(double volts);
    double qryInputRange() const { return levels_.inputRange; }
    void setBitRate(double rate);
    void setRepPer(int bits);
    double qryParamRang(double bitRate, int repPer) const override;
    /// Starts the parametric module's histogram in the range that comes nearest to the level.
    void initHistSample(std::int32_t samples, double delay, double aperture, double level);
    void qryChanBitRateRange(double* min, double* max) const override;

    // Spindle speed, gates and triggers (timing.cpp)

    void setRpm(std::int32_t rpm);
    void updateSpindleSpeedInfo(std::int32_t rpm);
    std::int32_t qryRpm() const { return timing_.rpm; }
    /// Higher than the real speed where a revolution is longer than the modules' gates.
    std::int32_t qryGateRpm() const { return timing_.gateRpm; }
    double convTimeToLen(double radius, double time) const;
    /// 0 where the disk does not move.
    double convLenToTime(double radius, double length) const;
    double qryGateTime(int sectors) const override;
    double qryGateTime(int sectors, MainTrigDelayMode mode) const;
    double qryGateMinTime() const override { return 1.5e-4; }
    double qryGateMargin() const { return 4e-4; }
    void qryReadGateMargin(double& before, double& after) const override;
    void qrySensCurrGateMargin(double& before, double& after) const override;
    /// The first form fits the gate into the sector, the second refuses one that does not fit.
    void calcGateTiming(int sectors, double startMargin, double endMargin, double startFraction, double lengthFraction,
                        double& delay, double& aperture) const override;
    void calcGateTiming(int sectors, GateMode mode, double minDelay, double endMargin, double minAperture,
                        double wantedDelay, double wantedAperture, double& delay, double& aperture,
                        bool strict) const override;

    void setTriggerDelay(double delay) override;
    double qryTriggerDelay() const override { return timing_.triggerDelay; }
    void setIndexTriggerDelay(double delay);
    double qryIndexTriggerDelay() const { return timing_.indexDelay; }
    /// Whether the index delay follows the spinstand's at every move.
    void setIndexTriggerMode(std::uint16_t on) { timing_.indexDelayMode = on; }
    std::uint16_t qryIndexDelayMode() const { return timing_.indexDelayMode; }
    double qrySysTrigDelay(MainTrigDelayMode mode) const override;

    /// The two ways to keep the head on its track. The one that is on has the first `gateTime` of each revolution.
    struct Corrections {
        struct {
            std::uint16_t state = 0;
            double gateTime = 0.001;
        } compensation, positionControl;
    };
    Corrections qryCorrections() const { return corrections_; }
    void setCorrections(const Corrections& corrections) { corrections_ = corrections; }
    /// Each of these two switches the other off.
    void setTrackOffsetCompPatternState(std::uint16_t on);
    void setPositionControlState(std::uint16_t on);
    std::uint16_t qryTrackOffsetCompPatternState() const { return corrections_.compensation.state; }
    std::uint16_t qryPositionControlState() const { return corrections_.positionControl.state; }
    void setTrackOffsetCompPatternGateTime(double time) { corrections_.compensation.gateTime = time; }
    double qryTrackOffsetCompPatternGateTime() const { return corrections_.compensation.gateTime; }
    void setPositionControlGateTime(double time) { corrections_.positionControl.gateTime = time; }
    double qryPositionControlGateTime() const { return corrections_.positionControl.gateTime; }

    /// InstrType::none stands for the gate output here.
    bool qryVxiTriggerSupport(InstrType instrument) const override;
    void setTriggerPort(InstrType instrument, ModuleTrigLineType line);
    ModuleTrigLineType qryTriggerPort(InstrType instrument) const;
    bool qryVxiMeasTriggerSupport(InstrType instrument) const;
    void setMeasTriggerPort(ModuleTrigLineType line);
    ModuleTrigLineType qryMeasTriggerPort() const { return measTriggerPort_; }
    std::int16_t qryTrigPat(const TriggerUse& use) const override;
    void setSectSourExt(std::uint16_t external) { setSsIfSectSourExt(checkSsMod() ? external : 0); }
    std::int32_t qryMaxRepCoun() const;

    // The head between spinstand and head interface (head.cpp)

    /// At the given spindle speed, if that is above 0.
    void setHeadLoad(std::uint16_t load, std::int32_t rpm);
    std::uint16_t qryHeadLoad();
    void setLoadType(std::int32_t type) { head_.loadType = type; }
    void updateHeadLoadInfo(std::uint16_t loaded) { head_.loaded = loaded; }
    std::uint16_t isHlmUpFace(std::uint16_t useModule);
    void setHlmUpFace(std::uint16_t up);
    void setHeadPosContPol(std::uint16_t up);
    double qryHeadRadius() const { return head_.radius; }
    void updateHeadPositionInfo(double radius, double skew, std::uint16_t onDisk);
    void updateFinePositionInfo(std::uint16_t onDisk);
    std::uint16_t qryCorrectMicroPosStat() const { return 1; }
    void updateDatIndexInfo();
    /// The time that the user adds to every move of the fine positioner.
    void setPiezContData(double settlingTime);
    double qryPiezContData() const { return head_.settlingTime; }
    /// These two are for any thread.
    void setSettlingTime(std::int32_t element, double seconds);
    double qrySettlingTime(std::int32_t element);
    void setHeadPosZero(double position);
    double qryHeadPosZero() const { return head_.positionZero; }

    // Hardware segments and sequences (programming.cpp)

    void setSeg(CTestSegmentId* id, int points, const std::int16_t* values, ModuleSegTypeList kind) override;
    void setSeg(CTestSegmentId* id, int points, const std::int32_t* values, ModuleSegTypeList kind) override;
    void setSeg(CTestSegmentId* id, int points, const double* values, ModuleSegTypeList kind) override;
    void setSeg(CTestSegmentId* id, int points, const double* delays, const double* widths,
                ModuleSegTypeList kind) override;
    void setSeg(CTestSegmentId* id, int registers, int points, const std::int32_t* addresses,
                const std::int32_t* highBits, const std::int32_t* lowBits, const std::int32_t* values,
                ModuleSegTypeList kind) override;
    void delSeg(CTestSegmentId* id, ModuleSegTypeList kind) override;
    void setSeq(CTestSequenceId* id, std::int16_t count, const std::int16_t* steps,
                const CTestSegmentId* const* segments, ModuleSeqTypeList kind) override;
    void delSeq(CTestSequenceId* id, ModuleSeqTypeList kind) override;
    std::uint32_t defBertChanOptHndl(BertOptCategType category, const CTestSegmentId* segment);

    // Runs of sequences and of single modules (runs.cpp)

    void setupModSsIf(CTestSequenceId* id, ModuleSensCurrPolModeType sensePolarity,
                      ModuleWritDataPolModeType writePolarity, bool freeRun) override;
    void setupModSa(CTestSequenceId* id, double delay, double aperture, double centre, double bandwidth) override;
    void setupModSa(CTestSequenceId* id, double delay, double aperture, double bandwidth, std::int16_t videoStep,
                    std::uint16_t gatedSweep, double start, double stop, double sweepTime, SaDetType detector,
                    std::int16_t sweeps) override;
    void setupModOptSa(CTestSequenceId* id, double delay, double aperture, double centre, double bandwidth) override;
    void setupModOptSa(CTestSequenceId* id, double delay, double aperture, double bandwidth, std::int16_t videoStep,
                       std::uint16_t gatedSweep, double start, double stop, OptSaDetType detector,
                       std::int16_t sweeps) override;
    void setupModDso(CTestSequenceId* id, double rate, std::int32_t periods) override;
    void setupModBert(CTestSequenceId* id, bool updateRange) override;
    void initImm(CTestSequenceId* id) override;
    void wai(CTestSequenceId* id) override;
    void abor() override;
    void checkModSsIf(CTestSequenceId* id) override;
    void setWaveOverSampleRate(std::int32_t rate) { waveOverSampleRate_ = rate; }
    std::int32_t qryWaveOverSampleRate() const { return waveOverSampleRate_; }
    void setWaveAverage(std::int32_t count) { waveAverage_ = count; }
    std::int32_t qryWaveAverage() const { return waveAverage_; }

    void initFreeRunWrit(double bitRate, std::int16_t pattern, double prec0, double prec1, double prec2, double prec3);
    void initDgenFrun(double bitRate, std::int16_t pattern, double aperture, double prec0, double prec1, double prec2,
                      double prec3, double delay);
    void initDgen(std::int32_t gates, double bitRate, std::int16_t pattern, double aperture, double prec0, double prec1,
                  double prec2, double prec3, double delay);
    void waiDgen();
    void initSsIfFrun(std::int16_t selector, std::int16_t enable, double bnc1Delay, double bnc1Width, double bnc2Delay,
                      double bnc2Width, double writeCurrent, double stimulus, double position);
    void initDualCounComptr(std::int32_t triggers, ModuleComptrHystLevelType hysteresis, double delay, double aperture,
                            double positive, double negative);

    // The read channel (read_channel_settings.cpp). What its revision can't take is kept all the same.

    void setBertTrigDel(double delay);
    double qryBertTrigDel() const { return bert_.triggerDelay; }
    void setBertGatePeriod(double period);
    double qryBertGatePeriod() const { return bert_.gatePeriod; }
    void setBertWritGate(double delay, double aperture);
    void qryBertWritGate(double* delay, double* aperture) const override;
    void setBertReadGate(double delay, double aperture);
    void qryBertReadGate(double* delay, double* aperture) const;
    void setBertSyncWindow(double width);
    void setBertSectTrigEnableDelay(double delay);
    void setBertReadErrRep(std::int32_t count) override;
    std::int32_t qryBertReadErrRep() const override { return bert_.readErrorRepetition; }
    void setBertErrThr(double threshold) override;
    double qryBertErrThr() const override { return bert_.errorThreshold; }

    /// The time that the data of a track take. The settings below change it.
    double qryBertAperTime() const { return bert_.apertureTime; }
    void setBertUserDataRate(double rate);
    void setBertTrackFormat(std::int32_t prePatternLength, std::int32_t sectors, std::int32_t gapLength);
    void setBertSectorFormat(std::int32_t prePatternLength, std::int32_t dataLength);
    void setBertTracGatePer(double period);
    void updateBertState();
    void setBertReadChanRefCloc(double frequency);
    void setBertReadChanWritMode(BertEndecType encoding, std::uint16_t value1, std::uint16_t value2);
    void setBertReadChanProp(std::int32_t property, const double* values);

    double qryBertUserDataRate() const;
    double qryBertCodeRate() const;
    std::int16_t qryBertTestSignCoun() const;
    std::int16_t qryBertTestSignSel() const;
    double qryBertReadChanFc() const;
    double qryBertReadChanBoost() const;
    void qryBertTrackFormat(std::int32_t* prePatternLength, std::int32_t* sectors, std::int32_t* gapLength) const;
    void qryBertSectorFormat(std::int32_t* prePatternLength, std::int32_t* dataLength) const;

private:
    static constexpr std::size_t kTextSize = 256;
    /// No setting has this value, so the next one reaches its module.
    static constexpr int kUnknown = -1;
    /// What the gain makes of the isolated pulse, in volts at the instruments.
    static constexpr double kPulseLevel = 0.45;

    struct Amplifier {
        char name[kTextSize] = "", serialNumber[kTextSize] = "";
        ModuleSignalLevelType level{1};
        ModulePolarityType polarity{1};
        std::uint16_t flipFlop = 1;
        double gain = 0;        // dB
        double calibration = 0; // dB, the part of that gain which the calibration gave
        double impedance = 50;
    };
    struct Channels {
        std::int16_t active = 0, dummy = 0, min = 0, max = 0;
    };
    struct SignalPath {
        ModuleSensCurrPolModeType defaultSensePolarity{};
        // As the modules are known to hold them.
        std::optional<ModuleSensCurrPolModeType> sensePolarity = ModuleSensCurrPolModeType{};
        std::optional<ModuleWritDataPolModeType> writePolarity = ModuleWritDataPolModeType{};
        bool gainFollowed = true; // not after a change of the head amplifier that broke off
        bool flipFlop = true, externalData = false;
        // These two go to several modules, which disagree after a change that failed half-way.
        bool flipFlopAgreed = false, dataSourceAgreed = false;
        std::int16_t stimulusMode = 0;
    };
    /// The last result of a measurement at the head.
    struct CDcR {
        std::int32_t status = tkr7300_ERROR_DATA_CORRUPT;
        double value = 0;

        /// A measurement that throws leaves its code.
        template <typename Measure>
        void take(Measure measure);
        std::int32_t qry(double* result) const {
            *result = value;
            return status;
        }
    };
    struct Levels {
        std::int16_t outputPort = 3;
        double ampGain = 1;
        double taaReference = 0, pwReference = 1e-8, baselineReference = 0, noise = 1e-6;
        bool autoRange = true;
        double inputRange = 0, pulseAmplitude = 0, pulseWidth = 1e-7;
        double bitRate = 1e8;
        int repPer = 10;
    };
    struct Timing {
        std::int32_t rpm = 6000, gateRpm = 6000;
        double triggerDelay = 0, indexDelay = 0;
        std::uint16_t indexDelayMode = 1;
    };
    struct Head {
        double radius = 1;                    // at home
        std::uint16_t upFace = 1, loaded = 1; // for spinstands that can't tell
        std::int32_t loadType = 0;
        double positionZero = 0, settlingTime = 0;
    };
    struct Gate {
        double delay = kUnknown, aperture = kUnknown;
    };
    struct ReadChannel {
        double triggerDelay = kUnknown, gatePeriod = kUnknown, errorThreshold = kUnknown, apertureTime = 0;
        std::int32_t readErrorRepetition = kUnknown;
        Gate write, read;
    };

    /// A change that fails may have reached its module. Then `sendKept` puts back what is kept, at once or as owed.
    void change(const std::function<void()>& sendNew, const std::function<void()>& sendKept);

    void setDefault();
    void setReadChannelDefault();
    void setHeadDefault();
    void setSignalPathDefault();
    void setGainDefault();

    static std::uint16_t funcCheckHeadCassette(void* context);
    static void funcUpdateHampInfo(std::uint32_t session, std::int32_t changes, void* context);
    void updateHeadAmpInfo(std::int32_t flags);
    void updateHeadAmpModes();
    void updateSensePolarities();
    void readHeadAmpInfo(Amplifier& amplifier) const;
    void applyFlipFlop(bool on);
    void setWriteGate(ModuleWriteGateType gate);
    void requireMultiChannel() const;
    template <typename Measure>
    void measureReader(Measure measure);

    void addCalibrationGain(Amplifier&);
    double calcAmpGain() const;
    double calcPw50() const;
    double calcTaaRef(double bitRate, int repPer) const;
    void updateAmpGain();
    void updateLevels();
    void updateInputRange();
    void updateBertInputRange();
    void updateBertAperTime();

    void loadPiezCalData();
    void moveHeadLoader(std::uint16_t load);
    static std::int32_t spinstandElement(std::int32_t element);
    static void requireTriggered(InstrType instrument);
    void sendTriggerPort(InstrType instrument, ModuleTrigLineType line);
    void changeMainTriggerDelay(double delay);
    void changeGate(Gate& gate, Gate wanted, void (ModuleSet::*setDelay)(double),
                    void (ModuleSet::*setAperture)(double));

    Amplifier headAmp_, buffer_;
    Channels channels_;
    HeadAmpInfoCallback headAmpCallback_ = nullptr;
    void* headAmpContext_ = nullptr;
    SsDutType dutType_ = SsDutType::headGimbal;
    SignalPath path_;
    CDcR readHeadDcr_, writeHeadDcr_, readDcv_;
    Levels levels_;
    CCalData calData_{this};
    Timing timing_;
    Corrections corrections_;
    std::map<InstrType, ModuleTrigLineType> triggerPorts_; // of those that were given one
    ModuleTrigLineType measTriggerPort_ = ModuleTrigLineType::none;
    Head head_;
    Gate saGate_, optSaGate_; // as the analysers have them
    std::int32_t waveOverSampleRate_ = 4, waveAverage_ = 20;
    ReadChannel bert_;
    std::vector<std::function<void()>> owed_;
    // A spinstand component switches the output from a thread of its own.
    enum class Output { off, on, cut };
    std::atomic<Output> output_ = Output::off;
    std::atomic<bool> mayWrite_ = false;
    std::atomic<bool> cutIsExpected_ = false;
};

} // namespace core
