#pragma once

#include <set>
#include <string>
#include <string_view>
#include <unordered_map>

#include "core/attributes/expr_root.h"

namespace rowvane {

class PageNames;
class RVComputeGob;
class RVExprNode;
class RVInstance;

// Translates expressions into functions for the script of a page. They return the same results as the
// library, because html/script/common/expressions.js implements the same operations. Expressions that need
// more than the rows of the page aren't translated.
class ScriptFunctions {
 public:
    ScriptFunctions(const RVInstance& instance, const PageNames& names)
        : instance_(instance), names_(names) {}

    // Returns the name of a function that computes the value from `exprCtx`. Returns an empty string if the
    // browser can't compute it.
    std::u16string function(std::u16string_view object, std::u16string_view attribute, const RVExprRoot&);
    // Returns the name of the function for a computed field, or an empty string if the browser can't compute
    // it.
    std::u16string_view compute(const RVComputeGob&);
    // Returns whether the browser computes the field.
    bool isComputed(const RVComputeGob&) const;

    const std::u16string& text() const { return text_; }
    // The columns of the data source that the functions read.
    const std::set<int>& columns() const { return columns_; }

 private:
    friend class ExpressionTranslator;

    const RVInstance& instance_;
    const PageNames& names_;
    // The names of the functions for computed fields. A name is empty if the browser can't compute the field.
    std::unordered_map<const RVComputeGob*, std::u16string> computed_;
    std::set<std::u16string> named_;
    std::set<int> columns_;
    std::u16string text_;
};

// Returns the expression itself, for a script that has a variable `exprCtx`. Returns an empty string if the
// browser can't compute it.
std::u16string translateExpression(ScriptFunctions&, const RVExprNode&);

}  // namespace rowvane
