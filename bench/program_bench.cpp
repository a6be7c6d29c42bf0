// Measures how long a user waits after starting the program.

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <fstream>
#include <string>

#include "bench/sales.h"

namespace {

std::string definition() {
    return salesFile() + ".rv";
}
std::string target() {
    return salesFile() + ".out";
}

void run(benchmark::State& state, const std::string& command) {
    for (auto _ : state)
        if (std::system(command.c_str()) != 0) return state.SkipWithError("the program fails");
    std::filesystem::remove(definition());
    std::filesystem::remove(target());
}

// Measures the time from the start of the program to the page of a small report.
void programPrintsAPage(benchmark::State& state) {
    std::ofstream(definition()) << R"(
        release 10.5; rowvane(units=1) detail(height=20)
        table(column=(type=char(40) name=customer dbname="customer")
            column=(type=number name=price dbname="price")
            retrieve="SELECT customer, price FROM sale LIMIT 40")
        column(band=detail id=1 x="10" y="2" width="200" height="16" font.height="-10")
        column(band=detail id=2 x="220" y="2" width="90" height="16" font.height="-10"))";
    run(state,
        ROWVANE_PROGRAM " '" + definition() + "' -d '" + salesFile() + "' -t pdf -o '" + target() + "'");
}
BENCHMARK(programPrintsAPage)->Unit(benchmark::kMillisecond)->UseRealTime();

// A SELECT of 50,000 rows, which are measured before they are printed.
const char* const manyRows = " -c 'SELECT id, amount, price, day, customer, city FROM sale LIMIT 50000'";

std::string printedFrom(const std::string& source) {
    return ROWVANE_PROGRAM " " + source + " -d '" + salesFile() + "' -t pdf -o '" + target() + "'";
}
void programPrintsASelect(benchmark::State& state) {
    run(state, printedFrom(manyRows));
}
BENCHMARK(programPrintsASelect)->Unit(benchmark::kMillisecond)->UseRealTime();

// Prints the same rows with a stored definition, for comparison.
void programPrintsItsDefinition(benchmark::State& state) {
    const std::string keep =
        std::string(ROWVANE_PROGRAM) + manyRows + " -d '" + salesFile() + "' -o '" + definition() + "'";
    if (std::system(keep.c_str()) != 0) return state.SkipWithError("the program fails");
    run(state, printedFrom("'" + definition() + "'"));
}
BENCHMARK(programPrintsItsDefinition)->Unit(benchmark::kMillisecond)->UseRealTime();

void programSavesCsv(benchmark::State& state) {
    std::ofstream(definition()) << "release 10.5;" << salesTable;
    run(state,
        ROWVANE_PROGRAM " '" + definition() + "' -d '" + salesFile() + "' -t csv -o '" + target() + "'");
}
BENCHMARK(programSavesCsv)->Unit(benchmark::kMillisecond)->UseRealTime();

// Exports the same table with the shell of SQLite, for comparison.
void sqliteShellSavesCsv(benchmark::State& state) {
    run(state, "sqlite3 -csv '" + salesFile() + "' 'SELECT * FROM sale' > '" + target() + "'");
}
BENCHMARK(sqliteShellSavesCsv)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
