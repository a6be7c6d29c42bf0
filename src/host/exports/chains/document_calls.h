#pragma once

#include "host/exports/chains/storage.h"

// What scripts ask of the document in an object: its program answers.

namespace rowvane {

// 0 or an RVChainError.
int readDocument(const ChainPart&, RVInstance&, std::u16string_view name, RVFunctionValue&);
int writeDocument(const ChainPart&, RVInstance&, std::u16string_view name, const RVFunctionValue&);
int callDocument(const ChainPart&, RVInstance&, std::u16string_view name,
                 std::span<const RVFunctionValue> arguments, RVFunctionValue&);

}  // namespace rowvane
