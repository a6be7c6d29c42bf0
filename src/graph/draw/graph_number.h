#pragma once

#include <cstdint>

namespace rowvane {

class ShownGraph;

// The number by which host programs refer to a graph. It is assigned when it is first requested. A copy of a
// graph gets its own number.
class GraphNumber {
 public:
    GraphNumber() = default;
    GraphNumber(const GraphNumber&) {}
    GraphNumber& operator=(const GraphNumber&) { return *this; }
    ~GraphNumber();

    std::uint32_t of(ShownGraph&);

 private:
    std::uint32_t value_ = 0;
};

// Returns the graph with this number, or null if it no longer exists.
ShownGraph* findGraph(std::uint32_t number);

}  // namespace rowvane
