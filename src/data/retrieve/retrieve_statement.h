#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/rows/table_source.h"
#include "data/retrieve/retrieve_args.h"
#include "platform/database/database.h"

namespace rowvane {

// The text that goes to the database, with the values that are bound to it.
struct RetrieveStatement {
    std::u16string text;
    std::vector<DbParameter> parameters;
    bool procedure = false;
};

// Maybe behind the number of the wanted result: "2 execute sales".
bool isProcedureCall(std::u16string_view text);

// Puts the arguments into the text of the source, which criteria may have made longer: as literals, or as
// parameters where the database wants them so. The parameters are lent from the arguments.
Result<RetrieveStatement> rvRetrieveStatementBuild(const RVTableSource&, std::u16string text,
                                                   const RetrieveArguments&, const Database&,
                                                   DbFeatures::Parameters);

// Of a call that begins with a number, "2 execute sales", that result is wanted.
Status prepareStatement(DbCursor&, const RetrieveStatement&);

}  // namespace rowvane
