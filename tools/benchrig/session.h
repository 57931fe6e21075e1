// All that the service program does to the motion controller, without its windows. Every call goes to rigcom; a
// failure is reported to the operator, and the call gives false or nothing.
#pragma once

#include "rigcom.h"
#include "tools/common/late_library.h"

#include <functional>
#include <optional>
#include <string>

namespace benchrig {

/// As rigcom numbers them.
enum Axis : std::int16_t { kX, kY, kSpindle, kAllMotors };

enum class Family { none, a, f };
Family familyOf(std::int16_t type);

struct TypeRow {
    const char* caption;
    std::int16_t type;
};
inline constexpr TypeRow kTypeRows[] = {
    {"K7840A/B", 3},
    {"K7840A/B (Opt. #015)", 4},
    {"K7840A/B (Opt. #SS1)", 5},
    {"K7840A/B (Opt. #SS2)", 6},
    {"K7842A", 7},
    {"K7840C", 13},
    {"K7847A", 17},
    {"K7840C-AP", 14},
    {"QM27", 18},
};

struct Bias {
    std::int16_t axis;
    std::int16_t phase;
};

class Session {
public:
    /// Tells the operator of a failure; true when he wants to end the program.
    using Report = std::function<bool(std::int32_t status, const std::string& text)>;
    explicit Session(Report report) : report_(std::move(report)) {}
    ~Session() { closeSerial(); }

    /// Tries the ports 1 to 4; without a type the controller is asked for it. False when the type is unknown.
    bool openSerial(std::optional<std::int16_t> type);
    /// Stops a spindle that may turn: closing resets the controller, which opens the clamp. Under a disk that does not
    /// stop the program leaves without the reset, and the next start stops the disk.
    void closeSerial();
    /// The operator has ended the program in a report: the session is closed, and calls do nothing.
    bool isAborted() const { return isAborted_; }

    bool backupData(const std::string& file) { return call(&Rigcom::rigcomBackupData, file.c_str()); }
    bool restoreData(const std::string& file);

    bool setDacBias(Bias of, double value) { return call(&Rigcom::rigcomDACBias, of.axis, of.phase, value); }
    std::optional<double> getDacBias(Bias of);
    bool chkDacBias(Bias of, bool isMinus) { return call(&Rigcom::rigcomChkDACBias, of.axis, of.phase, isMinus); }
    bool saveDacBias() { return call(&Rigcom::rigcomSaveDACBias); }
    bool phaseOffsetBalance() { return call(&Rigcom::rigcomPhaseOffsetBalance); }
    bool phaseOffsetBalanceReset() { return call(&Rigcom::rigcomPhaseOffsetBalanceReset); }
    bool setClampSize(double metres) { return call(&Rigcom::rigcomClampSize, metres); }
    std::optional<double> getClampSize() { return ask(&Rigcom::rigcomClampSize_Q); }
    bool setSpinstandType(std::int16_t type) { return call(&Rigcom::rigcomSpinstandType, type); }
    std::optional<std::int16_t> getSpinstandType() { return ask(&Rigcom::rigcomSpinstandType_Q); }
    bool saveSettings() { return call(&Rigcom::rigcomSave); }

    bool setStageLock(bool lock, Axis axis) { return call(&Rigcom::rigcomStageLockStatus, lock, axis); }
    std::optional<std::int16_t> getStageLock(Axis axis) { return ask(&Rigcom::rigcomStageLockStatus_Q, axis); }
    bool setHeadLoad(bool load) { return call(&Rigcom::rigcomHeadLoadStatus, load); }
    std::optional<std::int16_t> getHeadLoad() { return ask(&Rigcom::rigcomHeadLoadStatus_Q); }
    bool setClamp(bool clamp) { return call(&Rigcom::rigcomClampStatus, clamp); }
    std::optional<std::int16_t> getClamp() { return ask(&Rigcom::rigcomClampStatus_Q); }
    /// Counter-clockwise for a negative speed; 0 stops.
    bool setSpindle(std::int32_t rpm);
    /// Asks the controller, for a start that was no setSpindle. Without an answer the spindle may turn.
    void checkSpindle();
    /// From a start, also one that seems to fail, until a stop has succeeded.
    bool maySpindleTurn() const { return maySpindleTurn_; }
    std::optional<std::int32_t> getSpindleAvgVel() { return ask(&Rigcom::rigcomSpindleAvgVel_Q); }
    bool homingStart(Axis axis) { return call(&Rigcom::rigcomHomingStart, axis); }
    bool stageFreefloat(Axis axis) { return call(&Rigcom::rigcomStageFreefloat, axis); }
    bool setCounter(std::int32_t counts, Axis axis) { return call(&Rigcom::rigcomCounter, counts, axis); }
    std::optional<std::int32_t> getCounter(Axis axis) { return ask(&Rigcom::rigcomCounter_Q, axis); }

    bool pmacAllReset() { return call(&Rigcom::rigcomPmacAllReset); }
    bool sendCommand(const std::string& command) { return call(&Rigcom::rigcomSendCommand, command.c_str()); }
    std::optional<std::string> queryCommand(const std::string& command);

private:
    struct Rigcom : platform::Imports {
        K7300_IMPORT(rigcomSerialOpen);
        K7300_IMPORT(rigcomSerialOpenSetType);
        K7300_IMPORT(rigcomSerialClose);
        K7300_IMPORT(rigcomBackupData);
        K7300_IMPORT(rigcomRestoreData);
        K7300_IMPORT(rigcomDACBias);
        K7300_IMPORT(rigcomDACBias_Q);
        K7300_IMPORT(rigcomChkDACBias);
        K7300_IMPORT(rigcomSaveDACBias);
        K7300_IMPORT(rigcomPhaseOffsetBalance);
        K7300_IMPORT(rigcomPhaseOffsetBalanceReset);
        K7300_IMPORT(rigcomClampSize);
        K7300_IMPORT(rigcomClampSize_Q);
        K7300_IMPORT(rigcomSpinstandType);
        K7300_IMPORT(rigcomSpinstandType_Q);
        K7300_IMPORT(rigcomStageLockStatus);
        K7300_IMPORT(rigcomStageLockStatus_Q);
        K7300_IMPORT(rigcomHeadLoadStatus);
        K7300_IMPORT(rigcomHeadLoadStatus_Q);
        K7300_IMPORT(rigcomClampStatus);
        K7300_IMPORT(rigcomClampStatus_Q);
        K7300_IMPORT(rigcomSpindleStatus);
        K7300_IMPORT(rigcomSpindleStatus_Q);
        K7300_IMPORT(rigcomHomingStart);
        K7300_IMPORT(rigcomStageFreefloat);
        K7300_IMPORT(rigcomPmacAllReset);
        K7300_IMPORT(rigcomCounter);
        K7300_IMPORT(rigcomCounter_Q);
        K7300_IMPORT(rigcomSpindleAvgVel_Q);
        K7300_IMPORT(rigcomSave);
        K7300_IMPORT(rigcomSendCommand);
        K7300_IMPORT(rigcomQueryCommand);
        K7300_IMPORT(rigcomErrorMessage);
    };

    template <typename Function, typename... Arguments>
    bool call(Function Rigcom::*function, Arguments... arguments) {
        return !isAborted_ && reportError(rigcom_.call(function, handle_, arguments...));
    }
    template <typename Value, typename... Parameters, typename... Arguments>
    std::optional<Value> ask(std::int32_t (*Rigcom::*function)(std::uint32_t, Value*, Parameters...),
                             Arguments... arguments) {
        Value value{};
        return call(function, &value, arguments...) ? std::optional(value) : std::nullopt;
    }
    /// Lifts the head first. False when the disk may turn on.
    bool stopDisk();
    /// True for 0.
    bool reportError(std::int32_t status, const char* advice = "");

    const Report report_;
    tools::LateLibrary<Rigcom> rigcom_{"rigcom.dll"};
    std::uint32_t handle_ = 0;
    bool isAborted_ = false;
    bool maySpindleTurn_ = false;
};

} // namespace benchrig
