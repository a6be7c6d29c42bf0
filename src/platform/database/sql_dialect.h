#pragma once

namespace rowvane {

// Where a server reads SQL differently from the standard. DbFeatures::dialect contains it for a database.
struct SqlDialect {
    bool hasHashComments = false;     // "# comment"; "--" only begins a comment if a space follows
    bool nestsComments = false;       // "/* a /* b */ c */" is one comment
    bool escapesBackslashes = false;  // 'it\'s'
    bool hasDollarStrings = false;    // $$it's$$ and E'it\'s'
    bool hasBracketNames = false;     // [order]
    bool hasOrSigns = false;          // "a || b" and "a XOR b" are conditions
    bool runsComments = false;        // "/*! or b */" and "/*M! or b */" belong to the statement
};

// For a statement whose database isn't known.
inline constexpr SqlDialect standardSql{};
inline constexpr SqlDialect postgresSql{.nestsComments = true, .hasDollarStrings = true};
inline constexpr SqlDialect mariadbSql{
    .hasHashComments = true, .escapesBackslashes = true, .hasOrSigns = true, .runsComments = true};

}  // namespace rowvane
