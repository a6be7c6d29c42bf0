#include "expr/row_compare.h"

#include "core/compare.h"
#include "expr/value_kinds.h"

namespace rowvane {

int rvExprCompareRows(const SortKey& key, const RVExprEvalContext& a, const RVExprEvalContext& b,
                      bool* sawNull) {
    const RVExprNode& tree = *key.expression->tree;
    auto decidedByNull = [sawNull](bool aNull, bool bNull) {
        if (sawNull) *sawNull = aNull || bNull;
        return aNull || bNull;
    };
    RVExprType type = rvExprStaticType(tree);
    if (type == RVExprType::Boolean) {
        // Null is below false here as well.
        int left = rvExprEvalBoolean(tree, a), right = rvExprEvalBoolean(tree, b);
        decidedByNull(left < 0, right < 0);
        return left < right ? -1 : left > right;
    }
    return withValuesOf(type, [&](auto kind) {
        using Kind = decltype(kind);
        TextBuffer leftRoom, rightRoom;
        auto left = Kind::of(tree, a, leftRoom), right = Kind::of(tree, b, rightRoom);
        bool leftNull = Kind::isNull(left), rightNull = Kind::isNull(right);
        if (decidedByNull(leftNull, rightNull)) return rightNull - leftNull;
        if constexpr (std::is_same_v<Kind, TextValues>)
            if (!key.codeOrder) return rvCompareStringLocale(left, right);
        return Kind::order(left, right);
    });
}

}  // namespace rowvane
