#pragma once

#include <memory>

#include "rowvane/rowvane.h"

namespace rowvane {
class Database;
}

// Does the same as rvResetTrans, if the control uses this connection. Returns 0, or RV_ERR_HANDLE if the
// control no longer exists.
int32_t resetTransaction(RVHandle control, RVTransactionHandle);

// Returns null if the connection no longer exists.
std::shared_ptr<rowvane::Database> findConnection(RVTransactionHandle);
