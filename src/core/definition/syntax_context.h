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

// What a change of the definition sets off once the whole Modify text has been applied.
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
    Pointer = 1 << 11,       // the mouse pointer may have to change
    Editor = 1 << 12,        // the column's editor is made anew
    Dependencies = 1 << 13,  // the object reads other columns now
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

// Reading a definition, or the statements of a Modify. Both read the same statements from the same kind of
// token stream; they differ in what a value may look like and in what happens when an expression doesn't
// compile: a definition keeps it for a second try at its end, a Modify fails.
struct RVSyntaxContext {
    enum class Mode : std::uint8_t { Definition, Modify };

    RVSyntaxContext(RVInstance& instance, std::u16string_view text, Mode mode)
        : instance(instance), tokens(text), mode(mode) {}

    RVInstance& instance;
    TokenStream tokens;
    Mode mode;

    // The first error, ready for people; empty while there is none.
    std::u16string error;

    // Equal constants of a definition are one root, found by source text.
    std::unordered_multimap<std::u16string, RVAttribute> constants;
    // Attributes whose text didn't compile where it was read.
    std::vector<RVAttribute> placeholders;

    // The number behind the keyword that is being read: crosstabdata(2)="…".
    std::optional<std::int32_t> keywordNumber;

    // Columns with an expression in place of a database name aren't part of the table: their objects become
    // computed fields. For the place of a column in the statement (from 1): its number in the table, or below
    // 0 that of a computed column.
    std::vector<int> columnNumbers;
    std::vector<RVColumnDef> computedColumns;

    // Modify only.
    Effect effects = Effect::None;
    RVGob* created = nullptr;            // the object that was read last
    std::vector<RVGob*> changedColumns;  // their editors are made anew
    // They stand for something else now, or have another type: in lower case.
    std::vector<std::u16string> changedNames;
    // What tells the owner or asks how things are laid out waits until all has been applied.
    std::vector<std::function<void()>> afterwards;
    bool stop = false;  // the rest of the text is ignored
    int starDepth = 0;  // how deep statements for all objects ("*.…") stand in each other
};

// Answering a Describe request, or writing a definition.
struct RVDescribeContext {
    explicit RVDescribeContext(RVInstance& instance, RVInstance* definition = nullptr)
        : instance(instance), definition(definition) {}

    // Lets another report go on with the answer.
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
    RVInstance* definition;  // of a crosstab, after which its columns are made; null where there is none
    std::u16string output;
    bool answered = false;  // something was written, if only an empty text: the next answer takes a new line
    TokenStream* tokens = nullptr;  // behind the property: template[2].name
};

}  // namespace rowvane
