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

// Adds a point for each row. Returns the number of rows, or an RVImportResult: RV_IMPORT_ERR_SOURCE also
// means that the axis doesn't show a value. The points of the rows before remain. The end and target columns
// of the source aren't used.
int importGraphData(BGRGraph&, ImportSource);

}  // namespace rowvane
