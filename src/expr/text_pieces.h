#pragma once

#include <string>
#include <vector>

#include "core/attributes/expr_root.h"

namespace rowvane {

class RVInstance;

// A part of a text, and whose it is: the author of the definition wrote its constants, also those that "+",
// "if" and "case" put together or char() makes; items, arguments and what functions answer are data.
struct TextPiece {
    std::u16string text;
    bool isData = true;
};
using TextPieces = std::vector<TextPiece>;

// The text of an attribute for the evaluation row in its parts. Nothing for null.
TextPieces rvExprTextPieces(const RVInstance&, const RVAttribute&);

}  // namespace rowvane
