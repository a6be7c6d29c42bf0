#include "paint/page_range.h"

#include <algorithm>

#include "platform/text/lexer.h"
#include "platform/text/text.h"

namespace rowvane {

PageRange::PageRange(std::u16string_view text, Include include) : include_(include) {
    TokenStream tokens(text);
    while (auto first = tokens.next(TokenKind::Integer)) {
        Span span{textToLong(*first), textToLong(*first)};
        if (tokens.matchOperator(u"-")) {
            auto last = tokens.next(TokenKind::Integer);
            if (!last || (tokens.peek() != TokenKind::End && tokens.peekText() != u",")) return;
            span.last = textToLong(*last);
        }
        spans_.push_back(span);
        if (!tokens.matchOperator(u",")) return;
    }
}

bool PageRange::contains(int page) const {
    if (include_ == Include::Even && page % 2 != 0) return false;
    if (include_ == Include::Odd && page % 2 == 0) return false;
    return spans_.empty() || std::any_of(spans_.begin(), spans_.end(), [page](const Span& span) {
               return page >= span.first && page <= span.last;
           });
}

}  // namespace rowvane
