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

// Reading what save_snapshot wrote, which may come from anywhere.

// The report of a snapshot, without its rows. It keeps the storage for them and for the reports inside it.
// Null when it is no snapshot.
std::unique_ptr<RVInstance> loadSnapshot(RVStorage&, HostVm*, std::u16string* error = nullptr);
// Lets a report find the reports inside it in a snapshot, too. Nothing happens when the storage is none.
void keepSnapshot(RVInstance&, RVStorage&);
// The definition alone.
std::unique_ptr<RVInstance> loadDefinition(RVStorage&, HostVm*, std::u16string* error = nullptr);

// All rows of a snapshot in place of those that the report has; they stay when these don't fit or are
// damaged.
Status loadData(RVInstance&, RVStorage&);
// Whether there are any to load.
bool hasData(RVStorage&);
// The version in which a file has them.
std::optional<int> snapshotDataVersion(std::u16string_view fileName);

// A report with its rows out of a block of memory. Null when it is none.
std::unique_ptr<RVInstance> loadSnapshotFromMemory(std::span<const std::byte>, HostVm*);

}  // namespace rowvane
