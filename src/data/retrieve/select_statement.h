#pragma once

#include <string_view>

namespace rowvane {

class RVInstance;

// Lets a control retrieve its rows by another select with the same columns. Where rows are written back, the
// database has to accept it, and its table becomes the one that is written, if it reads only one. 1 done, -1
// otherwise: the control keeps what it had.
int setSelectStatement(RVInstance&, std::u16string_view);

}  // namespace rowvane
