#include <algorithm>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "core/rows/table_block.h"
#include "platform/text/text.h"
#include "saveas/import_xml.h"
#include "xml/export_rows.h"

// Rows of documents whose template tells where the values of the columns stand.

namespace rowvane {

namespace {

// Each row is its columns with their texts, one behind the other, and a column 0 at its end. A text ends with
// a zero.
struct PlacedValues {
    std::vector<int> columns;
    std::string texts;
};

class TemplateRows final : public XmlRows {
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

 private:
    const PlacedValues read_;
    std::string_view texts_;  // of the fields that are still to come
    std::size_t next_ = 0;    // field
    bool isInRow_ = false;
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
class TemplateReader final : public XmlRowReader {
 public:
    TemplateReader(const RVTableBlock& table, const XmlNode& pattern, ImportTrace& trace)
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

    std::ptrdiff_t rowCount() const override { return rowCount_; }
    std::unique_ptr<RVImportData> take() override { return std::make_unique<TemplateRows>(std::move(read_)); }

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
    ImportTrace& trace_;
    std::vector<int> taken_;  // the columns that take values
    Place root_;
    std::vector<Place*> open_;  // null for elements that the template lacks
    std::vector<std::optional<std::string>> row_,
        around_;  // values of the row, and of the elements around rows
    std::ptrdiff_t rowCount_ = 0;
    PlacedValues read_;
};

}  // namespace

std::unique_ptr<XmlRowReader> readXmlRowsByTemplate(const RVTableBlock& table, const XmlNode& pattern,
                                                    ImportTrace& trace) {
    auto reader = std::make_unique<TemplateReader>(table, pattern, trace);
    if (!reader->fits()) return nullptr;
    return reader;
}

}  // namespace rowvane
