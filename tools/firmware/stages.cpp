#include "tools/firmware/stages.h"

#include "platform/clock.h"
#include "tools/firmware/console.h"
#include "tools/firmware/statuses.h"

#include <vector>

namespace firmware {

namespace {

constexpr std::chrono::milliseconds kPause{500};
constexpr std::size_t kLongestPath = 255;
constexpr std::size_t kLongestFileName = sizeof "dsp7161b.mod" - 1;

struct Stage {
    OpeType operation;
    const char* title;
    const char* nothingToDo;
};

constexpr Stage kStages[] = {
    {OpeType::boot, "Boot Program", "No DSPs"},
    {OpeType::pld, "PLD Configration Data", "No PLDs"},
    {OpeType::firmware, "DSP Firmware", "No DSPs"},
};

std::string pathOf(const Run& run, const std::string& name) {
    if (run.isUserFile) return run.path;
    return run.path.ends_with('/') || run.path.ends_with('\\') ? run.path + name : run.path + '\\' + name;
}

std::vector<std::string> filesOf(OpeType operation, const Run& run, CUpTool& tool) {
    char name[CUpTool::kNameSize];
    std::int16_t count = 0;
    tool.getModuleInfo(operation, run.rsrc.c_str(), name, &count);
    std::vector<std::string> files;
    if (operation == OpeType::pld) {
        for (int number = 1; number <= count; ++number)
            files.push_back(
                pathOf(run, std::string(name) + (number < 10 ? "0" : "") + std::to_string(number) + ".pld"));
    } else if (name[0] != '\0') {
        files.push_back(pathOf(run, name));
    }
    return files;
}

void runStage(const Stage& stage, const Run& run, CUpTool& tool, const Console& console) {
    console.print("---- %s ----\n", stage.title);
    const std::vector<std::string> files = filesOf(stage.operation, run, tool);
    if (files.empty())
        console.print("%s\n\n", stage.nothingToDo);
    else
        tool.openDsp(stage.operation, run.rsrc.c_str());

    const bool isLogic = stage.operation == OpeType::pld;
    for (const std::string& file : files) {
        console.print("Filename:         %s\n", file.c_str());
        if (run.onlyVerifies)
            tool.verify(file.c_str());
        else
            tool.update(file.c_str());
        if (!isLogic) tool.closeDsp();
        console.print("Complete!\n");
        if (isLogic) platform::sleepFor(kPause);
        console.print("\n");
    }
    tool.closeDsp();
    platform::sleepFor(kPause);
    if (!run.onlyVerifies && !files.empty()) tool.confirm(stage.operation, run.rsrc.c_str(), files);
}

} // namespace

void runStages(const Run& run, std::FILE* output, EqualRevisions rule) {
    // Now, and not when the first stages have changed the module.
    if (pathOf(run, std::string(kLongestFileName, '?')).size() > kLongestPath)
        throw Refusal("a path may have at most 255 characters");
    CUpTool tool(output, rule);
    for (const Stage& stage : kStages)
        if (!run.only || run.only == stage.operation) runStage(stage, run, tool, Console(output));
}

} // namespace firmware
