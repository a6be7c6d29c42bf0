#include <utility>

#include "platform/text/code_page.h"
#include "platform/text/text.h"
#include "saveas/column_formats.h"

namespace rowvane {

namespace {

// Writes worksheets of Lotus 1-2-3. They consist of records with a type, a length and data.
class LotusWriter final : public ColumnWriter {
 public:
    explicit LotusWriter(int release) : version_(release == 1 ? 0x0404 : 0x0406) {}

 private:
    enum Record : std::uint16_t { Begin = 0, End = 1, Range = 6, ColumnWidth = 8, Number = 14, Label = 15 };
    enum Format : std::uint8_t { General = 0xF1, DayMonthYear = 0xF2, HourMinuteSecond = 0xF7 };
    static constexpr std::size_t maxColumns = 256;
    static constexpr std::uint32_t maxRows = 65536;
    static constexpr std::size_t longestLabel = 239;
    static constexpr int codePage = 437;

    Status begin() override {
        if (columns_.size() > maxColumns) return Error{-1, u"The worksheet has room for 256 columns."};
        std::string version;
        appendLittleEndian(version, version_);
        writeRecord(Begin, version);
        rangeAt_ = file_->position();
        writeRecord(Range, std::string(8, '\0'));
        for (std::size_t i = 0; i < columns_.size(); ++i) {
            std::string width;
            appendLittleEndian(width, static_cast<std::uint16_t>(i));
            width += static_cast<char>(spreadsheetWidth(columns_[i]));
            writeRecord(ColumnWidth, width);
        }
        return ok();
    }

    Status writeCell(std::size_t column, const CellValue& value) override {
        if (row() == maxRows) return Error{-1, u"The worksheet has room for 65536 rows."};
        SavedValue saved(value);
        if (saved.form == SavedValue::Form::Null) return ok();
        std::u16string key;
        saved.keepKey(key);
        double number = saved.number;
        Format format = General;
        std::string label;
        if (saved.form == SavedValue::Form::Text) {
            Result<std::string> text = CodePage::of(codePage).encodeAll(saved.text);
            if (!text) return text.error();
            label = std::move(*text);
        } else if (saved.form == SavedValue::Form::Moment) {
            // No format shows date and time together, so such values are written as text.
            bool isHalf = saved.moment.hasDate() != saved.moment.hasTime();
            const auto date = spreadsheetDate(saved.moment);
            if (!isHalf || !date) label = saved.momentText();
            number = date.value_or(0);
            format = saved.moment.hasDate() ? DayMonthYear : HourMinuteSecond;
        }
        bool isLabel = saved.form == SavedValue::Form::Text || !label.empty();
        if (label.size() > longestLabel)
            return Error{-1, u"A text is longer than the 239 characters that a cell of the worksheet holds."};

        std::string data(1, static_cast<char>(isLabel ? General : format));
        appendLittleEndian(data, static_cast<std::uint16_t>(column));
        appendLittleEndian(data, static_cast<std::uint16_t>(row()));
        if (isLabel)
            data += '\'' + label + '\0';
        else
            appendLittleEndian(data, number);
        writeRecord(isLabel ? Label : Number, data);
        return ok();
    }

    Status finish() override {
        writeRecord(End, {});
        std::string range(4, '\0');
        appendLittleEndian(range, static_cast<std::uint16_t>(columns_.size() - 1));
        appendLittleEndian(range, static_cast<std::uint16_t>(row() == 0 ? 0 : row() - 1));
        file_->writeAt(rangeAt_ + 4, range);
        return ok();
    }

    void writeRecord(Record record, const std::string& data) {
        std::string head;
        appendLittleEndian(head, static_cast<std::uint16_t>(record));
        appendLittleEndian(head, static_cast<std::uint16_t>(data.size()));
        file_->write(head + data);
    }

    std::uint16_t version_;
    std::uint64_t rangeAt_ = 0;
};

}  // namespace

std::unique_ptr<ColumnWriter> makeLotusWriter(int release) {
    return std::make_unique<LotusWriter>(release);
}

}  // namespace rowvane
