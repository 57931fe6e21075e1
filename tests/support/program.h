// Runs one of the suite's console programs in the test's environment, and keeps what it has printed.
#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace test {

struct Outcome {
    int exitCode;       // the negated number of the signal that has ended the program
    std::string output; // of the standard output
};

/// With `largestFile`, the program is killed (SIGXFSZ) at the moment when a file of its would grow beyond that size.
inline Outcome runProgram(const char* program, const std::vector<std::string>& arguments,
                          std::optional<rlim_t> largestFile = {}) {
    std::vector<const char*> words = {program};
    for (const std::string& argument : arguments)
        words.push_back(argument.c_str());
    words.push_back(nullptr);

    int ends[2];
    const pid_t child = pipe(ends) == 0 ? fork() : -1;
    if (child < 0) throw std::runtime_error("no process");
    if (child == 0) {
        if (largestFile) {
            const rlimit size = {*largestFile, *largestFile}, noDump = {0, 0};
            setrlimit(RLIMIT_FSIZE, &size);
            setrlimit(RLIMIT_CORE, &noDump);
        }
        dup2(ends[1], STDOUT_FILENO);
        execv(program, const_cast<char* const*>(words.data()));
        _exit(127);
    }
    close(ends[1]);
    std::string output;
    char part[4096];
    for (ssize_t count; (count = read(ends[0], part, sizeof part)) > 0;)
        output.append(part, static_cast<std::size_t>(count));
    close(ends[0]);
    int status = 0;
    waitpid(child, &status, 0);
    return {WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status), output};
}

} // namespace test
