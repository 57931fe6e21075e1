// The console program `update`: updates or verifies the firmware of one VXI module.
#include "platform/settings.h"
#include "tools/firmware/statuses.h"
#include "tools/firmware/update/command_line.h"

#include <algorithm>
#include <csignal>
#include <cstdio>

using namespace firmware;

namespace {

constexpr char kBanner[] = "K7300/K7301 Module Firmware Update Utility\n"
                           "  product name    : K7300/K7301 Hard Disk Read/Write Test System Driver for Win32\n"
                           "  product version : %s\n"
                           "  Copyright (C) Corvane. All rights reserved.\n"
                           "\n";

constexpr int kSuccess = 51;

/// Scripts tell the outcomes apart by the length of the last line, with its end.
int endWith(const std::string& line) {
    constexpr std::size_t kHighestExitCode = 255;
    std::puts(line.c_str());
    return static_cast<int>(std::min(line.size() + 1, kHighestExitCode));
}

int endWithError(platform::Status status) {
    char line[32];
    std::snprintf(line, sizeof line, "Error occured: %X", static_cast<std::uint32_t>(status));
    return endWith(line);
}

} // namespace

int main(int argc, char** argv) {
    std::signal(SIGPIPE, SIG_IGN); // a reader that goes away must not leave the module half written
    std::printf(kBanner, platform::kDriverRevision);
    try {
        const Run run = parseCommandLine({argv + std::min(argc, 1), argv + argc});
        std::printf("Target Resource:  %s\n\n", run.rsrc.c_str());
        runStages(run, stdout, EqualRevisions::write);
        return endWith("Now module update operation is success completely.");
    } catch (const Stop& stop) {
        std::fputs(stop.before, stdout);
        const int exitCode = endWith(stop.line); // the line may hold an argument of any length
        return exitCode == kSuccess ? kSuccess + 1 : exitCode;
    } catch (const Refusal& refusal) {
        std::fflush(stdout);
        std::fprintf(stderr, "update: %s\n", refusal.reason);
        return endWithError(refusal.status);
    } catch (...) {
        return endWithError(kBorder.statusOfCaught());
    }
}
