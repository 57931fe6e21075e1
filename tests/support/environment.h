// The surroundings of a test: a directory of its own for the registry store, the bench and an installation with its
// definition files, set before the first call into the system and removed afterwards. Link test_support and time runs
// a hundred times faster, too, unless K7300_TIME_SCALE says otherwise.
//
// The test fails when a simulated instrument has noticed harm to head or disk that the test does not expect, also in a
// program that it has started.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace test {

class Environment {
public:
    Environment();
    ~Environment();
    Environment(const Environment&) = delete;
    Environment& operator=(const Environment&) = delete;

    const std::filesystem::path& directory() const { return directory_; }

    /// Writes a file below the directory and gives its path.
    std::filesystem::path write(const std::filesystem::path& name, std::string_view content) const;

    /// Makes `text` the bench of this test; without a call the built-in bench is there. While a session is open the old
    /// one stays.
    void bench(std::string_view text) const;

    /// Harm whose text has these words must happen in this test: a service operation, a fault forced on the machine.
    void expectHarm(std::string words) { expectedHarm_.push_back(std::move(words)); }
    /// The harm since the last call, a line for each. The test now answers for it.
    std::vector<std::string> takeHarm() const;

private:
    void judgeHarm() const;

    std::filesystem::path directory_;
    std::vector<std::string> expectedHarm_;
};

} // namespace test
