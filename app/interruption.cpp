#include "interruption.h"

#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <string_view>
#include <thread>

namespace {

int signals[2];  // a pipe, since a signal handler can't safely do more than write to it
std::atomic<bool> isInterrupted = false;
std::atomic<RVTransactionHandle> connection = nullptr;

void passOn(int signal) {
    isInterrupted = true;
    (void)!write(signals[1], &signal, sizeof signal);
}

// Waits for a signal, cancels the running SQL statement, and ends the program. Files get their names when
// they are complete, so the old ones remain. There are two exceptions: files in write-protected folders are
// overwritten, and can become incomplete. In file systems without O_TMPFILE, hidden .part files remain.
void awaitSignal() {
    int signal = 0;
    if (read(signals[0], &signal, sizeof signal) != sizeof signal) return;
    constexpr std::string_view message = "\nrowvane: Interrupted.\n";
    (void)!write(STDERR_FILENO, message.data(), message.size());
    rvTransactionCancel(connection);
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

}  // namespace

void endOnSignals() {
    if (pipe2(signals, O_CLOEXEC) != 0) return;
    std::thread(awaitSignal).detach();
    struct sigaction action = {};
    action.sa_handler = passOn;
    action.sa_flags = SA_RESTART;
    sigaction(SIGTERM, &action, nullptr);  // `timeout` sends it twice: to the program and to its group
    action.sa_flags |= static_cast<int>(SA_RESETHAND);  // a second Ctrl+C ends the program at once
    sigaction(SIGINT, &action, nullptr);
}

void endStatementsOf(RVTransactionHandle transaction) {
    connection = transaction;
}

void waitForInterruption() {
    while (isInterrupted) pause();
}
