#pragma once

namespace rowvane {

class RVInstance;

// Shows a dialog in which the user drags the columns of a crosstab's data source to its three lists, and then
// changes the crosstab.
//
// Returns false if the user canceled, if the report isn't a crosstab or shows no messages, or if the lists
// don't match the data source.
bool runCrosstabDialog(RVInstance&);

}  // namespace rowvane
