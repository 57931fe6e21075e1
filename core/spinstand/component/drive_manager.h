// The core's one connection to a driver component: the thread that owns it, the proxy through which every thread
// reaches it, and the sinks that it calls back. The test system owns the manager and lends it to the spinstand module
// and the drive; on the other routes it stays closed.
#pragma once

#include "core/export.h"
#include "core/spinstand/component/driver_calls.h"
#include "core/spinstand/component/sinks.h"
#include "core/spinstand/route.h"
#include "platform/component/apartment.h"

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace core {

class TKR7300CORE_API CDriveManager {
public:
    struct LoadTypeEntry {
        std::int16_t id;
        std::string name;
    };

    explicit CDriveManager(CSysModule* system) : system_(*system) {}
    ~CDriveManager();

    CSysModule& system() const { return system_; }

    /// Makes the component of this name; it is not yet told of a spinstand.
    void open(const std::string& progId);
    void close();
    /// For any thread at any time; null while closed.
    interfaces::Ref<interfaces::ISpinstand> getSpinstand() const;

    /// Opens and initialises the spinstand, and lends it the sinks.
    void openSpinstand(const char* resource);
    /// Tries every step of the way back, then throws the first failure.
    void closeSpinstand();
    void resetSpinstand();
    /// Fails when the currents through the head will not go off.
    void finishUnload();
    /// True when it has passed.
    bool selfTest(std::string& message);

    /// Closed without a driver.
    interfaces::SsDriveState qryDriveState() const;
    bool isDriveOpened() const { return CSsProgId::isStateSet(qryDriveState(), interfaces::SSDRIVE_OPEN); }
    bool isAtHomePosition() const { return CSsProgId::isStateSet(qryDriveState(), interfaces::SSDRIVE_ATHOMEPOS); }
    bool isHeadOnDisk() const { return CSsProgId::isStateSet(qryDriveState(), interfaces::SSDRIVE_HEADONDISK); }
    bool isSpindleRunning() const;

    /// After a move on the disk: tells the system the radius, and what follows from it for fine positioner and index.
    void updateHeadPosition();

    /// The driver is asked once.
    const std::vector<LoadTypeEntry>& qryLoadTypeList();
    /// Null for a type that the driver does not list.
    const LoadTypeEntry* qryLoadType(std::int16_t id);

private:
    DriverCalls driver() const;

    CSysModule& system_;
    std::unique_ptr<interfaces::Apartment> apartment_;
    interfaces::Ref<CSsEventSink> eventSink_;
    interfaces::Ref<CSsIfModSensorSink> sensorSink_;
    std::int32_t cookie_ = 0;
    std::vector<LoadTypeEntry> loadTypes_;

    mutable std::mutex mutex_; // guards spinstand_; the core's lock guards the rest
    interfaces::Ref<interfaces::ISpinstand> spinstand_;
};

} // namespace core
