#include "tests/support/environment.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <stdexcept>

namespace test {

namespace {

// Before main, since the clock reads its scale at the first look.
[[maybe_unused]] const int fastTime = setenv("K7300_TIME_SCALE", "0.01", 0);

constexpr char kHarmLog[] = "harm.txt";

} // namespace

Environment::Environment() {
    std::string name = (std::filesystem::temp_directory_path() / "k7300-test-XXXXXX").string();
    if (!mkdtemp(name.data())) throw std::runtime_error("no temporary directory");
    directory_ = name;
    setenv("K7300_REGISTRY", (directory_ / "registry.txt").c_str(), 1);
    setenv("K7300_HOME", (directory_ / "home").c_str(), 1);
    setenv("K7300_HARM_LOG", (directory_ / kHarmLog).c_str(), 1);
    unsetenv("K7300_BENCH");
    std::filesystem::copy(K7300_DEFINITION_FILES, directory_ / "home", std::filesystem::copy_options::recursive);
}

Environment::~Environment() {
    judgeHarm();
    std::error_code ignored;
    std::filesystem::remove_all(directory_, ignored);
}

std::filesystem::path Environment::write(const std::filesystem::path& name, std::string_view content) const {
    std::filesystem::path file = directory_ / name;
    std::filesystem::create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary) << content;
    return file;
}

void Environment::bench(std::string_view text) const { setenv("K7300_BENCH", write("bench.txt", text).c_str(), 1); }

std::vector<std::string> Environment::takeHarm() const {
    std::vector<std::string> lines;
    std::ifstream file(directory_ / kHarmLog);
    for (std::string line; std::getline(file, line);)
        lines.push_back(line);
    if (file.is_open()) std::filesystem::remove(directory_ / kHarmLog);
    return lines;
}

void Environment::judgeHarm() const {
    const std::vector<std::string> happened = takeHarm();
    const auto has = [](const std::string& line, const std::string& words) { return line.find(words) != line.npos; };
    for (const std::string& line : happened)
        if (std::ranges::none_of(expectedHarm_, [&](const std::string& words) { return has(line, words); }))
            ADD_FAILURE() << "Harm at " << line;
    for (const std::string& words : expectedHarm_)
        if (std::ranges::none_of(happened, [&](const std::string& line) { return has(line, words); }))
            ADD_FAILURE() << "The expected harm has not happened: " << words;
}

} // namespace test
