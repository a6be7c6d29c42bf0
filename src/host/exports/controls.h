#pragma once

namespace rowvane {

// Whether data stores get a window all the same: see rvSetDataStoreHWndBehavior.
bool dataStoresGetWindows();

}  // namespace rowvane
