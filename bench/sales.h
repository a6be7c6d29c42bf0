/*
 * Provides the data that the benchmarks share: a temporary SQLite database of sales, the query and
 * table definition for it, and a control with matching columns. The database is built on the first
 * call of salesFile(), so a benchmark should make that call outside its timed loop. The eight
 * columns are listed in the same order in the query, the definition, the control and the script
 * that creates the table, and must be changed together.
 */
#pragma once

#include <malloc.h>
#include <sqlite3.h>
#include <unistd.h>

#include <filesystem>
#include <string>

#include "platform/text/text.h"
#include "tests/data/data_fixture.h"
#include "tests/support/with_values.h"

// Sets the number of rows the script inserts, and is also what benchmarks compare their row counts
// with.
inline constexpr int salesCount = 1'000'000;
inline constexpr const char* salesQuery =
    "SELECT id, amount, price, day, customer, city, product, remark FROM sale";
// Only a part of a definition: the release and further settings are put around it by its users.
inline constexpr const char* salesTable = R"(
    table(column=(type=long name=id dbname="id")
        column=(type=long name=amount dbname="amount")
        column=(type=number name=price dbname="price")
        column=(type=date name=day dbname="day")
        column=(type=char(40) name=customer dbname="customer")
        column=(type=char(40) name=city dbname="city")
        column=(type=char(40) name=product dbname="product")
        column=(type=char(80) name=remark dbname="remark")
        retrieve="SELECT * FROM sale"))";

// A control for the sales. They are retrieved after it is bound to a connection.
struct SalesControl : rowvane::DataFixture {
    using Type = rowvane::RVColumnType;
    // The lengths equal those in salesTable and in the CREATE TABLE statement.
    SalesControl()
        : DataFixture({{.name = u"id", .type = Type::Long},
                       {.name = u"amount", .type = Type::Long},
                       {.name = u"price", .type = Type::Number},
                       {.name = u"day", .type = Type::Date},
                       {.name = u"customer", .type = Type::Char, .length = 40},
                       {.name = u"city", .type = Type::Char, .length = 40},
                       {.name = u"product", .type = Type::Char, .length = 40},
                       {.name = u"remark", .type = Type::Char, .length = 80}}) {
        table->source.kind = rowvane::RVTableSource::Kind::Retrieve;
        table->source.text = rowvane::fromUtf8(salesQuery);
    }
};

inline double megabytesInUse() {
    const struct mallinfo2 info = mallinfo2();
    // Adds the blocks inside the heap and the large ones mapped separately, in units of a million
    // bytes.
    return static_cast<double>(info.uordblks + info.hblkhd) / 1e6;
}

// Returns the path of a database with a million sales: eight columns, four of them text. It exists until the
// program ends.
inline const std::string& salesFile() {
    static const struct File {
        // Set before the body of the constructor runs, which needs it. The process id keeps
        // programs running at the same time from sharing a file.
        std::string path =
            std::filesystem::temp_directory_path() / ("rowvane-bench-" + std::to_string(getpid()) + ".db");
        File() {
            sqlite3* connection = nullptr;
            sqlite3_open(path.c_str(), &connection);
            // The values are computed from i, so each run gets the same rows. Customers are
            // scattered: sale 1 has customer 7919, and sale 7 has 55433 % 50000 = 5433. Each of
            // the 50,000 customers has 20 sales. The remark is null if i is divisible by 3.
            const std::string script = withValues({std::to_string(salesCount)}, R"(
                CREATE TABLE sale (id INTEGER PRIMARY KEY, amount INTEGER, price DOUBLE, day DATE,
                    customer VARCHAR(40), city VARCHAR(40), product VARCHAR(40), remark VARCHAR(80));
                WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < {})
                    INSERT INTO sale SELECT i, i % 7, i * 0.37, date('2020-01-01', (i % 900) || ' days'),
                        'customer ' || (i * 7919 % 50000), 'city ' || (i % 300), 'product ' || (i % 1000),
                        CASE i % 3 WHEN 0 THEN NULL ELSE 'delivered on time ' || i END FROM n)");
            // A single INSERT adds the rows in one transaction, which is much faster than one for
            // each row.
            sqlite3_exec(connection, script.c_str(), nullptr, nullptr, nullptr);
            sqlite3_close(connection);
        }
        ~File() { std::filesystem::remove(path); }
    } file;
    return file.path;
}
