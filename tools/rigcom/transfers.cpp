#include "tools/rigcom/transfers.h"

#include "platform/recovery.h"
#include "platform/text.h"
#include "tools/rigcom/backup_file.h"
#include "tools/rigcom/program_file.h"

#include <deque>

namespace rigcom {

void Transfers::programFilePath(const char* directory) {
    std::string_view text = directory;
    if (text.size() >= kTextSize) throw Failure{kInvalidParameter};
    if (text.ends_with('\\')) text.remove_suffix(1);
    directory_ = text;
}

void Transfers::programFilePath_Q(char* directory) { platform::copyText(directory, kTextSize, directory_); }

/// A transfer that only reads leaves the controller as fit to run as it was, however it ends.
void Transfers::reading(const std::function<void()>& transfer) {
    const auto withPlcsOff = [&] {
        link_.disablePlcs();
        transfer();
    };
    platform::followedBy(withPlcsOff, [this] {
        if (!link_.isHalfWritten()) restorePlcMode();
    });
}

void Transfers::writing(const std::function<void()>& transfer) {
    // What an earlier one has left would be saved with this one, which need not be its repetition.
    if (link_.isHalfWritten()) {
        controller_.forgetState();
        link_.resetController("$$$");
    }
    link_.disablePlcs();
    link_.setHalfWritten(true);
    transfer();
    link_.setHalfWritten(false);
}

void Transfers::backupData(const char* file) {
    NewFile backup(file);
    reading([&] { backup.complete(backupVariables(link_)); });
}

void Transfers::restoreData(const char* file) {
    const PmacBackupFile backup(file);
    const Family& family = controller_.family();
    controller_.forgetState();
    bool isWhole = false;
    writing([&] { isWhole = backup.restoreVariables(link_, family.restoredMValues); });
    controller_.saveSettings();
    if (link_.getVariable(family.type) != controller_.type().code) throw Failure{kTypeChanged};
    restorePlcMode();
    if (!isWhole) throw Failure{spinstand::kInvalidAnswer}; // the controller is as fit to run as it can be
}

void Transfers::verifyData(const char* file) {
    const PmacBackupFile backup(file);
    reading([&] { backup.verifyVariables(link_); });
}

void Transfers::uploadProgramEx(std::int16_t number, const char* file, std::int16_t isMotion) {
    upload({{{isMotion != 0, number}, file}});
}

void Transfers::downloadProgramEx(std::int16_t number, const char* file, std::int16_t isMotion) {
    download({{{isMotion != 0, number}, file}});
}

void Transfers::verifyProgramEx(std::int16_t number, const char* file, std::int16_t isMotion) {
    verify({{{isMotion != 0, number}, file}});
}

Transfers::Jobs Transfers::programTable() const {
    const std::string folder = directory_ + '\\' + std::string(controller_.type().variant) + '\\';
    Jobs jobs;
    for (const auto& [program, file] : controller_.family().programs)
        jobs.push_back({program, folder + std::string(file)});
    return jobs;
}

void Transfers::upload(const Jobs& jobs) {
    std::deque<NewFile> files;
    for (const Job& job : jobs)
        files.emplace_back(job.file);
    reading([&] {
        for (std::size_t i = 0; i < jobs.size(); ++i)
            files[i].complete(uploadProgram(link_, jobs[i].program));
    });
}

void Transfers::download(const Jobs& jobs) {
    std::vector<PmacProgramFile> files;
    for (const Job& job : jobs)
        files.emplace_back(job.program, job.file).requireSendable();
    writing([&] {
        for (const PmacProgramFile& file : files)
            file.downloadProgram(link_);
    });
    restorePlcMode();
}

void Transfers::verify(const Jobs& jobs) {
    std::vector<PmacProgramFile> files;
    for (const Job& job : jobs)
        files.emplace_back(job.program, job.file);
    reading([&] {
        for (const PmacProgramFile& file : files)
            file.verifyProgram(link_);
    });
}

} // namespace rigcom
