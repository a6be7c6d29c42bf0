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

// Writing reports and parts of them into storages, which the caller commits. Rows of the reports inside are
// retrieved first where there is a database; otherwise those that are there are written.

// The report with its definition, its rows and the reports inside it.
Status SaveHLXToStorage(RVInstance&, RVStorage&, RowStates);

// A definition alone. Null when it has to be compiled first.
Status saveDefinition(RVStorage&, std::u16string_view text, RVInstance* compiled);
// The rows alone, with those of the reports inside.
Status SaveDataToStorage(RVInstance&, RVStorage&, RowStates);
// The reports inside alone.
Status saveInnerReports(RVInstance&, RVStorage&);

// A place for rows that has none.
Status saveEmptyData(RVStorage&);
// The rows of another snapshot, with those of the reports inside, or also these themselves. What was there
// stays when they can't be read.
enum class CopiedParts : std::uint8_t { Rows, All };
Status copyData(RVStorage& target, RVStorage& source, CopiedParts);

// The same as a block of memory, with what the next update has to do with each row. Empty when it fails.
std::vector<std::byte> saveSnapshotToMemory(RVInstance&);

}  // namespace rowvane
