// Backups and programs on their way between files and the controller. Every transfer has its files ready before it
// switches the PLC programs off, and switches them on again unless the controller is half written.
#pragma once

#include "tools/rigcom/spinstand_ctrl.h"

#include <functional>
#include <string>
#include <vector>

namespace rigcom {

inline constexpr std::size_t kTextSize = 256; // of callers' buffers

class Transfers {
public:
    explicit Transfers(CSpinstandCtrl& controller) : controller_(controller), link_(controller.link()) {}

    void programFilePath(const char* directory);
    void programFilePath_Q(char* directory);

    void backupData(const char* file);
    void restoreData(const char* file);
    void verifyData(const char* file);

    void uploadPrograms() { upload(programTable()); }
    void downloadPrograms() { download(programTable()); }
    void verifyPrograms() { verify(programTable()); }
    void uploadProgramEx(std::int16_t number, const char* file, std::int16_t isMotion);
    void downloadProgramEx(std::int16_t number, const char* file, std::int16_t isMotion);
    void verifyProgramEx(std::int16_t number, const char* file, std::int16_t isMotion);

private:
    struct Job {
        Program program;
        std::string file;
    };
    using Jobs = std::vector<Job>;
    Jobs programTable() const;
    void upload(const Jobs& jobs);
    void download(const Jobs& jobs);
    void verify(const Jobs& jobs);

    void reading(const std::function<void()>& transfer);
    void writing(const std::function<void()>& transfer);
    void restorePlcMode() { link_.setPlcMode(controller_.family().plcMode); }

    CSpinstandCtrl& controller_;
    ServiceLink& link_;
    std::string directory_ = R"(C:\Program Files\Corvane\K7300\plc)";
};

} // namespace rigcom
