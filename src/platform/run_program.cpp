#include "platform/run_program.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "platform/text/text.h"

extern char** environ;

namespace rowvane {

namespace {

constexpr std::size_t mostSaid = 1 << 16;

std::string readToTheEnd(int pipe) {
    std::string said;
    char buffer[4096];
    for (ssize_t count; (count = read(pipe, buffer, sizeof buffer)) != 0;) {
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) break;
        said.append(buffer, static_cast<std::size_t>(count));
        if (said.size() > 2 * mostSaid) said.erase(0, said.size() - mostSaid);
    }
    return said.size() > mostSaid ? said.substr(said.size() - mostSaid) : said;
}

}  // namespace

Result<std::string> runProgram(const std::string& program, const std::vector<std::string>& arguments) {
    std::vector<char*> words{const_cast<char*>(program.c_str())};
    for (const std::string& argument : arguments) words.push_back(const_cast<char*>(argument.c_str()));
    words.push_back(nullptr);

    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) return Error{errno, fromUtf8(std::strerror(errno))};
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_adddup2(&actions, ends[1], STDOUT_FILENO);
    posix_spawn_file_actions_adddup2(&actions, ends[1], STDERR_FILENO);
    pid_t child = 0;
    const int failure = posix_spawnp(&child, program.c_str(), &actions, nullptr, words.data(), environ);
    posix_spawn_file_actions_destroy(&actions);
    close(ends[1]);
    if (failure != 0) {
        close(ends[0]);
        return Error{failure, fromUtf8(program + ": " + std::strerror(failure))};
    }
    std::string said = readToTheEnd(ends[0]);
    close(ends[0]);
    int status = 0;
    while (waitpid(child, &status, 0) < 0 && errno == EINTR) {
    }
    if (!WIFEXITED(status) || WEXITSTATUS(status) != 0) {
        const std::string_view reason =
            said.empty() ? "It failed and didn't say why." : std::string_view(said);
        return Error{-1, fromUtf8(program + ": ").append(trimSpace(fromUtf8(reason)))};
    }
    return said;
}

}  // namespace rowvane
