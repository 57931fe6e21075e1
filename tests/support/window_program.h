// Starts one of the suite's programs with windows as a program, without a display. Link test_window_program.
#pragma once

#include "tests/support/environment.h"
#include "tests/support/program.h"

namespace test {

/// Lets the program run until it shows a window with this title, and then end by itself. The output has a line with
/// the title of each window that it has shown. A box on the way ends it with a failure.
inline Outcome runUntilWindow(const Environment& environment, const char* program, const std::string& title) {
    // As test::Operator does for its own process: the font library keeps its configuration, and Qt has threads.
    const std::string leaks = environment.write("leaks.txt", "leak:libfontconfig\n");
    const std::string races = environment.write("races.txt", "race:libQt6\n");
    return runProgram("/usr/bin/env",
                      {"QT_QPA_PLATFORM=offscreen", "QT_PLUGIN_PATH=" K7300_TEST_PLUGINS,
                       "XDG_RUNTIME_DIR=" + environment.directory().string(), "LSAN_OPTIONS=suppressions=" + leaks,
                       "TSAN_OPTIONS=suppressions=" + races, program, "-plugin", "watcher:" + title});
}

} // namespace test
