#include "platform/database/sqlite_rows_ahead.h"

#include <sqlite3.h>

#include "platform/files.h"

namespace rowvane {

namespace {

constexpr std::size_t blockSize = std::size_t{1} << 16;

template <typename Part>
void append(std::string& block, const Part& part) {
    block.append(reinterpret_cast<const char*>(&part), sizeof part);
}

// Reads without locking the file, because only one thread uses it.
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
    block_.clear();
    rows_ = 0;
}

void SqliteRowsAhead::add(const SqliteValue& value) {
    append(block_, static_cast<std::int8_t>(value.type));
    if (value.type == SQLITE_INTEGER) append(block_, value.integer);
    if (value.type == SQLITE_FLOAT) append(block_, value.real);
    if (value.type != SQLITE_TEXT && value.type != SQLITE_BLOB) return;
    append(block_, value.bytes.size());
    block_.append(value.bytes);
}

void SqliteRowsAhead::rowEnds() {
    ++rows_;
    if (block_.size() >= blockSize) writeBlock();
}

void SqliteRowsAhead::writeBlock() {
    std::fwrite(block_.data(), 1, block_.size(), file_.get());
    block_.clear();
}

bool SqliteRowsAhead::finish() {
    writeBlock();
    block_.shrink_to_fit();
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
