#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "platform/result.h"
#include "rowvane/storage.h"
#include "snapshot/row_stream.h"

namespace rowvane {

class RVInstance;

// Writes reports and parts of them to storages. The caller commits these. Rows of nested reports are
// retrieved first if there is a database connection. Otherwise, the existing rows are written.

// Saves a report with its definition, its rows and its nested reports.
Status SaveHLXToStorage(RVInstance&, RVStorage&, RowStates);

// Saves only a definition. If `compiled` is null, the function compiles the text.
Status saveDefinition(RVStorage&, std::u16string_view text, RVInstance* compiled);
// Saves only the rows, including those of nested reports.
Status SaveDataToStorage(RVInstance&, RVStorage&, RowStates);
// Saves only the definitions of nested reports.
Status saveInnerReports(RVInstance&, RVStorage&);

// Saves an empty data section.
Status saveEmptyData(RVStorage&);
// Copies the rows of another snapshot, including those of nested reports, and optionally the definitions of
// these. If they can't be read, `target` remains unchanged.
enum class CopiedParts : std::uint8_t { Rows, All };
Status copyData(RVStorage& target, RVStorage& source, CopiedParts);

// Saves a report in memory, with the status of each row for the next update. Returns an empty vector if this
// fails.
std::vector<std::byte> saveSnapshotToMemory(RVInstance&);

}  // namespace rowvane
