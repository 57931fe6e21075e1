// A crate with one module to update, and small firmware files for every module.
#pragma once

#include "platform/visa/owned.h"
#include "rig/bus/vxi_module.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"

#include <gmock/gmock.h>

#include <cstdio>
#include <optional>
#include <string>
#include <vector>

namespace test {

using Cells = std::vector<std::uint16_t>;

inline std::string repeated(std::size_t count, const std::string& text) {
    std::string all;
    while (count-- > 0)
        all += text;
    return all;
}

/// Lines with the values `first`, `first + 1` ..., cut to the given number of digits.
inline std::string valueLines(std::size_t count, int digits, std::uint32_t first) {
    std::string lines;
    for (std::uint32_t value = first; count-- > 0; ++value) {
        char line[16];
        std::snprintf(line, sizeof line, "%0*X\n", digits, value & ~0u >> (32 - 4 * digits));
        lines += line;
    }
    return lines;
}

inline std::string logicFile(int page, const std::string& revision, const std::string& values) {
    return "logic data\nREV:" + revision + "\nPAGE:" + std::to_string(page) + "\n----\n" + values;
}

class FirmwareCrate : public testing::Test {
protected:
    static constexpr const char* kModule = "VXI0::5::INSTR";

    FirmwareCrate() { writeFiles(1); }

    /// The editions differ in their data, but not in their revisions: "B1.00" for boot programs, "A01" for logic data.
    void writeFiles(std::uint32_t edition) const {
        write("boot21k.mod", valueLines(1563, 4, 0x1000) + "4231\n2e30\n3000\n" + valueLines(40, 4, edition));
        write("boot96k.mod", "11223344\n55667788\n42312E30\n30000000\n_X\n" + valueLines(20, 8, edition) + "_Y\n" +
                                 valueLines(3, 8, 0xFFFFFF00 + edition) + "_END\n");
        for (const char* name : {"dsp7161b.mod", "dsp7163c.mod", "dsp7163d.mod", "dsp7167c.mod", "dsp7166a.mod"})
            write(name, "_DP\n20000\n" + valueLines(900, 4, edition) + "_END\n");
        for (const char* name : {"dsp7164b.mod", "dsp7167a.mod"})
            write(name, "_START\n_DP\n100\n" + valueLines(3, 8, 0x80000000 + edition) + "_BX\n20\n10\nAB\n_END\n");
        const std::pair<const char*, int> pages[] = {{"k7161b01", 15}, {"k7161b02", 16}, {"k7163c01", 15},
                                                     {"k7163d01", 15}, {"k7167a01", 4},  {"k7167b01", 4},
                                                     {"k7167c01", 11}, {"k7166a01", 16}, {"k7154a01", 0}};
        for (const auto& [name, page] : pages)
            write(name + std::string(".pld"), logicFile(page, "A01", valueLines(24, 2, edition + page)));
    }

    std::string write(const std::string& name, const std::string& content) const {
        return environment_.write("dsp/" + name, content);
    }
    std::string directory() const { return environment_.directory() / "dsp/"; }

    void describe(const std::string& model, const std::string& controller = "slot0") const {
        environment_.bench("VXI0::0::INSTR " + controller + "\n" + kModule + " " + model + "\n");
    }

    /// Puts a new module into the crate of this process.
    rig::VxiModule& plugIn(const std::string& model, const std::string& controller = "slot0") {
        manager_.reset();
        describe(model + " serial=" + std::to_string(++modules_), controller);
        manager_.emplace(viOpenDefaultRM);
        return module();
    }
    rig::VxiModule& module() const { return *rig::instrument<rig::VxiModule>(kModule); }

    Cells cells(std::uint32_t first, std::size_t count) const {
        rig::JedecFlash& flash = module().flash();
        Cells found;
        while (found.size() < count)
            found.push_back(flash.cell(first++));
        return found;
    }

    /// The values that were written to the mode register since the log began, "FFEC FFAC ".
    std::string modes() const {
        std::string all;
        for (const std::string& line : module().log("out A16 0x000004"))
            all += line.substr(line.size() - 4) + ' ';
        return all;
    }

    Environment environment_;

private:
    std::optional<platform::visa::Owned> manager_;
    int modules_ = 0;
};

} // namespace test
