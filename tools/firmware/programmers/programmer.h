// What writes and compares one kind of firmware on one module. A programmer holds its session from its making to its
// end; `close` puts the module back before that. Failures are thrown as platform::Failure.
#pragma once

#include "tools/firmware/console.h"
#include "uptool.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>

namespace firmware {

enum class DspType : std::int16_t { none = 0, dsp56k = 1, dsp96k = 2, dsp21k = 3 };

class CUpProgrammer {
public:
    virtual ~CUpProgrammer() = default;

    virtual void close() {}
    /// Comes before each update and each verification.
    virtual void prepare() {}
    virtual void update(const char* file) = 0;
    virtual void verify(const char* file) = 0;
    /// Follows the proof of an update, if its reading stopped a DSP that the update had left running.
    virtual void resume() {}
    virtual std::string instRevQ(std::int32_t /*page*/) { return ""; }
    virtual std::string fileRevQ(const char* /*file*/) { return ""; }
};

/// What a programmer is opened with.
struct Target {
    const char* rsrc;
    DspType type;
    Console console;
    EqualRevisions rule;
    /// Where the data of each logic chip begins, ascending. The pages before the first are the DSP firmware's.
    std::span<const std::int32_t> logicPages = {};
};

// The first two refuse a module without a DSP.
std::unique_ptr<CUpProgrammer> openBootProgrammer(const Target& target);
std::unique_ptr<CUpProgrammer> openFirmProgrammer(const Target& target);
std::unique_ptr<CUpProgrammer> openPldProgrammer(const Target& target);

/// Prints the two revisions and says whether they are equal.
inline bool showRevisions(const Console& console, const std::string& ofModule, const std::string& ofFile) {
    console.print("Instrument Revision   = %s\nProgram File Revision = %s\n", ofModule.c_str(), ofFile.c_str());
    return ofModule == ofFile;
}

/// A place in the flash that does not hold what the file has.
struct Difference {
    std::uint32_t area; // section or page
    std::uint32_t address;
    std::uint32_t first; // the two values, in the order in which they are shown
    std::uint32_t second;

    [[noreturn]] void report(const Console& console) const {
        console.fail("Verification Failed!\n  adrs: %u:%08X,  %08X <-> %08X\n", area, address, first, second);
    }
};

} // namespace firmware
