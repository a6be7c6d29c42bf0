#pragma once

#include <string>

namespace rowvane {

class RVInstance;

// The report as a table with its styles, to be put into a page. A report that has no objects for a table
// shows its columns.
std::u16string rvHtmlTable(RVInstance&);

}  // namespace rowvane
