#pragma once

#include <set>
#include <string>

#include "rowvane/types.h"

// Returns the key columns of all tables from which a report selects, as "customer.id".
std::set<std::string> keyColumns(RVHandle report, RVTransactionHandle);
