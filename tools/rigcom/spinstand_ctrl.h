// The controller of a session: what an engineer adjusts and moves on a spinstand, in the variables and commands of
// its family. The transfers of files stand in transfers.h.
#pragma once

#include "tools/rigcom/families.h"
#include "tools/rigcom/service_link.h"

namespace rigcom {

/// Asks the controller, over a link of its own, which spinstand it is set up for; 0 when it names none.
std::int16_t detectType(const char* resource);

class CSpinstandCtrl {
public:
    /// Connects. Throws kUnknownType before that, kTypeMismatch for a type that is no longer served.
    CSpinstandCtrl(const char* resource, std::int16_t type);
    void disconnect() { link_.disconnect(); }

    ServiceLink& link() { return link_; }
    const SpinstandType& type() const { return *type_; }
    const Family& family() const { return *type_->family; }
    /// Before the variables are replaced: what was read of them is read anew when it is next needed.
    void forgetState() { state_.reset(); }

    void dacBias(std::int16_t axis, std::int16_t phase, double value);
    void dacBias_Q(std::int16_t axis, std::int16_t phase, double* value);
    void chkDacBias(std::int16_t axis, std::int16_t phase, std::int16_t direction);
    void saveDacBias();
    void phaseOffsetBalance();
    void clampSize(double metres);
    void clampSize_Q(double* metres);
    void spinstandType(std::int16_t type);
    void spinstandType_Q(std::int16_t* type) { *type = type_->code; }

    void stageLockStatus(std::int16_t lock, std::int16_t axis);
    void stageLockStatus_Q(std::int16_t* locked, std::int16_t axis);
    void headLoadStatus(std::int16_t load);
    void headLoadStatus_Q(std::int16_t* loaded);
    void clampStatus(std::int16_t clamp);
    void clampStatus_Q(std::int16_t* clamped);
    void spindleStatus(std::int16_t direction, std::int32_t rpm, std::int16_t on);
    void spindleStatus_Q(std::int16_t* direction, std::int32_t* velocity, std::int16_t* running);
    void spindleAvgVel_Q(std::int32_t* velocity) { *velocity = link_.getVariable(family().spindleVelocity); }
    void homingStart(std::int16_t axis);
    void stageFreefloat(std::int16_t axis);
    void counter(std::int32_t counts, std::int16_t axis);
    void counter_Q(std::int32_t* counts, std::int16_t axis);

    void pmacAllReset() { link_.reset("$$$***"); }
    void pmacReset() { link_.reset("$$$"); }
    void save() { link_.save(); }
    /// Also the modes, the coordinate system and the checksum, which a cleared controller lacks.
    void saveSettings();
    void sendCommand(const char* text) { link_.command(text); }
    void queryCommand(const char* text, char* reply);

private:
    /// What the controller holds while no test output is on and the spindle stands.
    struct State {
        std::int32_t restingRunSetting;
        double dacBiases[3][2]; // by axis and phase
    };
    State& state();
    double& storedBias(std::int16_t axis, std::int16_t phase);
    Variable biasVariable(std::int16_t axis, std::int16_t phase) const;
    std::string motorCommand(std::int16_t axis, std::string_view command) const;
    void updateChecksum();
    void startSpindle(std::int16_t direction, std::int32_t rpm);
    void stopSpindle();

    const SpinstandType* type_;
    ServiceLink link_;
    std::int16_t spindleDirection_ = 0;
    std::optional<State> state_;
};

} // namespace rigcom
