/*
 * Times loading 20000 documents into memory, once with two SQLite statements and once through
 * rvTableRetrieve. Both read the same temporary database, which Documents fills when its path is
 * first requested. On both sides one query lists the ids, and the documents are selected by id.
 * The first side copies the bytes into vectors, and the second fills the table of a newly compiled
 * report.
 */
#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <cstdio>
#include <string>
#include <vector>

#include "core/rows/table_block.h"
#include "data/retrieve/retrieve.h"
#include "platform/files.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

using namespace rowvane;

// Measures retrieving rows with documents.

namespace {

constexpr int documentCount = 20000;

// A table with documents of 10 KB. It is created once, and deleted when the program ends.
class Documents {
 public:
    static const std::string& file() {
        // A static local is created at the first call and destroyed at exit. So the file exists
        // whichever benchmark runs first, and the returned reference stays valid until the program
        // ends.
        static const Documents only;
        return only.path_;
    }
    ~Documents() { std::remove(path_.c_str()); }

 private:
    Documents() : path_(makeTemporaryFile().value_or("")) {
        sqlite3* connection = nullptr;
        sqlite3_open(path_.c_str(), &connection);
        // The recursive query counts from 1 while i is below documentCount, which gives the ids 1
        // to 20000. With 10240 bytes each, the documents take about 205 MB. A single INSERT adds
        // them all, so there is one transaction instead of 20000.
        const std::string fill = withValues({std::to_string(documentCount)}, R"(
            CREATE TABLE doc (id INTEGER PRIMARY KEY, content BLOB);
            WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < {})
                INSERT INTO doc SELECT i, randomblob(10240) FROM n)");
        sqlite3_exec(connection, fill.c_str(), nullptr, nullptr, nullptr);
        sqlite3_close(connection);
    }
    std::string path_;
};

// Reads the same rows with SQLite, for comparison. A second statement reads each document.
void readDocumentsByHand(benchmark::State& state) {
    sqlite3* connection = nullptr;
    sqlite3_open(Documents::file().c_str(), &connection);
    for (auto _ : state) {
        // The vectors are created and freed within the iteration, so the time includes the memory
        // for all documents.
        std::vector<std::vector<char>> documents;
        sqlite3_stmt *rows = nullptr, *document = nullptr;
        sqlite3_prepare_v2(connection, "SELECT id FROM doc", -1, &rows, nullptr);
        sqlite3_prepare_v2(connection, "SELECT content FROM doc WHERE id = ?", -1, &document, nullptr);
        while (sqlite3_step(rows) == SQLITE_ROW) {
            sqlite3_bind_int64(document, 1, sqlite3_column_int64(rows, 0));
            sqlite3_step(document);
            const char* bytes = static_cast<const char*>(sqlite3_column_blob(document, 0));
            // The pointer from sqlite3_column_blob is valid only until the statement is stepped,
            // reset or finalized, so the bytes are copied before the reset below.
            documents.emplace_back(bytes, bytes + sqlite3_column_bytes(document, 0));
            // SQLite refuses to bind a new id to a statement that has been stepped but not reset.
            sqlite3_reset(document);
        }
        sqlite3_finalize(rows);
        sqlite3_finalize(document);
    }
    sqlite3_close(connection);
}
BENCHMARK(readDocumentsByHand)->Unit(benchmark::kMillisecond);

void retrieveDocuments(benchmark::State& state) {
    auto connected = connectDatabase({.database = fromUtf8(Documents::file())});
    // The report's transaction takes a shared pointer, so one connection serves the reports of all
    // iterations.
    const std::shared_ptr<Database> database = std::move(*connected);
    for (auto _ : state) {
        // Each iteration compiles a new report and so starts with an empty table. The time for
        // compiling is part of the result.
        auto instance = compileReport(uR"(
            release 10.5;
            table(column=(type=long name=id key=yes dbname="doc.id")
                column=(type=blob name=content dbname="doc.content")
                retrieve="SELECT id FROM doc")
            tableblob(band=detail id=2 x="0" y="0" height="9" width="9" table="doc" keyclause="id = :id"
                oleclass="x" clientname="x"))");
        instance->table->transaction.bound = database;
        if (rvTableRetrieve(*instance) != documentCount) return state.SkipWithError("the rows can't be read");
    }
}
BENCHMARK(retrieveDocuments)->Unit(benchmark::kMillisecond);

}  // namespace
