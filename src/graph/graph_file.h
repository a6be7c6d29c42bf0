#pragma once

#include <string>

#include "graph/model/graph.h"
#include "platform/files.h"
#include "platform/result.h"
#include "saveas/import.h"

namespace rowvane {

// The file in which the points of a graph are saved. Each point becomes a row with series, category and
// value.
struct GraphFile {
    std::u16string name;
    int format = 0;  // the writerType of a SaveFormat
    TextEncoding encoding = TextEncoding::Ansi;
    bool hasHeadings = false;
};

// Saves the points of a graph. Points without a value are omitted.
Status saveGraphData(const BGRGraph&, const GraphFile&);

// Adds a point for each row of the source. Returns the number of rows, or an RVImportResult.
// RV_IMPORT_ERR_SOURCE also means that an axis doesn't accept a value. The points of the previous rows then
// remain in the graph. `endColumn` and `targetColumn` of the source aren't used.
int importGraphData(BGRGraph&, ImportSource);

}  // namespace rowvane
