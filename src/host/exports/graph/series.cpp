/*
 * Implements the BGR functions for the series and categories of a graph. Each one resolves the
 * handle first and then works on the model. Series are addressed by number through readSeries and
 * changeSeries, which deal with missing series. Categories arrive as a label or a typed value, and
 * both are converted to the type of the axis before the same work runs on them.
 */
#include "host/api_frame.h"
#include "host/exports/graph/records.h"
#include "host/graph_frame.h"

// Series and categories of a graph.

using namespace rowvane;

namespace {

template <typename Change>
int32_t changeSeries(RVGraphHandle graph, int32_t number, Change change) {
    // The graph is marked as dirty as soon as the series is found, before `change` runs and
    // whatever it answers.
    return withGraph(graph, [=](BGRGraph& changed) -> int32_t {
        BGRSeries* series = changed.series(number);
        if (!series) return -1;
        changed.dirty = true;
        return change(changed, *series);
    });
}

// Stores the result of `read` in `out`. Returns `missing` if the series doesn't exist.
template <typename Out, typename Read>
int32_t readSeries(RVGraphHandle graph, int32_t number, Out* out, int32_t missing, Read read) {
    return withGraph(graph, [=](BGRGraph& asked) -> int32_t {
        const BGRSeries* series = asked.series(number);
        // A null `out` gives -1 even if the series is missing, too. With `missing` as -2, callers
        // can tell the two cases apart.
        if (!out || !series) return out ? missing : -1;
        *out = static_cast<Out>(read(asked, *series));
        return 0;
    });
}

// Returns the attributes of a series, so that they can be changed. Until then, a series shares those of the
// graph.
BGRAttributes& ownAttributes(const BGRGraph& graph, BGRSeries& series) {
    // Copies all attributes, not only the one about to change. After setting just the fill, the
    // series therefore keeps its colors when those of the graph change.
    if (!series.attributes) series.attributes = graph.attributesOf(series);
    return *series.attributes;
}

}  // namespace

int32_t BGR_CreateSeries(RVGraphHandle graph, const char16_t* name, int32_t position) {
    return withGraph(graph, [=](BGRGraph& changed) {
        // A null name is passed on as no name, which is not the same as an empty one.
        return changed.createSeries(name ? std::optional(textOf(name)) : std::nullopt, position);
    });
}

int32_t BGR_DestroySeries(RVGraphHandle graph, int32_t series) {
    return withGraph(graph, [=](BGRGraph& changed) { return changed.deleteSeries(series); });
}

int32_t BGR_GetSeriesByName(RVGraphHandle graph, const char16_t* name) {
    return withGraph(graph, [=](const BGRGraph& asked) { return name ? asked.findSeries(name) : -1; });
}

const void* BGR_GetSeriesBySequence(RVGraphHandle graph, int32_t series) {
    // The pointer leads to the series inside the graph, not to a copy.
    return onGraph<const void*>(graph, nullptr, [=](const BGRGraph& asked) { return asked.series(series); });
}

int32_t BGR_GetSeriesCount(RVGraphHandle graph) {
    return askGraph(graph, &BGRGraph::seriesCount);
}

const char16_t* BGR_GetSeriesName(RVGraphHandle graph, int32_t number) {
    return onGraph<const char16_t*>(graph, nullptr, [=](const BGRGraph& asked) -> const char16_t* {
        const BGRSeries* series = asked.series(number);
        if (!series) return nullptr;
        // Null means that the series doesn't exist; one without a name gives an empty text. The
        // pointer belongs to the name of the series, so setting a new name can invalidate it.
        return series->name ? series->name->c_str() : u"";
    });
}

int32_t BGR_SetSeriesName(RVGraphHandle graph, int32_t series, const char16_t* name) {
    // A name can be replaced, but not removed.
    if (!name) return -1;
    return changeSeries(graph, series, [=](BGRGraph&, BGRSeries& changed) {
        changed.name = name;
        return 0;
    });
}

int32_t BGR_SetSeriesLabel(RVGraphHandle graph, int32_t series, const char16_t* label) {
    return changeSeries(graph, series, [=](BGRGraph&, BGRSeries& changed) {
        changed.label = textOf(label);
        return 0;
    });
}

// --- The appearance of a series

#define COLOR(name, part)                                                                            \
    int32_t BGR_Get##name(RVGraphHandle graph, int32_t series, uint32_t* color) {                    \
        return readSeries(graph, series, color, -1, [](const BGRGraph& in, const BGRSeries& asked) { \
            return resolveColor(in.attributesOf(asked).part);                                        \
        });                                                                                          \
    }                                                                                                \
    int32_t BGR_Set##name(RVGraphHandle graph, int32_t series, uint32_t color) {                     \
        return changeSeries(graph, series, [=](BGRGraph& in, BGRSeries& changed) {                   \
            return storeNew(ownAttributes(in, changed).part, resolveColor(color));                   \
        });                                                                                          \
    }
// Each line defines a getter and a setter for one part of the attributes. The getter also works
// for series that share the attributes of the graph, while the setter gives the series its own
// first. The line color isn't among them, because the series stores it outside of its attributes.
COLOR(SeriesColor, foreground)
COLOR(SeriesBkColor, background)
COLOR(SeriesShadeColor, shade)
#undef COLOR

int32_t BGR_GetSeriesFill(RVGraphHandle graph, int32_t series, int32_t* pattern) {
    return readSeries(graph, series, pattern, -1,
                      [](const BGRGraph& in, const BGRSeries& asked) { return in.attributesOf(asked).fill; });
}

int32_t BGR_SetSeriesFill(RVGraphHandle graph, int32_t series, int32_t pattern) {
    return changeSeries(graph, series, [=](BGRGraph& in, BGRSeries& changed) {
        return storeNew(ownAttributes(in, changed).fill, pattern);
    });
}

int32_t BGR_GetSeriesLineColor(RVGraphHandle graph, int32_t series, uint32_t* color) {
    return readSeries(graph, series, color, -2,
                      [](const BGRGraph& in, const BGRSeries& asked) { return in.lineColorOf(asked); });
}

int32_t BGR_SetSeriesLineColor(RVGraphHandle graph, int32_t series, uint32_t color) {
    return changeSeries(graph, series, [=](BGRGraph& in, BGRSeries& changed) {
        // The old color must be read before the assignment, as it may not come from the series
        // itself. The answer is 1 if the color stays the same and 0 if it changes.
        const RVColor before = in.lineColorOf(changed);
        changed.lineColor = resolveColor(color);
        return int{changed.lineColor == before};
    });
}

int32_t BGR_GetSeriesLineType(RVGraphHandle graph, int32_t series, int32_t* style) {
    return readSeries(graph, series, style, -2,
                      [](const BGRGraph&, const BGRSeries& asked) { return styleOf(asked.line); });
}

int32_t BGR_GetSeriesLineTypeEx(RVGraphHandle graph, int32_t series, int32_t* style, int32_t* width) {
    // Style and width are stored together in one number and unpacked separately. The style is read
    // only if the width succeeded, so a missing series gives -2 without writing to either
    // variable.
    const int32_t answer = readSeries(graph, series, width, -2, [](const BGRGraph&, const BGRSeries& asked) {
        return widthOf(asked.line);
    });
    return answer == 0 ? BGR_GetSeriesLineType(graph, series, style) : answer;
}

int32_t BGR_SetSeriesLineType(RVGraphHandle graph, int32_t series, int32_t line) {
    return changeSeries(graph, series, [=](BGRGraph&, BGRSeries& changed) {
        changed.line = line;
        return 0;
    });
}

int32_t BGR_SetSeriesLineTypeEx(RVGraphHandle graph, int32_t series, int32_t style, int32_t width) {
    // Packs both into the number that styleOf and widthOf take apart.
    return BGR_SetSeriesLineType(graph, series, lineWord(static_cast<BGRLineStyle>(style), width));
}

int32_t BGR_GetSeriesBitmapEnum(RVGraphHandle graph, int32_t series, int32_t* symbol) {
    return readSeries(graph, series, symbol, -2,
                      [](const BGRGraph&, const BGRSeries& asked) { return asked.symbol; });
}

int32_t BGR_SetSeriesBitmapEnum(RVGraphHandle graph, int32_t series, int32_t symbol) {
    return changeSeries(graph, series, [=](BGRGraph&, BGRSeries& changed) {
        // Outside of the range, the symbol stays as it was, and the answer is -1 for 77 and -2 for
        // others.
        if (symbol < noSymbol || symbol > lastSymbol) return refusedSymbol(symbol);
        changed.symbol = symbol;
        return 0;
    });
}

int32_t BGR_GetSeriesOverlay(RVGraphHandle graph, int32_t series, int32_t* on) {
    return readSeries(graph, series, on, -2,
                      [](const BGRGraph&, const BGRSeries& asked) { return asked.isOverlay; });
}

int32_t BGR_SetSeriesOverlay(RVGraphHandle graph, int32_t series, int32_t on) {
    // The graph makes this change itself, so it receives the number of the series instead of going
    // through changeSeries. Any number except 0 turns the overlay on.
    return withGraph(graph, [=](BGRGraph& changed) { return changed.setOverlay(series, on != 0); });
}

// --- Categories

namespace {

// Calls `work` with a value that was converted to a category of the axis. Returns `refusal` if this is
// impossible.
template <typename Work>
int32_t withCategory(RVGraphHandle graph, const std::optional<BGRValue>& given, int32_t refusal, Work work) {
    return withGraph(graph, [&](BGRGraph& changed) -> int32_t {
        // The conversion depends on the axis, so it has to wait until the graph is known. A
        // missing value and one that can't be converted both end in `refusal`.
        const std::optional<BGRValue> category = given ? asCategory(changed, *given) : std::nullopt;
        return category ? work(changed, *category) : refusal;
    });
}
template <typename Work>
int32_t withLabel(RVGraphHandle graph, const char16_t* label, Work work) {
    return withCategory(graph, BGRValue(std::u16string(textOf(label))), -1, work);
}
template <typename Work>
int32_t withValue(RVGraphHandle graph, const RVFunctionValue* value, Work work) {
    // Null, types that graphs can't show and values that don't fit the axis all give -2, while
    // labels give -1.
    return withCategory(graph, value ? graphValue(*value) : std::nullopt, -2, work);
}

// Binds the position, since withCategory passes only the graph and the value to its work.
auto insertAt(int32_t position) {
    return [=](BGRGraph& graph, const BGRValue& value) { return graph.addCategory(value, position); };
}
int32_t findCategory(const BGRGraph& graph, const BGRValue& value) {
    return graph.categories().find(value);
}
int32_t removeCategory(BGRGraph& graph, const BGRValue& value) {
    return graph.deleteCategory(value);
}

}  // namespace

int32_t BGR_GetCategoryCount(RVGraphHandle graph) {
    return withGraph(graph, &BGRGraph::categoryCount);
}

const char16_t* BGR_GetCategoryLabel(RVGraphHandle graph, int32_t category) {
    return onGraph<const char16_t*>(graph, nullptr, [=](const BGRGraph& asked) {
        const BGRValue* value = asked.categories().at(category);
        // The text is made for the axis and not stored in the graph. Callers must copy it before
        // they ask for another label in this thread.
        return value ? shownText(*value, asked.categoryAxis()) : nullptr;
    });
}

int32_t BGR_InsertCategory(RVGraphHandle graph, int32_t position, const char16_t* label) {
    return withLabel(graph, label, insertAt(position));
}

int32_t BGR_InsertCategoryObData(RVGraphHandle graph, int32_t position, const RVFunctionValue* value) {
    return withValue(graph, value, insertAt(position));
}

int32_t BGR_SetCategoryLabel(RVGraphHandle graph, int32_t category, const char16_t* label) {
    // The category to change is given by its number. Only the new label is converted, and if that
    // fails, the old one stays.
    return withLabel(graph, label, [=](BGRGraph& changed, const BGRValue& value) {
        return changed.setCategory(category, value);
    });
}

int32_t BGR_FindCategory(RVGraphHandle graph, const char16_t* label) {
    return withLabel(graph, label, findCategory);
}

int32_t BGR_FindCategoryObData(RVGraphHandle graph, const RVFunctionValue* value) {
    return withValue(graph, value, findCategory);
}

int32_t BGR_DeleteCategory(RVGraphHandle graph, const char16_t* label) {
    return withLabel(graph, label, removeCategory);
}

int32_t BGR_DeleteCategoryObData(RVGraphHandle graph, const RVFunctionValue* value) {
    return withValue(graph, value, removeCategory);
}
