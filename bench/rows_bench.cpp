/*
 * Compares the table's row storage with a vector of plain structs holding the same million rows:
 * the time and memory for loading, sorting by several keys, and inserting at the top. Both forms
 * are copied from source(), which generates the data once with a fixed seed, so that runs are
 * comparable. The loading benchmarks call it before their loop to keep the generation out of the
 * time, and the others load their rows before the loop.
 */
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <optional>
#include <random>
#include <string>
#include <vector>

#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/sort.h"
#include "platform/text/text.h"

using namespace rowvane;

namespace {

// sortRows also uses this as the length of its list of row numbers, so load() must add exactly as
// many rows.
constexpr std::size_t rowCount = 1'000'000;

// The same row as a plain struct, for comparison.
struct Order {
    // loadPlain() fills the fields by position, so they have the same order as in Source.
    std::int32_t id;
    std::u16string customer, city, note;
    double price, amount;
    std::optional<std::int32_t> discount;
    DateTime date;
};

// The strings refer to memory of the database.
struct Source {
    std::int32_t id;
    std::u16string_view customer, city, note;
    double price, amount;
    // Empty for two thirds of the rows, which stands for a null value.
    std::optional<std::int32_t> discount;
    DateTime date;
};

// Creates the rows on the first call and returns the same ones afterwards. Texts are picked at
// random from 200,000 customers and 1,000 cities, so they repeat: a customer has about 5 rows, a
// city about 1,000.
const std::vector<Source>& source() {
    // Owns the characters that the views in the rows refer to. It is filled completely before the
    // first view is taken, because growing the vector later could move the strings and leave the
    // views dangling.
    static std::vector<std::u16string> texts;
    static const std::vector<Source> all = [] {
        std::mt19937 random(7);
        // Appends a capital and then small letters, as many as given in total: 6 letters after
        // "Customer " make 15 characters.
        auto word = [&](std::u16string start, int letters) {
            start += static_cast<char16_t>(u'A' + random() % 26);
            while (--letters) start += static_cast<char16_t>(u'a' + random() % 26);
            return start;
        };
        for (int i = 0; i < 200'000; ++i) texts.push_back(word(u"Customer ", 6));
        for (int i = 0; i < 1'000; ++i) texts.push_back(word(u"", 9));
        std::vector<Source> made(rowCount);
        for (std::size_t i = 0; i < rowCount; ++i) {
            Source& row = made[i];
            row.id = static_cast<std::int32_t>(i);
            row.customer = texts[random() % 200'000];
            // The cities follow the customers in the list, at positions 200,000 to 200,999.
            row.city = texts[200'000 + random() % 1'000];
            // Three of four notes are empty. The views refer to literals, which exist as long as
            // the program.
            row.note = i % 4 ? u"" : u"to be delivered to the neighbours";
            row.price = random() % 10'000 / 100.0;
            row.amount = random() % 100;
            if (i % 3 == 0) row.discount = 5;
            row.date.year = static_cast<std::int16_t>(100 + random() % 20);
            row.date.month = random() % 12;
            // Days stop at 28, so the date exists in each month.
            row.date.day = 1 + random() % 28;
        }
        return made;
    }();
    return all;
}

// Must be called while the loaded rows are still alive, as it shows the growth of the heap since
// heapBefore.
void report(benchmark::State& state, std::size_t heapBefore) {
    struct mallinfo2 heap = mallinfo2();
    state.counters["MB"] = static_cast<double>(heap.uordblks + heap.hblkhd - heapBefore) / 1e6;
}
std::size_t heapUsed() {
    struct mallinfo2 heap = mallinfo2();
    // Large blocks, such as the array of a long vector, are mapped separately and counted in
    // hblkhd, so both numbers are needed.
    return heap.uordblks + heap.hblkhd;
}

std::vector<Order> loadPlain() {
    std::vector<Order> rows;
    for (const Source& row : source()) {
        // No space is reserved, so the time includes the growth of the vector.
        rows.push_back({row.id, std::u16string(row.customer), std::u16string(row.city),
                        std::u16string(row.note), row.price, row.amount, row.discount, row.date});
    }
    return rows;
}

// The order of the calls decides the column numbers 1 to 8 that load() stores to.
void addColumns(RVTableBlock& table) {
    using Type = RVColumnType;
    table.addColumn({.name = u"id", .type = Type::Long});
    table.addColumn({.name = u"customer"});
    table.addColumn({.name = u"city"});
    table.addColumn({.name = u"note"});
    table.addColumn({.name = u"price", .type = Type::Number});
    table.addColumn({.name = u"amount", .type = Type::Number});
    table.addColumn({.name = u"discount", .type = Type::Long});
    table.addColumn({.name = u"date", .type = Type::Date});
}

void load(RowSet& rows) {
    for (const Source& from : source()) {
        RVRowRecord* row = rows.newRow();
        // newRow() only returns the record; this puts it into the list of rows.
        rows.primary.push_back(row);
        rows.storeValue(*row, 1, from.id);
        rows.storeValue(*row, 2, from.customer);
        rows.storeValue(*row, 3, from.city);
        rows.storeValue(*row, 4, from.note);
        rows.storeValue(*row, 5, from.price);
        rows.storeValue(*row, 6, from.amount);
        // Without a discount, nothing is stored in column 7.
        if (from.discount) rows.storeValue(*row, 7, *from.discount);
        rows.storeValue(*row, 8, from.date);
    }
}

void loadStructs(benchmark::State& state) {
    source();
    for (auto _ : state) {
        std::size_t before = heapUsed();
        std::vector<Order> rows = loadPlain();
        report(state, before);
    }
}
void loadRows(benchmark::State& state) {
    source();
    for (auto _ : state) {
        std::size_t before = heapUsed();
        RVTableBlock table;
        addColumns(table);
        load(table.rows());
        report(state, before);
    }
}

// Sorts by customer, then by price in descending order.
void sortStructs(benchmark::State& state) {
    const std::vector<Order> rows = loadPlain();
    for (auto _ : state) {
        // Pointers are sorted instead of rows, so the rows keep their order and each iteration has
        // the same work.
        std::vector<const Order*> order;
        for (const Order& row : rows) order.push_back(&row);
        std::stable_sort(order.begin(), order.end(), [](const Order* a, const Order* b) {
            int names = compareUserOrder(a->customer, b->customer);
            // The price decides only between equal customers; the greater one comes first.
            return names != 0 ? names < 0 : a->price > b->price;
        });
        benchmark::DoNotOptimize(order.data());
    }
}
// Sorts row numbers and leaves the table as it is. The keys are compiled once, before the loop.
void sortRows(benchmark::State& state, std::u16string_view keys) {
    RVInstance instance;
    instance.table = makeOwned<RVTableBlock>();
    addColumns(*instance.table);
    load(instance.table->rows());
    auto compiled = rvExprCompileSortKeys(instance, keys);
    for (auto _ : state) {
        std::vector<std::int32_t> order(rowCount);
        // Each iteration starts from ascending numbers; the list sorted before would be much less
        // work.
        for (std::size_t i = 0; i < rowCount; ++i) order[i] = static_cast<std::int32_t>(i);
        sortRowNumbers(instance, *compiled, order);
        benchmark::DoNotOptimize(order.data());
    }
}

// Adds a row at the top and removes it again, so the table has a million rows at the start of each
// iteration.
void insertAtTop(benchmark::State& state) {
    RVTableBlock table;
    addColumns(table);
    RowSet& rows = table.rows();
    load(rows);
    for (auto _ : state) {
        rows.primary.insert(rows.primary.begin(), rows.newRow());
        // The record is destroyed before its entry is erased, because the entry is what leads to
        // it.
        rows.destroyRow(rows.primary.front());
        rows.primary.erase(rows.primary.begin());
    }
}

BENCHMARK(loadStructs)->Unit(benchmark::kMillisecond);
BENCHMARK(loadRows)->Unit(benchmark::kMillisecond);
BENCHMARK(sortStructs)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(sortRows, textAndNumber, u"customer A, price D")->Unit(benchmark::kMillisecond);
// About 1,000 rows share a city, so many comparisons go on to the customer and some to the id,
// which is unique.
BENCHMARK_CAPTURE(sortRows, manyEqualTexts, u"city A, customer A, id A")->Unit(benchmark::kMillisecond);
BENCHMARK(insertAtTop)->Unit(benchmark::kMillisecond);

}  // namespace
