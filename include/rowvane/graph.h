#ifndef ROWVANE_GRAPH_H
#define ROWVANE_GRAPH_H

/* Business graphics for programs: graphs of their own numbers, and those that reports show.
 *
 *   A graph is made (BGR_CreateGraph), filled (BGR_CreateSeries, BGR_InsertItem), drawn into pixels of the program
 * (BGR_ShowGraph) and ended (BGR_DestroyGraph). The graph of a report, which RV_MSG_GRAPH answers, belongs to the
 * report: it ends when it is made anew for other rows, and what was changed in it goes with it. rvModify makes changes
 * that last.
 *
 * - Series, categories and points count from 1; 0 as a position stands for the end.
 * - Most functions answer 0 when it is done, 1 when it was so already or a value was brought into its range, and below
 * 0 when it was refused. Questions that answer a value or a text answer 0 or null where there is none.
 * - A handle is checked before every use: that of a graph that is gone answers like a bad argument.
 * - A text that is answered is good until the graph changes or the next text is asked for.
 * - Colours are 0x00bbggrr; 0x20000000 is none. Lines are a style and, from the ninth bit on, a width.
 * - A change is seen when the graph is shown again; its windows do so by themselves. A graph belongs to the thread that
 * made it.
 * - Arguments called `heap` aren't used.
 */

#include "rowvane/rowvane.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct RVGraph *RVGraphHandle;

enum BGRGraphTypes {
    BGR_AREA,
    BGR_BAR,
    BGR_BAR_3D,
    BGR_SOLID_BAR, /* flat bars drawn as bodies */
    BGR_STACKED_BAR,
    BGR_SOLID_STACKED_BAR,
    BGR_COLUMN,
    BGR_COLUMN_3D,
    BGR_SOLID_COLUMN,
    BGR_STACKED_COLUMN,
    BGR_SOLID_STACKED_COLUMN,
    BGR_LINE,
    BGR_PIE,
    BGR_SCATTER,
    BGR_PIE_3D,
    BGR_AREA_3D,
    BGR_LINE_3D
};
enum BGRAxes { BGR_SERIES_AXIS, BGR_CATEGORY_AXIS, BGR_VALUE_AXIS };
enum BGRTexts {
    BGR_TITLE_TEXT = 1,
    BGR_SERIES_AXIS_LABEL,
    BGR_CATEGORY_AXIS_LABEL,
    BGR_VALUE_AXIS_LABEL,
    BGR_SERIES_AXIS_TEXT,
    BGR_CATEGORY_AXIS_TEXT,
    BGR_VALUE_AXIS_TEXT,
    BGR_LEGEND_TEXT,
    BGR_PIE_TEXT
};
/* What lies at a point. */
enum BGRElements {
    BGR_ON_GRAPH,
    BGR_ON_SERIES,
    BGR_ON_ITEM,
    BGR_ON_CATEGORY,
    BGR_ON_TITLE,
    BGR_ON_SERIES_LABEL,
    BGR_ON_CATEGORY_LABEL,
    BGR_ON_VALUE_LABEL,
    BGR_ON_LEGEND,
    BGR_ON_SERIES_AXIS,
    BGR_ON_CATEGORY_AXIS,
    BGR_ON_VALUE_AXIS,
    BGR_ON_PIE_LABEL
};
enum BGRLegends { BGR_NO_LEGEND, BGR_LEGEND_LEFT, BGR_LEGEND_RIGHT, BGR_LEGEND_TOP, BGR_LEGEND_BOTTOM };
enum BGRSorts { BGR_UNSORTED, BGR_ASCENDING, BGR_DESCENDING };
enum BGRDataTypes { BGR_STRING = 1, BGR_NUMBER, BGR_DATETIME, BGR_DATE, BGR_TIME }; /* 0: the usual one */
enum BGRLineStyles { BGR_SOLID, BGR_DASH, BGR_DOT, BGR_DASH_DOT, BGR_DASH_DOT_DOT, BGR_NO_LINE, BGR_LINE_OF_SERIES = 88 };
enum BGRTicks { BGR_NO_TICKS, BGR_TICKS_INSIDE, BGR_TICKS_OUTSIDE, BGR_TICKS_ACROSS };

/* --- Making and ending ---------------------------------------------------------------------------------- */

typedef struct BGRFont {
    int32_t height; /* in pixels; below 0 that of the letters, above 0 that of the line */
    int32_t width;
    int32_t escapement; /* tenths of a degree */
    int32_t orientation;
    int32_t weight; /* 400, bold 700 */
    uint8_t italic, underline, strikeOut, charSet, outPrecision, clipPrecision, quality, pitchAndFamily;
    char16_t face[32];
} BGRFont;

/* How one of the texts looks. */
typedef struct BGRDisplayAttributes {
    uint32_t reserved[2];
    uint32_t color, backColor;
    int32_t fill;
    int32_t autosize;  /* as high as the graph allows; the height of the font is 0 then */
    int32_t alignment; /* 0 left, 1 centred, 2 right */
    BGRFont font;
    const char16_t *format;     /* for numbers and dates */
    const char16_t *expression; /* that makes the text; null leaves it as it is */
} BGRDisplayAttributes;

/* All settings of an axis. */
typedef struct BGRAxisValues {
    const char16_t *label;
    int32_t autoscale;
    double minimum, maximum; /* of numbers, without autoscale */
    double roundTo;
    int32_t majorDivisions, minorDivisions;
    int32_t valueType; /* 0 to 3; kept, but changes nothing */
    int32_t scaleType; /* 0 linear, 1 logarithm to base 10, 2 natural */
    int32_t frame, primaryLine, secondaryLine, majorGridLine, minorGridLine, dropLines, originLine;
    int32_t majorTic, minorTic;
    int32_t shadeBackEdge;
    BGRDisplayAttributes text, labelText;
    int32_t dataType, roundToUnit, labelEveryN;
    RVDateTime minimumDateTime, maximumDateTime;
} BGRAxisValues;

typedef struct BGRGraphDescription {
    int32_t useDefaults; /* 1: all but parent, size and colours stay as in a new graph */
    RVHandle parent;
    int32_t graphType, width, height;
    const char16_t *title;
    uint32_t color, shadeColor, backColor;
    int32_t border, plotNulls, overlap, gap, elevation, rotation, perspective, depth;
    BGRAxisValues seriesAxis, categoryAxis, valueAxis;
    BGRDisplayAttributes reserved, titleText;
    int32_t legend;
    BGRDisplayAttributes legendText;
    int32_t seriesSort, categorySort;
    BGRDisplayAttributes pieText;
} BGRGraphDescription;

/* Null for a size that can't be. Host and parent aren't used. */
RV_API RVGraphHandle BGR_CreateGraph(void *host, void *heap, RVHandle parent, int32_t width, int32_t height);
RV_API RVGraphHandle BGR_ReCreateGraph(void *host, void *heap, const BGRGraphDescription *description);
/* Copies belong to the program, also those of a report's graph. */
RV_API RVGraphHandle BGR_CopyGraph(RVGraphHandle graph);
RV_API RVGraphHandle BGR_CopyGraphAcrossStorage(RVGraphHandle graph, void *host, void *heap);
/* -1 for the graph of a report, too. */
RV_API int32_t BGR_DestroyGraph(RVGraphHandle graph);
/* That this thread made or copied last. */
RV_API RVGraphHandle BGR_GetLastGraph(void);
/* These have nothing to do. 0 */
RV_API int32_t BGR_Init(void *instance);
RV_API int32_t BGR_ForceNoCoprocessor(int32_t value);
RV_API int32_t BGR_DumpStorage(RVGraphHandle graph, int32_t flag);

/* --- Showing -------------------------------------------------------------------------------------------- */

/* Into a part of the device. The graph takes this size. A graph that hasn't changed is only copied. A window of the
 * class "QFGraph", see rvCreateWindow, shows the graph that it gets in place of a control. It tells nobody of clicks: for
 * a graph that people click, take a report with one row, data(1), and fill its graph at RV_EVENT_GRAPH_MADE. */
RV_API int32_t BGR_ShowGraph(RVGraphHandle graph, const RVPixels *device, int32_t x, int32_t y, int32_t width,
                             int32_t height);
/* Draws it again in any case. `reference` isn't used. */
RV_API int32_t BGR_ShowGraphDirect(RVGraphHandle graph, const RVPixels *reference, const RVPixels *device, int32_t x,
                                   int32_t y, int32_t width, int32_t height);
/* Finds out now how it will look. `device` may be null. */
RV_API int32_t BGR_UpdateGraph(RVGraphHandle graph, const RVPixels *device);

/* Puts a picture of it into the clipboard. */
RV_API int32_t BGR_Clipboard(RVGraphHandle graph);

/* What lies at a point of the graph: a BGRElements, series and point, 0 for none. The kind stays as it was where
 * nothing is. */
RV_API int32_t BGR_GetClickedObject(RVGraphHandle graph, const RVPoint *point, int32_t *kind, int32_t *series,
                                    int32_t *item);
/* The same for those who want to change how something looks. */
RV_API int32_t BGR_GetPainterObject(RVGraphHandle graph, const RVPoint *point, int32_t *kind);
/* Inverts the place of a text or an axis, to mark it; the second time takes it back. */
RV_API int32_t BGR_InvertPainterObject(RVGraphHandle graph, const RVPixels *device, int32_t x, int32_t y, int32_t kind);
RV_API const char16_t *BGR_GetClickedObjectTypeName(int32_t kind);

/* --- The graph as a whole ------------------------------------------------------------------------------- */

RV_API int32_t BGR_GetGraphType(RVGraphHandle graph);
/* Takes the usual settings of the type along. */
RV_API int32_t BGR_SetGraphType(RVGraphHandle graph, int32_t type);
RV_API const char16_t *BGR_GetTitle(RVGraphHandle graph);
RV_API int32_t BGR_SetTitle(RVGraphHandle graph, const char16_t *title);
RV_API int32_t BGR_GetLegend(RVGraphHandle graph);
RV_API int32_t BGR_SetLegend(RVGraphHandle graph, int32_t place);
RV_API int32_t BGR_GetBorder(RVGraphHandle graph);
RV_API int32_t BGR_SetBorder(RVGraphHandle graph, int32_t on);
RV_API int32_t BGR_GetStacked(RVGraphHandle graph);
RV_API int32_t BGR_SetStacked(RVGraphHandle graph, int32_t on);
RV_API int32_t BGR_GetXisString(RVGraphHandle graph);
RV_API int32_t BGR_SetXisString(RVGraphHandle graph, int32_t on);
/* Whether lines go on over missing values. 1 */
RV_API int32_t BGR_GetNullDataPlotOption(RVGraphHandle graph);
RV_API int32_t BGR_SetNullDataPlotOption(RVGraphHandle graph, int32_t on);

RV_API int32_t BGR_Get3D(RVGraphHandle graph);
RV_API int32_t BGR_Set3D(RVGraphHandle graph, int32_t on); /* of the 3D types */
RV_API int32_t BGR_Get3DObjects(RVGraphHandle graph);
RV_API int32_t BGR_Set3DObjects(RVGraphHandle graph, int32_t on);
RV_API int32_t BGR_GetElevation(RVGraphHandle graph);
RV_API int32_t BGR_SetElevation(RVGraphHandle graph, int32_t degrees); /* -90 to 90 */
RV_API int32_t BGR_GetRotation(RVGraphHandle graph);
RV_API int32_t BGR_SetRotation(RVGraphHandle graph, int32_t degrees);
RV_API int32_t BGR_GetPerspective(RVGraphHandle graph);
RV_API int32_t BGR_SetPerspective(RVGraphHandle graph, int32_t value); /* 1 to 100 */
RV_API int32_t BGR_GetDepth(RVGraphHandle graph);
RV_API int32_t BGR_SetDepth(RVGraphHandle graph, int32_t percent); /* 10 to 500 */
RV_API int32_t BGR_GetGap(RVGraphHandle graph);
RV_API int32_t BGR_SetGap(RVGraphHandle graph, int32_t percent); /* 0 to 999 */
RV_API int32_t BGR_GetOverlap(RVGraphHandle graph);
RV_API int32_t BGR_SetOverlap(RVGraphHandle graph, int32_t percent); /* of flat bars and columns: 0 to 100 */

RV_API uint32_t BGR_GetColor(RVGraphHandle graph);
RV_API int32_t BGR_SetColor(RVGraphHandle graph, uint32_t color);
RV_API int32_t BGR_SetAllColors(RVGraphHandle graph, uint32_t color);
RV_API uint32_t BGR_GetBkColor(RVGraphHandle graph);
RV_API int32_t BGR_SetBkColor(RVGraphHandle graph, uint32_t color);
RV_API int32_t BGR_SetAllBkColors(RVGraphHandle graph, uint32_t color);
RV_API uint32_t BGR_GetShadeColor(RVGraphHandle graph);
RV_API int32_t BGR_SetShadeColor(RVGraphHandle graph, uint32_t color);
RV_API int32_t BGR_GetFill(RVGraphHandle graph);
RV_API int32_t BGR_SetFill(RVGraphHandle graph, int32_t pattern); /* 0 solid, 1 to 6 a hatch */

/* Texts are BGRTexts. */
RV_API int32_t BGR_GetDisplayAttributes(RVGraphHandle graph, int32_t text, BGRDisplayAttributes *attributes);
RV_API int32_t BGR_SetDisplayAttributes(RVGraphHandle graph, int32_t text, const BGRDisplayAttributes *attributes);
RV_API int32_t BGR_GetFontHeight(RVGraphHandle graph, int32_t text);
RV_API int32_t BGR_SetFontHeight(RVGraphHandle graph, int32_t text, int32_t height);

/* What an axis shows; other types take away what doesn't fit any more. -1 refused, -2 no such axis. */
RV_API int32_t BGR_GetSeriesDataType(RVGraphHandle graph, int32_t *type);
RV_API int32_t BGR_SetSeriesDataType(RVGraphHandle graph, int32_t type);
RV_API int32_t BGR_GetCategoryDataType(RVGraphHandle graph, int32_t *type);
RV_API int32_t BGR_SetCategoryDataType(RVGraphHandle graph, int32_t type);
RV_API int32_t BGR_GetValueDataType(RVGraphHandle graph, int32_t *type);
RV_API int32_t BGR_SetValueDataType(RVGraphHandle graph, int32_t type);
RV_API int32_t BGR_SetAllowDataTypeChange(RVGraphHandle graph, int32_t allow);
/* Whether an axis takes values of a type: 1 or 0. It changes to it when it has to and may. */
RV_API int32_t BGR_ValidItemDataType(RVGraphHandle graph, int32_t axis, int32_t type);
RV_API int32_t BGR_GetSeriesSort(RVGraphHandle graph, int32_t *sort);
/* A series that comes in before others takes over their colours, lines and marks. */
RV_API int32_t BGR_SetSeriesSort(RVGraphHandle graph, int32_t sort);
RV_API int32_t BGR_GetCategorySort(RVGraphHandle graph, int32_t *sort);
RV_API int32_t BGR_SetCategorySort(RVGraphHandle graph, int32_t sort);

/* Takes away 0 everything, 1 the series, 2 points and categories, 3 the points. */
RV_API int32_t BGR_Reset(RVGraphHandle graph, int32_t what);
/* Numbers to look at while there are no others. */
RV_API int32_t BGR_CreateSampleData(RVGraphHandle graph, int32_t threeSeries);
RV_API int32_t BGR_CreateTestData(RVGraphHandle graph);

/* Saves a row for each point: series, category, value. Formats are 1 Excel, 2 text, 3 CSV, 4 SYLK, 5 WKS, 6 WK1, 7 DIF, 8
 * and 9 dBase, 10 SQL, 11 Excel 5, 12 XML, 13 Excel 8, 15 the clipboard. Below 0 `headings` asks for them. Without a
 * name the user is asked. 1, also when the user cancels; -1 */
RV_API int32_t BGR_SaveAs(RVGraphHandle graph, const char16_t *file, int32_t format, int32_t headings, int32_t encoding);
/* Adds such rows. Answers how many there were; below 0 why it ended, after those before: -2 at a value that is missing or
 * that the axis doesn't show, and without such a file (-5 for dBase), -3 and -8 for an unknown format. */
RV_API int32_t BGR_Import(RVGraphHandle graph, const RVImportDescriptor *source);

/* --- Series --------------------------------------------------------------------------------------------- */

/* The number of the series of this name, which is made when there is none. */
RV_API int32_t BGR_CreateSeries(RVGraphHandle graph, const char16_t *name, int32_t position);
RV_API int32_t BGR_DestroySeries(RVGraphHandle graph, int32_t series);
RV_API int32_t BGR_GetSeriesByName(RVGraphHandle graph, const char16_t *name); /* -1 for none */
/* Differs for each series, as long as none is made or ended; null for a bad number. */
RV_API const void *BGR_GetSeriesBySequence(RVGraphHandle graph, int32_t series);
RV_API int32_t BGR_GetSeriesCount(RVGraphHandle graph);
RV_API const char16_t *BGR_GetSeriesName(RVGraphHandle graph, int32_t series);
/* The legend keeps its text: BGR_SetSeriesLabel changes that. */
RV_API int32_t BGR_SetSeriesName(RVGraphHandle graph, int32_t series, const char16_t *name);
/* What people see in place of the name. */
RV_API int32_t BGR_SetSeriesLabel(RVGraphHandle graph, int32_t series, const char16_t *label);

RV_API int32_t BGR_GetSeriesColor(RVGraphHandle graph, int32_t series, uint32_t *color);
RV_API int32_t BGR_SetSeriesColor(RVGraphHandle graph, int32_t series, uint32_t color);
RV_API int32_t BGR_GetSeriesBkColor(RVGraphHandle graph, int32_t series, uint32_t *color);
RV_API int32_t BGR_SetSeriesBkColor(RVGraphHandle graph, int32_t series, uint32_t color);
RV_API int32_t BGR_GetSeriesShadeColor(RVGraphHandle graph, int32_t series, uint32_t *color);
RV_API int32_t BGR_SetSeriesShadeColor(RVGraphHandle graph, int32_t series, uint32_t color);
RV_API int32_t BGR_GetSeriesLineColor(RVGraphHandle graph, int32_t series, uint32_t *color);
RV_API int32_t BGR_SetSeriesLineColor(RVGraphHandle graph, int32_t series, uint32_t color);
RV_API int32_t BGR_GetSeriesFill(RVGraphHandle graph, int32_t series, int32_t *pattern);
RV_API int32_t BGR_SetSeriesFill(RVGraphHandle graph, int32_t series, int32_t pattern);
RV_API int32_t BGR_GetSeriesLineType(RVGraphHandle graph, int32_t series, int32_t *style);
RV_API int32_t BGR_SetSeriesLineType(RVGraphHandle graph, int32_t series, int32_t line);
RV_API int32_t BGR_GetSeriesLineTypeEx(RVGraphHandle graph, int32_t series, int32_t *style, int32_t *width);
RV_API int32_t BGR_SetSeriesLineTypeEx(RVGraphHandle graph, int32_t series, int32_t style, int32_t width);
/* The mark on its points: 0 none, 1 to 13. */
RV_API int32_t BGR_GetSeriesBitmapEnum(RVGraphHandle graph, int32_t series, int32_t *symbol);
RV_API int32_t BGR_SetSeriesBitmapEnum(RVGraphHandle graph, int32_t series, int32_t symbol);
/* Drawn as a line over the others. */
RV_API int32_t BGR_GetSeriesOverlay(RVGraphHandle graph, int32_t series, int32_t *on);
RV_API int32_t BGR_SetSeriesOverlay(RVGraphHandle graph, int32_t series, int32_t on);

/* --- Categories, which all series share ----------------------------------------------------------------- */

RV_API int32_t BGR_GetCategoryCount(RVGraphHandle graph);
RV_API const char16_t *BGR_GetCategoryLabel(RVGraphHandle graph, int32_t category);
/* Answers its number; a category that is there already keeps its place. Functions with ObData take values of any type;
 * one that the axis doesn't show is refused: -2. */
RV_API int32_t BGR_InsertCategory(RVGraphHandle graph, int32_t position, const char16_t *label);
RV_API int32_t BGR_InsertCategoryObData(RVGraphHandle graph, int32_t position, const RVFunctionValue *value);
RV_API int32_t BGR_SetCategoryLabel(RVGraphHandle graph, int32_t category, const char16_t *label);
RV_API int32_t BGR_FindCategory(RVGraphHandle graph, const char16_t *label);
RV_API int32_t BGR_FindCategoryObData(RVGraphHandle graph, const RVFunctionValue *value);
/* With its points. */
RV_API int32_t BGR_DeleteCategory(RVGraphHandle graph, const char16_t *label);
RV_API int32_t BGR_DeleteCategoryObData(RVGraphHandle graph, const RVFunctionValue *value);

/* --- Points --------------------------------------------------------------------------------------------- */

/* Answers the number of the point. With a category the point goes where that stands; it may be null. Where the axis shows
 * other types of values, say moments, a number is refused. */
RV_API int32_t BGR_InsertItem(RVGraphHandle graph, int32_t series, int32_t position, double value,
                              const char16_t *category);
/* A point of a scatter graph: X and Y. */
RV_API int32_t BGR_InsertItemDouble(RVGraphHandle graph, int32_t series, int32_t position, const double *values,
                                    int32_t count);
/* One value, or two: the category and the value. Axes change to other types where they may: that takes away what they
 * showed before. */
RV_API int32_t BGR_InsertItemObData(RVGraphHandle graph, int32_t series, int32_t position,
                                    const RVFunctionValue *values, int32_t count);
RV_API int32_t BGR_SetItem(RVGraphHandle graph, int32_t series, int32_t item, double value, const char16_t *category);
RV_API int32_t BGR_SetItemDouble(RVGraphHandle graph, int32_t series, int32_t item, const double *values,
                                 int32_t count);
RV_API int32_t BGR_SetItemObData(RVGraphHandle graph, int32_t series, int32_t item, const RVFunctionValue *values,
                                 int32_t count);
RV_API int32_t BGR_SetItemNull(RVGraphHandle graph, int32_t series, int32_t item);
RV_API int32_t BGR_DeleteItem(RVGraphHandle graph, int32_t series, int32_t item);

RV_API int32_t BGR_GetItemCount(RVGraphHandle graph, int32_t series); /* -1 without such a series */
RV_API int32_t BGR_ItemIsNull(RVGraphHandle graph, int32_t series, int32_t item);
/* A part of a point: 0 its category, 1 its value, 2 its series. */
RV_API double BGR_GetItemNumber(RVGraphHandle graph, int32_t series, int32_t item, int32_t part);
RV_API const char16_t *BGR_GetItemString(RVGraphHandle graph, int32_t series, int32_t item, int32_t part);
RV_API int32_t BGR_GetItemDateTime(RVGraphHandle graph, int32_t series, int32_t item, int32_t part, RVDateTime *value);

RV_API int32_t BGR_GetItemColor(RVGraphHandle graph, int32_t series, int32_t item, uint32_t *color);
RV_API int32_t BGR_SetItemColor(RVGraphHandle graph, int32_t series, int32_t item, uint32_t color);
RV_API int32_t BGR_GetItemBkColor(RVGraphHandle graph, int32_t series, int32_t item, uint32_t *color);
RV_API int32_t BGR_SetItemBkColor(RVGraphHandle graph, int32_t series, int32_t item, uint32_t color);
RV_API int32_t BGR_GetItemShadeColor(RVGraphHandle graph, int32_t series, int32_t item, uint32_t *color);
RV_API int32_t BGR_SetItemShadeColor(RVGraphHandle graph, int32_t series, int32_t item, uint32_t color);
RV_API int32_t BGR_GetItemFill(RVGraphHandle graph, int32_t series, int32_t item, int32_t *pattern);
RV_API int32_t BGR_SetItemFill(RVGraphHandle graph, int32_t series, int32_t item, int32_t pattern);
/* Those of the series again. */
RV_API int32_t BGR_ResetItemColors(RVGraphHandle graph, int32_t series, int32_t item);
RV_API int32_t BGR_GetItemLineColor(RVGraphHandle graph, int32_t series, int32_t item, uint32_t *color);
RV_API int32_t BGR_SetItemLineColor(RVGraphHandle graph, int32_t series, int32_t item, uint32_t color);
RV_API int32_t BGR_GetItemLineType(RVGraphHandle graph, int32_t series, int32_t item, int32_t *style);
RV_API int32_t BGR_SetItemLineType(RVGraphHandle graph, int32_t series, int32_t item, int32_t line);
RV_API int32_t BGR_GetItemLineTypeEx(RVGraphHandle graph, int32_t series, int32_t item, int32_t *style, int32_t *width);
RV_API int32_t BGR_SetItemLineTypeEx(RVGraphHandle graph, int32_t series, int32_t item, int32_t style, int32_t width);
RV_API int32_t BGR_GetItemBitmapEnum(RVGraphHandle graph, int32_t series, int32_t item, int32_t *symbol);
RV_API int32_t BGR_SetItemBitmapEnum(RVGraphHandle graph, int32_t series, int32_t item, int32_t symbol);
/* How far a slice is pulled out of its pie: 0 to 500 percent of the radius. */
RV_API int32_t BGR_GetItemPieExplodePercent(RVGraphHandle graph, int32_t series, int32_t item, int32_t *percent);
RV_API int32_t BGR_SetItemPieExplodePercent(RVGraphHandle graph, int32_t series, int32_t item, int32_t percent);

/* --- Axes: BGRAxes --------------------------------------------------------------------------------------- */

RV_API int32_t BGR_GetAxisAutoScale(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisAutoScale(RVGraphHandle graph, int32_t axis, int32_t on);
RV_API int32_t BGR_GetAxisDropLines(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisDropLines(RVGraphHandle graph, int32_t axis, int32_t line);
RV_API int32_t BGR_GetAxisFrame(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisFrame(RVGraphHandle graph, int32_t axis, int32_t line);
RV_API int32_t BGR_GetAxisPrimaryLine(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisPrimaryLine(RVGraphHandle graph, int32_t axis, int32_t line);
RV_API int32_t BGR_GetAxisSecondaryLine(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisSecondaryLine(RVGraphHandle graph, int32_t axis, int32_t line);
RV_API int32_t BGR_GetAxisOriginLine(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisOriginLine(RVGraphHandle graph, int32_t axis, int32_t line);
RV_API int32_t BGR_GetAxisMajorGridLine(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisMajorGridLine(RVGraphHandle graph, int32_t axis, int32_t line);
RV_API int32_t BGR_GetAxisMinorGridLine(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisMinorGridLine(RVGraphHandle graph, int32_t axis, int32_t line);
RV_API int32_t BGR_GetAxisMajorTic(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisMajorTic(RVGraphHandle graph, int32_t axis, int32_t ticks);
RV_API int32_t BGR_GetAxisMinorTic(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisMinorTic(RVGraphHandle graph, int32_t axis, int32_t ticks);
RV_API int32_t BGR_GetAxisMajorDivs(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisMajorDivs(RVGraphHandle graph, int32_t axis, int32_t count);
RV_API int32_t BGR_GetAxisMinorDivs(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisMinorDivs(RVGraphHandle graph, int32_t axis, int32_t count);
RV_API int32_t BGR_GetAxisScaleType(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisScaleType(RVGraphHandle graph, int32_t axis, int32_t type);
RV_API int32_t BGR_GetAxisValueType(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisValueType(RVGraphHandle graph, int32_t axis, int32_t type);
RV_API int32_t BGR_GetAxisShadeBackEdge(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisShadeBackEdge(RVGraphHandle graph, int32_t axis, int32_t on);
RV_API int32_t BGR_GetAxisLabelEveryN(RVGraphHandle graph, int32_t axis, int32_t *count);
RV_API int32_t BGR_SetAxisLabelEveryN(RVGraphHandle graph, int32_t axis, int32_t count);
RV_API const char16_t *BGR_GetAxisLabel(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisLabel(RVGraphHandle graph, int32_t axis, const char16_t *label);
RV_API int32_t BGR_GetAxisValues(RVGraphHandle graph, int32_t axis, BGRAxisValues *values);
RV_API int32_t BGR_SetAxisValues(RVGraphHandle graph, int32_t axis, const BGRAxisValues *values);

/* The steps between ticks are a multiple of this, in this unit. */
RV_API double BGR_GetAxisRoundTo(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisRoundTo(RVGraphHandle graph, int32_t axis, double step);
RV_API int32_t BGR_GetAxisRoundToUnit(RVGraphHandle graph, int32_t axis, int32_t *unit);
RV_API int32_t BGR_SetAxisRoundToUnit(RVGraphHandle graph, int32_t axis, int32_t unit);

/* Where an axis without autoscale begins and ends. Below 0 when the bounds would meet or cross; 1 when the axis shows
 * no numbers. */
RV_API double BGR_GetAxisMinVal(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisMinVal(RVGraphHandle graph, int32_t axis, const double *minimum);
RV_API double BGR_GetAxisMaxVal(RVGraphHandle graph, int32_t axis);
RV_API int32_t BGR_SetAxisMaxVal(RVGraphHandle graph, int32_t axis, const double *maximum);
RV_API int32_t BGR_SetAxisMinMaxVal(RVGraphHandle graph, int32_t axis, const double *minimum, const double *maximum);
RV_API int32_t BGR_GetAxisMinValDateTime(RVGraphHandle graph, int32_t axis, RVDateTime *minimum);
RV_API int32_t BGR_SetAxisMinValDateTime(RVGraphHandle graph, int32_t axis, const RVDateTime *minimum);
RV_API int32_t BGR_GetAxisMaxValDateTime(RVGraphHandle graph, int32_t axis, RVDateTime *maximum);
RV_API int32_t BGR_SetAxisMaxValDateTime(RVGraphHandle graph, int32_t axis, const RVDateTime *maximum);
RV_API int32_t BGR_SetAxisMinMaxValDateTime(RVGraphHandle graph, int32_t axis, const RVDateTime *minimum,
                                            const RVDateTime *maximum);
/* Answer `text`, or null for an axis of texts. */
RV_API char16_t *BGR_GetAxisMinValString(RVGraphHandle graph, int32_t axis, char16_t *text, int32_t length);
RV_API char16_t *BGR_GetAxisMaxValString(RVGraphHandle graph, int32_t axis, char16_t *text, int32_t length);
RV_API int32_t BGR_SetAxisMinMaxValString(RVGraphHandle graph, int32_t axis, const char16_t *minimum,
                                          const char16_t *maximum);

/* --- Texts as a report ------------------------------------------------------------------------------------ */

/* The texts of a graph are expressions. They stand as computed fields in a small report, whose one row tells of the first
 * point and of the graph. It is a control without a place on the screen, for rvExprDialog and questions; the graph shows
 * what its expressions are changed to. 0 and the control, -1 */
RV_API int32_t BGR_GetExpressionAnchor(RVGraphHandle graph, RVHandle *control);
/* Puts it into a window and holds it, until it is released or its window ends. The text, a BGRTexts, leaves out columns that
 * say nothing there; 0 for all. */
RV_API int32_t BGR_SetExpressionAnchor(RVGraphHandle graph, RVHandle parent, RVHandle *control);
RV_API int32_t BGR_SetExpressionAnchorEx(RVGraphHandle graph, RVHandle parent, RVHandle *control, int32_t text);
RV_API int32_t BGR_ReleaseExpressionAnchor(RVGraphHandle graph);
/* 0, or 1 while it is held. Otherwise it ends with the graph. */
RV_API int32_t BGR_DestroyExpressionAnchor(RVGraphHandle graph);
/* The column of the field for a BGRTexts; 0 without that report. */
RV_API int32_t BGR_GetExpressionComputeColumnNumber(RVGraphHandle graph, int32_t text);

/* --- Dialogs --------------------------------------------------------------------------------------------- */

typedef struct BGRGraphWindow {
    RVGraphHandle graph;
    void *host;   /* of rvSetHostServices; may be null */
    int32_t axis; /* a BGRAxes, with which BGR_GraphAXDlg begins */
    int32_t text; /* a BGRTexts, with which BGR_GraphTextDlg begins */
} BGRGraphWindow;

/* Let people change type, view, axes and texts of a graph, on pages that show how it will look. The graph changes when
 * they apply it. 1 OK, 0 cancelled, -1 no such graph, axis or text. */
RV_API int32_t BGR_GraphDefDlg(RVHandle parent, const BGRGraphWindow *window);
RV_API int32_t BGR_GraphGalleryDlg(RVHandle parent, const BGRGraphWindow *window);
RV_API int32_t BGR_Graph3DDlg(RVHandle parent, const BGRGraphWindow *window);
RV_API int32_t BGR_GraphAXDlg(RVHandle parent, const BGRGraphWindow *window);
RV_API int32_t BGR_GraphTextDlg(RVHandle parent, const BGRGraphWindow *window);

/* The same pages for a property sheet of the program. */
enum BGRPageNotices {
    BGR_PAGE_SHOWN,  /* people turn to it */
    BGR_PAGE_LEFT,   /* or away from it */
    BGR_PAGE_APPLIES, /* after it was left */
    BGR_PAGE_HELP
};
typedef struct BGRPropertyPage {
    const char16_t *title;
    /* Opens it in a window of the library; null when there is none. It needs 660 x 349 pixels. */
    RVHandle (*open)(const struct BGRPropertyPage *page, RVHandle window, int32_t x, int32_t y);
    /* What the sheet tells an open page: 0 when it wants to stay as it is, since people typed something wrong. */
    int32_t (*tell)(RVHandle page, int32_t notice);
    const void *data;
} BGRPropertyPage;

typedef struct BGRPropertyRequest {
    RVGraphHandle graph;
    void *host;         /* of rvSetHostServices; may be null */
    int32_t startKind;  /* 1 the graph, 2 an axis, 3 a text */
    int32_t startIndex; /* a BGRAxes or BGRTexts */
    /* Filled in: */
    int32_t pageCount, startPage; /* from 0; -1 for no such start */
    const BGRPropertyPage *pages;
    RVGraphHandle workingGraph; /* the copy that people change */
    int32_t applied;            /* 1 after they applied it */
    void *pageSet;
    /* Called after each time; may be null. */
    int32_t (*apply)(void *argument);
    void *applyArgument;
} BGRPropertyRequest;

/* The request has to stay until the pages are given back, which ends the copy. 0, -1 without a request, -2 without a
 * graph */
RV_API int32_t BGR_GetPropertyPages(BGRPropertyRequest *request);
RV_API int32_t BGR_FreePropertyPages(BGRPropertyRequest *request);

#ifdef __cplusplus
}
#endif

#endif
