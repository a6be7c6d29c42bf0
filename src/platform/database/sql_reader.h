#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/database/sql_dialect.h"
#include "platform/text/text.h"

namespace rowvane {

enum class SqlKind : std::uint8_t {
    Word,
    QuotedName,
    Text,
    Number,
    Sign,
    Open,
    Close,
    LineComment,  // ends with its line break
    BlockComment,
    End,
};

struct SqlToken {
    SqlKind kind = SqlKind::End;
    std::size_t start = 0;
    std::size_t end = 0;
    int depth = 0;  // number of open parentheses around the token; a parenthesis isn't inside itself
    std::u16string_view text;

    bool is(std::u16string_view word) const { return kind == SqlKind::Word && equalCaseBlind(text, word); }
    bool isSign(char16_t sign) const { return kind == SqlKind::Sign && text[0] == sign; }
    bool isName() const;
};

// Splits an SQL statement into tokens, as its server does. An unclosed quote or comment ends at the end of
// the statement.
class SqlReader {
 public:
    SqlReader(std::u16string_view sql, SqlDialect dialect) : sql_(sql), dialect_(dialect) {}

    SqlToken next();
    SqlToken nextOrComment();

 private:
    bool standsHere(std::u16string_view text) const { return sql_.substr(at_, text.size()) == text; }
    void skipPast(std::u16string_view text, std::size_t from);
    void skipQuoted(char16_t quote, bool hasEscapes);
    bool skipDollarString();
    bool skipLineComment();
    bool skipBlockComment();
    SqlKind take();

    std::u16string_view sql_;
    SqlDialect dialect_;
    std::size_t at_ = 0;
    int depth_ = 0;
};

// Returns all tokens without comments. The last one is the end.
std::vector<SqlToken> readTokens(std::u16string_view sql, SqlDialect);

bool isNameStart(char32_t character);

}  // namespace rowvane
