#include <algorithm>

#include "saveas/import_reader.h"

namespace rowvane {

namespace {

class TextRows final : public RVImportData {
 public:
    TextRows(std::u16string text, char16_t separator) : text_(std::move(text)), separator_(separator) {}

    int nextRow() override {
        // Quoted fields may go over several lines.
        for (std::u16string rest; hasRow_ && nextField(rest);) continue;
        if (hasRow_ && !atEnd() && text_[at_++] == u'\r' && !atEnd() && text_[at_] == u'\n') ++at_;
        hasRow_ = !atEnd();
        return hasRow_ ? 0 : noMoreRows;
    }

    bool nextField(std::u16string& text) override {
        text.clear();
        if (atLineEnd()) return false;
        const bool isQuoted = text_[at_] == u'"';
        if (isQuoted) readQuoted(text);
        const std::size_t start = at_;
        const auto end =
            std::find_if(text_.begin() + static_cast<std::ptrdiff_t>(at_), text_.end(),
                         [&](char16_t unit) { return unit == separator_ || unit == u'\r' || unit == u'\n'; });
        at_ = static_cast<std::size_t>(end - text_.begin());
        if (!isQuoted) text.assign(text_, start, at_ - start);  // what stands behind quotes doesn't count
        if (!atLineEnd()) ++at_;
        return true;
    }

 private:
    bool atEnd() const { return at_ == text_.size(); }
    bool atLineEnd() const { return atEnd() || text_[at_] == u'\r' || text_[at_] == u'\n'; }

    // A doubled quote stands for one; without a closing one all the rest belongs to the field.
    void readQuoted(std::u16string& text) {
        for (++at_; !atEnd(); ++at_) {
            if (text_[at_] == u'"') {
                ++at_;
                if (atEnd() || text_[at_] != u'"') return;
            }
            text += text_[at_];
        }
    }

    const std::u16string text_;
    const char16_t separator_;
    std::size_t at_ = 0;
    bool hasRow_ = false;
};

}  // namespace

std::unique_ptr<RVImportData> readTextRows(std::u16string text, char16_t separator) {
    return std::make_unique<TextRows>(std::move(text), separator);
}

}  // namespace rowvane
