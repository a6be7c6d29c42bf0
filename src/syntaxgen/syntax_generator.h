#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/rows/table_source.h"
#include "platform/database/database.h"

namespace rowvane {

class RVInstance;

// Both generators write a definition that shows the columns of a result in the style that a description asks
// for: see style_description.h.

struct GeneratedSyntax {
    std::u16string definition;
    // The description makes no sense from some place on: the definition follows what stands before it. Or it
    // goes without some notes in the database.
    std::u16string complaint;
};

// Shows what a select returns, with a way to write changes back where the rows can be told apart. Without a
// select the program says later where the rows come from.
Result<GeneratedSyntax> syntaxFromSql(const std::shared_ptr<Database>&,
                                      std::optional<std::u16string_view> select,
                                      std::vector<RVArgument> arguments, std::u16string_view style);

// What a program tells of a column.
struct DescribedColumn {
    std::u16string name = {}, alias = {};
    std::u16string heading = {};  // without one it is made of the name
    RVColumnType type = RVColumnType::Char;
    int characters = 0;  // the longest value
    int decimals = 0;
    int width = 0;  // in the report's units; 0: as the characters need
    bool key = false;
    std::u16string expression = {};  // of one that the report computes
    std::u16string values = {};      // "Yes\tY/No\tN"
    std::u16string attributes = {};  // what its object shall have: "format=\"#,##0\" color=\"255\""
    std::u16string headingAttributes = {};
};

struct ReportDescription {
    std::vector<DescribedColumn> columns;
    const RVInstance* report = nullptr;       // lends its units, its colour and the heights of its bands
    int headingHeight = 0, columnHeight = 0;  // of the objects; 0: as high as their texts
};

// Shows columns that a program describes; `retrieve` is a select or the call of a procedure.
Result<std::u16string> syntaxFromDescription(const ReportDescription&, std::u16string_view retrieve,
                                             std::vector<RVArgument> arguments, std::u16string_view style);

// What a select returns, found without retrieving its rows.
Result<std::vector<DbColumn>> describeSelect(const RVTableSource&, Database&);

}  // namespace rowvane
