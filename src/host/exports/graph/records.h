#pragma once

#include <optional>

#include "graph/model/graph.h"
#include "rowvane/graph.h"

// Between the records and values of programs and the model.

namespace rowvane {

// Texts are lent.
BGRDisplayAttributes displayAttributesOf(const BGRText&);
void setDisplayAttributes(BGRGraph&, BGRText&, const BGRDisplayAttributes&);
BGRAxisValues axisValuesOf(const BGRAxis&);
void setAxisValues(BGRGraph&, BGRAxis&, const BGRAxisValues&);

// None for types that no graph shows.
std::optional<BGRValue> graphValue(const RVFunctionValue&);
// A category as the axis has them; none when it can't be one.
std::optional<BGRValue> asCategory(const BGRGraph&, const BGRValue&);

// The answer for a symbol that there isn't; 77 would be a picture by its name.
constexpr std::int32_t refusedSymbol(BGRSymbol symbol) {
    return symbol == 77 ? -1 : -2;
}

// As the axis shows it. Good until this thread asks again.
const char16_t* shownText(const BGRValue&, const BGRAxis&);

}  // namespace rowvane
