#pragma once

#include <bit>
#include <cstddef>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/instance.h"
#include "platform/library_file.h"
#include "platform/result.h"

namespace rowvane {

// Loads a report from the first library that contains this name. The report searches the same libraries for
// reports that it refers to. Returns null if there is no such report or if its definition is invalid, and
// stores the reason in `error`.
std::unique_ptr<RVInstance> loadFromLibrary(std::span<const std::u16string> libraries,
                                            std::u16string_view entry, std::u16string* error = nullptr,
                                            HostVm* host = nullptr);

// Returns the control that contains a report, even through several levels. Returns the report itself if no
// other one contains it.
RVInstance& outermostReport(const RVInstance&);

// Returns the libraries in which a report searches for the reports to which it refers.
std::vector<std::u16string> librariesOf(const RVInstance&);

// Loads a report to which another one refers. It is searched for in the snapshot and in these libraries.
// Returns null if it doesn't exist or is invalid, and an error if a library can't be read: the next attempt
// may succeed. Throws InstanceDestroyed if the host program destroys the control meanwhile.
Result<std::unique_ptr<RVInstance>> loadNamedReport(const RVInstance& from, std::u16string_view name,
                                                    WaitForLibrary = WaitForLibrary::Yes);

// Creates an instance from a compiled definition, as libraries and snapshots contain it. The bytes can be
// untrusted: returns null if they are invalid. Implemented in image/.
std::unique_ptr<RVInstance> rvInstanceImageIn(std::span<const std::byte>, HostVm* host);

// Passes the documents that are stored with a definition to their objects. Implemented in image/.
void rvOleImageInContent(RVInstance&, std::span<const std::byte> contents, std::endian order);

}  // namespace rowvane
