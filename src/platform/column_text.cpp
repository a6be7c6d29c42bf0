#include <utility>

#include "platform/clipboard.h"
#include "platform/column_formats.h"
#include "platform/settings.h"

namespace rowvane {

namespace {

// Values between commas, or between tabs in a file or for the clipboard.
class RVTextDataRenderer final : public ColumnWriter {
 public:
    explicit RVTextDataRenderer(ColumnFormat format)
        : toClipboard_(format == ColumnFormat::Clipboard),
          separator_(format == ColumnFormat::Csv ? u',' : u'\t') {}

 private:
    bool hasFile() const override { return !toClipboard_; }

    Status begin() override {
        decimalMark_ = settings().regional().decimalMark;
        return ok();
    }

    Status writeCell(std::size_t column, const CellValue& value) override {
        if (column > 0) text_ += separator_;
        SavedValue saved(value);
        switch (saved.form) {
            case SavedValue::Form::Null:
                break;
            case SavedValue::Form::Text:
                append(saved.text);
                break;
            case SavedValue::Form::Number:
                number_.clear();
                saved.appendDigits(number_, decimalMark_);
                append(number_);
                break;
            case SavedValue::Form::Moment:
                number_.clear();
                appendMoment(number_, saved.moment, decimalMark_);
                append(number_);
                break;
        }
        return ok();
    }

    void append(std::u16string_view text) {
        if (!needsQuotes(text)) {
            text_ += text;
            return;
        }
        text_ += u'"';
        for (char16_t unit : text) text_.append(unit == u'"' ? 2 : 1, unit);
        text_ += u'"';
    }

    // Between tabs, a quote has a meaning only at the start.
    bool needsQuotes(std::u16string_view text) const {
        const char16_t quote = separator_ == u',' ? u'"' : separator_;
        bool needs = text.starts_with(u'"');
        for (char16_t unit : text)
            needs |= (unit == separator_) | (unit == quote) | (unit == u'\r') | (unit == u'\n');
        return needs;
    }

    Status endRow() override {
        constexpr std::size_t enough = 1 << 15;
        text_ += u"\r\n";
        if (!toClipboard_ && text_.size() >= enough) flush();
        return ok();
    }

    void flush() {
        file_->writeText(text_, options_.encoding);
        text_.clear();
    }

    Status finish() override {
        if (!toClipboard_) {
            flush();
        } else if (!Clipboard::setText(std::move(text_))) {
            return Error{-1, u"Another program holds the clipboard."};
        }
        return ok();
    }

    const bool toClipboard_;
    const char16_t separator_;
    char16_t decimalMark_ = u'.';
    std::u16string text_;
    std::u16string number_;
};

}  // namespace

std::unique_ptr<ColumnWriter> makeTextWriter(ColumnFormat format) {
    return std::make_unique<RVTextDataRenderer>(format);
}

}  // namespace rowvane
