#include "snapshot/elements.h"

#include <algorithm>

#include "core/band.h"
#include "core/rows/table_block.h"
#include "objects/column_gob.h"
#include "objects/report_gob.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

std::u16string digits(std::uint32_t number) {
    return fromUtf8(std::to_string(number));
}

void appendKey(std::u16string& name, const std::u16string& key) {
    if (!key.empty()) name += u'_' + key;
}

// Returns the number of a report object within its band, from 1.
std::uint32_t numberOf(const RVReportGob& object) {
    std::uint32_t number = 0;
    for (const auto& other : object.band->objects()) {
        if (other->kind() == RVGobKind::Report) ++number;
        if (other.get() == &object) break;
    }
    return number;
}

std::uint32_t codeOf(RVBandKind kind) {
    switch (kind) {
        case RVBandKind::Detail:
            return 1;
        case RVBandKind::Header:
            return 2;
        case RVBandKind::Footer:
            return 3;
        case RVBandKind::Summary:
            return 4;
        case RVBandKind::GroupHeader:
            return 5;
        case RVBandKind::GroupTrailer:
            return 6;
        case RVBandKind::Background:
            return 7;
        case RVBandKind::Foreground:
            return 8;
    }
    return 0;
}

}  // namespace

std::u16string numbered(std::u16string_view name, int number) {
    return std::u16string(name) + u'_' + digits(static_cast<std::uint32_t>(number));
}

ReportPath pathOf(const RVReportGob& object, std::uint32_t row, const ReportPath& around) {
    ReportPath path{digits(numberOf(object)), digits(row), around.depth + 1};
    appendKey(path.objects, around.objects);
    appendKey(path.rows, around.rows);
    return path;
}

std::u16string nestedRowsName(const RVReportGob& object, std::uint32_t row, const ReportPath& around) {
    std::u16string name = u"datanest_" + digits(row) + u'_' + digits(codeOf(object.band->kind()));
    appendKey(name, pathOf(object, row, around).objects);
    appendKey(name, around.rows);
    return name;
}

std::u16string dropDownRowsName(const RVTableBlock& around, const RVColumnGob& column,
                                const ReportPath& path) {
    // The compiled definition numbers the columns without the destroyed ones.
    std::uint32_t number = 0;
    for (int other = 1; other <= column.column && other <= around.columnCount(); ++other)
        if (!around.column(other).destroyed) ++number;
    std::u16string name = u"dataddrv_" + digits(static_cast<std::uint32_t>(path.depth)) + u'_' +
                          digits(number) + u'_' +
                          digits(static_cast<std::uint32_t>(std::max(column.rowInDetail, 1) - 1));
    appendKey(name, path.rows);
    return name;
}

std::u16string longDropDownRowsName(const RVTableBlock& around, const RVColumnGob& column,
                                    const ReportPath& path) {
    return dropDownRowsName(around, column, path) + u"_in_" + path.objects;
}

std::u16string withoutUnderscores(const std::u16string& name) {
    constexpr std::size_t start = 8;
    std::u16string result = name;
    result.erase(std::remove(result.begin() + std::min(start, result.size()), result.end(), u'_'),
                 result.end());
    return result;
}

}  // namespace rowvane
