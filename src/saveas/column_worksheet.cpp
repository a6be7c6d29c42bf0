#include <algorithm>
#include <utility>

#include "platform/settings.h"
#include "platform/text/code_page.h"
#include "platform/values/datetime_text.h"
#include "saveas/column_formats.h"

namespace rowvane {

namespace {

// Writes worksheets of Excel 2. They consist of records with a type, a length and data, without a workbook.
class RVExcelDataRenderer final : public ColumnWriter {
    enum Record : std::uint16_t {
        Dimensions = 0x0000,
        Number = 0x0003,
        Label = 0x0004,
        Begin = 0x0009,
        End = 0x000A,
        ColumnWidth = 0x0024,
    };
    static constexpr std::size_t maxColumns = 256;
    static constexpr std::uint32_t maxRows = 65535;  // without the headings
    static constexpr std::size_t maxTextLength = 255;

    Status begin() override {
        if (columns_.size() > maxColumns) return Error{-1, u"The worksheet has room for 256 columns."};
        write(Begin, {2, 0x10});
        sizeAt_ = file_->position() + 4;
        write(Dimensions, {0, 0, 0, static_cast<std::uint16_t>(columns_.size())});
        if (!options_.headings)
            for (std::size_t i = 0; i < columns_.size(); ++i) writeWidth(i);
        return ok();
    }

    Status writeCell(std::size_t column, const CellValue& value) override {
        bool isHeading = options_.headings && row() == 0;
        if (isHeading) writeWidth(column);
        if (row() == maxRows + options_.headings) return Error{-1, u"The worksheet has room for 65535 rows."};

        SavedValue saved(value);
        if (saved.form == SavedValue::Form::Null) return ok();
        std::u16string key;
        saved.keepKey(key);
        startCell(column, isHeading ? headingStyle : '\0');
        if (saved.form == SavedValue::Form::Number) {
            appendLittleEndian(data_, saved.number);
            write(Number);
            return ok();
        }
        std::u16string moment;
        if (saved.form == SavedValue::Form::Moment) {
            appendDateTime(moment, saved.moment, settings().regional().decimalMark, FractionDigits::Shortest);
            saved.text = moment;
        }
        Result<std::string> text = CodePage::current().encodeAll(saved.text);
        if (!text) return text.error();
        if (text->size() > maxTextLength)
            return Error{-1, u"A text is longer than the 255 characters that a cell of the worksheet holds."};
        data_ += static_cast<char>(text->size());
        data_ += *text;
        write(Label);
        return ok();
    }

    Status finish() override {
        write(End, {});
        std::string rows;
        appendLittleEndian(rows, static_cast<std::uint16_t>(std::min<std::uint32_t>(row(), 0xFFFF)));
        file_->writeAt(sizeAt_ + 2, rows);
        return ok();
    }

    void writeWidth(std::size_t column) {
        constexpr int widest = 255;
        constexpr int widths[] = {0, 0, 8, 19, 10, 8, 8};  // by kind; texts and decimals have their own width
        const Column& definition = columns_[column];
        int width = std::max(definition.width, widths[static_cast<int>(definition.kind)]);
        if (options_.headings) width = std::max(width, static_cast<int>(definition.name.size()));
        auto both = static_cast<std::uint16_t>(column | column << 8);  // first and last column
        write(ColumnWidth, {both, static_cast<std::uint16_t>(std::min(width, widest) << 8)});
    }

    void startCell(std::size_t column, char style) {
        data_.clear();
        appendLittleEndian(data_, static_cast<std::uint16_t>(row()));
        appendLittleEndian(data_, static_cast<std::uint16_t>(column));
        data_.append(2, '\0');
        data_ += style;
    }

    void write(Record record, std::initializer_list<std::uint16_t> words) {
        data_.clear();
        for (std::uint16_t word : words) appendLittleEndian(data_, word);
        write(record);
    }

    // Writes a record with the contents of `data_`.
    void write(Record record) {
        head_.clear();
        appendLittleEndian(head_, static_cast<std::uint16_t>(record));
        appendLittleEndian(head_, static_cast<std::uint16_t>(data_.size()));
        file_->write(head_);
        file_->write(data_);
    }

    static constexpr char headingStyle = 0x7A;  // centered, with a border on all sides

    std::uint64_t sizeAt_ = 0;
    std::string head_, data_;
};

}  // namespace

std::unique_ptr<ColumnWriter> makeWorksheetWriter() {
    return std::make_unique<RVExcelDataRenderer>();
}

}  // namespace rowvane
