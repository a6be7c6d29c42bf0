#include <csignal>
#include <iostream>
#include <stdexcept>

#include "options.h"
#include "report.h"

namespace {

volatile std::sig_atomic_t interrupted = 0;

// Files that are being written are finished or taken away first; a second signal doesn't wait for that.
void letWorkEnd() {
    struct sigaction action = {};
    action.sa_handler = [](int) { interrupted = 1; };
    action.sa_flags = static_cast<int>(SA_RESETHAND);
    sigaction(SIGINT, &action, nullptr);
    sigaction(SIGTERM, &action, nullptr);
}

int run(const Options& options) {
    constexpr int endedBySignal = 130;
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
    std::cout.flush();

    letWorkEnd();
    for (const Output& output : options.outputs) {
        report.write(output, options);
        if (interrupted) return endedBySignal;
    }
    return 0;
}

}  // namespace

int main(int count, char** words) {
    try {
        Options options = readOptions(count, words);
        if (!options.help) return run(options);
        std::cout << usage();
        return 0;
    } catch (const std::exception& error) {
        std::cerr << "rowvane: " << error.what() << '\n';
        return 1;
    }
}
