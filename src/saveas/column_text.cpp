#include <algorithm>
#include <utility>
#include <vector>

#include "platform/parallel.h"
#include "platform/settings.h"
#include "platform/text/text.h"
#include "platform/values/datetime_text.h"
#include "platform/window/clipboard.h"
#include "saveas/column_formats.h"

namespace rowvane {

namespace {

// Formats rows as text, with commas or tabs between the values.
class RowText {
 public:
    RowText(char16_t separator, char16_t decimalMark) : separator_(separator), decimalMark_(decimalMark) {}

    void append(std::u16string& out, std::size_t column, const CellValue& value) {
        if (column > 0) out += separator_;
        const SavedValue saved(value);
        if (saved.form == SavedValue::Form::Text) {
            appendSeparated(out, saved.text, separator_);
        } else if (decimalMark_ != separator_) {
            appendPlain(out, saved);
        } else {
            plain_.clear();
            appendPlain(plain_, saved);
            appendSeparated(out, plain_, separator_);
        }
    }
    static void endRow(std::u16string& out) { out += u"\r\n"; }

 private:
    void appendPlain(std::u16string& out, const SavedValue& saved) const {
        if (saved.form == SavedValue::Form::Number) saved.appendDigits(out, decimalMark_);
        if (saved.form == SavedValue::Form::Moment)
            appendDateTime(out, saved.moment, decimalMark_, FractionDigits::Shortest);
    }

    const char16_t separator_, decimalMark_;
    std::u16string plain_;
};

// Writes text to a file or to the clipboard.
class RVTextDataRenderer final : public ColumnWriter {
 public:
    enum class Target : bool { File, Clipboard };
    RVTextDataRenderer(char16_t separator, Target target)
        : toClipboard_(target == Target::Clipboard), rows_(separator, settings().regional().decimalMark) {}

 private:
    bool hasFile() const override { return !toClipboard_; }

    Status writeCell(std::size_t column, const CellValue& value) override {
        rows_.append(text_, column, value);
        return ok();
    }

    Status endRow() override {
        constexpr std::size_t enough = 1 << 15;
        RowText::endRow(text_);
        if (!toClipboard_ && text_.size() >= enough) flush();
        return ok();
    }

    // Formats blocks of rows in several threads, and writes them in their order.
    bool writeAtOnce(std::size_t count, const Cells& cells) override {
        constexpr std::size_t blockRows = 2048, maxPendingBlocks = 32;
        if (toClipboard_ || count < 4 * blockRows) return false;
        flush();
        const bool asUtf8 = options_.encoding == TextEncoding::Utf8;
        struct Block {
            std::u16string text;
            std::string bytes;
        };
        std::vector<Block> blocks(maxPendingBlocks);
        const auto fill = [&](std::size_t number) {
            Block& block = blocks[number % maxPendingBlocks];
            block.text.clear();
            RowText rows = rows_;
            const std::size_t start = number * blockRows;
            for (std::size_t row = start; row < std::min(start + blockRows, count); ++row) {
                for (std::size_t column = 0; column < columns_.size(); ++column)
                    rows.append(block.text, column, cells(row, column));
                RowText::endRow(block.text);
            }
            if (asUtf8) block.bytes = toUtf8(block.text);
        };
        inOrder((count + blockRows - 1) / blockRows, maxPendingBlocks, fill, [&](std::size_t number) {
            const Block& block = blocks[number % maxPendingBlocks];
            return asUtf8 ? file_->write(block.bytes) : file_->writeText(block.text, options_.encoding);
        });
        return true;
    }

    void flush() {
        file_->writeText(text_, options_.encoding);
        text_.clear();
    }

    Status finish() override {
        if (toClipboard_)
            Clipboard::setText(std::move(text_));
        else
            flush();
        return ok();
    }

    const bool toClipboard_;
    RowText rows_;
    std::u16string text_;
};

}  // namespace

std::unique_ptr<ColumnWriter> makeTextWriter(char16_t separator) {
    return std::make_unique<RVTextDataRenderer>(separator, RVTextDataRenderer::Target::File);
}

std::unique_ptr<ColumnWriter> makeClipboardWriter() {
    return std::make_unique<RVTextDataRenderer>(u'\t', RVTextDataRenderer::Target::Clipboard);
}

}  // namespace rowvane
