#pragma once

#include "rowvane/rowvane.h"

// As rvResetTrans, when the control works through this connection. 0, or -5 for a control that is gone.
int32_t resetTransaction(RVHandle control, RVTransactionHandle);
