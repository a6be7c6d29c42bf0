#pragma once

#include "host/exports/chains/storage.h"

// Passes calls of scripts to the program of an embedded document.

namespace rowvane {

// These functions return 0 or an RVChainError.
int readDocument(const ChainPart&, RVInstance&, std::u16string_view name, RVFunctionValue&);
int writeDocument(const ChainPart&, RVInstance&, std::u16string_view name, const RVFunctionValue&);
int callDocument(const ChainPart&, RVInstance&, std::u16string_view name,
                 std::span<const RVFunctionValue> arguments, RVFunctionValue&);

}  // namespace rowvane
