#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "core/types.h"
#include "html/page/served_pages.h"
#include "html/page_scope.h"
#include "platform/values/cell_value.h"

namespace rowvane {

class RVInstance;
class RVRowRecord;
class RVTableBlock;
struct PageSettings;

// Functions for the context of a page: the changes that the rows had when the page was written, and the
// selected rows. The browser sends the context back with the next request, which another process may receive.
// html/script/README.md describes its format.

// The numbers of pages and of their sessions are random. So they are unique, also across processes, and can't
// be guessed.
inline constexpr int pageNumberBits = 62;
std::uint64_t newPageNumber();

// Appends a value as it is written in the context, without quotes: numbers with a decimal point, dates as
// "2026-12-31". Appends nothing for null, and for types that have no text.
void appendPlainValue(std::u16string& out, const CellValue&, RVColumnType);
// Appends the value of a column: "(2 0 'x')", or "(2 1 )" for null.
void appendContextValue(std::u16string& out, int column, const CellValue&, RVColumnType);
// Appends the values that the key columns of a row had when it was retrieved. Without a row, these values are
// null.
void appendRowKey(std::u16string& out, const RVInstance&, const RVRowRecord*);
// Appends the key for a changed row. Without key columns, this key consists of all original values, because
// the row may have another number in a new control.
void appendChangeKey(std::u16string& out, const RVInstance&, const RVRowRecord&);
bool hasKeyColumns(const RVTableBlock&);

// Returns the lines of criteria, up to the last one that isn't empty.
std::u16string criteriaContext(const RVInstance&);

// Stores which rows have which numbers, for a page that another control has written. This is only necessary
// if there are no key columns.
void numberRows(RVInstance&, ServedPages::Page&);

// Returns the context for a new page. The page gets a random number, under which the control stores its rows.
std::u16string pageContext(RVInstance&, const PageSettings&);

}  // namespace rowvane
