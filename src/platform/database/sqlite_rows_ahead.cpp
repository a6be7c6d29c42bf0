#include "platform/database/sqlite_rows_ahead.h"

#include <sqlite3.h>

#include "platform/files.h"

namespace rowvane {

namespace {

// One thread uses the file, and locks would take longer than the rest.
template <typename Part>
void write(std::FILE* file, const Part& part) {
    fwrite_unlocked(&part, sizeof part, 1, file);
}

template <typename Part>
Part read(std::FILE* file) {
    Part part{};
    return fread_unlocked(&part, sizeof part, 1, file) == 1 ? part : Part{};
}

}  // namespace

bool SqliteRowsAhead::open() {
    close();
    file_.reset(openNameless());
    return file_ != nullptr;
}

void SqliteRowsAhead::close() {
    file_.reset();
    rows_ = 0;
}

void SqliteRowsAhead::add(const SqliteValue& value) {
    std::FILE* file = file_.get();
    write(file, static_cast<std::int8_t>(value.type));
    if (value.type == SQLITE_INTEGER) write(file, value.integer);
    if (value.type == SQLITE_FLOAT) write(file, value.real);
    if (value.type != SQLITE_TEXT && value.type != SQLITE_BLOB) return;
    write(file, value.bytes.size());
    fwrite_unlocked(value.bytes.data(), 1, value.bytes.size(), file);
}

bool SqliteRowsAhead::finish() {
    const bool isWhole = std::fflush(file_.get()) == 0 && std::ferror(file_.get()) == 0;
    std::rewind(file_.get());
    return isWhole;
}

bool SqliteRowsAhead::take(std::span<SqliteValue> row) {
    --rows_;
    texts_.resize(row.size());
    std::FILE* file = file_.get();
    for (std::size_t column = 0; column < row.size(); ++column) {
        SqliteValue& value = row[column] = {.type = read<std::int8_t>(file)};
        if (value.type == SQLITE_INTEGER) value.integer = read<std::int64_t>(file);
        if (value.type == SQLITE_FLOAT) value.real = read<double>(file);
        if (value.type != SQLITE_TEXT && value.type != SQLITE_BLOB) continue;
        std::string& text = texts_[column];
        text.resize(read<std::size_t>(file));
        if (fread_unlocked(text.data(), 1, text.size(), file) != text.size()) return false;
        value.bytes = text;
    }
    return std::feof(file) == 0 && std::ferror(file) == 0;
}

}  // namespace rowvane
