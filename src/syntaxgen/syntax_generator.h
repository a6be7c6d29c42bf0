#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/rows/table_source.h"
#include "platform/database/database.h"

namespace rowvane {

class RVInstance;

// Both generators write a definition that shows the columns of a result, in the style of a description: see
// style_description.h.

struct GeneratedSyntax {
    std::u16string definition;
    // An error message if a part was ignored: the rest of an invalid description, or some notes in the
    // database. The definition is still complete.
    std::u16string complaint;
};

// Writes a definition for the result of a select. If the rows can be identified, the definition can also save
// changes. Without a select, the host program has to set the data source later.
Result<GeneratedSyntax> syntaxFromSql(const std::shared_ptr<Database>&,
                                      std::optional<std::u16string_view> select,
                                      std::vector<RVArgument> arguments, std::u16string_view style);

// A column that a host program describes.
struct DescribedColumn {
    std::u16string name = {}, alias = {};
    std::u16string heading = {};  // if empty, it is derived from the name
    RVColumnType type = RVColumnType::Char;
    int characters = 0;  // length of the longest value
    int decimals = 0;
    int width = 0;  // in report units; 0: depends on `characters`
    bool key = false;
    std::u16string expression = {};  // of a computed field
    std::u16string values = {};      // a code table: "Yes\tY/No\tN"
    std::u16string attributes = {};  // further attributes of the object: "format=\"#,##0\" color=\"255\""
    std::u16string headingAttributes = {};
};

struct ReportDescription {
    std::vector<DescribedColumn> columns;
    const RVInstance* report = nullptr;       // provides the units, the color and the heights of the bands
    int headingHeight = 0, columnHeight = 0;  // heights of the objects; 0: fit the text
};

// Writes a definition for columns that a host program describes. `retrieve` is a select or a procedure call.
Result<std::u16string> syntaxFromDescription(const ReportDescription&, std::u16string_view retrieve,
                                             std::vector<RVArgument> arguments, std::u16string_view style);

// Describes the columns of a select without retrieving its rows.
Result<std::vector<DbColumn>> describeSelect(const RVTableSource&, Database&);

}  // namespace rowvane
