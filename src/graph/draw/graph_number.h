#pragma once

#include <cstdint>

namespace rowvane {

class ShownGraph;

// The number under which programs know a graph. It gets one when somebody asks; a copy is another graph.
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

// The live graph with this number; null when it is gone.
ShownGraph* findGraph(std::uint32_t number);

}  // namespace rowvane
