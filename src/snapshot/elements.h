#pragma once

#include <cstdint>
#include <string>

#include "core/types.h"

namespace rowvane {

class RVColumnGob;
class RVReportGob;
class RVTableBlock;

// The names of what a snapshot holds.
namespace element {

inline constexpr char16_t format[] = u"FSInfo";
inline constexpr char16_t source[] = u"source", object[] = u"object";  // the definition as text and compiled
inline constexpr char16_t origins[] = u"RSM";
inline constexpr char16_t documents[] = u"olestg";
inline constexpr char16_t reports[] = u"rvstg", reportList[] = u"rvlookup";  // reports inside this one

}  // namespace element
inline constexpr std::size_t longestReportName = 41;  // of a name, so much has a place in the list

// Streams and storages for the rows of each buffer.
struct BufferElements {
    RVBuffer buffer;
    const char16_t *rows, *nestedRows, *originalValues;
};
inline constexpr BufferElements bufferElements[] = {
    {RVBuffer::Primary, u"data", u"neststg", u"original_data"},
    {RVBuffer::Delete, u"data_deleted", u"nestdata_deleted", u"original_data_deleted"},
    {RVBuffer::Filter, u"data_filtered", u"nestdata_filtered", u"original_data_filtered"},
};

// "source_3"
std::u16string numbered(std::u16string_view name, int number);

// Where a report stands among those that a snapshot holds: which objects show it, and on which rows, from
// itself outwards. Empty for the outermost.
struct ReportPath {
    std::u16string objects, rows;
    int depth = 0;
};
// Rows count from 1.
ReportPath pathOf(const RVReportGob&, std::uint32_t row, const ReportPath& around);

// The rows that an object shows for one of the report around it.
std::u16string nestedRowsName(const RVReportGob&, std::uint32_t row, const ReportPath& around);
std::u16string dropDownRowsName(const RVTableBlock& around, const RVColumnGob&, const ReportPath&);
// For another list that would have the same name, in a report beside the first.
std::u16string longDropDownRowsName(const RVTableBlock& around, const RVColumnGob&, const ReportPath&);
// As older versions wrote such a name.
std::u16string withoutUnderscores(const std::u16string& name);

}  // namespace rowvane
