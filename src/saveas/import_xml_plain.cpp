#include <algorithm>
#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/text/text.h"
#include "saveas/import_xml.h"

// Rows of documents without a template.

namespace rowvane {

namespace {

// An element that holds values, of which those around it have some as well. An element is a row when all that
// it holds are values. Their texts lie one behind the other, each with a zero at its end, which no document
// can hold.
struct Frame {
    static constexpr std::uint32_t none = 0xFFFFFFFF;

    std::uint32_t parent;
    bool isRow = true;
    std::size_t start = 0, end = 0;  // of its own values
};

class RowCollector final : public XmlRowReader {
 public:
    void open(std::string_view name, const Attributes&) override {
        if (depth_ > 0 && innermost().frame == Frame::none) becomeFrame();
        const bool isLeftOut = (depth_ > 0 && innermost().isLeftOut) || name.ends_with(":schema");
        if (depth_++ == open_.size()) open_.emplace_back();
        innermost().frame = Frame::none;
        innermost().isLeftOut = isLeftOut;
        text_.clear();
    }
    void text(std::string_view text, bool) override {
        if (innermost().frame == Frame::none) text_ += text;
    }
    void close() override {
        Open& element = innermost();
        --depth_;
        if (element.frame == Frame::none) {
            if (depth_ > 0) (innermost().values += text_) += '\0';
            return;
        }
        Frame& frame = frames[element.frame];
        frame.isRow = frame.isRow && !element.isLeftOut;
        frame.start = values.size();
        values += element.values;
        frame.end = values.size();
        element.values.clear();
    }

    std::ptrdiff_t rowCount() const override { return std::ranges::count(frames, true, &Frame::isRow); }
    std::unique_ptr<RVImportData> take() override;

    std::vector<Frame> frames;  // in the order in which they begin
    std::string values;

 private:
    struct Open {
        std::uint32_t frame = Frame::none;
        bool isLeftOut = false;  // a schema tells of rows and has none
        std::string values = {};
    };

    // The innermost element holds another one, so its own text doesn't count.
    void becomeFrame() {
        const std::uint32_t parent = depth_ > 1 ? open_[depth_ - 2].frame : Frame::none;
        if (parent != Frame::none) frames[parent].isRow = false;
        innermost().frame = static_cast<std::uint32_t>(frames.size());
        frames.push_back({parent});
    }

    Open& innermost() { return open_[depth_ - 1]; }

    std::vector<Open> open_;  // and those behind them, which keep their memory for the next elements
    std::size_t depth_ = 0;
    std::string text_;  // of the innermost element
};

class PlainRows final : public XmlRows {
 public:
    explicit PlainRows(RowCollector read)
        : frames_(std::move(read.frames)), values_(std::move(read.values)) {}

    int nextRow() override {
        while (next_ < frames_.size() && !frames_[next_].isRow) ++next_;
        if (next_ == frames_.size()) return noMoreRows;
        left_.clear();
        for (std::uint32_t frame = next_++; frame != Frame::none; frame = frames_[frame].parent)
            left_.push_back(std::string_view(values_).substr(frames_[frame].start,
                                                             frames_[frame].end - frames_[frame].start));
        return 0;
    }
    bool nextField(std::u16string& text) override {
        while (!left_.empty() && left_.back().empty()) left_.pop_back();
        if (left_.empty()) return false;
        const std::string_view value = left_.back().substr(0, left_.back().find('\0'));
        assignUtf8(text, value);
        left_.back().remove_prefix(value.size() + 1);
        return true;
    }

 private:
    const std::vector<Frame> frames_;
    const std::string values_;
    std::uint32_t next_ = 0;
    std::vector<std::string_view> left_;  // of this row, the outermost element last
};

std::unique_ptr<RVImportData> RowCollector::take() {
    return std::make_unique<PlainRows>(std::move(*this));
}

}  // namespace

std::unique_ptr<XmlRowReader> readPlainXmlRows() {
    return std::make_unique<RowCollector>();
}

}  // namespace rowvane
