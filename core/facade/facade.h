// One test system: its resources, the modules and the drive behind them, the sequencer and the error-rate settings.
// This class opens, resets, tests and closes them together; what else needs more than one of them is in its last
// members. The core object puts its lock around it.
#pragma once

#include "core/facade/ber_operations.h"
#include "core/facade/drive_operations.h"
#include "core/facade/module_operations.h"
#include "core/facade/trigger_operations.h"
#include "core/sequencer/sequencer.h"
#include "core/spinstand/component/drive_manager.h"

#include <cstdint>
#include <shared_mutex>
#include <span>

namespace core {

class CTkr7300 {
    // Whatever stands further down uses what stands above, and is destroyed before it.
    RsrcTable records_;
    CDriveManager driveManager_{&system_};
    CSysModule system_;

public:
    CTkr7300();
    ~CTkr7300();

    // Each of these four gives the status of every resource, also when it fails.
    /// A failure leaves nothing open and no library loaded.
    void init(std::int16_t count, const char* const* names, std::int32_t* statuses);
    void reset(std::int32_t* statuses);
    /// Closes everything, then throws the first failure.
    void close(std::int32_t* statuses);
    /// Ends with a reset.
    void self_test(std::int16_t* results, char** messages, std::int32_t* statuses);

    /// For a call that comes without the core's lock: no driver is closed or unloaded while it holds this.
    std::shared_lock<std::shared_mutex> holdDrivers() { return std::shared_lock(drivers_); }

    static void revision_query(char* revision);
    static void idnQ(char* revision, char* serialNumber);
    void subIdnQ(char** identifications, char** firmwareRevisions, char** serialNumbers);

    // The queue of errors and their texts are those of the whole process.
    static void errorReport(std::int32_t code, const char* description);
    static void error_query(std::int32_t* code, char* text);
    static void qryTestErrorMsg(std::int32_t code, char* text);
    static void setExtErrorMsgFunc(ErrorTextSource source) { CTestErrorInfo::setExtErrorMsgFunc(source); }
    void set_error_callback(CoreErrorCallback function, void* userData) { errorCallback_ = {function, userData}; }
    /// Only clients call this; the core's own errors are thrown.
    void call_error_callback(std::int32_t code) const;

    SystemDrive drive;
    CTkr7300Seq sequencer{system_};
    CTkr7300Ber ber{system_};
    DriveOperations driveOperations{drive, sequencer.context, ber};
    BerOperations berOperations{ber, sequencer.context};
    TriggerOperations triggers{sequencer.context, sequencer.position, ber};
    ModuleOperations modules{sequencer.context};

private:
    /// How far init() came, which is what close() has to undo.
    enum class Opened { nothing, libraries, modules, all };

    std::span<RsrcType> records() { return {records_.data(), static_cast<std::size_t>(count_)}; }
    void open();
    void release();
    void requireOpen() const;
    /// Gives the statuses after the step, and raises its error as one of the facade.
    template <typename Step>
    void reporting(std::int32_t* statuses, Step step);
    // defaults.cpp
    void setDefault();
    void setPatternDefaults();
    void setCurrentDefaults();

    const std::uint32_t handle_; // by which the error call-back tells systems apart
    std::int16_t count_ = 0;
    ViSession manager_ = 0;
    Opened opened_ = Opened::nothing;
    std::shared_mutex drivers_; // guards that the modules' sessions and libraries stay
    struct {
        CoreErrorCallback function = nullptr;
        void* userData = nullptr;
    } errorCallback_;
};

} // namespace core
