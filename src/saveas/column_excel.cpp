#include <algorithm>
#include <unordered_map>

#include "platform/settings.h"
#include "platform/storage/compound_file.h"
#include "platform/text/code_page.h"
#include "platform/text/text.h"
#include "saveas/column_formats.h"

namespace rowvane {

namespace {

void appendAll(std::string& out, std::initializer_list<std::uint16_t> values) {
    for (std::uint16_t value : values) appendLittleEndian(out, value);
}

// Writes workbooks of Excel 5 and of Excel 97 to 2003, with one sheet.
class ExcelWriter final : public ColumnWriter {
 public:
    explicit ExcelWriter(int version) : is97_(version >= 8) {}

 private:
    enum Record : std::uint16_t {
        End = 0x000A,
        Continue = 0x003C,
        Window1 = 0x003D,
        Font = 0x0031,
        CodePageRecord = 0x0042,
        ColumnInfo = 0x007D,
        Sheet = 0x0085,
        CellFormat = 0x00E0,
        SharedTexts = 0x00FC,
        SharedText = 0x00FD,
        Dimensions = 0x0200,
        Number = 0x0203,
        Label = 0x0204,
        Window2 = 0x023E,
        Style = 0x0293,
        Format = 0x041E,
        Begin = 0x0809,
    };
    static constexpr std::size_t longestRecord = 8224;
    static constexpr std::size_t maxColumns = 256;
    // The numbers of the cell formats. The first sixteen are the same in every workbook.
    static constexpr std::uint16_t generalCell = 15;
    static constexpr std::uint16_t firstDateCell = 16;  // date, time, both
    static constexpr std::uint16_t headingCell = 19;
    // The heading format is followed by one format for each number of decimals.
    static constexpr std::uint16_t mostDecimals = 6;

    std::uint32_t maxRows() const { return is97_ ? 65536 : 16384; }
    std::size_t maxTextLength() const { return is97_ ? 32767 : 255; }

    Status begin() override {
        if (columns_.size() > maxColumns) return Error{-1, u"The worksheet has room for 256 columns."};
        // The width of a text column depends on its longest value, not on the maximum length in the database.
        for (Column& column : columns_)
            if (column.kind == Kind::Text) column.width = 0;
        return ok();
    }

    Status writeCell(std::size_t column, const CellValue& value) override {
        if (row() == maxRows())
            return Error{-1,
                         u"The worksheet has room for " + fromUtf8(std::to_string(maxRows())) + u" rows."};
        SavedValue saved(value);
        if (saved.form == SavedValue::Form::Null) return ok();
        std::u16string key;
        saved.keepKey(key);
        std::uint16_t format = options_.headings && row() == 0 ? headingCell : generalCell;
        Column& known = columns_[column];
        const bool isDecimal = known.kind == Kind::Decimal && saved.form != SavedValue::Form::Text;
        if (isDecimal && known.width > 0 && known.width <= mostDecimals)
            format = static_cast<std::uint16_t>(headingCell + known.width);
        std::u16string unknownDate;
        if (saved.form == SavedValue::Form::Moment) {
            if (const auto date = spreadsheetDate(saved.moment)) {
                saved.number = *date;
                format = static_cast<std::uint16_t>(firstDateCell - 1 + saved.moment.hasDate() +
                                                    2 * saved.moment.hasTime());
            } else {
                saved.form = SavedValue::Form::Text;
                unknownDate = fromUtf8(saved.momentText());
                saved.text = unknownDate;
            }
        }
        std::string data;
        appendAll(data, {static_cast<std::uint16_t>(row()), static_cast<std::uint16_t>(column), format});
        if (saved.form != SavedValue::Form::Text) {
            appendLittleEndian(data, saved.number);
            append(cells_, Number, data);
            return ok();
        }
        if (known.kind == Kind::Text)
            known.width = std::max(known.width, static_cast<int>(saved.text.size()) + 1);
        if (saved.text.size() > maxTextLength())
            return Error{-1, u"A text is longer than the " + fromUtf8(std::to_string(maxTextLength())) +
                                 u" characters that a cell of the worksheet holds."};
        if (is97_) {
            ++textCells_;
            auto next = static_cast<std::uint32_t>(textNumbers_.size());
            auto [place, isNew] = textNumbers_.emplace(saved.text, next);
            if (isNew) texts_.push_back(&place->first);
            appendLittleEndian(data, place->second);
            append(cells_, SharedText, data);
        } else {
            Result<std::string> text = CodePage::current().encodeAll(saved.text);
            if (!text) return text.error();
            appendLittleEndian(data, static_cast<std::uint16_t>(text->size()));
            append(cells_, Label, data + *text);
        }
        return ok();
    }

    Status finish() override {
        std::string book;
        appendBegin(book, 5);
        std::string codePage;
        appendAll(codePage, {static_cast<std::uint16_t>(is97_ ? 1200 : settings().codePage())});
        append(book, CodePageRecord, codePage);
        std::string window;
        appendAll(window, {0, 0, 0x4000, 0x2000, 0x38, 0, 0, 1, 600});
        append(book, Window1, window);
        appendFormats(book);

        constexpr std::u16string_view sheetName = u"Sheet1";
        std::size_t sheetAt = book.size() + 4;
        append(book, Sheet, std::string(6, '\0') + shortText(sheetName));
        if (is97_) appendSharedTexts(book);
        append(book, End, {});

        std::string start;
        appendLittleEndian(start, static_cast<std::uint32_t>(book.size()));
        book.replace(sheetAt, start.size(), start);
        appendSheet(book);
        const std::string file = writeCompoundFile(is97_ ? u"Workbook" : u"Book", std::move(book));
        if (file.empty()) return Error{-1, u"There is no memory for the workbook."};
        file_->write(file);
        return ok();
    }

    static void append(std::string& out, Record record, std::string_view data) {
        appendAll(out, {record, static_cast<std::uint16_t>(data.size())});
        out += data;
    }

    void appendBegin(std::string& out, std::uint16_t kind) const {
        std::string data;
        appendAll(data, {static_cast<std::uint16_t>(is97_ ? 0x0600 : 0x0500), kind, 0x0DBB, 0x07CC});
        if (is97_) appendAll(data, {0x41, 0, 6, 0});
        append(out, Begin, data);
    }

    // Returns a string that is preceded by its length in one byte.
    std::string shortText(std::u16string_view text) const {
        std::string result(1, static_cast<char>(text.size()));
        if (is97_) result += '\0';  // one byte per character
        return result + toUtf8(text);
    }

    void appendFormats(std::string& book) const {
        constexpr std::uint16_t firstFormat = 164;
        constexpr std::u16string_view formats[] = {u"yyyy\\-mm\\-dd",
                                                   u"hh:mm:ss",
                                                   u"yyyy\\-mm\\-dd\\ hh:mm:ss",
                                                   u"0.0",
                                                   u"0.00",
                                                   u"0.000",
                                                   u"0.0000",
                                                   u"0.00000",
                                                   u"0.000000"};
        // The number 4 isn't used, so the fifth font has the number 5.
        constexpr std::uint16_t boldFont = 5;
        for (std::uint16_t weight : {400, 400, 400, 400, 700}) {
            std::string font;
            appendAll(font, {200, static_cast<std::uint16_t>(weight == 700), 0x7FFF, weight, 0, 0, 0});
            append(book, Font, font + shortText(u"Arial"));
        }
        for (std::uint16_t i = 0; i < std::size(formats); ++i) {
            std::string format;
            appendAll(format, {static_cast<std::uint16_t>(firstFormat + i)});
            std::string text = shortText(formats[i]);
            if (is97_) text.insert(1, 1, '\0');  // here, the length takes two bytes
            append(book, Format, format + text);
        }
        for (std::uint16_t i = 0; i <= headingCell + mostDecimals; ++i) {
            const bool isStyle = i < generalCell, isHeading = i == headingCell;
            const bool hasFormat = i >= firstDateCell && !isHeading;
            const std::uint16_t font = isHeading ? boldFont : 0;
            const auto number = static_cast<std::uint16_t>(
                hasFormat ? firstFormat + i - firstDateCell - (i > headingCell) : 0);
            const std::uint16_t kind = isStyle ? 0xFFF5 : 0x0001;
            // The attributes that the cell doesn't inherit from its style.
            const std::uint16_t own = isStyle ? 0xF400 : isHeading ? 0x0800 : 0x0400;
            std::string format;
            if (is97_)
                appendAll(format, {font, number, kind, 0x20, own, 0, 0, 0, 0, 0x20C0});
            else
                appendAll(format,
                          {font, number, kind, static_cast<std::uint16_t>(own | 0x20), 0x20C0, 0, 0, 0});
            append(book, CellFormat, format);
        }
        append(book, Style, std::string("\x00\x80\x00\xFF", 4));
    }

    // Writes the table of strings. A string that exceeds its record is continued in the next one.
    void appendSharedTexts(std::string& book) const {
        Record record = SharedTexts;
        std::string data;
        auto flush = [&] {
            append(book, record, data);
            record = Continue;
            data.clear();
        };
        appendLittleEndian(data, textCells_);
        appendLittleEndian(data, static_cast<std::uint32_t>(texts_.size()));
        for (const std::u16string* text : texts_) {
            if (data.size() + 5 > longestRecord) flush();
            appendLittleEndian(data, static_cast<std::uint16_t>(text->size()));
            data += '\1';  // two bytes per character
            for (char16_t unit : *text) {
                // Don't split a surrogate pair, because some programs decode each record separately.
                const bool isHalf = (unit & 0xFC00) == 0xD800;
                if (data.size() + (isHalf ? 4 : 2) > longestRecord) {
                    flush();
                    data += '\1';
                }
                appendLittleEndian(data, static_cast<std::uint16_t>(unit));
            }
        }
        flush();
    }

    void appendSheet(std::string& book) const {
        appendBegin(book, 0x10);
        for (std::uint16_t i = 0; i < columns_.size(); ++i) {
            std::string info;
            const auto width = static_cast<std::uint16_t>(spreadsheetWidth(columns_[i]) * 256);
            appendAll(info, {i, i, width, generalCell, 0, 0});
            append(book, ColumnInfo, info);
        }
        std::string size;
        if (is97_) {
            appendLittleEndian(size, std::uint32_t{0});
            appendLittleEndian(size, row());
        } else {
            appendAll(size, {0, static_cast<std::uint16_t>(row())});
        }
        appendAll(size, {0, static_cast<std::uint16_t>(columns_.size()), 0});
        append(book, Dimensions, size);
        book += cells_;
        std::string window;
        appendAll(window, {0x06B6, 0, 0, static_cast<std::uint16_t>(is97_ ? 0x40 : 0), 0});
        if (is97_) window.resize(18, '\0');
        append(book, Window2, window);
        append(book, End, {});
    }

    bool is97_;
    std::string cells_;
    std::unordered_map<std::u16string, std::uint32_t> textNumbers_;
    std::vector<const std::u16string*> texts_;
    std::uint32_t textCells_ = 0;
};

}  // namespace

std::unique_ptr<ColumnWriter> makeExcelWriter(int version) {
    return std::make_unique<ExcelWriter>(version);
}

}  // namespace rowvane
