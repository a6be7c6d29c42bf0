#pragma once

#include <bit>
#include <cstddef>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "core/instance.h"

namespace rowvane {

// The report that stands under a name in the first of these libraries that has it. It looks there for the
// reports that it names itself. Null when there is none or its definition is wrong; the reason goes to
// `error`.
std::unique_ptr<RVInstance> loadFromLibrary(std::span<const std::u16string> libraries,
                                            std::u16string_view entry, std::u16string* error = nullptr,
                                            HostVm* host = nullptr);

// The control in which a report stands, maybe inside others; itself when it stands alone.
RVInstance& outermostReport(const RVInstance&);

// The report that another one names, from where the control around that one looks for reports. Null when
// there is none. The program behind it may end it meanwhile: InstanceDestroyed.
std::unique_ptr<RVInstance> loadNamedReport(const RVInstance& from, std::u16string_view name);

// A compiled definition, as libraries and snapshots keep it, ready to be started like one that was just
// compiled. The bytes may come from anywhere; null when they are no sound definition. Implemented in image/.
std::unique_ptr<RVInstance> rvInstanceImageIn(std::span<const std::byte>, HostVm* host);

// Hands the documents of a definition, which stand beside it, to their objects. Implemented in image/.
void rvOleImageInContent(RVInstance&, std::span<const std::byte> contents, std::endian order);

}  // namespace rowvane
