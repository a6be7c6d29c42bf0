#include <algorithm>
#include <utility>

#include "platform/clipboard.h"
#include "platform/column_formats.h"
#include "platform/settings.h"
#include "platform/sql_datetime.h"
#include "platform/text.h"

namespace rowvane {

namespace {

// CSV in a file, or tab-separated text for the clipboard.
class TextWriter final : public ColumnWriter {
 public:
    explicit TextWriter(ColumnFormat format) : toClipboard_(format == ColumnFormat::Clipboard) {}

 private:
    bool hasFile() const override { return !toClipboard_; }

    Status writeCell(std::size_t column, const CellValue& value) override {
        if (column > 0) line_ += separator();
        SavedValue saved(value);
        switch (saved.form) {
            case SavedValue::Form::Null:
                break;
            case SavedValue::Form::Text:
                append(saved.text);
                break;
            case SavedValue::Form::Number: {
                std::u16string number = fromUtf8(saved.digits());
                std::replace(number.begin(), number.end(), u'.', settings().regional().decimalMark);
                append(number);
                break;
            }
            case SavedValue::Form::Moment:
                append(fromUtf8(sqlDateTimeText(saved.moment)));
                break;
        }
        return ok();
    }

    void append(std::u16string_view text) {
        const char16_t special[] = {separator(), u'"', u'\r', u'\n'};
        if (text.find_first_of(std::u16string_view(special, std::size(special))) ==
            std::u16string_view::npos) {
            line_ += text;
            return;
        }
        line_ += u'"';
        for (char16_t unit : text) line_.append(unit == u'"' ? 2 : 1, unit);
        line_ += u'"';
    }

    Status endRow() override {
        line_ += u"\r\n";
        if (toClipboard_) return ok();
        file_->writeText(line_, options_.encoding);
        line_.clear();
        return ok();
    }

    Status finish() override {
        if (toClipboard_ && !Clipboard::setText(std::move(line_)))
            return Error{-1, u"Another program holds the clipboard."};
        return ok();
    }

    char16_t separator() const { return toClipboard_ ? u'\t' : u','; }

    bool toClipboard_;
    std::u16string line_;
};

}  // namespace

std::unique_ptr<ColumnWriter> makeTextWriter(ColumnFormat format) {
    return std::make_unique<TextWriter>(format);
}

}  // namespace rowvane
