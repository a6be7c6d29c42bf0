#ifndef ROWVANE_GRAPH_FUNCTIONS_H
#define ROWVANE_GRAPH_FUNCTIONS_H

/* Graph functions for script engines. C programs use those in rowvane/graph.h.
 *
 * There are two forms: functions that begin with "fngr" receive the arguments as the script has passed them.
 * CreateGraphFunctions returns a table of functions for the graphs of reports. */

#include "rowvane/graph.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Types of script values that RVValueType doesn't contain. The value is in RVFunctionValue.number. */
enum RVScriptTypes {
    RV_SCRIPT_FILL = 0x4019,
    RV_SCRIPT_COLOR_KIND = 0x401F, /* 0 for foreground, 1 background, 2 shade, 3 line */
    RV_SCRIPT_ELEMENT = 0x4023,    /* BGRElements */
    RV_SCRIPT_SYMBOL = 0x4029,
    RV_SCRIPT_LINE = 0x403C, /* BGRLineStyles */
    RV_SCRIPT_SAVE_AS = 0x4057
};

typedef struct RVGraphCall {
    /* The object whose function the script calls. This is either a report: the first argument is the name of a graph in
     * it. Or it is a graph with the window that shows it. The other members are null. */
    RVHandle control;
    RVGraphHandle graph;
    RVHandle window;
    /* The arguments of the script. Functions write results into arguments that the script has passed by reference. The
     * type of a null is 0. */
    RVFunctionValue *arguments;
    int32_t count;
    int32_t valueFirst;   /* 1 if the value of a point comes before its category, 0 if the category comes first */
    int32_t isRestricted; /* 1 if the script may not read or write files */
    /* Called if the arguments are invalid. Can be null. */
    void (*raiseError)(struct RVGraphCall *call, int32_t number, const char16_t *text);
    /* The result of the function. Integers are RV_LONG. It is null if an argument is null. */
    RVFunctionValue result;
} RVGraphCall;

/* The comments list the arguments of the script. Those after "->" receive a result; those in brackets are optional.
 *
 * All functions return 1, or 0 if they have called raiseError. `result` is 1 if the function succeeded, or the number
 * of the series, category or point that was created or found. It is negative if the function failed. */

/* Functions for graphs that don't belong to a report: */
RV_API int32_t fngrAddCategory(RVGraphCall *call);    /* value */
RV_API int32_t fngrAddData(RVGraphCall *call);        /* series, value [, value] */
RV_API int32_t fngrAddSeries(RVGraphCall *call);      /* name */
RV_API int32_t fngrDeleteCategory(RVGraphCall *call); /* value */
RV_API int32_t fngrDeleteData(RVGraphCall *call);     /* series, point */
RV_API int32_t fngrDeleteSeries(RVGraphCall *call);   /* name */
/* [format] [, first row, last row, first column]. The format is an RV_SCRIPT_SAVE_AS: 1 for text, 2 CSV, 7 or 8 dBase,
 * 15 XML. `result` is that of BGR_Import. */
RV_API int32_t fngrImportClipboard(RVGraphCall *call);
RV_API int32_t fngrImportFile(RVGraphCall *call);     /* [format,] file [, first row, last row, first column] */
RV_API int32_t fngrImportString(RVGraphCall *call);   /* [format,] string [, first row, last row, first column] */
RV_API int32_t fngrInsertCategory(RVGraphCall *call); /* value, position */
RV_API int32_t fngrInsertData(RVGraphCall *call);     /* series, position, value [, value] */
RV_API int32_t fngrInsertSeries(RVGraphCall *call);   /* name, position */
RV_API int32_t fngrModifyData(RVGraphCall *call);     /* series, point, value [, value] */
RV_API int32_t fngrReset(RVGraphCall *call);          /* what: see BGR_Reset */
/* Functions for all graphs. For a graph in a report, its name comes before the other arguments: */
RV_API int32_t fngrCategoryCount(RVGraphCall *call);
RV_API int32_t fngrCategoryName(RVGraphCall *call); /* category */
RV_API int32_t fngrClipboard(RVGraphCall *call);
RV_API int32_t fngrDataCount(RVGraphCall *call);         /* series name */
RV_API int32_t fngrDataStyleColor(RVGraphCall *call);    /* series, point, color kind -> color */
RV_API int32_t fngrDataStyleFillPat(RVGraphCall *call);  /* series, point -> pattern */
RV_API int32_t fngrDataStyleLine(RVGraphCall *call);     /* series, point -> style [, width] */
RV_API int32_t fngrDataStyleSymType(RVGraphCall *call);  /* series, point -> symbol */
RV_API int32_t fngrFindCategory(RVGraphCall *call);      /* value */
RV_API int32_t fngrFindSeries(RVGraphCall *call);        /* name */
RV_API int32_t fngrGetData(RVGraphCall *call);           /* series, point [, part: see BGR_GetItemNumber] */
RV_API int32_t fngrGetDataPieExplode(RVGraphCall *call); /* series, point -> percentage */
/* series, point -> a number, string or date, depending on the type of the argument [, part] */
RV_API int32_t fngrGetDataValue(RVGraphCall *call);
RV_API int32_t fngrObjectAtPointer(RVGraphCall *call); /* -> series, point; the result is an RV_SCRIPT_ELEMENT */
RV_API int32_t fngrResetDataColors(RVGraphCall *call); /* series, point */
/* [file, format, headings [, encoding]]. The encoding is 0 for ANSI, 1 for UTF-16, 2 for UTF-8, 3 for UTF-16
 * big-endian. */
RV_API int32_t fngrSaveAs(RVGraphCall *call);
RV_API int32_t fngrSeriesCount(RVGraphCall *call);
RV_API int32_t fngrSeriesName(RVGraphCall *call);         /* series */
RV_API int32_t fngrSeriesStyleBool(RVGraphCall *call);    /* series name -> true if it is an overlay */
RV_API int32_t fngrSeriesStyleColor(RVGraphCall *call);   /* series name, color kind -> color */
RV_API int32_t fngrSeriesStyleFillPat(RVGraphCall *call); /* series name -> pattern */
RV_API int32_t fngrSeriesStyleLine(RVGraphCall *call);    /* series name -> style [, width] */
RV_API int32_t fngrSeriesStyleSymType(RVGraphCall *call); /* series name -> symbol */
RV_API int32_t fngrSetDataPieExplode(RVGraphCall *call);  /* series, point, percentage */
/* series, point, a value of an RVScriptTypes [, color or width] */
RV_API int32_t fngrSetDataStyle(RVGraphCall *call);
RV_API int32_t fngrSetSeriesStyle(
    RVGraphCall *call); /* series name, a value of an RVScriptTypes, or true for an overlay [, color or width] */

/* Functions for the graphs of reports. `graph` is the name of the graph. `kind` of a color is that of
 * RV_SCRIPT_COLOR_KIND.
 *
 * All functions return 1, or 0 if there is no such report. `answer` receives the result, or 1 if the function
 * succeeded. It receives RV_ERR_FAILED if it failed, RV_ERR_NO_REPORT if there is no such report, or RV_ERR_NO_GRAPH if
 * there is no such graph, or it hasn't been shown yet. */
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

/* Gets the table of functions. Don't free it. Returns 1. */
RV_API int32_t CreateGraphFunctions(const RVGraphFunctions **functions);

#ifdef __cplusplus
}
#endif

#endif
