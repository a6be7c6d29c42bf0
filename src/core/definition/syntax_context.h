#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/attributes/expr_root.h"
#include "core/rows/table_source.h"
#include "platform/text/lexer.h"

namespace rowvane {

class RVGob;
class RVInstance;

// Work that a change of the definition requires. It is done after all statements of a Modify have been
// executed.
enum class Effect : std::uint32_t {
    None = 0,
    Repaint = 1 << 0,
    Relayout = 1 << 2,
    RowHeights = 1 << 3,
    ReportWidth = 1 << 4,
    GridLayout = 1 << 5,
    GridColumnOrder = 1 << 6,
    GridResort = 1 << 7,
    Groups = 1 << 8,  // group breaks and aggregates
    Labels = 1 << 9,
    Pointer = 1 << 11,       // the mouse pointer can change
    Editor = 1 << 12,        // the editor of the column is created again
    Dependencies = 1 << 13,  // the object depends on other columns
    CrosstabRebuild = 1 << 14,
};
constexpr Effect operator|(Effect a, Effect b) {
    return static_cast<Effect>(static_cast<std::uint32_t>(a) | static_cast<std::uint32_t>(b));
}
constexpr Effect& operator|=(Effect& a, Effect b) {
    return a = a | b;
}
constexpr bool has(Effect set, Effect one) {
    return (static_cast<std::uint32_t>(set) & static_cast<std::uint32_t>(one)) != 0;
}

// The state while a definition or the statements of a Modify are read. The syntax of statements is the same
// for both, but some values can have other forms. If an expression can't be compiled, a definition tries it
// again at its end, while a Modify fails.
struct RVSyntaxContext {
    enum class Mode : std::uint8_t { Definition, Modify };

    RVSyntaxContext(RVInstance& instance, std::u16string_view text, Mode mode)
        : instance(instance), tokens(text), mode(mode) {}

    RVInstance& instance;
    TokenStream tokens;
    Mode mode;

    // The first error, as a message for the user. Empty if there is none.
    std::u16string error;

    // Equal literals of a definition share one object. This map finds it by the source text.
    std::unordered_multimap<std::u16string, RVAttribute> constants;
    // Attributes whose text couldn't be compiled yet.
    std::vector<RVAttribute> placeholders;

    // The number after the keyword that is being read, as in crosstabdata(2)="…".
    std::optional<std::int32_t> keywordNumber;

    // A column that has an expression instead of a database name isn't added to the table: its objects become
    // computed fields. `columnNumbers` contains an entry for each column of the statement: its number in the
    // table, or a negative number for a column in `computedColumns`.
    std::vector<int> columnNumbers;
    std::vector<RVColumnDef> computedColumns;

    // --- Only for Modify
    Effect effects = Effect::None;
    RVGob* created = nullptr;  // the last object that was read
    // Names (in lower case) that now refer to something else, or whose type has changed.
    std::vector<std::u16string> changedNames;
    // Work that sends events or needs the new layout. It is done after all changes have been applied.
    std::vector<std::function<void()>> afterwards;
    bool stop = false;  // the remaining text is ignored
    int starDepth = 0;  // the nesting depth of statements for all objects ("*.…")
};

// The state while properties are described or a definition is written.
struct RVDescribeContext {
    explicit RVDescribeContext(RVInstance& instance, RVInstance* definition = nullptr)
        : instance(instance), definition(definition) {}

    // Calls `work` with the context of another report. It continues the same output.
    template <typename Work>
    void continueWith(RVInstance& other, Work work) {
        RVDescribeContext own(other);
        own.output.swap(output);
        own.answered = answered;
        own.tokens = tokens;
        work(own);
        output.swap(own.output);
        answered = own.answered;
    }

    RVInstance& instance;
    RVInstance* definition;  // of a crosstab: the definition from which its columns are generated, or null
    std::u16string output;
    bool answered = false;  // a value was written, even if it is empty: the next value begins a new line
    TokenStream* tokens = nullptr;  // after the name of the property, for template[2].name
};

}  // namespace rowvane
