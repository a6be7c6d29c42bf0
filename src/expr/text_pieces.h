#pragma once

#include <string>
#include <vector>

#include "core/attributes/expr_root.h"

namespace rowvane {

class RVInstance;

// A part of a text, and whether it is data. Constants are written by the author of the definition, also if
// "+", "if", "case" or char() combine them. Items, arguments and results of functions are data, and can
// contain anything.
struct TextPiece {
    std::u16string text;
    bool isData = true;
};
using TextPieces = std::vector<TextPiece>;

// Returns the parts of a text attribute for the evaluation row; empty for null.
TextPieces rvExprTextPieces(const RVInstance&, const RVAttribute&);

}  // namespace rowvane
