#pragma once

#include <memory>

#include "rowvane/rowvane.h"

namespace rowvane {
class Database;
}

// As rvResetTrans, when the control works through this connection. 0, or -5 for a control that is gone.
int32_t resetTransaction(RVHandle control, RVTransactionHandle);

// Null for one that is gone.
std::shared_ptr<rowvane::Database> findConnection(RVTransactionHandle);
