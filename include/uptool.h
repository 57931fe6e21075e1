// The update engine of the library fwloader, for C++ programs that take its steps themselves. A module is updated in
// the order boot program, logic data, DSP firmware: getModuleInfo, openDsp, update for each file, closeDsp, a pause of
// 500 ms, and confirm. Every failure is thrown as platform::Failure (platform/failure.h), with the statuses that
// fwloader.h names.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

namespace firmware {

class CUpProgrammer;

enum class OpeType : std::int32_t { boot = 1, firmware = 2, pld = 3 };

/// What an update does with a boot program or logic data whose revision the module already shows.
enum class EqualRevisions { write, writeIfDifferent };

/// Copies share the open programmer: closeDsp closes it for all of them, and so does the end of the last one.
class [[gnu::visibility("default")]] CUpTool {
public:
    // Sizes of the caller's buffers.
    static constexpr std::size_t kNameSize = 16;
    static constexpr std::size_t kRevisionSize = 257;

    /// Progress and diagnostics go to `output`, if there is one.
    explicit CUpTool(std::FILE* output = nullptr, EqualRevisions rule = EqualRevisions::writeIfDifferent);
    CUpTool(const CUpTool& other);
    CUpTool& operator=(const CUpTool& other);
    ~CUpTool();

    /// Writes one character, the letter of the hardware revision.
    void getHwRev(const char* rsrc, char* rev);
    /// A module without logic has the list {-1}.
    void getPldInfo(const char* rsrc, std::int16_t* count, const std::int32_t*& list);
    /// Boot program: its file, and 0. DSP firmware: its file, and the DSP type. Both names are empty for a module
    /// without a DSP. Logic data: what the names of its files begin with, and their number.
    void getModuleInfo(OpeType operation, const char* rsrc, char* name, std::int16_t* count);

    void openDsp(OpeType operation, const char* rsrc);
    void closeDsp();

    // These do nothing, and the revisions are empty, while no programmer is open.
    void update(const char* file);
    void verify(const char* file);
    /// Only logic data has pages; DSP firmware has no revision.
    void instRevQ(std::int32_t page, char* rev);
    void fileRevQ(const char* file, char* rev);

    /// Opens the programmer anew, compares as `verify` does, and closes it. Prints only a difference.
    void confirm(OpeType operation, const char* rsrc, const std::vector<std::string>& files);

private:
    struct Opened;
    CUpProgrammer* programmer() const;

    std::FILE* output_;
    EqualRevisions rule_;
    OpeType operation_ = OpeType::boot;
    std::shared_ptr<Opened> opened_;
};

} // namespace firmware
