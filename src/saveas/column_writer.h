#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/files.h"
#include "platform/result.h"
#include "platform/values/cell_value.h"

namespace rowvane {

class Database;

// Writes rows of typed columns to a file. Call open, add the columns, write the values row by row, and call
// close. A value that the format can't represent causes an error and is never truncated. The file only gets
// its name when close succeeds.
class ColumnWriter {
 public:
    enum class Kind : std::uint8_t { Text = 1, Number = 2, DateTime = 3, Date = 4, Time = 5, Decimal = 6 };
    struct Column {
        std::u16string name;
        int width = 0;  // texts: the maximum number of characters; decimals: the number of decimals
        Kind kind = Kind::Text;
        bool isBinary = false;  // texts that begin with 0x are binary data: 0x1A2B
    };
    struct Options {
        bool headings = false;  // ignored by formats without headings
        // For text, CSV, DIF and SQL. SYLK only supports the first two encodings.
        TextEncoding encoding = TextEncoding::Ansi;
        const Database* database = nullptr;  // the database for which SQL is written; can be null
    };

    virtual ~ColumnWriter() = default;

    Status open(const std::string& path, const Options&);
    Status addColumn(Column);
    Status writeValue(const CellValue&);
    // Writes complete rows. `Cells` is called in any order, and by several threads at the same time.
    using Cells = std::function<CellValue(std::size_t row, std::size_t column)>;
    Status writeRows(std::size_t count, const Cells&);
    Status close();

 protected:
    // Called when all columns are known. Headings are then written as a row of texts.
    virtual Status begin() { return ok(); }
    virtual Status writeCell(std::size_t column, const CellValue&) = 0;
    // Writes all rows in a faster way, if the format has one. Otherwise returns false.
    virtual bool writeAtOnce(std::size_t, const Cells&) { return false; }
    virtual Status endRow() { return ok(); }
    virtual Status finish() { return ok(); }
    virtual bool hasFile() const { return true; }
    virtual bool takesHeadings() const { return true; }

    // Returns the number of the current row in the file. It begins with 0, and includes the headings.
    std::uint32_t row() const { return row_; }

    std::vector<Column> columns_;
    Options options_;
    std::string path_;
    std::optional<OutputFile> file_;

 private:
    Status start();
    Status ensureStarted();
    Status writeNext(const CellValue&);

    std::optional<Error> failure_;  // the first error, after which the file is discarded
    std::size_t column_ = 0;
    std::uint32_t row_ = 0;
    bool started_ = false;
};

}  // namespace rowvane
