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

// Writes rows of typed columns in one of the formats that other programs read: open, add the columns, then
// the values row by row, close. A value that the format can't hold is an error; nothing is cut. The file
// appears under its name only when close() went well.
class ColumnWriter {
 public:
    enum class Kind : std::uint8_t { Text = 1, Number = 2, DateTime = 3, Date = 4, Time = 5, Decimal = 6 };
    struct Column {
        std::u16string name;
        int width = 0;  // of texts: the most characters; of decimals: the decimals
        Kind kind = Kind::Text;
    };
    struct Options {
        bool headings = false;                       // where the format has a place for them
        TextEncoding encoding = TextEncoding::Ansi;  // for texts, CSV, DIF and SQL; SYLK knows the first two
        const Database* database = nullptr;          // which SQL is meant for, if it is known
    };

    virtual ~ColumnWriter() = default;

    Status open(const std::string& path, const Options&);
    Status addColumn(Column);
    Status writeValue(const CellValue&);
    // Whole rows that are all there. The cells may be asked for in any order and by several threads at once.
    using Cells = std::function<CellValue(std::size_t row, std::size_t column)>;
    Status writeRows(std::size_t count, const Cells&);
    Status close();

 protected:
    // The columns are known; headings come as a row of texts.
    virtual Status begin() { return ok(); }
    virtual Status writeCell(std::size_t column, const CellValue&) = 0;
    // Writes rows in another way than cell by cell; false when it doesn't.
    virtual bool writeAtOnce(std::size_t, const Cells&) { return false; }
    virtual Status endRow() { return ok(); }
    virtual Status finish() { return ok(); }
    virtual bool hasFile() const { return true; }
    virtual bool takesHeadings() const { return true; }

    // Where the cell or row stands that is being written, headings included.
    std::uint32_t row() const { return row_; }

    std::vector<Column> columns_;
    Options options_;
    std::string path_;
    std::optional<OutputFile> file_;

 private:
    Status start();
    Status ensureStarted();
    Status writeNext(const CellValue&);

    std::optional<Error> failure_;  // the first one; the file is given up then
    std::size_t column_ = 0;
    std::uint32_t row_ = 0;
    bool started_ = false;
};

}  // namespace rowvane
