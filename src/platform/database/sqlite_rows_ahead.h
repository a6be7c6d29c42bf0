#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace rowvane {

// A value as SQLite stores it, with the type code of SQLite.
struct SqliteValue {
    int type;
    std::int64_t integer = 0;
    double real = 0;
    std::string_view bytes = {};  // of strings and blobs; valid until the next row
};

// Rows that were read in advance, stored in a temporary file.
class SqliteRowsAhead {
 public:
    // Creates a new file. Returns false if this fails.
    bool open();
    void add(const SqliteValue&);
    void rowEnds();
    // Returns false if the disk is full.
    bool finish();

    bool isEmpty() const { return rows_ == 0; }
    // Reads the next row. The span must have as many elements as values were added for a row. Returns false
    // if the file can't be read.
    bool take(std::span<SqliteValue>);
    void close();

 private:
    struct CloseFile {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    void writeBlock();

    std::unique_ptr<std::FILE, CloseFile> file_;
    std::string block_;  // rows that haven't been written yet
    std::size_t rows_ = 0;
    std::vector<std::string> texts_;  // strings of the last row, by column
};

}  // namespace rowvane
