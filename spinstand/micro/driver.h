// One micro spinstand, as the flat functions and the component both drive it: its parts while it is open, the settings
// that the device stores but does not use itself, and the sequences that need several of them. One caller at a time.
#pragma once

#include "platform/handle_table.h"
#include "spinstand/micro/eeprom.h"
#include "spinstand/micro/geometry.h"
#include "spinstand/micro/piezo.h"
#include "spinstand/micro/spindle.h"
#include "spinstand/micro/stage.h"

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>

namespace spinstand::micro {

class CK7849Driver {
public:
    CK7849Driver() = default;
    ~CK7849Driver() { closeQuietly(); }
    CK7849Driver(const CK7849Driver&) = delete;
    CK7849Driver& operator=(const CK7849Driver&) = delete;

    /// After a failure nothing is open.
    void init(std::string_view path, bool withReset);
    /// The device is let go also when this fails.
    void close();
    void closeQuietly() noexcept;
    bool isOpen() const { return parts_ != nullptr; }
    /// Puts the stored settings into effect, and only then examines their checksum.
    void reset();

    // While closed, these throw kCommunicationFailure.
    CK7849UsbPort& port() { return parts().port; }
    CK7849Spindle& spindle() { return parts().spindle; }
    CK7849Stage& stage() { return parts().stage; }
    CK7849Eeprom& eeprom() { return parts().eeprom; }
    CK7849Piezo& piezo() { return parts().piezo; }

    // Between the settings in effect and the settings memory.
    void spindlePropSave() { eeprom().save(spindle().read()); }
    void spindlePropRecall() { spindle().write(eeprom().recall<SpindleBlock>()); }
    void stagePropSave() { eeprom().save(stage().read()); }
    void stagePropRecall() { stage().write(eeprom().recall<StageBlock>()); }
    void calDataPiezoSave() { eeprom().save(piezo().calibration); }
    void calDataPiezoRecall() { piezo().calibration = eeprom().recall<PiezoCalibrationBlock>(); }
    void piezoCtrlParamSave() { eeprom().save(piezo().control); }
    void piezoCtrlParamRecall() { piezo().control = eeprom().recall<PiezoControlBlock>(); }
    void piezoCtrlAdjustSave() { eeprom().save(piezo().adjustment()); }
    void piezoCtrlAdjustRecall() { piezo().adjust(eeprom().recall<PiezoAdjustBlock>()); }
    void spinstandConfigSave() { eeprom().save(configuration_); }
    void spinstandConfigRecall() { configuration_ = eeprom().recall<ConfigurationBlock>(); }
    void stageBacklashCompenSave() { eeprom().save(backlash_); }
    void stageBacklashCompenRecall() { backlash_ = eeprom().recall<BacklashBlock>(); }
    void spinstandFactorySave() { eeprom().save(factory_); }
    void spinstandFactoryRecall();

    void spindleProp(const SpindleBlock& block);
    void spinstandConfig(double pivotToSpindle, double pivotToHead, double headOffset, double innerStopper,
                         double outerStopper);
    void diskSize(double minMillimetres, double maxMillimetres);
    void spinstandType(std::int32_t type);
    void stageFace(bool down);
    /// Five counts; stamps the date.
    void stageBacklashCompen(const std::int32_t* pulses);

    const ConfigurationBlock& configuration() const { return configuration_; }
    const FactoryBlock& factory() const { return factory_; }
    const BacklashBlock& backlash() const { return backlash_; }
    /// M/d/yyyy, UTC.
    std::string stageBacklashCompenDate_Q() const;
    IdentityBlock identity() { return eeprom().recall<IdentityBlock>(); }
    std::string fwRevision_Q();
    std::string driverRevision_Q() const { return "C.01.00.01"; }

    Geometry geometry() const { return Geometry(configuration_); }
    void posProp_Q(std::int32_t stopper, double* radius, double* skew) const;
    double resolutionCoef_Q() { return geometry().resolutionCoef(port().run(command::kStagePositionQ)); }
    void loadPositionRadius(double radius);
    /// `made`: the pulses by which the arm has left `from` already. Gives that number for the arm at `to`.
    std::int32_t stageMoveRadius(double from, double to, std::int32_t made);
    void stageMoveFromHome(double toRadius);

private:
    struct Parts {
        Parts(std::string_view path, const BacklashBlock& backlash) : port(path), stage(port, backlash) {}
        CK7849UsbPort port;
        CK7849Spindle spindle{port};
        CK7849Stage stage;
        CK7849Eeprom eeprom{port};
        CK7849Piezo piezo{port};
    };
    Parts& parts();

    ConfigurationBlock configuration_;
    FactoryBlock factory_;
    BacklashBlock backlash_;
    std::unique_ptr<Parts> parts_; // null while closed
};

/// What a session number stands for. A component keeps its number for life, but it is valid only while the device is
/// open.
struct Session {
    /// Held over each flat function and each plug-in operation, so that none cuts into a sequence or closes the driver
    /// under another. Recursive, since a component's event sink is called within a sequence and may use the session.
    std::recursive_mutex mutex;
    CK7849Driver driver;
    bool belongsToComponent = false;
};

platform::HandleTable<Session>& sessions();

} // namespace spinstand::micro
