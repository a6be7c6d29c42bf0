#include "host/api_frame.h"
#include "host/exports/graph/report_graphs.h"
#include "rowvane/graph_functions.h"

// The table of functions for the graphs of reports.

using namespace rowvane;

namespace {

template <typename Answer, typename Work>
int32_t ask(RVHandle control, const char16_t* name, Answer* answer, Work work,
            int32_t missing = RV_ERR_NO_GRAPH) {
    if (!answer) return 0;
    if (!findControl(control)) {
        *answer = RV_ERR_NO_REPORT;
        return 0;
    }
    const RVGraphHandle graph = findReportGraph(control, name);
    *answer = graph ? work(graph) : missing;
    return 1;
}

// Returns a function that calls `get` for a graph, and returns 1 or -1.
template <typename Get, typename... Arguments>
auto read(Get get, Arguments... arguments) {
    return [=](RVGraphHandle graph) { return doneOrRefused(get(graph, arguments...)); };
}

template <typename Work>
int32_t change(RVHandle control, const char16_t* name, int32_t* answer, Work work) {
    const int32_t status = ask(control, name, answer, work);
    if (status == 1 && *answer == 1) repaintReportGraph(control, name);
    return status;
}

// Returns a function that calls `function` for a series, which is specified by its name.
template <typename Function, typename... Arguments>
auto ofSeries(const char16_t* series, Function function, Arguments... arguments) {
    return [=](RVGraphHandle graph) {
        const int32_t number = BGR_GetSeriesByName(graph, series);
        return number < 1 ? -1 : doneOrRefused(function(graph, number, arguments...));
    };
}

int32_t askText(RVHandle control, const char16_t* name, const char16_t** text, int32_t number,
                decltype(&BGR_GetSeriesName) get) {
    if (!text || !findControl(control)) return 0;
    const char16_t* found = get(findReportGraph(control, name), number);
    *text = found ? found : u"";
    return 1;
}

auto findCategory(const RVFunctionValue& value) {
    return [=](RVGraphHandle graph) { return BGR_FindCategoryObData(graph, &value); };
}

using Text = const char16_t*;

constexpr RVGraphFunctions functions = {
    .Release = [](const RVGraphFunctions*) { return 1; },  // there is only one table, which always exists
    .GetCategoryCount = [](RVHandle control, Text name,
                           int32_t* answer) { return ask(control, name, answer, BGR_GetCategoryCount); },
    .GetCategoryLabel =
        [](RVHandle control, Text name, int32_t category, Text* text) {
            return askText(control, name, text, category, BGR_GetCategoryLabel);
        },
    .Clipboard = [](RVHandle control, Text name,
                    int32_t* answer) { return ask(control, name, answer, BGR_Clipboard); },
    .GetItemCount =
        [](RVHandle control, Text name, Text series, int32_t* answer) {
            return ask(control, name, answer, [=](RVGraphHandle graph) {
                return BGR_GetItemCount(graph, BGR_GetSeriesByName(graph, series));
            });
        },
    .FindCategoryKind12 =
        [](RVHandle control, Text name, const ::RVDateTime* date, int32_t* answer) {
            return ask(
                control, name, answer,
                findCategory(date ? RVFunctionValue{.type = RV_DATE, .moment = *date} : RVFunctionValue{}));
        },
    .FindCategoryKind6 =
        [](RVHandle control, Text name, Text text, int32_t* answer) {
            return ask(control, name, answer, findCategory({.type = RV_TEXT, .text = text}));
        },
    .FindCategoryKind4 =
        [](RVHandle control, Text name, double number, int32_t* answer) {
            return ask(control, name, answer, findCategory({.type = RV_NUMBER, .number = number}));
        },
    .GetSeriesNumber =
        [](RVHandle control, Text name, Text series, int32_t* answer) {
            return ask(control, name, answer,
                       [=](RVGraphHandle graph) { return BGR_GetSeriesByName(graph, series); });
        },
    .GetData =
        [](RVHandle control, Text name, int32_t series, int32_t item, double* answer) {
            return ask(control, name, answer,
                       [=](RVGraphHandle graph) { return BGR_GetItemNumber(graph, series, item, 1); });
        },
    .GetDataOfKind =
        [](RVHandle control, Text name, int32_t series, int32_t item, int32_t part, double* answer) {
            return ask(control, name, answer,
                       [=](RVGraphHandle graph) { return BGR_GetItemNumber(graph, series, item, part); });
        },
    .GetDataPieExplode =
        [](RVHandle control, Text name, int32_t series, int32_t item, int32_t* percent, int32_t* answer) {
            return ask(control, name, answer, [=](RVGraphHandle graph) {
                return BGR_GetItemPieExplodePercent(graph, series, item, percent);
            });
        },
    .GetDataStyleColor =
        [](RVHandle control, Text name, int32_t series, int32_t item, int32_t kind, uint32_t* color,
           int32_t* answer) {
            return ask(control, name, answer, read(getItemColor[colorKind(kind)], series, item, color));
        },
    .GetDataStyleLine =
        [](RVHandle control, Text name, int32_t series, int32_t item, int32_t* style, int32_t* width,
           int32_t* answer) {
            return ask(control, name, answer, read(BGR_GetItemLineTypeEx, series, item, style, width));
        },
    .GetDataStyleFill =
        [](RVHandle control, Text name, int32_t series, int32_t item, int32_t* pattern, int32_t* answer) {
            return ask(control, name, answer, read(BGR_GetItemFill, series, item, pattern));
        },
    .GetDataStyleSymbol =
        [](RVHandle control, Text name, int32_t series, int32_t item, int32_t* symbol, int32_t* answer) {
            return ask(control, name, answer, read(BGR_GetItemBitmapEnum, series, item, symbol));
        },
    .GetDataDateTime =
        [](RVHandle control, Text name, int32_t series, int32_t item, int32_t part, ::RVDateTime* value,
           int32_t* answer) {
            return ask(control, name, answer, read(BGR_GetItemDateTime, series, item, part, value));
        },
    .GetDataString =
        [](RVHandle control, Text name, int32_t series, int32_t item, int32_t part, Text* text,
           int32_t* answer) {
            return ask(control, name, answer, [=](RVGraphHandle graph) {
                return text && (*text = BGR_GetItemString(graph, series, item, part)) ? 1 : -1;
            });
        },
    .GetDataNumber =
        [](RVHandle control, Text name, int32_t series, int32_t item, int32_t part, double* value,
           int32_t* answer) {
            return ask(control, name, answer, [=](RVGraphHandle graph) {
                return value ? (*value = BGR_GetItemNumber(graph, series, item, part), 1) : -1;
            });
        },
    .GetSeriesStyleColor =
        [](RVHandle control, Text name, Text series, int32_t kind, uint32_t* color, int32_t* answer) {
            return ask(control, name, answer, ofSeries(series, getSeriesColor[colorKind(kind)], color));
        },
    .GetSeriesStyleLine =
        [](RVHandle control, Text name, Text series, int32_t* style, int32_t* width, int32_t* answer) {
            return ask(control, name, answer, ofSeries(series, BGR_GetSeriesLineTypeEx, style, width));
        },
    .GetSeriesStyleFill =
        [](RVHandle control, Text name, Text series, int32_t* pattern, int32_t* answer) {
            return ask(control, name, answer, ofSeries(series, BGR_GetSeriesFill, pattern));
        },
    .GetSeriesStyleSymbol =
        [](RVHandle control, Text name, Text series, int32_t* symbol, int32_t* answer) {
            return ask(control, name, answer, ofSeries(series, BGR_GetSeriesBitmapEnum, symbol));
        },
    .GetSeriesStyleOverlay =
        [](RVHandle control, Text name, Text series, int32_t* on, int32_t* answer) {
            return ask(control, name, answer, ofSeries(series, BGR_GetSeriesOverlay, on));
        },
    .ObjectAtPointer =
        [](RVHandle control, Text name, int32_t* series, int32_t* item, int32_t* answer) {
            return ask(control, name, answer, [=](RVGraphHandle graph) {
                return elementAtPointer(control, name, graph, series, item);
            });
        },
    .Reset = [](RVHandle control, Text name, int32_t what,
                int32_t* answer) { return change(control, name, answer, read(BGR_Reset, what)); },
    .ResetDataColors =
        [](RVHandle control, Text name, int32_t series, int32_t item, int32_t* answer) {
            return change(control, name, answer, read(BGR_ResetItemColors, series, item));
        },
    .SaveAs =
        [](RVHandle control, Text name, Text file, int32_t format, int32_t headings, int32_t encoding,
           int32_t* answer) {
            return ask(control, name, answer,
                       read(BGR_SaveAs, file, format, headings != 0 ? -1 : 0, encoding));
        },
    .GetSeriesCount = [](RVHandle control, Text name,
                         int32_t* answer) { return ask(control, name, answer, BGR_GetSeriesCount, -1); },
    .GetSeriesName = [](RVHandle control, Text name, int32_t series,
                        Text* text) { return askText(control, name, text, series, BGR_GetSeriesName); },
    .SetDataPieExplode =
        [](RVHandle control, Text name, int32_t series, int32_t item, int32_t percent, int32_t* answer) {
            return change(control, name, answer, read(BGR_SetItemPieExplodePercent, series, item, percent));
        },
    .SetDataStyleColor =
        [](RVHandle control, Text name, int32_t series, int32_t item, int32_t kind, uint32_t color,
           int32_t* answer) {
            return change(control, name, answer, read(setItemColor[colorKind(kind)], series, item, color));
        },
    .SetDataStyleLine =
        [](RVHandle control, Text name, int32_t series, int32_t item, int32_t style, int32_t width,
           int32_t* answer) {
            return change(control, name, answer, read(BGR_SetItemLineTypeEx, series, item, style, width));
        },
    .SetDataStyleFill =
        [](RVHandle control, Text name, int32_t series, int32_t item, int32_t pattern, int32_t* answer) {
            return change(control, name, answer, read(BGR_SetItemFill, series, item, pattern));
        },
    .SetDataStyleSymbol =
        [](RVHandle control, Text name, int32_t series, int32_t item, int32_t symbol, int32_t* answer) {
            return change(control, name, answer, read(BGR_SetItemBitmapEnum, series, item, symbol));
        },
    .SetSeriesStyleColor =
        [](RVHandle control, Text name, Text series, int32_t kind, uint32_t color, int32_t* answer) {
            const bool isKnown = kind >= 0 && kind <= 3;
            return change(control, name, answer,
                          ofSeries(isKnown ? series : nullptr, setSeriesColor[colorKind(kind)], color));
        },
    .SetSeriesStyleLine =
        [](RVHandle control, Text name, Text series, int32_t style, int32_t width, int32_t* answer) {
            return change(control, name, answer, ofSeries(series, BGR_SetSeriesLineTypeEx, style, width));
        },
    .SetSeriesStyleFill =
        [](RVHandle control, Text name, Text series, int32_t pattern, int32_t* answer) {
            return change(control, name, answer, ofSeries(series, BGR_SetSeriesFill, pattern));
        },
    .SetSeriesStyleSymbol =
        [](RVHandle control, Text name, Text series, int32_t symbol, int32_t* answer) {
            return change(control, name, answer, ofSeries(series, BGR_SetSeriesBitmapEnum, symbol));
        },
    .SetSeriesStyleOverlay =
        [](RVHandle control, Text name, Text series, int32_t on, int32_t* answer) {
            return change(control, name, answer, ofSeries(series, BGR_SetSeriesOverlay, on));
        },
};

}  // namespace

int32_t CreateGraphFunctions(const RVGraphFunctions** table) {
    if (table) *table = &functions;
    return table != nullptr;
}
