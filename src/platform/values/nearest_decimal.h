#pragma once

namespace rowvane {

// Returns the decimal number that a binary number is meant to be. Sums and products differ slightly from the
// short decimal number that they should be: 0.1 + 0.2 gives 0.3, and 0.1 + 0.2 - 0.3 gives 0. Whole numbers,
// and numbers that need all their digits, are returned unchanged.
//
// Use this function to compare, round or show numbers, and to convert them to decimals. Don't use it for
// numbers that are read, stored, saved or sent to a database as doubles.
double nearestDecimal(double value);

}  // namespace rowvane
