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

// Expressions as functions of the page's script. They give what the library gives: html/script/expressions.js
// has an operation for each of theirs. What needs more than the rows of the page stays without a function.
class ScriptFunctions {
 public:
    ScriptFunctions(const RVInstance& instance, const PageNames& names)
        : instance_(instance), names_(names) {}

    // The name of a function of exprCtx that answers the value; empty when the browser can't compute it.
    std::u16string function(std::u16string_view object, std::u16string_view attribute, const RVExprRoot&);
    std::u16string_view compute(const RVComputeGob&);
    // Whether the browser computes the field again.
    bool isComputed(const RVComputeGob&) const;

    const std::u16string& text() const { return text_; }
    // Of the data source, which the functions read.
    const std::set<int>& columns() const { return columns_; }

 private:
    friend class ExpressionTranslator;

    const RVInstance& instance_;
    const PageNames& names_;
    std::unordered_map<const RVComputeGob*, std::u16string> computed_;  // empty for those that can't be
    std::set<std::u16string> named_;
    std::set<int> columns_;
    std::u16string text_;
};

// The expression alone, for a script that has exprCtx; empty when the browser can't compute it.
std::u16string translateExpression(ScriptFunctions&, const RVExprNode&);

}  // namespace rowvane
