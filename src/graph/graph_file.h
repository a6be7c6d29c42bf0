#pragma once

#include <string>

#include "graph/model/graph.h"
#include "platform/files.h"
#include "platform/result.h"
#include "saveas/import.h"

namespace rowvane {

// The points of a graph as rows of series, category and value, in the formats that other programs read.
struct GraphFile {
    std::u16string name;
    int format = 0;  // the writerType of a SaveFormat
    TextEncoding encoding = TextEncoding::Ansi;
    bool hasHeadings = false;
};

// Points without a value are left out.
Status saveGraphData(const BGRGraph&, const GraphFile&);

// Adds a point for each row. Answers how many there were; below 0 why it ended, after the rows before: -2 at
// a value that the axis doesn't show, otherwise an ImportFailure. The descriptor's end and target columns
// don't count.
int importGraphData(BGRGraph&, ImportSource);

}  // namespace rowvane
