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

// The context of a page: which changes the report had when it was made, and which rows were selected. It
// comes back with the next request, also to another process. html/script/README.md describes its form.

// For pages and their sessions, also those of other processes: no two are the same, and nobody guesses one.
inline constexpr int pageNumberBits = 62;
std::uint64_t newPageNumber();

// A value as the context has it, without quotes: numbers with a decimal point, dates as "2026-12-31". Null
// and values without a text are empty.
void appendPlainValue(std::u16string& out, const CellValue&, RVColumnType);
// "(2 0 'x')", or "(2 1 )" for null.
void appendContextValue(std::u16string& out, int column, const CellValue&, RVColumnType);
// What the key columns of a row of data had when it was retrieved; nulls without a row.
void appendRowKey(std::u16string& out, const RVInstance&, const RVRowRecord*);
// The same for a recorded change. Without key columns all values tell which row it was: a control that is
// made anew may have it at another number.
void appendChangeKey(std::u16string& out, const RVInstance&, const RVRowRecord&);
bool hasKeyColumns(const RVTableBlock&);

// The lines of criteria up to the last that is used.
std::u16string criteriaContext(const RVInstance&);

// Lets a page that the control didn't make name its rows by their numbers, where there are no key columns.
void numberRows(RVInstance&, ServedPages::Page&);

// The whole context. Gives the page a number of its own, which the control remembers.
std::u16string pageContext(RVInstance&, const PageSettings&);

}  // namespace rowvane
