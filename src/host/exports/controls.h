#pragma once

namespace rowvane {

// Returns whether data stores have windows; see rvSetDataStoreHWndBehavior.
bool dataStoresGetWindows();

}  // namespace rowvane
