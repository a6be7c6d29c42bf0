#pragma once

#include <bit>
#include <cstddef>
#include <memory>
#include <span>
#include <string>

#include "core/instance.h"

namespace rowvane {

// A compiled definition in the form in which libraries and snapshots keep it, with the rows of its own "data"
// statement. A report that runs is to be stored as the definition that it writes.
std::string rvInstanceImageOut(RVInstance&, std::endian order = std::endian::little);

// Such a definition as a report that can be started, like one that was just compiled. The bytes may come from
// anywhere and from machines of either byte order; null when they are no sound definition.
std::unique_ptr<RVInstance> rvInstanceImageIn(std::span<const std::byte>, HostVm* = nullptr);

}  // namespace rowvane
