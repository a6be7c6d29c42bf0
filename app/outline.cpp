#include "outline.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <ostream>
#include <string>
#include <vector>

#include "rowvane/definition_walk.h"
#include "text.h"

namespace {

constexpr const char* bandNames[] = {"",       "header",  "detail",     "summary",   "footer",
                                     "header", "trailer", "background", "foreground"};
constexpr const char* kindNames[] = {
    "bitmap",    "column", "compute",  "ellipse", "line", "rectangle", "roundrectangle", "text",
    "tableblob", "graph",  "crosstab", "report",  "ole",  "button",    "groupbox",       "inkpic"};

// Escapes a string as in a definition.
std::string shown(const char16_t* text) {
    std::string line;
    for (char sign : text ? toUtf8(text) : std::string())
        if (sign == '\t')
            line += "~t";
        else if (sign == '\n')
            line += "~n";
        else if (sign != '\r')
            line += sign;
    return line;
}

struct Entry {
    const char16_t* name = nullptr;
    const char16_t* place[4] = {};
    const char16_t* content = nullptr;
};

class Outline {
 public:
    Outline(RVHandle control, std::ostream& out) : walker_(rvInfoBegin(control)), out_(out) {
        RVInfoColumn column;
        for (auto more = rvInfoGetFirstColumn(walker(), &column); more;
             more = rvInfoGetNextColumn(walker(), &column))
            columns_.push_back(column.name);
    }

    void print() {
        RVInfoRegion band;
        for (auto more = rvInfoRegionFirst(walker(), &band); more; more = rvInfoRegionNext(walker(), &band)) {
            printBand(band);
            for (auto* object = rvInfoGetFirstObject(walker()); object;
                 object = rvInfoGetNextObject(walker()))
                printObject(object);
        }
    }

 private:
    RVInfoWalker* walker() const { return walker_.get(); }

    void printBand(const RVInfoRegion& band) {
        const bool isGroup = band.kind == RV_REGION_GROUP_HEADER || band.kind == RV_REGION_GROUP_TRAILER;
        out_ << bandNames[band.kind];
        if (isGroup)
            out_ << '.' << (band.kind == RV_REGION_GROUP_HEADER ? band.index : groups_ + 1 - band.index);
        else if (band.index > 0)
            out_ << '[' << band.index + 1 << ']';
        if (band.kind == RV_REGION_GROUP_HEADER) groups_ = band.index;
        out_ << "  height " << band.height;
        for (int i = 0; band.kind == RV_REGION_GROUP_HEADER && i < band.byCount; ++i)
            out_ << (i == 0 ? "  by " : ", ") << shown(band.by[i]);
        out_ << '\n';
    }

    void printObject(const RVInfoObject* object) {
        const auto kind = rvInfoGetObjectType(walker(), object);
        if (kind < 0 || kind >= static_cast<int>(std::size(kindNames))) return;
        const Entry entry = read(kind, object);
        std::string line = std::string("    ") + kindNames[kind];
        const auto fillTo = [&](std::size_t column) { line.resize(std::max(line.size() + 2, column), ' '); };
        fillTo(16);
        line += shown(entry.name);
        fillTo(32);
        for (const char16_t* measure : entry.place)
            if (measure) line += shown(measure) + ' ';
        fillTo(56);
        line += shown(entry.content);
        out_ << line.substr(0, line.find_last_not_of(' ') + 1) << '\n';
    }

    template <typename Record>
    Entry read(int32_t (*info)(RVInfoWalker*, const RVInfoObject*, Record*), const RVInfoObject* object,
               const char16_t* Record::*content) const {
        Record record{};
        info(walker(), object, &record);
        return {record.name,
                {record.x, record.y, record.width, record.height},
                content ? record.*content : nullptr};
    }

    Entry read(int kind, const RVInfoObject* object) const {
        switch (kind) {
            case RV_INFO_BITMAP:
                return read(rvInfoBitmap, object, &RVInfoBitmap::filename);
            case RV_INFO_COMPUTE:
                return read(rvInfoCompute, object, &RVInfoCompute::expression);
            case RV_INFO_OVAL:
                return read<RVInfoRect>(rvInfoOval, object, nullptr);
            case RV_INFO_RECT:
                return read<RVInfoRect>(rvInfoRect, object, nullptr);
            case RV_INFO_ROUND_RECT:
                return read<RVInfoRoundRect>(rvInfoRoundRect, object, nullptr);
            case RV_INFO_TEXT:
                return read(rvInfoText, object, &RVInfoText::text);
            case RV_INFO_BLOB:
                return read(rvInfoBlob, object, &RVInfoBlob::dbname);
            case RV_INFO_GRAPH:
                return read(rvInfoGraph, object, &RVInfoGraph::values);
            case RV_INFO_REPORT:
                return read(rvInfoReport, object, &RVInfoReport::dataobject);
            case RV_INFO_OLE:
                return read(rvInfoOle, object, &RVInfoOle::clientname);
            case RV_INFO_BUTTON:
                return read(rvInfoButton, object, &RVInfoButton::text);
            case RV_INFO_GROUP_BOX:
                return read(rvInfoGroupBox, object, &RVInfoGroupBox::text);
            case RV_INFO_INKPIC:
                return read(rvInfoInkpic, object, &RVInfoInkpic::dbname);
            case RV_INFO_COLUMN: {
                RVInfoColumnObject column{};
                rvInfoColumn(walker(), object, &column);
                const auto number = static_cast<std::size_t>(column.id);
                return {column.name,
                        {column.x, column.y, column.width, column.height},
                        number >= 1 && number <= columns_.size() ? columns_[number - 1] : nullptr};
            }
            case RV_INFO_LINE: {
                RVInfoLine line{};
                rvInfoLine(walker(), object, &line);
                return {line.name, {line.x1, line.y1, line.x2, line.y2}};
            }
            default: {
                RVInfoCrosstab crosstab{};
                rvInfoCrosstab(walker(), object, &crosstab);
                return {.content = crosstab.values};
            }
        }
    }

    struct End {
        void operator()(RVInfoWalker* walker) const { rvInfoEnd(walker); }
    };
    std::unique_ptr<RVInfoWalker, End> walker_;
    std::ostream& out_;
    std::vector<const char16_t*> columns_;
    int groups_ = 0;
};

}  // namespace

void printOutline(RVHandle control, std::ostream& out) {
    Outline(control, out).print();
}
