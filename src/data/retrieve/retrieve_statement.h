#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/rows/table_source.h"
#include "data/retrieve/retrieve_args.h"
#include "platform/database/database.h"

namespace rowvane {

// A statement for the database, with the values of its parameters.
struct RetrieveStatement {
    std::u16string text;
    std::vector<DbParameter> parameters;
    bool procedure = false;
};

// Returns whether the text calls a procedure. It can begin with the number of the required result: "2 execute
// sales".
bool isProcedureCall(std::u16string_view text, SqlDialect);

// Inserts the arguments into the text of the source, to which criteria may have been added. They are inserted
// as literals, or as parameters if the database prefers them. Parameters refer to the memory of the
// arguments.
Result<RetrieveStatement> rvRetrieveStatementBuild(const RVTableSource&, std::u16string text,
                                                   const RetrieveArguments&, const Database&,
                                                   DbFeatures::Parameters);

// Inserts null for all arguments, to describe the columns of the result. Some servers would refuse a sample
// string where they expect a date.
Result<RetrieveStatement> statementToDescribe(const RVTableSource&, const Database&);

// Prepares the statement. If a procedure call begins with a number, as in "2 execute sales", requests the
// result with this number.
Status prepareStatement(DbCursor&, const RetrieveStatement&);

}  // namespace rowvane
