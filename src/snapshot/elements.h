#pragma once

#include <cstdint>
#include <string>

#include "core/types.h"

namespace rowvane {

class RVColumnGob;
class RVReportGob;
class RVTableBlock;

// The names of the streams and storages in a snapshot.
namespace element {

inline constexpr char16_t format[] = u"FSInfo";
inline constexpr char16_t source[] = u"source", object[] = u"object";  // the definition as text, and compiled
inline constexpr char16_t origins[] = u"RSM";
inline constexpr char16_t order[] = u"row_order";  // of all rows, with those that the filter hides
inline constexpr char16_t documents[] = u"olestg";
inline constexpr char16_t reports[] = u"rvstg", reportList[] = u"rvlookup";  // nested reports

}  // namespace element
inline constexpr std::size_t longestReportName = 41;  // the space for a name in the list

// The streams and storages for the rows of each buffer.
struct BufferElements {
    RVBuffer buffer;
    const char16_t *rows, *nestedRows, *originalValues;
};
inline constexpr BufferElements bufferElements[] = {
    {RVBuffer::Primary, u"data", u"neststg", u"original_data"},
    {RVBuffer::Delete, u"data_deleted", u"nestdata_deleted", u"original_data_deleted"},
    {RVBuffer::Filter, u"data_filtered", u"nestdata_filtered", u"original_data_filtered"},
};

// Returns a name with a number, such as "source_3".
std::u16string numbered(std::u16string_view name, int number);

// The position of a nested report: the numbers of the objects that show it and of their rows, beginning with
// its own. Empty for the outermost report.
struct ReportPath {
    std::u16string objects, rows;
    int depth = 0;
};
// Rows are numbered from 1.
ReportPath pathOf(const RVReportGob&, std::uint32_t row, const ReportPath& around);

// The name of the stream for the rows that an object shows in one row of the outer report.
std::u16string nestedRowsName(const RVReportGob&, std::uint32_t row, const ReportPath& around);
std::u16string dropDownRowsName(const RVTableBlock& around, const RVColumnGob&, const ReportPath&);
// The name for a list whose short name is already used by a list in another report.
std::u16string longDropDownRowsName(const RVTableBlock& around, const RVColumnGob&, const ReportPath&);
// Returns a name as older versions wrote it.
std::u16string withoutUnderscores(const std::u16string& name);

}  // namespace rowvane
