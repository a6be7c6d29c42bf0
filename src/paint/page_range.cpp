#include "paint/page_range.h"

#include <algorithm>
#include <climits>

#include "platform/text/lexer.h"
#include "platform/text/text.h"

namespace rowvane {

PageRange::PageRange(std::u16string_view text, Include include) : include_(include) {
    TokenStream tokens(text);
    const auto isEnd = [&tokens] { return tokens.peek() == TokenKind::End; };
    while (!isEnd()) {
        const auto first = tokens.next(TokenKind::Integer);
        const bool isRange = tokens.matchOperator(u"-");
        const auto last = isRange ? tokens.next(TokenKind::Integer) : first;
        if ((!first && !last) || (isRange && !isEnd() && tokens.peekText() != u",")) return;
        spans_.push_back({first ? textToLong(*first) : 1, last ? textToLong(*last) : INT_MAX});
        if (!tokens.matchOperator(u",") && !isEnd()) return;
    }
    isComplete_ = true;
}

bool PageRange::contains(int page) const {
    if (include_ == Include::Even && page % 2 != 0) return false;
    if (include_ == Include::Odd && page % 2 == 0) return false;
    return spans_.empty() || std::any_of(spans_.begin(), spans_.end(), [page](const Span& span) {
               return page >= span.first && page <= span.last;
           });
}

}  // namespace rowvane
