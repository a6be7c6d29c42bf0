#include "saveas/column_writer.h"

#include <utility>

namespace rowvane {

Status ColumnWriter::open(const std::string& path, const Options& options) {
    path_ = path;
    options_ = options;
    if (!hasFile()) return ok();
    Result<OutputFile> file = OutputFile::create(path);
    if (!file) return file.error();
    file_.emplace(std::move(*file));
    return ok();
}

Status ColumnWriter::addColumn(Column column) {
    if (started_) return Error{-1, u"All columns have to come before the first value."};
    columns_.push_back(std::move(column));
    return ok();
}

Status ColumnWriter::start() {
    started_ = true;
    if (hasFile() && !file_) return Error{-1, u"The file isn't open."};
    if (columns_.empty()) return Error{-1, u"There are no columns to write."};
    if (Status status = begin(); !status) return status;
    if (!options_.headings || !takesHeadings()) return ok();
    for (const Column& column : columns_)
        if (Status status = writeNext(std::u16string_view(column.name)); !status) return status;
    return ok();
}

Status ColumnWriter::writeNext(const CellValue& value) {
    if (Status status = writeCell(column_, value); !status) return status;
    if (++column_ < columns_.size()) return ok();
    column_ = 0;
    if (Status status = endRow(); !status) return status;
    ++row_;
    return file_ ? file_->status() : ok();
}

Status ColumnWriter::ensureStarted() {
    if (failure_) return *failure_;
    if (started_) return ok();
    Status status = start();
    if (!status) failure_ = status.error();
    return status;
}

Status ColumnWriter::writeValue(const CellValue& value) {
    if (Status status = ensureStarted(); !status) return status;
    Status status = writeNext(value);
    if (!status) failure_ = status.error();
    return status;
}

Status ColumnWriter::writeRows(std::size_t count, const Cells& cells) {
    if (Status status = ensureStarted(); !status) return status;
    if (writeAtOnce(count, cells)) {
        row_ += static_cast<std::uint32_t>(count);
        return file_ ? file_->status() : ok();
    }
    for (std::size_t row = 0; row < count; ++row)
        for (std::size_t column = 0; column < columns_.size(); ++column)
            if (Status status = writeValue(cells(row, column)); !status) return status;
    return ok();
}

Status ColumnWriter::close() {
    Status status = failure_ ? Status(*failure_) : started_ ? ok() : start();
    if (status && column_ != 0) status = Error{-1, u"The last row isn't complete."};
    if (status) status = finish();
    if (status && file_) status = file_->close();
    file_.reset();
    return status;
}

}  // namespace rowvane
