#include <algorithm>
#include <utility>

#include "platform/settings.h"
#include "platform/values/datetime_text.h"
#include "platform/window/clipboard.h"
#include "saveas/column_formats.h"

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
        const SavedValue saved(value);
        if (saved.form == SavedValue::Form::Text) {
            append(saved.text);
        } else if (decimalMark_ != separator_) {
            appendPlain(text_, saved);
        } else {
            plain_.clear();
            appendPlain(plain_, saved);
            append(plain_);
        }
        return ok();
    }

    void appendPlain(std::u16string& out, const SavedValue& saved) const {
        if (saved.form == SavedValue::Form::Number) saved.appendDigits(out, decimalMark_);
        if (saved.form == SavedValue::Form::Moment)
            appendDateTime(out, saved.moment, decimalMark_, FractionDigits::Shortest);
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
        if (text.starts_with(u'"')) return true;
        const char16_t quote = separator_ == u',' ? u'"' : separator_;
        return std::ranges::any_of(text, [=, this](char16_t unit) {
            return unit <= u',' && (unit == separator_ || unit == quote || unit == u'\r' || unit == u'\n');
        });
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
    std::u16string plain_;
};

}  // namespace

std::unique_ptr<ColumnWriter> makeTextWriter(ColumnFormat format) {
    return std::make_unique<RVTextDataRenderer>(format);
}

}  // namespace rowvane
