#include "graph/model/graph_codes.h"

namespace rowvane {

const GraphTypeFacts& factsOf(BGRGraphType type) {
    using Base = BGRBaseType;
    static constexpr GraphTypeFacts all[graphTypeCount] = {
        {Base::Area, false, false, false, 1},   {Base::Bar, false, false, false, 2},
        {Base::Bar, false, false, true, 3},     {Base::Bar, false, true, false, 4},
        {Base::Bar, true, false, false, 5},     {Base::Bar, true, true, false, 6},
        {Base::Column, false, false, false, 7}, {Base::Column, false, false, true, 8},
        {Base::Column, false, true, false, 9},  {Base::Column, true, false, false, 10},
        {Base::Column, true, true, false, 11},  {Base::Line, false, false, false, 12},
        {Base::Pie, false, false, false, 13},   {Base::Scatter, false, false, false, 14},
        {Base::Pie, false, false, true, 17},    {Base::Area, false, false, true, 15},
        {Base::Line, false, false, true, 16},
    };
    const auto number = static_cast<unsigned>(type);
    return all[number < graphTypeCount ? number : static_cast<unsigned>(BGRGraphType::Column)];
}

}  // namespace rowvane
