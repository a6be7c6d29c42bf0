#include <algorithm>

#include "core/attributes/settings_of.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/transaction.h"
#include "platform/files.h"
#include "platform/text/text.h"
#include "saveas/import_reader.h"
#include "xml/export_rows.h"
#include "xml/export_settings.h"

namespace rowvane {

namespace {

// --- Without a template

// An element that holds values, of which those around it have some as well. An element is a row when all that
// it holds are values. Their texts lie one behind the other, each with a zero at its end, which no document
// can hold.
struct Frame {
    static constexpr std::uint32_t none = 0xFFFFFFFF;

    std::uint32_t parent;
    bool isRow = true;
    std::size_t start = 0, end = 0;  // of its own values
};

class RowCollector final : public XmlEvents {
 public:
    void open(std::string_view name, const Attributes&) override {
        if (!open_.empty() && open_.back().frame == Frame::none) becomeFrame();
        const bool isLeftOut = (!open_.empty() && open_.back().isLeftOut) || name.ends_with(":schema");
        open_.push_back({.isLeftOut = isLeftOut});
        text_.clear();
    }
    void text(std::string_view text, bool) override {
        if (open_.back().frame == Frame::none) text_ += text;
    }
    void close() override {
        Open& element = open_.back();
        if (element.frame == Frame::none) {
            open_.pop_back();
            if (!open_.empty()) (open_.back().values += text_) += '\0';
            return;
        }
        Frame& frame = frames[element.frame];
        frame.isRow = frame.isRow && !element.isLeftOut;
        frame.start = values.size();
        values += element.values;
        frame.end = values.size();
        open_.pop_back();
    }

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
        const std::uint32_t parent = open_.size() > 1 ? open_[open_.size() - 2].frame : Frame::none;
        if (parent != Frame::none) frames[parent].isRow = false;
        open_.back().frame = static_cast<std::uint32_t>(frames.size());
        frames.push_back({parent});
    }

    std::vector<Open> open_;
    std::string text_;  // of the innermost element
};

class PlainRows final : public RVImportData {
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
    bool isInvariant() const override { return true; }

 private:
    const std::vector<Frame> frames_;
    const std::string values_;
    std::uint32_t next_ = 0;
    std::vector<std::string_view> left_;  // of this row, the outermost element last
};

// --- By a template

// Each row is its columns with their texts, one behind the other, and a column 0 at its end. A text ends with
// a zero.
struct PlacedValues {
    std::vector<int> columns;
    std::string texts;
};

class TemplateRows final : public RVImportData {
 public:
    explicit TemplateRows(PlacedValues read) : read_(std::move(read)), texts_(read_.texts) {}

    int nextRow() override {
        std::u16string skipped;
        while (isInRow_ && nextField(skipped)) continue;
        if (std::exchange(isInRow_, true)) ++next_;
        return next_ < read_.columns.size() ? 0 : noMoreRows;
    }
    int column() const override { return next_ < read_.columns.size() ? read_.columns[next_] : 0; }
    bool nextField(std::u16string& text) override {
        if (column() == 0) return false;
        const std::string_view value = texts_.substr(0, texts_.find('\0'));
        assignUtf8(text, value);
        texts_.remove_prefix(value.size() + 1);
        ++next_;
        return true;
    }
    bool isInvariant() const override { return true; }

 private:
    const PlacedValues read_;
    std::string_view texts_;  // of the fields that are still to come
    std::size_t next_ = 0;    // field
    bool isInRow_ = false;
};

// What a program that writes documents for a report wants to know: how each text of the template was taken.
class Trace {
 public:
    void open(const RVXMLImport& settings) {
        if (settings.trace) fileName_ = settings.traceFile;
    }
    void line(const std::u16string& text) {
        if (!fileName_.empty()) (text_ += text) += u'\n';
    }
    // Nobody's import fails for want of a trace.
    ~Trace() {
        if (fileName_.empty()) return;
        Result<OutputFile> file = OutputFile::create(toUtf8(fileName_));
        if (file && file->writeText(text_, TextEncoding::Utf8)) (void)file->close();
    }

 private:
    std::u16string fileName_, text_;
};

// Documents with a schema may have a prefix that their template lacks.
std::string_view localName(std::string_view name) {
    return name.substr(name.find(':') + 1);
}

// An element of the template with the columns that its texts name.
struct Place {
    std::string name;
    int column = 0;
    std::vector<std::pair<std::string, int>> attributes;
    std::vector<Place> children;
    bool startsRow = false, inRow = false;
    bool isTaken = false;  // by an element of the one that is open around it, in this row
};

// Keeps no more of a document than the values that the template asks for.
class TemplateReader final : public XmlEvents {
 public:
    TemplateReader(const RVTableBlock& table, const XmlNode& pattern, Trace& trace)
        : table_(table), trace_(trace) {
        root_ = placeOf(pattern, !hasDetail(pattern));
        root_.startsRow = root_.inRow;
        around_.resize(taken_.size());
    }

    bool fits() const { return !taken_.empty(); }

    void open(std::string_view name, const Attributes& attributes) override {
        Place* place = placeFor(localName(name));
        open_.push_back(place);
        if (!place) return;
        for (Place& child : place->children) child.isTaken = false;
        if (place->startsRow) beginRow();
        for (const auto& [attribute, column] : place->attributes)
            for (const auto& [known, value] : attributes)
                if (known == attribute) valueFor(*place, column) = value;
        if (place->column) valueFor(*place, place->column).emplace();
    }
    void text(std::string_view text, bool) override {
        if (Place* place = open_.back(); place && place->column) *valueFor(*place, place->column) += text;
    }
    void close() override {
        open_.pop_back();
        if (open_.empty()) endRow();
    }

    std::ptrdiff_t rowCount() const { return rowCount_; }
    PlacedValues take() { return std::move(read_); }

 private:
    static bool isDetail(const XmlNode& node) {
        const std::u16string* band = node.attribute(bandAttribute);
        return band && *band == u"detail";
    }
    static bool hasDetail(const XmlNode& node) {
        return isDetail(node) || std::any_of(node.children.begin(), node.children.end(), hasDetail);
    }

    // Columns are known by their name in the database or in the report; each takes one value.
    int columnOf(std::u16string_view text) {
        const std::u16string_view name = trimSpace(text);
        if (name.empty()) return 0;
        int found = 0;
        for (int number = 1; number <= table_.columnCount() && !found; ++number)
            if (table_.column(number).databaseName == name) found = number;
        if (!found) found = table_.findColumn(toLower(name));
        const bool isTaken = std::find(taken_.begin(), taken_.end(), found) != taken_.end();
        const RVColumnDef* column = found ? &table_.column(found) : nullptr;
        const bool fits = column && !isTaken && !column->compute && !column->destroyed &&
                          column->type != RVColumnType::Blob;
        trace_.line(u"\"" + std::u16string(name) + u"\" " +
                    (fits      ? u"goes to column " + fromUtf8(std::to_string(found)) + u"."
                     : isTaken ? u"is left out: its column has a value already."
                               : u"is left out: it names no column that takes values."));
        if (fits) taken_.push_back(found);
        return fits ? found : 0;
    }

    Place placeOf(const XmlNode& node, bool inRow) {
        Place place{.name = std::string(localName(toUtf8(node.name))),
                    .attributes = {},
                    .children = {},
                    .inRow = inRow};
        if (!node.hasElements()) place.column = columnOf(node.content());
        for (const auto& [name, value] : node.attributes)
            if (const int column = columnOf(value)) place.attributes.emplace_back(toUtf8(name), column);
        for (const XmlNode& child : node.children) {
            if (child.kind != XmlNode::Kind::Element) continue;
            const bool starts = isDetail(child);
            inRow = inRow || starts;  // also what follows it
            place.children.push_back(placeOf(child, inRow));
            place.children.back().startsRow = starts;
        }
        return place;
    }

    // Elements of one name take the places of that name in turn; the last place takes all that follow.
    Place* placeFor(std::string_view name) {
        // A schema stands beside the data, in an element around both.
        const bool mayBeRoot = open_.empty() || (open_.size() == 1 && !open_.back());
        if (mayBeRoot) return name == root_.name ? &root_ : nullptr;
        if (!open_.back()) return nullptr;
        std::vector<Place>& places = open_.back()->children;
        Place* found = nullptr;
        for (Place& place : places)
            if (place.name == name && (!found || found->isTaken)) found = &place;
        if (!found) return nullptr;
        if (found->startsRow)
            for (Place& place : places) place.isTaken = place.isTaken && !place.inRow;
        found->isTaken = true;
        return found;
    }

    // Of the row, or of those that follow.
    std::optional<std::string>& valueFor(const Place& place, int column) {
        const auto at = std::ranges::find(taken_, column) - taken_.begin();
        return (place.inRow && rowCount_ > 0 ? row_ : around_)[static_cast<std::size_t>(at)];
    }
    void beginRow() {
        endRow();
        row_ = around_;
        ++rowCount_;
    }
    void endRow() {
        if (rowCount_ == 0) return;
        for (std::size_t i = 0; i < taken_.size(); ++i) {
            if (!row_[i]) continue;
            read_.columns.push_back(taken_[i]);
            read_.texts.append(*row_[i]) += '\0';
        }
        read_.columns.push_back(0);
    }

    const RVTableBlock& table_;
    Trace& trace_;
    std::vector<int> taken_;  // the columns that take values
    Place root_;
    std::vector<Place*> open_;  // null for elements that the template lacks
    std::vector<std::optional<std::string>> row_,
        around_;  // values of the row, and of the elements around rows
    std::ptrdiff_t rowCount_ = 0;
    PlacedValues read_;
};

}  // namespace

std::unique_ptr<RVImportData> readXmlRows(RVInstance& instance, const XmlInput& document, int& failure) {
    Trace trace;
    const auto fail = [&](const std::u16string& reason) {
        trace.line(reason);
        showMessage(instance, reason);
        return nullptr;
    };
    failure = templateUnfit;
    std::optional<TemplateReader> reader;
    std::u16string name;
    IRV_ImportDataXMLTemplate* chosen = nullptr;
    if (auto* import = settingsOf<RVXMLImport>(instance)) {
        trace.open(*import);
        chosen = static_cast<IRV_ImportDataXMLTemplate*>(chosenTemplate(instance, import->list(), &name));
    }
    if (!name.empty()) {
        if (!chosen || !chosen->GetXML()) return fail(u"There is no XML template \"" + name + u"\".");
        const Result<XmlDocument> pattern = parseXml(chosen->GetXML()->GetText());
        if (!pattern) return fail(u"The XML template can't be read. " + pattern.error().text);
        trace.line(u"The template is \"" + name + u"\".");
        reader.emplace(*instance.table, pattern->root, trace);
        if (!reader->fits())
            return fail(u"The XML template \"" + name + u"\" names no column of the report.");
    }
    failure = documentBroken;
    const auto refuse = [&](const Error& error) {
        return fail(u"The XML document can't be read. " + error.text);
    };
    const auto read = [&](XmlEvents& rows) {
        return std::visit([&](const auto& input) { return readXml(input, rows); }, document);
    };
    const auto countRows = [&](std::ptrdiff_t count) {
        trace.line(u"Rows in the document: " + fromUtf8(std::to_string(count)));
    };
    if (reader) {
        if (const Status status = read(*reader); !status) return refuse(status.error());
        countRows(reader->rowCount());
        return std::make_unique<TemplateRows>(reader->take());
    }
    RowCollector rows;
    if (const Status status = read(rows); !status) return refuse(status.error());
    countRows(std::ranges::count(rows.frames, true, &Frame::isRow));
    return std::make_unique<PlainRows>(std::move(rows));
}

}  // namespace rowvane
