#include "graph/draw/graph_number.h"

#include "platform/live_numbers.h"

namespace rowvane {

static LiveNumbers<ShownGraph>& graphs() {
    static LiveNumbers<ShownGraph> only;
    return only;
}

std::uint32_t GraphNumber::of(ShownGraph& graph) {
    if (value_ == 0) value_ = graphs().enter(graph);
    return value_;
}

GraphNumber::~GraphNumber() {
    if (value_ != 0) graphs().forget(value_);
}

ShownGraph* findGraph(std::uint32_t number) {
    return graphs().find(number);
}

}  // namespace rowvane
