/*
 * Adapts calls from scripts to the BGR functions. Each call is wrapped in a Script, which finds
 * the graph and then hands out the arguments through a cursor, so the order of the reads in a
 * function is the order that scripts must use. The number or text that the work returns ends up in
 * the result of the call, while the functions themselves return 1 if a result was stored and 0 if
 * not. Functions that alter a graph also repaint it when the answer is positive.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>

#include "host/api_frame.h"
#include "host/exports/graph/report_graphs.h"
#include "platform/window/update_region.h"
#include "rowvane/graph_functions.h"
#include "saveas/import.h"

// The functions that scripts call for graphs.

using namespace rowvane;

namespace {

// OwnGraph accepts only the graph of the call itself. AnyGraph also accepts a control, whose graph
// is then named by the first argument. Functions that change data use OwnGraph, those that read or
// change the appearance use AnyGraph.
enum class On { OwnGraph, AnyGraph };

// The arguments of a call, which are read in their order. If one is null or missing, the graph becomes null,
// too, so that the call has no effect.
class Script {
 public:
    // With a control and AnyGraph, the name is consumed here, so all later reads start behind it.
    // With a control and OwnGraph, nothing is read and the graph stays null without hasNull_, so
    // the script gets -1 instead of null.
    Script(RVGraphCall& call, On target) : call_(call) {
        if (!call.control) {
            graph_ = call.graph;
        } else if (target == On::AnyGraph) {
            name_ = text();
            if (name_) graph_ = findReportGraph(call.control, name_);
        }
    }

    RVGraphHandle graph() const { return graph_; }
    // A name that the constructor has read no longer counts, so checks for optional arguments work
    // alike with and without a control.
    int left() const { return call_.count - next_; }

    // Returns the variable for a result.
    RVFunctionValue& place() {
        // The reference leads into the caller's arguments, so writing to it sets the variable of
        // the script. Past the end, callers get noValue_ and can still write to the reference
        // without a check.
        if (call_.arguments && left() > 0) return call_.arguments[next_++];
        dropGraph();
        return noValue_;
    }
    // Type 0 is null. Only this method refuses it, not place(), because a variable that is about
    // to receive a result may still be null.
    const RVFunctionValue& value() {
        const RVFunctionValue& given = place();
        if (given.type == 0) dropGraph();
        return given;
    }
    int32_t number() {
        // The fraction is cut off, so 2.9 becomes 2. Numbers beyond the range, such as 3000000000,
        // become 0, and so does NaN, since its comparison is false. Casting them would be
        // undefined.
        const double given = value().number;
        return std::abs(given) <= INT32_MAX ? static_cast<int32_t>(given) : 0;
    }
    // The usual number replaces only an argument that is missing. One that is present but null
    // still drops the graph.
    int32_t numberOr(int32_t usual) { return left() > 0 ? number() : usual; }
    // An argument of another type is treated like null. The pointer is that of the argument, not a
    // copy.
    const char16_t* text() {
        const RVFunctionValue& given = value();
        if (given.type != RV_TEXT || !given.text) dropGraph();
        return given.type == RV_TEXT ? given.text : nullptr;
    }
    // Returns the number of a series, which is specified by its name, or -1 if it doesn't exist.
    int32_t series() {
        // The name needs its own statement: text() may clear graph_, and C++ doesn't fix the order
        // in which the arguments of one call are evaluated. The functions below read their
        // arguments into variables first for the same reason.
        const char16_t* name = text();
        return BGR_GetSeriesByName(graph_, name);
    }
    // Only looks at the argument. The cursor stays, so the same argument can be read afterwards.
    bool nextIs(int32_t type) const { return left() > 0 && call_.arguments[next_].type == type; }

    // For a graph in a report, the control and the name are needed to convert the point.
    // Otherwise, the window of the call shows just the graph.
    int32_t elementAtPointer(int32_t* series, int32_t* item) const {
        return rowvane::elementAtPointer(name_ ? call_.control : call_.window, name_, graph_, series, item);
    }
    // Works only for a named graph in a report. It goes by the name and not by graph_, so callers
    // must check graph() themselves.
    int32_t saveAsPdf(const char16_t* file) const {
        return name_ && rvGraphSaveAsPdf(call_.control, name_, file) == 0 ? 1 : -1;
    }
    const RVGraphCall& call() const { return call_; }

    // A null argument makes the whole result null, whatever the work has answered.
    void answer(const RVFunctionValue& result) {
        call_.result = result;
        if (hasNull_) call_.result.type = 0;
    }
    void repaint() const {
        if (name_) return repaintReportGraph(call_.control, name_);
        const WindowHandle window = windowOf(call_.window);
        invalidateWindow(window, Erase::No);
        updateWindow(window);
    }

 private:
    // Both fields are needed. The null handle keeps the BGR functions from changing anything, and
    // hasNull_ tells a null argument, which gives null, from a graph that wasn't found, which
    // gives -1.
    void dropGraph() {
        graph_ = nullptr;
        hasNull_ = true;
    }

    RVGraphCall& call_;
    RVGraphHandle graph_ = nullptr;
    const char16_t* name_ = nullptr;  // of a graph in a report
    int next_ = 0;
    bool hasNull_ = false;
    RVFunctionValue noValue_{};
};

// Calls `work` with the arguments. The result is -1 if there is no graph.
template <typename Work>
int32_t ask(RVGraphCall* call, Work work, On target = On::AnyGraph) {
    return guarded([&] {
        if (!call) return 0;
        Script script(*call, target);
        // The work must run before graph() is asked for the result, because the reads inside it
        // can still drop the graph.
        const int32_t answer = work(script);
        script.answer({.type = RV_LONG, .number = static_cast<double>(script.graph() ? answer : -1)});
        return 1;
    });
}
template <typename Work>
int32_t change(RVGraphCall* call, On target, Work work) {
    return ask(
        call,
        [&](Script& script) {
            const int32_t answer = work(script);
            // An answer of 0 doesn't repaint. Functions of the graph that report success as 0
            // therefore go through doneOrRefused, which turns 0 into 1.
            if (script.graph() && answer > 0) script.repaint();
            return answer;
        },
        target);
}
int32_t askText(RVGraphCall* call, decltype(&BGR_GetSeriesName) get) {
    return guarded([&] {
        if (!call) return 0;
        Script script(*call, On::AnyGraph);
        const int32_t number = script.number();
        const char16_t* text = get(script.graph(), number);
        // A series or category that doesn't exist gives an empty text, not null. The pointer is
        // passed on as it is, and that of a category label is valid only until the next label is
        // made in this thread.
        script.answer({.type = RV_TEXT, .text = text ? text : u""});
        return 1;
    });
}

// Stores a number that `get` returns in the variable that is the next argument.
template <typename Out = int32_t, typename Get, typename... Which>
int32_t storeNumber(Script& script, int32_t type, Get get, Which... which) {
    // The variable is taken first, so that a missing one drops the graph before `get` is called.
    // If `get` fails, the variable keeps its old value. Colors use uint32_t for `Out`: a double
    // holds 4294967295 exactly, while int32_t would make it negative.
    RVFunctionValue& place = script.place();
    Out found = 0;
    if (get(script.graph(), which..., &found) < 0) return -1;
    place = {.type = type, .number = static_cast<double>(found)};
    return 1;
}
template <typename Get, typename... Which>
int32_t storeLine(Script& script, Get get, Which... which) {
    RVFunctionValue& place = script.place();
    int32_t style = 0, width = 0;
    if (get(script.graph(), which..., &style, &width) < 0) return -1;
    place = {.type = RV_SCRIPT_LINE, .number = static_cast<double>(style)};
    // The variable for the width is optional. Without the check, place() would drop the graph and
    // make the result null although the style was stored.
    if (script.left() > 0) script.place() = {.type = RV_LONG, .number = static_cast<double>(width)};
    return 1;
}

// Stores one value, or a category and a value. Functions for graphs take the category first.
int32_t put(Script& script, decltype(&BGR_SetItemObData) function, int32_t series, int32_t position) {
    std::array<RVFunctionValue, 2> values{};
    // At least one value is always read, so a call without any drops the graph in value().
    // Arguments after the second are ignored.
    const int count = std::clamp(script.left(), 1, 2);
    for (int i = 0; i < count; ++i) values[static_cast<std::size_t>(i)] = script.value();
    // If a script passes 5 and then "May" with valueFirst set, the function receives "May", 5. The
    // values are copies, so the swap doesn't touch the arguments of the script.
    if (count == 2 && script.call().valueFirst) std::swap(values[0], values[1]);
    return function(script.graph(), series, position, values.data(), count);
}

// Sets a style. The type of the argument specifies which one. `set` calls a function for the series or point.
template <typename Set, typename Colors, typename Fill, typename Symbol, typename Line>
int32_t setStyle(Script& script, Set set, Colors& colors, Fill fill, Symbol symbol, Line line) {
    // Takes one or two arguments. The second is the color for a color kind and the width for a
    // line; the other styles read it, too, but don't use it. For example, color kind 1 with 255
    // calls colors[1], the function for the background, with 255.
    const RVFunctionValue style = script.value();
    const auto value = static_cast<int32_t>(style.number);
    const double extra = script.left() > 0 ? script.value().number : 0;
    // Negative numbers become 0 and too large ones UINT32_MAX, because casting them directly would
    // be undefined.
    const auto color = static_cast<uint32_t>(std::clamp(extra, 0.0, double{UINT32_MAX}));
    switch (style.type) {
        case RV_SCRIPT_FILL:
            return doneOrRefused(set(fill, value));
        case RV_SCRIPT_COLOR_KIND:
            return doneOrRefused(set(colors[colorKind(value)], color));
        case RV_SCRIPT_SYMBOL:
            return doneOrRefused(set(symbol, value));
        case RV_SCRIPT_LINE:
            // Only the low 16 bits count as width, so 65537 gives 1.
            return doneOrRefused(set(line, value, static_cast<int32_t>(color & 0xFFFF)));
        default:
            return -1;
    }
}

// Returns false and raises an error if the script must not use files.
bool mayUseFiles(RVGraphCall* call, const char16_t* function) {
    constexpr int32_t isRestricted = 20569;
    // A null call passes, since the functions that run next return 0 for it anyway. After a
    // refusal, callers must return 0 without reading arguments or storing a result.
    if (!call || !call->isRestricted) return true;
    if (call->raiseError) call->raiseError(call, isRestricted, function);
    return false;
}

}  // namespace

// --- Series, categories and points

int32_t fngrAddSeries(RVGraphCall* call) {
    return change(call, On::OwnGraph, [](Script& script) {
        const char16_t* name = script.text();
        // The script receives the answer of BGR_CreateSeries itself, not just 1 or -1. The
        // position is fixed at 0 here, while fngrInsertSeries lets the script choose it.
        return BGR_CreateSeries(script.graph(), name, 0);
    });
}

int32_t fngrInsertSeries(RVGraphCall* call) {
    return change(call, On::OwnGraph, [](Script& script) {
        const char16_t* name = script.text();
        const int32_t position = script.number();
        return BGR_CreateSeries(script.graph(), name, position);
    });
}

int32_t fngrDeleteSeries(RVGraphCall* call) {
    return change(call, On::OwnGraph, [](Script& script) {
        const int32_t series = script.series();
        return doneOrRefused(BGR_DestroySeries(script.graph(), series));
    });
}

int32_t fngrFindSeries(RVGraphCall* call) {
    // An unknown name gives -1, the answer of BGR_GetSeriesByName.
    return ask(call, [](Script& script) { return script.series(); });
}

int32_t fngrSeriesCount(RVGraphCall* call) {
    return ask(call, [](Script& script) { return BGR_GetSeriesCount(script.graph()); });
}

int32_t fngrSeriesName(RVGraphCall* call) {
    return askText(call, BGR_GetSeriesName);
}

int32_t fngrAddCategory(RVGraphCall* call) {
    return change(call, On::OwnGraph, [](Script& script) {
        // The value is passed with its type, and the graph converts it to a category of its axis.
        const RVFunctionValue& value = script.value();
        return BGR_InsertCategoryObData(script.graph(), 0, &value);
    });
}

int32_t fngrInsertCategory(RVGraphCall* call) {
    return change(call, On::OwnGraph, [](Script& script) {
        const RVFunctionValue& value = script.value();
        // Scripts pass the value before the position, the reverse of the order in
        // BGR_InsertCategoryObData.
        const int32_t position = script.number();
        return BGR_InsertCategoryObData(script.graph(), position, &value);
    });
}

int32_t fngrDeleteCategory(RVGraphCall* call) {
    return change(call, On::OwnGraph, [](Script& script) {
        const RVFunctionValue& value = script.value();
        return doneOrRefused(BGR_DeleteCategoryObData(script.graph(), &value));
    });
}

int32_t fngrFindCategory(RVGraphCall* call) {
    return ask(call, [](Script& script) {
        const RVFunctionValue& value = script.value();
        // A value that can't be a category of this axis gives -2, which reaches the script
        // unchanged.
        return BGR_FindCategoryObData(script.graph(), &value);
    });
}

int32_t fngrCategoryCount(RVGraphCall* call) {
    return ask(call, [](Script& script) { return BGR_GetCategoryCount(script.graph()); });
}

int32_t fngrCategoryName(RVGraphCall* call) {
    return askText(call, BGR_GetCategoryLabel);
}

int32_t fngrAddData(RVGraphCall* call) {
    return change(call, On::OwnGraph, [](Script& script) {
        // The series is given by its number here and in the other functions for single points, not
        // by its name.
        const int32_t series = script.number();
        return put(script, BGR_InsertItemObData, series, 0);
    });
}

int32_t fngrInsertData(RVGraphCall* call) {
    return change(call, On::OwnGraph, [](Script& script) {
        // Declarators separated by commas are evaluated from left to right, so the series is read
        // before the position. This holds for all declarations of this form below.
        const int32_t series = script.number(), position = script.number();
        return put(script, BGR_InsertItemObData, series, position);
    });
}

int32_t fngrModifyData(RVGraphCall* call) {
    return change(call, On::OwnGraph, [](Script& script) {
        const int32_t series = script.number(), item = script.number();
        return doneOrRefused(put(script, BGR_SetItemObData, series, item));
    });
}

int32_t fngrDeleteData(RVGraphCall* call) {
    return change(call, On::OwnGraph, [](Script& script) {
        const int32_t series = script.number(), item = script.number();
        return doneOrRefused(BGR_DeleteItem(script.graph(), series, item));
    });
}

int32_t fngrReset(RVGraphCall* call) {
    return change(call, On::OwnGraph, [](Script& script) {
        const int32_t what = script.number();
        return doneOrRefused(BGR_Reset(script.graph(), what));
    });
}

int32_t fngrDataCount(RVGraphCall* call) {
    return ask(call, [](Script& script) {
        const int32_t series = script.series();
        return BGR_GetItemCount(script.graph(), series);
    });
}

int32_t fngrGetData(RVGraphCall* call) {
    return guarded([&] {
        if (!call) return 0;
        Script script(*call, On::AnyGraph);
        // This doesn't go through ask(), which would cut the value down to a whole number. Part is
        // optional and 1 by default.
        const int32_t series = script.number(), item = script.number(), part = script.numberOr(1);
        const double found = script.graph() ? BGR_GetItemNumber(script.graph(), series, item, part) : -1;
        script.answer({.type = RV_NUMBER, .number = found});
        return 1;
    });
}

int32_t fngrGetDataValue(RVGraphCall* call) {
    return ask(call, [](Script& script) {
        const int32_t series = script.number(), item = script.number();
        // The type that the variable already has decides how the item is read, and it isn't
        // changed. A variable that is still null has no matching case and gives -1.
        RVFunctionValue& place = script.place();
        const int32_t part = script.numberOr(1);
        // The case for numbers can't report a failure, so without this check a call without a
        // graph would store a number and answer 1.
        if (!script.graph()) return -1;
        switch (place.type) {
            case RV_NUMBER:
                place.number = BGR_GetItemNumber(script.graph(), series, item, part);
                return 1;
            case RV_TEXT:
                if (const char16_t* text = BGR_GetItemString(script.graph(), series, item, part))
                    return place.text = text, 1;
                return -1;
            case RV_DATE:
            case RV_TIME:
            case RV_DATETIME:
                return doneOrRefused(BGR_GetItemDateTime(script.graph(), series, item, part, &place.moment));
            default:
                return -1;
        }
    });
}

// --- Appearance

int32_t fngrDataStyleColor(RVGraphCall* call) {
    return ask(call, [](Script& script) {
        // Kinds outside 0 to 2 select the line color: 7 becomes index 3 in colorKind.
        const int32_t series = script.number(), item = script.number(), kind = script.number();
        return storeNumber<uint32_t>(script, RV_LONG, getItemColor[colorKind(kind)], series, item);
    });
}

int32_t fngrDataStyleFillPat(RVGraphCall* call) {
    return ask(call, [](Script& script) {
        const int32_t series = script.number(), item = script.number();
        return storeNumber(script, RV_SCRIPT_FILL, BGR_GetItemFill, series, item);
    });
}

int32_t fngrDataStyleLine(RVGraphCall* call) {
    return ask(call, [](Script& script) {
        // The script may pass one variable for the style, or a second one for the width.
        const int32_t series = script.number(), item = script.number();
        return storeLine(script, BGR_GetItemLineTypeEx, series, item);
    });
}

int32_t fngrDataStyleSymType(RVGraphCall* call) {
    return ask(call, [](Script& script) {
        const int32_t series = script.number(), item = script.number();
        return storeNumber(script, RV_SCRIPT_SYMBOL, BGR_GetItemBitmapEnum, series, item);
    });
}

int32_t fngrGetDataPieExplode(RVGraphCall* call) {
    return ask(call, [](Script& script) {
        const int32_t series = script.number(), item = script.number();
        return storeNumber(script, RV_LONG, BGR_GetItemPieExplodePercent, series, item);
    });
}

int32_t fngrSetDataPieExplode(RVGraphCall* call) {
    return change(call, On::AnyGraph, [](Script& script) {
        const int32_t series = script.number(), item = script.number(), percent = script.number();
        return doneOrRefused(BGR_SetItemPieExplodePercent(script.graph(), series, item, percent));
    });
}

int32_t fngrResetDataColors(RVGraphCall* call) {
    return change(call, On::AnyGraph, [](Script& script) {
        const int32_t series = script.number(), item = script.number();
        return doneOrRefused(BGR_ResetItemColors(script.graph(), series, item));
    });
}

int32_t fngrSetDataStyle(RVGraphCall* call) {
    return change(call, On::AnyGraph, [](Script& script) {
        const int32_t series = script.number(), item = script.number();
        // Binds the point, so that setStyle needs to know only the values. The script is captured
        // by reference and graph() is asked at the time of the call, when setStyle has read its
        // arguments and may have dropped the graph.
        const auto set = [&](auto function, auto... values) {
            return function(script.graph(), series, item, values...);
        };
        return setStyle(script, set, setItemColor, BGR_SetItemFill, BGR_SetItemBitmapEnum,
                        BGR_SetItemLineTypeEx);
    });
}

int32_t fngrSeriesStyleBool(RVGraphCall* call) {
    return ask(call, [](Script& script) {
        const int32_t series = script.series();
        return storeNumber(script, RV_BOOLEAN, BGR_GetSeriesOverlay, series);
    });
}

int32_t fngrSeriesStyleColor(RVGraphCall* call) {
    return ask(call, [](Script& script) {
        const int32_t series = script.series(), kind = script.number();
        return storeNumber<uint32_t>(script, RV_LONG, getSeriesColor[colorKind(kind)], series);
    });
}

int32_t fngrSeriesStyleFillPat(RVGraphCall* call) {
    return ask(call, [](Script& script) {
        const int32_t series = script.series();
        return storeNumber(script, RV_SCRIPT_FILL, BGR_GetSeriesFill, series);
    });
}

int32_t fngrSeriesStyleLine(RVGraphCall* call) {
    return ask(call, [](Script& script) {
        const int32_t series = script.series();
        return storeLine(script, BGR_GetSeriesLineTypeEx, series);
    });
}

int32_t fngrSeriesStyleSymType(RVGraphCall* call) {
    return ask(call, [](Script& script) {
        const int32_t series = script.series();
        return storeNumber(script, RV_SCRIPT_SYMBOL, BGR_GetSeriesBitmapEnum, series);
    });
}

int32_t fngrSetSeriesStyle(RVGraphCall* call) {
    return change(call, On::AnyGraph, [](Script& script) {
        const int32_t series = script.series();
        // Overlay is the one style given as a boolean, and setStyle has no case for it. The
        // argument is only looked at, so that setStyle can still read it if it has another type.
        if (script.nextIs(RV_BOOLEAN)) {
            const int32_t on = script.number();
            return doneOrRefused(BGR_SetSeriesOverlay(script.graph(), series, on));
        }
        const auto set = [&](auto function, auto... values) {
            return function(script.graph(), series, values...);
        };
        return setStyle(script, set, setSeriesColor, BGR_SetSeriesFill, BGR_SetSeriesBitmapEnum,
                        BGR_SetSeriesLineTypeEx);
    });
}

int32_t fngrObjectAtPointer(RVGraphCall* call) {
    return guarded([&] {
        if (!call) return 0;
        Script script(*call, On::AnyGraph);
        // Both variables are required and are taken in this order before the test. They are
        // written only if an element was found.
        RVFunctionValue &series = script.place(), &item = script.place();
        int32_t seriesNumber = 0, itemNumber = 0;
        const int32_t found = script.elementAtPointer(&seriesNumber, &itemNumber);
        if (found >= 0) {
            series = {.type = RV_LONG, .number = static_cast<double>(seriesNumber)};
            item = {.type = RV_LONG, .number = static_cast<double>(itemNumber)};
        }
        // A failed test gives 0 instead of -1, so that the result is never a negative element.
        script.answer({.type = RV_SCRIPT_ELEMENT, .number = static_cast<double>(std::max(found, 0))});
        return 1;
    });
}

// --- Clipboard and files

int32_t fngrClipboard(RVGraphCall* call) {
    return ask(call, [](Script& script) { return doneOrRefused(BGR_Clipboard(script.graph())); });
}

int32_t fngrSaveAs(RVGraphCall* call) {
    if (!mayUseFiles(call, u"SaveAs")) return 0;
    return ask(call, [](Script& script) {
        const char16_t* file = nullptr;
        int32_t type = 1, headings = 1, encoding = 0;
        // With fewer than two arguments, the defaults above apply and a single argument is
        // ignored. Otherwise file, type and headings are all required: a call with only file and
        // type drops the graph and gives null. Only the encoding can be left out.
        if (script.left() > 1) {
            file = script.text();
            type = script.number();
            headings = script.number();
            encoding = script.numberOr(0);
        }
        constexpr int32_t pdf = 17, text = 2;
        // This must precede the PDF case, which uses the name and would write a file even if an
        // argument was null.
        if (!script.graph()) return -1;
        if (type == pdf) return script.saveAsPdf(file);
        // The formats for the numbers that scripts use. 0 stands for text.
        constexpr int32_t formats[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 15, 0, 0, 0, 11, 12, 0, 0, 13};
        constexpr int32_t encodings[] = {RV_ANSI, RV_UTF16LE, RV_UTF8, RV_UTF16BE};
        // Type 10 becomes format 15 and type 18 becomes 13. Type 12 has a 0 in the table and 40
        // lies outside of it, so both are saved as text. The bounds are tested first to keep the
        // index valid.
        const bool isKnown =
            type >= 0 && type < static_cast<int32_t>(std::size(formats)) && formats[type] != 0;
        const bool hasEncoding = encoding >= 0 && encoding < static_cast<int32_t>(std::size(encodings));
        return doneOrRefused(BGR_SaveAs(script.graph(), file, isKnown ? formats[type] : text,
                                        headings ? -1 : 0,
                                        hasEncoding ? encodings[encoding] : int32_t{RV_ANSI}));
    });
}

namespace {

using From = rowvane::ImportSource;

// The arguments are an optional type, the source unless it is the clipboard, and then an optional
// first row, last row and first column.
int32_t import(RVGraphCall* call, From::Flags from) {
    return change(call, On::OwnGraph, [=](Script& script) {
        // For 0, the format depends on the extension of the file.
        int32_t format = from == From::File ? 0 : From::TabSeparated;
        // The type can be left out because it is recognized by its own argument type. Without it,
        // texts and the clipboard count as tab-separated.
        if (script.nextIs(RV_SCRIPT_SAVE_AS)) {
            const int32_t type = script.number();
            // Only files can be dBase. Type 7 for a text or the clipboard leads to -1 and is
            // refused below.
            const bool isDbase = (type == 7 || type == 8) && from == From::File;
            format = type == 1    ? From::TabSeparated
                     : type == 2  ? From::Csv
                     : type == 15 ? From::Xml
                     : isDbase    ? From::Dbase
                                  : -1;
        }
        const char16_t* source = from == From::Clipboard ? u"" : script.text();
        const int32_t firstRow = script.numberOr(1), lastRow = script.numberOr(0),
                      firstColumn = script.numberOr(1);
        // Refused only after all arguments were read, so that a null among them still makes the
        // result null.
        if (format < 0) return -3;
        std::optional<rowvane::ImportSource> chosen;
        // An empty file name asks the user. A null name has already dropped the graph, so no
        // dialog appears for a call that can't succeed, and `source` isn't null here.
        if (from == From::File && script.graph() && textOf(source).empty()) {
            chosen = askForImportFile();
            if (!chosen) return -3;
            // `chosen` is declared outside of this block because `source` points into it until
            // BGR_Import returns.
            source = chosen->source.c_str();
        }
        const ::RVImportDescriptor wanted{.source = source,
                                          .flags = format == 0 ? int32_t{From::FileByEnding} : format | from,
                                          .startRow = firstRow,
                                          .endRow = lastRow,
                                          .startColumn = firstColumn};
        return BGR_Import(script.graph(), &wanted);
    });
}

}  // namespace

int32_t fngrImportClipboard(RVGraphCall* call) {
    return import(call, From::Clipboard);
}

int32_t fngrImportFile(RVGraphCall* call) {
    // The check comes before import(), which might otherwise open the dialog for files. The
    // clipboard and strings need no such check, as they never get there.
    return mayUseFiles(call, u"ImportFile") ? import(call, From::File) : 0;
}

int32_t fngrImportString(RVGraphCall* call) {
    // The text argument is the data itself, not the name of a file.
    return import(call, From::Text);
}
