// Definitions of other head amplifiers than the bench's own, made of the installed files.
#pragma once

#include "tests/support/environment.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

namespace test {

using Edits = std::vector<std::pair<std::string, std::string>>;

inline std::filesystem::path amplifierDirectory(const Environment& environment) {
    return environment.directory() / "home/config/headamp";
}

/// Writes an installed file under another name, with every place of each text replaced.
inline void copyAmplifierFile(const Environment& environment, const std::string& name, const std::string& as,
                              const Edits& edits = {}) {
    std::ifstream file(amplifierDirectory(environment) / name);
    std::string text(std::istreambuf_iterator<char>(file), {});
    for (const auto& [from, to] : edits) {
        ASSERT_NE(text.find(from), text.npos) << from;
        for (auto at = text.find(from); at != text.npos; at = text.find(from, at + to.size()))
            text.replace(at, from.size(), to);
    }
    environment.write(amplifierDirectory(environment) / as, text);
}

struct AmplifierEdits {
    Edits board = {}, ic = {}, calibration = {};
};

/// Writes all four files into a directory of this name, and gives the path of the one that leads to the others.
inline std::string defineAmplifier(const Environment& environment, const std::string& name,
                                   const AmplifierEdits& edits) {
    copyAmplifierFile(environment, "Board.xml", name + "/Board.xml", edits.board);
    copyAmplifierFile(environment, "Ic.xml", name + "/Ic.xml", edits.ic);
    copyAmplifierFile(environment, "Control.xml", name + "/Control.xml");
    copyAmplifierFile(environment, "Calibration.xml", name + "/Calibration.xml", edits.calibration);
    return amplifierDirectory(environment) / name / "Board.xml";
}

} // namespace test
