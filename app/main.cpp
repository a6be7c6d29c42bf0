#include <unistd.h>

#include <csignal>
#include <iostream>
#include <stdexcept>
#include <string_view>

#include "options.h"
#include "report.h"

namespace {

// Files take their names when they are complete, so the program can end at once.
void interrupt(int signal) {
    constexpr std::string_view message = "\nrowvane: Interrupted.\n";
    (void)!::write(STDERR_FILENO, message.data(), message.size());
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

void run(const Options& options) {
    Report report(options.definition);
    for (const std::string& change : options.changes) report.modify(change);
    if (!options.database.empty()) {
        report.connect(options.database);
        report.retrieve(options.arguments);
    } else if (options.showsRows && report.lacksRows()) {
        throw std::runtime_error(options.definition +
                                 ": The rows are in a database; name it with --database.");
    }
    if (options.filter) report.filter(*options.filter);
    if (options.sort) report.sort(*options.sort);
    for (const std::string& request : options.requests)
        if (std::string answer = report.describe(request); !answer.empty()) std::cout << answer << '\n';
    if (!std::cout.flush()) throw std::runtime_error("The standard output takes no more.");

    for (const Output& output : options.outputs) report.write(output, options);
}

}  // namespace

int main(int count, char** words) {
    std::signal(SIGINT, interrupt);
    std::signal(SIGTERM, interrupt);
    try {
        Options options = readOptions(count, words);
        if (options.help)
            std::cout << usage();
        else
            run(options);
        return 0;
    } catch (const std::exception& error) {
        std::cerr << "rowvane: " << error.what() << '\n';
        return 1;
    }
}
