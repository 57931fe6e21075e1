#include "tools/crateflash/program.h"

#include "platform/paths.h"

#include <cerrno>
#include <spawn.h>
#include <string>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>
#include <vector>

namespace crateflash {

namespace {

constexpr int kEndedBySignal = 128;

/// Double quotes keep blanks in a word, and are dropped.
void appendWords(std::vector<std::string>& words, std::string_view text) {
    bool isQuoted = false;
    bool isInWord = false;
    for (char character : text) {
        if (!isQuoted && (character == ' ' || character == '\t')) {
            isInWord = false;
            continue;
        }
        if (!std::exchange(isInWord, true)) words.emplace_back();
        if (character == '"')
            isQuoted = !isQuoted;
        else
            words.back() += character;
    }
}

/// Gives 0 or the error number. The process gets a session of its own, so that an interrupt from the front end's
/// terminal does not break off an update.
int start(pid_t& process, char* const* words) {
    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;
    posix_spawn_file_actions_init(&actions);
    posix_spawnattr_init(&attributes);
    int error = posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
    if (error == 0) error = posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
    if (error == 0) error = posix_spawnp(&process, words[0], &actions, &attributes, words, environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    return error;
}

} // namespace

std::int32_t runProgram(std::string_view program, std::string_view arguments) {
    std::vector<std::string> words = {platform::localPath(program).string()};
    appendWords(words, arguments);
    std::vector<char*> pointers;
    for (std::string& word : words)
        pointers.push_back(word.data());
    pointers.push_back(nullptr);

    pid_t process = 0;
    if (const int error = start(process, pointers.data())) return error;
    int status = 0;
    while (waitpid(process, &status, 0) < 0)
        if (errno != EINTR) return errno;
    return WIFEXITED(status) ? WEXITSTATUS(status) : kEndedBySignal + WTERMSIG(status);
}

} // namespace crateflash
