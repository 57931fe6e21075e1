// The surroundings of a test: a directory of its own for the registry store, the bench and an installation with its
// definition files, set before the first call into the system and removed afterwards. Link test_support and time runs
// a hundred times faster, too, unless K7300_TIME_SCALE says otherwise.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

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

    /// Makes `text` the bench of this test; without a call the built-in bench is there.
    void bench(std::string_view text) const;

private:
    std::filesystem::path directory_;
};

} // namespace test
