#include "password.h"

#include <fcntl.h>
#include <termios.h>
#include <unistd.h>

#include <csignal>

std::optional<std::string> askPassword(const std::string& question) {
    const int terminal = open("/dev/tty", O_RDWR | O_CLOEXEC);
    if (terminal < 0) return std::nullopt;
    termios before;
    if (tcgetattr(terminal, &before) != 0) {
        close(terminal);
        return std::nullopt;
    }
    termios hidden = before;
    hidden.c_lflag &= ~static_cast<tcflag_t>(ECHO | ISIG);
    hidden.c_lflag |= ECHONL;
    // Ctrl+C only ends the input line, so that the settings of the terminal are restored before the program
    // ends.
    const char interrupts = static_cast<char>(before.c_cc[VINTR]);
    hidden.c_cc[VEOL] = before.c_cc[VINTR];
    tcsetattr(terminal, TCSAFLUSH, &hidden);
    (void)!write(terminal, question.data(), question.size());
    std::string answer;
    char sign = 0;
    while (read(terminal, &sign, 1) == 1 && sign != '\n' && sign != interrupts) answer += sign;
    tcsetattr(terminal, TCSAFLUSH, &before);
    close(terminal);
    if (sign != interrupts) return answer;
    std::raise(SIGINT);
    return std::nullopt;
}
