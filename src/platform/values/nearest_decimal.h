#pragma once

namespace rowvane {

// What people mean by a binary number. Sums and products lie a little beside the short decimal number that
// they should be: 0.1 + 0.2 means 0.3, and 0.1 + 0.2 - 0.3 means 0. Whole numbers and those that need all
// their digits mean themselves.
//
// Whoever compares, rounds or shows numbers asks for this. What is read, kept, saved or sent to a database
// stays as it is.
double nearestDecimal(double value);

}  // namespace rowvane
