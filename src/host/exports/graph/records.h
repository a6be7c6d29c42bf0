#pragma once

#include <optional>

#include "graph/model/graph.h"
#include "rowvane/graph.h"

// Conversion between the graph model and the records and values of host programs.

namespace rowvane {

// The record points to strings of the graph.
BGRDisplayAttributes displayAttributesOf(const BGRText&);
void setDisplayAttributes(BGRGraph&, BGRText&, const BGRDisplayAttributes&);
BGRAxisValues axisValuesOf(const BGRAxis&);
void setAxisValues(BGRGraph&, BGRAxis&, const BGRAxisValues&);

// Returns nothing for types that graphs can't show.
std::optional<BGRValue> graphValue(const RVFunctionValue&);
// Converts a value to a category of the axis. Returns nothing if this is impossible.
std::optional<BGRValue> asCategory(const BGRGraph&, const BGRValue&);

// Returns the error for a symbol that graphs don't support. 77 would be a picture with a name.
constexpr std::int32_t refusedSymbol(BGRSymbol symbol) {
    return symbol == 77 ? -1 : -2;
}

// Returns the text that the axis shows for a value. It is valid until the next call in this thread.
const char16_t* shownText(const BGRValue&, const BGRAxis&);

}  // namespace rowvane
