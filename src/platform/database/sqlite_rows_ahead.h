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

// As SQLite keeps it: the type is its own.
struct SqliteValue {
    int type;
    std::int64_t integer = 0;
    double real = 0;
    std::string_view bytes = {};  // of texts and blobs; lent until the next row
};

// Rows that were read before anybody wants them, packed into a temporary file.
class SqliteRowsAhead {
 public:
    // Begins a new file. False where none can be.
    bool open();
    void add(const SqliteValue&);
    void rowEnds();
    // False when there was no room for all.
    bool finish();

    bool isEmpty() const { return rows_ == 0; }
    // The next row, all of whose columns were added. False when it can't be read.
    bool take(std::span<SqliteValue>);
    void close();

 private:
    struct CloseFile {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    void writeBlock();

    std::unique_ptr<std::FILE, CloseFile> file_;
    std::string block_;  // rows on their way there
    std::size_t rows_ = 0;
    std::vector<std::string> texts_;  // of the row taken last, by column
};

}  // namespace rowvane
