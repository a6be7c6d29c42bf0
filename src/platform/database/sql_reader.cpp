#include "platform/database/sql_reader.h"

#include <algorithm>

#include "platform/database/sql_text.h"

namespace rowvane {

bool isNameStart(char32_t character) {
    return character == U'_' || isLetter(character);
}

static bool isNameCharacter(char32_t character) {
    return character == U'_' || character == U'$' || isLetterOrDigit(character);
}

bool SqlToken::isName() const {
    return kind == SqlKind::QuotedName || (kind == SqlKind::Word && !shrSqlIsReserved(text));
}

SqlToken SqlReader::next() {
    SqlToken token;
    do {
        token = nextOrComment();
    } while (token.kind == SqlKind::LineComment || token.kind == SqlKind::BlockComment);
    return token;
}

SqlToken SqlReader::nextOrComment() {
    while (at_ < sql_.size() && isSpace(sql_[at_])) ++at_;
    SqlToken token;
    token.start = at_;
    token.depth = depth_;
    if (at_ < sql_.size()) token.kind = take();
    token.end = at_;
    token.text = sql_.substr(token.start, at_ - token.start);
    if (token.kind == SqlKind::Open) ++depth_;
    if (token.kind == SqlKind::Close) token.depth = --depth_;
    return token;
}

void SqlReader::skipPast(std::u16string_view text, std::size_t from) {
    const std::size_t found = sql_.find(text, from);
    at_ = found == sql_.npos ? sql_.size() : found + text.size();
}

// A doubled quote is part of the text.
void SqlReader::skipQuoted(char16_t quote, bool hasEscapes) {
    for (++at_; at_ < sql_.size(); ++at_) {
        if (hasEscapes && sql_[at_] == u'\\') {
            ++at_;
        } else if (sql_[at_] == quote) {
            if (at_ + 1 == sql_.size() || sql_[at_ + 1] != quote) break;
            ++at_;
        }
    }
    at_ = std::min(at_ + 1, sql_.size());
}

// Skips a string such as $$it's$$ or $note$it's$note$. Returns false if there is none: $1 is a parameter.
bool SqlReader::skipDollarString() {
    if (!dialect_.hasDollarStrings || sql_[at_] != u'$') return false;
    const std::size_t end = sql_.find(u'$', at_ + 1);
    if (end == sql_.npos) return false;
    const std::u16string_view name = sql_.substr(at_ + 1, end - at_ - 1);
    if (!name.empty() && !isNameStart(characterAt(name, 0).code)) return false;
    for (std::size_t at = 0; at < name.size(); at += characterAt(name, at).length)
        if (!isNameCharacter(characterAt(name, at).code)) return false;
    skipPast(sql_.substr(at_, end + 1 - at_), end + 1);
    return true;
}

bool SqlReader::skipLineComment() {
    const bool isHash = dialect_.hasHashComments && sql_[at_] == u'#';
    const bool isDash =
        standsHere(u"--") && (!dialect_.hasHashComments || at_ + 2 == sql_.size() || isSpace(sql_[at_ + 2]));
    if (!isHash && !isDash) return false;
    skipPast(u"\n", at_);
    return true;
}

bool SqlReader::skipBlockComment() {
    if (!standsHere(u"/*")) return false;
    at_ += 2;
    for (int level = 1; level > 0 && at_ < sql_.size();) {
        const bool begins = dialect_.nestsComments && standsHere(u"/*"), ends = standsHere(u"*/");
        level += begins - ends;
        at_ += begins || ends ? 2 : 1;
    }
    return true;
}

SqlKind SqlReader::take() {
    if (skipLineComment()) return SqlKind::LineComment;
    if (skipBlockComment()) return SqlKind::BlockComment;
    if (skipDollarString()) return SqlKind::Text;
    const char16_t unit = sql_[at_];
    if (unit == u'\'') return skipQuoted(unit, dialect_.escapesBackslashes), SqlKind::Text;
    // A server with backslash escapes usually reads "a" as a string.
    if (unit == u'"') return skipQuoted(unit, dialect_.escapesBackslashes), SqlKind::QuotedName;
    if (unit == u'`') return skipQuoted(unit, false), SqlKind::QuotedName;
    if (unit == u'[' && dialect_.hasBracketNames) return skipPast(u"]", at_), SqlKind::QuotedName;
    if (dialect_.hasDollarStrings && (standsHere(u"E'") || standsHere(u"e'")))
        return ++at_, skipQuoted(u'\'', true), SqlKind::Text;
    if (isDigit(unit)) {
        while (at_ < sql_.size() && (isNameCharacter(sql_[at_]) || sql_[at_] == u'.')) ++at_;
        return SqlKind::Number;
    }
    Character character = characterAt(sql_, at_);
    if (isNameStart(character.code)) {
        while (at_ < sql_.size() && isNameCharacter((character = characterAt(sql_, at_)).code)) {
            at_ += character.length;
        }
        return SqlKind::Word;
    }
    at_ += character.length;
    return unit == u'(' ? SqlKind::Open : unit == u')' ? SqlKind::Close : SqlKind::Sign;
}

std::vector<SqlToken> readTokens(std::u16string_view sql, SqlDialect dialect) {
    std::vector<SqlToken> tokens;
    SqlReader reader(sql, dialect);
    do {
        tokens.push_back(reader.next());
    } while (tokens.back().kind != SqlKind::End);
    return tokens;
}

}  // namespace rowvane
