#pragma once

namespace rowvane {

class RVInstance;

// Lets people drag the columns of a crosstab's data source into its three lists; the crosstab follows them.
// False when they cancelled, or when there is nothing to ask: another report, one that shows no messages, or
// lists that don't fit its data source.
bool runCrosstabDialog(RVInstance&);

}  // namespace rowvane
