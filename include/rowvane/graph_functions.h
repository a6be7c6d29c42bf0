#ifndef ROWVANE_GRAPH_FUNCTIONS_H
#define ROWVANE_GRAPH_FUNCTIONS_H

/* Graphs for scripts: what a script machine calls, in two forms. The functions beginning with fngr take the arguments as
 * the script passed them. The table of CreateGraphFunctions takes the graphs of reports by their name. */

#include "rowvane/graph.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Types of script values beside RVValueType; their value stands in `number`. */
enum RVScriptTypes {
    RV_SCRIPT_FILL = 0x4019,
    RV_SCRIPT_COLOR_KIND = 0x401F, /* 0 foreground, 1 background, 2 shade, 3 line */
    RV_SCRIPT_ELEMENT = 0x4023,    /* BGRElements */
    RV_SCRIPT_SYMBOL = 0x4029,
    RV_SCRIPT_LINE = 0x403C, /* BGRLineStyles */
    RV_SCRIPT_SAVE_AS = 0x4057
};

typedef struct RVGraphCall {
    /* What the function was called on: a report, whose graph the first argument names, or a graph of its own with the
     * window that shows it. What isn't there is null. */
    RVHandle control;
    RVGraphHandle graph;
    RVHandle window;
    /* Where a function hands something out, it writes into the argument. A null one has the type 0. */
    RVFunctionValue *arguments;
    int32_t count;
    int32_t valueFirst;   /* of a point that is given by two values; otherwise the category comes first */
    int32_t isRestricted; /* the script may touch no files */
    void (*raiseError)(struct RVGraphCall *call, int32_t number, const char16_t *text); /* may be null */
    /* Whole numbers are RV_LONG, in `number`. Null when an argument was null. */
    RVFunctionValue result;
} RVGraphCall;

/* All answer 1, or 0 when they raised an error. Most results are 1 for done and -1 for refused, or the number of what
 * was made or found. These work on graphs without a report only: */
RV_API int32_t fngrAddCategory(RVGraphCall *call);    /* value */
RV_API int32_t fngrAddData(RVGraphCall *call);        /* series, value [, value] */
RV_API int32_t fngrAddSeries(RVGraphCall *call);      /* name */
RV_API int32_t fngrDeleteCategory(RVGraphCall *call); /* value */
RV_API int32_t fngrDeleteData(RVGraphCall *call);     /* series, point */
RV_API int32_t fngrDeleteSeries(RVGraphCall *call);   /* name */
/* [RV_SCRIPT_SAVE_AS: 1 text, 2 CSV, 7 or 8 dBase, 15 XML] [, first row, last row, first column] -> rows, as BGR_Import */
RV_API int32_t fngrImportClipboard(RVGraphCall *call);
RV_API int32_t fngrImportFile(RVGraphCall *call);     /* the same, with the file behind the format */
RV_API int32_t fngrImportString(RVGraphCall *call);   /* the same, with the text */
RV_API int32_t fngrInsertCategory(RVGraphCall *call); /* value, position */
RV_API int32_t fngrInsertData(RVGraphCall *call);     /* series, position, value [, value] */
RV_API int32_t fngrInsertSeries(RVGraphCall *call);   /* name, position */
RV_API int32_t fngrModifyData(RVGraphCall *call);     /* series, point, value [, value] */
RV_API int32_t fngrReset(RVGraphCall *call);          /* as BGR_Reset */
/* and these also on the graph of a report, whose name comes first. Arguments behind "->" are written. */
RV_API int32_t fngrCategoryCount(RVGraphCall *call);
RV_API int32_t fngrCategoryName(RVGraphCall *call); /* category */
RV_API int32_t fngrClipboard(RVGraphCall *call);
RV_API int32_t fngrDataCount(RVGraphCall *call);        /* series name */
RV_API int32_t fngrDataStyleColor(RVGraphCall *call);   /* series, point, colour kind -> colour */
RV_API int32_t fngrDataStyleFillPat(RVGraphCall *call); /* series, point -> pattern */
RV_API int32_t fngrDataStyleLine(RVGraphCall *call);    /* series, point -> style [, width] */
RV_API int32_t fngrDataStyleSymType(RVGraphCall *call); /* series, point -> symbol */
RV_API int32_t fngrFindCategory(RVGraphCall *call);     /* value */
RV_API int32_t fngrFindSeries(RVGraphCall *call);       /* name */
RV_API int32_t fngrGetData(RVGraphCall *call);          /* series, point [, part, as for BGR_GetItemNumber] */
RV_API int32_t fngrGetDataPieExplode(RVGraphCall *call); /* series, point -> percentage */
/* series, point -> a number, text or moment, by the type that it has [, part] */
RV_API int32_t fngrGetDataValue(RVGraphCall *call);
RV_API int32_t fngrObjectAtPointer(RVGraphCall *call); /* -> series, point; the result is an RV_SCRIPT_ELEMENT */
RV_API int32_t fngrResetDataColors(RVGraphCall *call); /* series, point */
/* [file, format, headings [, encoding: 0 ANSI, 1 UTF-16, 2 UTF-8, 3 UTF-16 big-endian]] */
RV_API int32_t fngrSaveAs(RVGraphCall *call);
RV_API int32_t fngrSeriesCount(RVGraphCall *call);
RV_API int32_t fngrSeriesName(RVGraphCall *call);         /* series */
RV_API int32_t fngrSeriesStyleBool(RVGraphCall *call);    /* series name -> whether it is an overlay */
RV_API int32_t fngrSeriesStyleColor(RVGraphCall *call);   /* series name, colour kind -> colour */
RV_API int32_t fngrSeriesStyleFillPat(RVGraphCall *call); /* series name -> pattern */
RV_API int32_t fngrSeriesStyleLine(RVGraphCall *call);    /* series name -> style [, width] */
RV_API int32_t fngrSeriesStyleSymType(RVGraphCall *call); /* series name -> symbol */
RV_API int32_t fngrSetDataPieExplode(RVGraphCall *call);  /* series, point, percentage */
/* series, point, a value of one of the types above [, colour or width] */
RV_API int32_t fngrSetDataStyle(RVGraphCall *call);
RV_API int32_t fngrSetSeriesStyle(RVGraphCall *call); /* the same with a series name; RV_BOOLEAN makes an overlay */

/* Every function takes the report and the name of its graph. It answers 1, or 0 without such a report, and puts into
 * `answer` what was asked for, or 1 for done; -1 refused, RV_ERR_NO_REPORT, or RV_ERR_NO_GRAPH for a graph that wasn't
 * shown yet. Colour kinds are those of RV_SCRIPT_COLOR_KIND. */
#define RV_GRAPH_OF_REPORT RVHandle control, const char16_t *graph
typedef struct RVGraphFunctions {
    int32_t (*Release)(const struct RVGraphFunctions *functions);
    int32_t (*GetCategoryCount)(RV_GRAPH_OF_REPORT, int32_t *answer);
    int32_t (*GetCategoryLabel)(RV_GRAPH_OF_REPORT, int32_t category, const char16_t **text);
    int32_t (*Clipboard)(RV_GRAPH_OF_REPORT, int32_t *answer);
    int32_t (*GetItemCount)(RV_GRAPH_OF_REPORT, const char16_t *series, int32_t *answer);
    int32_t (*FindCategoryKind12)(RV_GRAPH_OF_REPORT, const RVDateTime *date, int32_t *answer);
    int32_t (*FindCategoryKind6)(RV_GRAPH_OF_REPORT, const char16_t *text, int32_t *answer);
    int32_t (*FindCategoryKind4)(RV_GRAPH_OF_REPORT, double number, int32_t *answer);
    int32_t (*GetSeriesNumber)(RV_GRAPH_OF_REPORT, const char16_t *series, int32_t *answer);
    int32_t (*GetData)(RV_GRAPH_OF_REPORT, int32_t series, int32_t item, double *answer);
    int32_t (*GetDataOfKind)(RV_GRAPH_OF_REPORT, int32_t series, int32_t item, int32_t part, double *answer);
    int32_t (*GetDataPieExplode)(RV_GRAPH_OF_REPORT, int32_t series, int32_t item, int32_t *percent, int32_t *answer);
    int32_t (*GetDataStyleColor)(RV_GRAPH_OF_REPORT, int32_t series, int32_t item, int32_t kind, uint32_t *color,
                                 int32_t *answer);
    int32_t (*GetDataStyleLine)(RV_GRAPH_OF_REPORT, int32_t series, int32_t item, int32_t *style, int32_t *width,
                                int32_t *answer);
    int32_t (*GetDataStyleFill)(RV_GRAPH_OF_REPORT, int32_t series, int32_t item, int32_t *pattern, int32_t *answer);
    int32_t (*GetDataStyleSymbol)(RV_GRAPH_OF_REPORT, int32_t series, int32_t item, int32_t *symbol, int32_t *answer);
    int32_t (*GetDataDateTime)(RV_GRAPH_OF_REPORT, int32_t series, int32_t item, int32_t part, RVDateTime *value,
                               int32_t *answer);
    int32_t (*GetDataString)(RV_GRAPH_OF_REPORT, int32_t series, int32_t item, int32_t part, const char16_t **text,
                             int32_t *answer);
    int32_t (*GetDataNumber)(RV_GRAPH_OF_REPORT, int32_t series, int32_t item, int32_t part, double *value,
                             int32_t *answer);
    int32_t (*GetSeriesStyleColor)(RV_GRAPH_OF_REPORT, const char16_t *series, int32_t kind, uint32_t *color,
                                   int32_t *answer);
    int32_t (*GetSeriesStyleLine)(RV_GRAPH_OF_REPORT, const char16_t *series, int32_t *style, int32_t *width,
                                  int32_t *answer);
    int32_t (*GetSeriesStyleFill)(RV_GRAPH_OF_REPORT, const char16_t *series, int32_t *pattern, int32_t *answer);
    int32_t (*GetSeriesStyleSymbol)(RV_GRAPH_OF_REPORT, const char16_t *series, int32_t *symbol, int32_t *answer);
    int32_t (*GetSeriesStyleOverlay)(RV_GRAPH_OF_REPORT, const char16_t *series, int32_t *on, int32_t *answer);
    int32_t (*ObjectAtPointer)(RV_GRAPH_OF_REPORT, int32_t *series, int32_t *item, int32_t *answer);
    int32_t (*Reset)(RV_GRAPH_OF_REPORT, int32_t what, int32_t *answer);
    int32_t (*ResetDataColors)(RV_GRAPH_OF_REPORT, int32_t series, int32_t item, int32_t *answer);
    int32_t (*SaveAs)(RV_GRAPH_OF_REPORT, const char16_t *file, int32_t format, int32_t headings, int32_t encoding,
                      int32_t *answer);
    int32_t (*GetSeriesCount)(RV_GRAPH_OF_REPORT, int32_t *answer);
    int32_t (*GetSeriesName)(RV_GRAPH_OF_REPORT, int32_t series, const char16_t **text);
    int32_t (*SetDataPieExplode)(RV_GRAPH_OF_REPORT, int32_t series, int32_t item, int32_t percent, int32_t *answer);
    int32_t (*SetDataStyleColor)(RV_GRAPH_OF_REPORT, int32_t series, int32_t item, int32_t kind, uint32_t color,
                                 int32_t *answer);
    int32_t (*SetDataStyleLine)(RV_GRAPH_OF_REPORT, int32_t series, int32_t item, int32_t style, int32_t width,
                                int32_t *answer);
    int32_t (*SetDataStyleFill)(RV_GRAPH_OF_REPORT, int32_t series, int32_t item, int32_t pattern, int32_t *answer);
    int32_t (*SetDataStyleSymbol)(RV_GRAPH_OF_REPORT, int32_t series, int32_t item, int32_t symbol, int32_t *answer);
    int32_t (*SetSeriesStyleColor)(RV_GRAPH_OF_REPORT, const char16_t *series, int32_t kind, uint32_t color,
                                   int32_t *answer);
    int32_t (*SetSeriesStyleLine)(RV_GRAPH_OF_REPORT, const char16_t *series, int32_t style, int32_t width,
                                  int32_t *answer);
    int32_t (*SetSeriesStyleFill)(RV_GRAPH_OF_REPORT, const char16_t *series, int32_t pattern, int32_t *answer);
    int32_t (*SetSeriesStyleSymbol)(RV_GRAPH_OF_REPORT, const char16_t *series, int32_t symbol, int32_t *answer);
    int32_t (*SetSeriesStyleOverlay)(RV_GRAPH_OF_REPORT, const char16_t *series, int32_t on, int32_t *answer);
} RVGraphFunctions;
#undef RV_GRAPH_OF_REPORT

/* 1 */
RV_API int32_t CreateGraphFunctions(const RVGraphFunctions **functions);

#ifdef __cplusplus
}
#endif

#endif
