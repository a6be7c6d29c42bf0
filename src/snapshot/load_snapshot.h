#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <string_view>

#include "core/instance.h"
#include "platform/result.h"
#include "platform/storage/held.h"
#include "rowvane/storage.h"

namespace rowvane {

// Reads snapshots, which can come from an untrusted source.

// Returns the report of a snapshot without its rows. It keeps the storage, to read the rows and nested
// reports later. Returns null if the storage isn't a snapshot.
std::unique_ptr<RVInstance> loadSnapshot(RVStorage&, HostVm*, std::u16string* error = nullptr);
// Lets a report load its nested reports from a snapshot. Does nothing if the storage isn't a snapshot.
void keepSnapshot(RVInstance&, RVStorage&);
// Returns only the definition.
std::unique_ptr<RVInstance> loadDefinition(RVStorage&, HostVm*, std::u16string* error = nullptr);

// Replaces the rows of a report by those of a snapshot. If they are damaged or have other columns, the report
// keeps its rows.
Status loadData(RVInstance&, RVStorage&);
// Returns whether the snapshot contains rows.
bool hasData(RVStorage&);
// Returns the version of the row format in a file.
std::optional<int> snapshotDataVersion(std::u16string_view fileName);

// Loads a report with its rows from memory. Returns null if the data isn't a snapshot.
std::unique_ptr<RVInstance> loadSnapshotFromMemory(std::span<const std::byte>, HostVm*);

}  // namespace rowvane
