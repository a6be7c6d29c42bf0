#ifndef ROWVANE_DEFINITION_WALK_H
#define ROWVANE_DEFINITION_WALK_H

/* Reading a compiled definition as C structures: its bands, the objects in them, its columns and its data source.
 *
 *   RVInfoWalker *walker = rvInfoBegin(control);
 *   for (int32_t more = rvInfoRegionFirst(walker, &region); more; more = rvInfoRegionNext(walker, &region))
 *       for (RVInfoObject *object = rvInfoGetFirstObject(walker); object; object = rvInfoGetNextObject(walker))
 *           if (rvInfoGetObjectType(walker, object) == RV_INFO_TEXT) rvInfoText(walker, object, &text);
 *   rvInfoEnd(walker);
 *
 * - The members of the structures have the names of the attributes in definitions, which rvReference explains:
 *   text.font.height is "font.height". Some names contain an underscore instead of a dot, such as height_autosize,
 *   because there is also an attribute "height".
 * - A string contains what the definition says: a value, or a value, a tab and an expression. If an attribute isn't
 *   set, its member is null or 0. The members for an edit style are only set for columns with this style.
 * - Strings and arrays are valid until rvInfoEnd, even if the definition changes. */

#include "rowvane/rowvane.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct RVInfoWalker RVInfoWalker;
typedef struct RVInfoObject RVInfoObject;

/* Begins to read the definition of a control. End with rvInfoEnd.
 *
 * If the columns of a crosstab depend on its rows, this is the definition without the computed columns. Returns null if
 * there is no control. */
RV_API RVInfoWalker *rvInfoBegin(RVHandle control);
RV_API void rvInfoEnd(RVInfoWalker *walker);

/* --- Bands ---------------------------------------------------------------------------------------------- */

enum RVInfoRegionKind {
    RV_REGION_HEADER = 1,
    RV_REGION_DETAIL,
    RV_REGION_SUMMARY,
    RV_REGION_FOOTER,
    RV_REGION_GROUP_HEADER,
    RV_REGION_GROUP_TRAILER,
    RV_REGION_BACKGROUND,
    RV_REGION_FOREGROUND
};

typedef struct RVInfoSortKey {
    const char16_t *expression;
    int32_t descending;
} RVInfoSortKey;

typedef struct RVInfoRegion {
    int32_t height;
    int32_t kind;  /* an RVInfoRegionKind */
    int32_t index; /* the number of a page header, which begins with 0, or of a group, which begins with 1 */
    int32_t byCount;
    const char16_t *const *by; /* the expressions of a group */
    const char16_t *pointer, *color;
    int32_t sortCount;
    const RVInfoSortKey *sort; /* the order of the groups */
    int32_t newpage, resetpagecount, height_autosize, header_suppress;
} RVInfoRegion;

/* Read the first or the next band. They return 1, or 0 if there are no more.
 *
 * The order is: background, page headers, group headers, detail, group trailers from the innermost to the outermost
 * group, summary, footer, foreground. */
RV_API int32_t rvInfoRegionFirst(RVInfoWalker *walker, RVInfoRegion *region);
RV_API int32_t rvInfoRegionNext(RVInfoWalker *walker, RVInfoRegion *region);

/* --- Objects -------------------------------------------------------------------------------------------- */

enum RVInfoKind {
    RV_INFO_BITMAP,
    RV_INFO_COLUMN,
    RV_INFO_COMPUTE,
    RV_INFO_OVAL,
    RV_INFO_LINE,
    RV_INFO_RECT,
    RV_INFO_ROUND_RECT,
    RV_INFO_TEXT,
    RV_INFO_BLOB,
    RV_INFO_GRAPH,
    RV_INFO_CROSSTAB,
    RV_INFO_REPORT,
    RV_INFO_OLE,
    RV_INFO_BUTTON,
    RV_INFO_GROUP_BOX,
    RV_INFO_INKPIC
};

/* Return the first or the next object of the band that was read last, or null if there are no more. */
RV_API RVInfoObject *rvInfoGetFirstObject(RVInfoWalker *walker);
RV_API RVInfoObject *rvInfoGetNextObject(RVInfoWalker *walker);
/* Returns the RVInfoKind of an object, or a negative number if it no longer exists. */
RV_API int32_t rvInfoGetObjectType(RVInfoWalker *walker, const RVInfoObject *object);

typedef struct RVInfoFont {
    const char16_t *height, *width, *weight, *italic, *underline, *strikethrough, *charset, *pitch, *family, *face,
        *orientation, *escapement;
} RVInfoFont;
typedef struct RVInfoBackground {
    const char16_t *mode, *color;
} RVInfoBackground;
typedef struct RVInfoPen {
    const char16_t *style, *width, *color;
} RVInfoPen;
typedef struct RVInfoBrush {
    const char16_t *color, *hatch;
} RVInfoBrush;
typedef struct RVInfoHtml {
    const char16_t *link, *linktarget, *linkargs, *valueishtml, *appendedhtml;
} RVInfoHtml;
/* "slideup": the object moves up if all objects above it, or those directly above it, are lower than designed. */
typedef struct RVInfoSlideUp {
    int32_t allabove, directlyabove;
} RVInfoSlideUp;

typedef struct RVInfoBitmap {
    const char16_t *visible, *name, *filename, *x, *y, *width, *height, *invert, *tag, *pointer, *border;
    RVInfoHtml html;
    int32_t resizeable, moveable, slideleft;
    RVInfoSlideUp slideup;
    int32_t hidesnaked;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} RVInfoBitmap;

typedef struct RVInfoBlob {
    const char16_t *visible, *name, *x, *y, *width, *height, *table, *keyclause;
    const char16_t *dbname; /* of the column */
    const char16_t *template_, *oleclass, *clientname, *tag, *pointer, *border;
    int32_t resizeable, moveable, slideleft;
    RVInfoSlideUp slideup;
    int32_t hidesnaked;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} RVInfoBlob;

typedef struct RVInfoInkpic {
    const char16_t *visible, *name, *x, *y, *width, *height, *table, *keyclause;
    const char16_t *dbname; /* of the column */
    const char16_t *backimage;
    struct {
        int32_t autoerase, backcolor, collectionmode, dynamicrendering, editmode, erasermode, eraserwidth,
            highcontrastink, inkenabled, marginx, marginy, picturesizemode;
    } inkpic;
    int32_t enabled;
    struct {
        int32_t antialiased, ignorepressure, color, height, width, pentip, transparency;
    } ink;
    const char16_t *tag, *pointer, *border;
    int32_t resizeable, moveable, slideleft;
    RVInfoSlideUp slideup;
    int32_t hidesnaked;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} RVInfoInkpic;

typedef struct RVInfoOle {
    const char16_t *visible, *name, *x, *y, *width, *height, *tag, *pointer, *border, *target, *groupby, *clientname;
    int32_t activation, displaytype, contentsallowed, linkupdateoptions, range, isdragtarget;
    int32_t resizeable, moveable, slideleft;
    RVInfoSlideUp slideup;
    int32_t hidesnaked, sizetodisplay;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} RVInfoOle;

typedef struct RVInfoButton {
    const char16_t *visible, *name;
    RVInfoFont font;
    RVInfoBackground background;
    const char16_t *color, *x, *y, *width, *height, *text, *tag, *pointer, *filename, *action, *vtextalign, *htextalign;
    int32_t resizeable, moveable, height_autosize, slideleft;
    RVInfoSlideUp slideup;
    int32_t hidesnaked, defaultpicture, suppresseventprocessing, enabled;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} RVInfoButton;

typedef struct RVInfoText {
    const char16_t *visible, *name;
    RVInfoFont font;
    RVInfoBackground background;
    const char16_t *color, *alignment, *x, *y, *width, *height, *text, *border, *tag, *pointer;
    RVInfoHtml html;
    int32_t resizeable, moveable, height_autosize, slideleft;
    RVInfoSlideUp slideup;
    int32_t hidesnaked;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} RVInfoText;

typedef struct RVInfoGroupBox {
    const char16_t *visible, *name;
    RVInfoFont font;
    RVInfoBackground background;
    const char16_t *color, *x, *y, *width, *height, *text, *border, *tag, *pointer;
    int32_t resizeable, moveable, height_autosize, slideleft;
    RVInfoSlideUp slideup;
    int32_t hidesnaked, righttoleft;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} RVInfoGroupBox;

typedef struct RVInfoCompute {
    const char16_t *visible, *name;
    RVInfoFont font;
    RVInfoBackground background;
    const char16_t *color, *x, *y, *width, *height, *format, *expression, *alignment, *border, *tag, *pointer;
    RVInfoHtml html;
    int32_t valueType; /* the type of the result: RV_TEXT, RV_NUMBER, RV_DATETIME, RV_TIME or RV_DECIMAL */
    int32_t resizeable, moveable, height_autosize, slideleft;
    RVInfoSlideUp slideup;
    int32_t hidesnaked, crosstab_repeat;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} RVInfoCompute;

typedef struct RVInfoLine {
    const char16_t *visible, *name;
    RVInfoPen pen;
    RVInfoBackground background;
    const char16_t *x1, *y1, *x2, *y2, *tag, *pointer;
    int32_t resizeable, moveable, slideleft;
    RVInfoSlideUp slideup;
    int32_t hidesnaked;
} RVInfoLine;

/* Also used for ovals. */
typedef struct RVInfoRect {
    const char16_t *visible, *name;
    RVInfoPen pen;
    RVInfoBrush brush;
    RVInfoBackground background;
    const char16_t *x, *y, *width, *height, *tag, *pointer;
    int32_t resizeable, moveable, slideleft;
    RVInfoSlideUp slideup;
    int32_t hidesnaked;
} RVInfoRect;

typedef struct RVInfoRoundRect {
    const char16_t *visible, *name;
    RVInfoPen pen;
    RVInfoBrush brush;
    RVInfoBackground background;
    const char16_t *x, *y, *width, *height, *ellipsewidth, *ellipseheight, *tag, *pointer;
    int32_t resizeable, moveable, slideleft;
    RVInfoSlideUp slideup;
    int32_t hidesnaked;
} RVInfoRoundRect;

typedef struct RVInfoReport {
    const char16_t *visible, *name, *x, *y, *width, *height, *criteria, *dataobject, *tag, *pointer, *border;
    int32_t argumentCount;
    const char16_t *const *nest_arguments;
    int32_t resizeable, moveable, slideleft;
    RVInfoSlideUp slideup;
    int32_t height_autosize, hidesnaked, newpage, trail_footer;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} RVInfoReport;

enum RVInfoEditStyle {
    RV_STYLE_EDIT = 1,
    RV_STYLE_DROP_DOWN_LIST = 2,
    RV_STYLE_CHECK_BOX = 4,
    RV_STYLE_RADIO_BUTTONS = 8,
    RV_STYLE_DROP_DOWN_REPORT = 16,
    RV_STYLE_EDIT_MASK = 32,
    RV_STYLE_INK_EDIT = 64
};

typedef struct RVInfoColumnObject {
    const char16_t *visible, *name, *format;
    RVInfoFont font;
    RVInfoBackground background;
    const char16_t *color, *width, *height, *x, *y, *alignment, *border, *tag, *pointer;
    RVInfoHtml html;
    int32_t editStyle; /* an RVInfoEditStyle; rvDescribe returns its other settings */
    struct {
        const char16_t *name, *format;
    } edit;
    struct {
        const char16_t *name, *displaycolumn, *datacolumn;
        int32_t percentwidth, lines;
    } ddrv;
    const char16_t *protect;
    int32_t row_in_detail;
    int32_t limit; /* the greatest number of characters that the user can enter, or 0 for no limit */
    int32_t id;    /* the number of the column in the data source */
    int32_t tabsequence, bitmapname;
    int32_t focusRectangle;
    const char16_t *accelerator;
    int32_t resizeable, moveable, height_autosize, slideleft;
    RVInfoSlideUp slideup;
    int32_t hidesnaked;
    struct {
        int32_t required, override_edit;
    } criteria;
    int32_t crosstab_repeat, righttoleft;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
    struct {
        int32_t color, height, width, pentip, transparency, rasteroperation, ignorepressure, fittocurve, antialiased;
    } ink;
    struct {
        const char16_t *factoid;
        int32_t recognitiontimer, inkmode, usemouseforinput, insertastext;
    } inkedit;
    struct {
        const char16_t *mask, *spinrange;
        int32_t ddcal_textcolor, ddcal_titletextcolor, ddcal_trailingtextcolor, ddcal_backcolor, ddcal_titlebackcolor,
            ddcal_alignright;
    } editmask;
} RVInfoColumnObject;

/* The appearance of a text in a graph. */
typedef struct RVInfoDisplay {
    RVInfoFont font;
    const char16_t *backcolor, *textcolor, *alignment, *format, *autosize, *displayexpression;
} RVInfoDisplay;
typedef struct RVInfoAxis {
    const char16_t *autoscale, *displayeverynlabels, *droplines, *frame, *label, *majordivisions, *majorgridline,
        *majortic, *maximumvalue, *minimumvalue, *maxvaldatetime, *minvaldatetime, *minordivisions, *minorgridline,
        *minortic, *originline, *primaryline, *roundto, *roundtounit, *scaletype, *scalevalue, *secondaryline,
        *shadebackedge;
    RVInfoDisplay dispattr, labeldispattr;
} RVInfoAxis;

typedef struct RVInfoGraph {
    const char16_t *visible, *name, *x, *y, *width, *height, *tag, *pointer, *graphtype, *color, *backcolor,
        *shadecolor, *perspective, *rotation, *title;
    RVInfoDisplay title_dispattr, pie_dispattr;
    RVInfoAxis seriesAxis, categoryAxis, valuesAxis; /* the attribute "series.label" is seriesAxis.label */
    const char16_t *series, *series_sort, *category, *category_sort, *values, *spacing, *depth, *elevation,
        *overlappercent, *border, *legend, *plotnulldata;
    RVInfoDisplay legend_dispattr;
    int32_t range;
    int32_t resizeable, moveable, sizetodisplay, slideleft;
    RVInfoSlideUp slideup;
    int32_t hidesnaked;
    int32_t seriesType, categoryType, valuesType; /* see RVInfoCompute.valueType; 0 if there is no expression */
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} RVInfoGraph;

typedef struct RVInfoCrosstab {
    const char16_t *columns, *rows, *values;
    int32_t sourceCount;
    const char16_t *const *sourcenames;
    int32_t crosstabonly;
    int32_t dynamic; /* 1 if the columns depend on the rows */
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} RVInfoCrosstab;

/* Read the attributes of an object. They return 1, or 0 if it has another RVInfoKind or no longer exists. */
RV_API int32_t rvInfoBitmap(RVInfoWalker *walker, const RVInfoObject *object, RVInfoBitmap *info);
RV_API int32_t rvInfoBlob(RVInfoWalker *walker, const RVInfoObject *object, RVInfoBlob *info);
RV_API int32_t rvInfoInkpic(RVInfoWalker *walker, const RVInfoObject *object, RVInfoInkpic *info);
RV_API int32_t rvInfoOle(RVInfoWalker *walker, const RVInfoObject *object, RVInfoOle *info);
RV_API int32_t rvInfoButton(RVInfoWalker *walker, const RVInfoObject *object, RVInfoButton *info);
RV_API int32_t rvInfoText(RVInfoWalker *walker, const RVInfoObject *object, RVInfoText *info);
RV_API int32_t rvInfoGroupBox(RVInfoWalker *walker, const RVInfoObject *object, RVInfoGroupBox *info);
RV_API int32_t rvInfoCompute(RVInfoWalker *walker, const RVInfoObject *object, RVInfoCompute *info);
RV_API int32_t rvInfoLine(RVInfoWalker *walker, const RVInfoObject *object, RVInfoLine *info);
RV_API int32_t rvInfoRect(RVInfoWalker *walker, const RVInfoObject *object, RVInfoRect *info);
RV_API int32_t rvInfoOval(RVInfoWalker *walker, const RVInfoObject *object, RVInfoRect *info);
RV_API int32_t rvInfoRoundRect(RVInfoWalker *walker, const RVInfoObject *object, RVInfoRoundRect *info);
RV_API int32_t rvInfoReport(RVInfoWalker *walker, const RVInfoObject *object, RVInfoReport *info);
RV_API int32_t rvInfoColumn(RVInfoWalker *walker, const RVInfoObject *object, RVInfoColumnObject *info);
RV_API int32_t rvInfoGraph(RVInfoWalker *walker, const RVInfoObject *object, RVInfoGraph *info);
RV_API int32_t rvInfoCrosstab(RVInfoWalker *walker, const RVInfoObject *object, RVInfoCrosstab *info);

/* --- The report ----------------------------------------------------------------------------------------- */

typedef struct RVInfoFile {
    const char16_t *resourceBase, *publishPath;
} RVInfoFile;

/* A field in the document of a rich text report. */
typedef struct RVInfoField {
    const char16_t *name, *format;
    const char16_t *expression; /* of a computed field; null for a column */
    int32_t lineremove, width_autosize, multiline, alignment;
    int32_t width;     /* in pixels */
    int32_t valueType; /* see RVInfoCompute.valueType */
} RVInfoField;

typedef struct RVInfoRowvane {
    int32_t timer_interval, color, rows_per_detail;
    const char16_t *pointer;
    int32_t units, processing;
    struct {
        const char16_t *documentname, *printername;
        int32_t orientation;
        struct {
            int32_t left, right, top, bottom;
        } margin;
        int32_t columns_width, columns;
        struct {
            int32_t size, source;
        } paper;
        int32_t canusedefaultprinter, prompt, buttons;
        struct {
            int32_t buttons, outline;
        } preview;
        int32_t overrideprintjob, cliptext, collate;
    } print;
    const char16_t *ole_client_class, *ole_client_name;
    struct { /* for labels */
        const char16_t *name;
        int32_t width, height, rows, rows_spacing, columns, columns_spacing, topdown, sheet;
        int32_t shape; /* RV_INFO_OVAL, RV_INFO_RECT or RV_INFO_ROUND_RECT */
        int32_t ellipse_height, ellipse_width;
    } label;
    struct {
        int32_t lines, columnmove;
    } grid;
    int32_t row_resize, selected_mouse, htmlrv;
    struct {
        const char16_t *generateCSS, *noWrap, *border, *cellSpacing, *cellPadding, *styleSheet, *width;
    } htmltable;
    struct {
        const char16_t *generateJavaScript, *clientEvents, *clientValidation, *clientComputedFields, *clientFormatting,
            *clientScriptable, *firstOnPage, *pageSize, *selfLink, *selfLinkArgs, *encodeSelfLinkArgs, *objectName,
            *browser, *htmlVersion, *resourceBase, *commonJSFile, *dateJSFile, *numberJSFile, *stringJSFile,
            *userJSFile, *netscapeLayers, *tabIndexBase;
        int32_t pagingMethod;
        const char16_t *generateDDRVFrames;
    } htmlgen;
    struct {
        const char16_t *browser;
    } xhtmlgen;
    struct {
        const char16_t *resourceBase, *publishPath, *sessionSpecific;
    } cssgen;
    struct {
        const char16_t *resourceBase, *publishPath, *inline_;
    } xmlgen;
    RVInfoFile xsltgen, jsgen;
    struct {
        int32_t trace;
        const char16_t *tracefile;
    } import_xml;
    struct {                                      /* for rich text */
        const char16_t *detail, *header, *footer; /* the documents of its bands */
        int32_t fieldCount;
        const RVInfoField *fields;
        int32_t headerfooter, wordwrap, returnsvisible, spacesvisible, tabsvisible, inputfieldsvisible, pictureframe,
            inputfieldnamesvisible, popmenu, toolbar, tabbar, rulerbar, readonly;
        int32_t inputfieldbackcolor, backcolor;
        const char16_t *initialfile;
    } richtext;
    int32_t hidegrayline;
} RVInfoRowvane;

/* A level of a tree. The first one is the outermost. */
typedef struct RVInfoTreeLevel {
    const char16_t *expandedtreenodeiconname, *collapsedtreenodeIconname, *expandedtreenodeicontranscolor,
        *collapsedtreenodeicontranscolor;
} RVInfoTreeLevel;
typedef struct RVInfoTree {
    int32_t levelCount;
    int32_t showconnectlines, showleafnodeconnectLines, indent, showtreenodeicon;
    const RVInfoTreeLevel *levels;
    int32_t defaultexpandtolevel, stateiconalignmode, selectnodebymouse, rtollayout;
} RVInfoTree;

/* Reads the attributes of the report. Returns 1, or 0 if the control no longer exists. */
RV_API int32_t rvInfoRowvane(RVInfoWalker *walker, RVInfoRowvane *info);
/* Reads the attributes of a tree. Returns 1, or 0 if the report isn't a tree or no longer exists. */
RV_API int32_t rvInfoTree(RVInfoWalker *walker, RVInfoTree *info);

/* --- The data source ------------------------------------------------------------------------------------ */

/* A column of the data source. */
typedef struct RVInfoColumn {
    const char16_t *name, *dbname, *validation, *validationmsg, *values, *compute, *initial;
    int32_t length; /* the greatest number of characters of a string; otherwise the size of a value in bytes */
    int32_t number;
    int32_t type; /* an RVValueType, 6 for a timestamp */
    int32_t key, update, criteria_dialog, identity, updatewhereclause;
    int32_t decimals;
    int32_t binaryhex;
} RVInfoColumn;

/* Read the first or the next column. They return 1, or 0 if there are no more. Columns after the first BLOB aren't
 * returned. */
RV_API int32_t rvInfoGetFirstColumn(RVInfoWalker *walker, RVInfoColumn *info);
RV_API int32_t rvInfoGetNextColumn(RVInfoWalker *walker, RVInfoColumn *info);

/* An argument, which the SELECT statement contains as ":name". */
typedef struct RVInfoArgument {
    const char16_t *name;
    int32_t type; /* an RVValueType */
    int32_t list; /* 1 for a list of values */
} RVInfoArgument;
/* A stored procedure that saves rows. */
typedef struct RVInfoMethodArgument {
    const char16_t *name;
    const char16_t *value; /* the column or expression that is passed */
    int32_t isOutput;      /* 1 if the procedure returns a value in it */
} RVInfoMethodArgument;
typedef struct RVInfoMethod {
    const char16_t *name; /* null if SQL statements save the rows */
    int32_t argumentCount;
    const RVInfoMethodArgument *arguments;
} RVInfoMethod;

typedef struct RVInfoTable {
    int32_t sortCount;
    const RVInfoSortKey *sort;
    int32_t argumentCount;
    const RVInfoArgument *arguments;
    const char16_t *updatetable, *filter, *retrieve, *language;
    const char16_t *data; /* the rows in the definition, as the statement "data(…)", or null */
    int32_t columnCount;
    int32_t kind; /* 2 for a SELECT, 3 for a stored procedure, 4 for rows from the host program, otherwise 1 */
    int32_t updatewhere, updatekeyinplace;
    int32_t canUpdate; /* 1 if there are key columns and a table to update */
    int32_t retrieve_asneeded;
    int32_t isInMemory; /* 0 if the rows are stored on disk ("data.storage=disk") */
    int32_t crosstabCount;
    const char16_t *const *crosstabdata;
    RVInfoMethod insert_method, delete_method, update_method;
} RVInfoTable;

/* Reads the data source. Returns 1, or 0 if the control no longer exists. */
RV_API int32_t rvInfoTable(RVInfoWalker *walker, RVInfoTable *info);
/* Returns the columns that don't show repeated values, separated by tabs, or null if there are none. The string is
 * valid until rvInfoEnd. */
RV_API const char16_t *rvInfoSparse(RVInfoWalker *walker);

/* --- Expressions and statements ------------------------------------------------------------------------- */

/* A column to which an expression can refer. */
typedef struct RVInfoName {
    const char16_t *name;
    int32_t type; /* an RVValueType */
} RVInfoName;

/* Check an expression: rvInfoVerifyCompute for a computed field, rvInfoVerifyFilter for a filter. `columns` contains
 * the `count` columns to which it can refer.
 *
 * They return 1, or 0 if the expression contains an error; `error` receives the reason. */
RV_API int32_t rvInfoVerifyCompute(const char16_t *expression, const RVInfoName *columns, int32_t count,
                                   char16_t *error);
RV_API int32_t rvInfoVerifyFilter(const char16_t *expression, const RVInfoName *columns, int32_t count,
                                  char16_t *error);
/* Checks a list of expressions with commas between them, and returns them with tabs between them. The caller frees the
 * string with rvStgFree.
 *
 * Returns null if the list contains an error; `error` receives the reason. */
RV_API char16_t *rvInfoVerifyStmt(const char16_t *expressions, const RVInfoName *columns, int32_t count,
                                  char16_t *error);

/* The rows to which functions such as "sum" refer. */
enum RVFunctionScope {
    RV_SCOPE_ALL = 0,
    /* A positive number is the level of a group. */
    RV_SCOPE_PAGE = -2,
    RV_SCOPE_CROSSTAB = -3
};
/* Returns templates for all functions that expressions can use, with tabs between them, for example u"sum( #x for all
 * )". `scope` is an RVFunctionScope. The caller frees the string with rvStgFree. */
RV_API char16_t *rvInfoFunctions(int32_t scope);

/* Returns what a report in a library refers to, with tabs between the names: pictures, reports (with the extension
 * ".rvo"), and functions of the host program
 * (".fun"). The string is empty if there is no such report. The caller frees it with rvStgFree. */
RV_API char16_t *rvInfoResourceNames(const char16_t *library, const char16_t *entry);

/* What `unused` receives in rvDefaultArgs. */
enum RVUnusedArgument {
    /* 0 or a positive number is the index of the first argument that the statement doesn't contain. */
    RV_ARGUMENTS_ALL_USED = -1,
    RV_ARGUMENTS_UNKNOWN_NAME = -2 /* the statement contains a name that isn't in `arguments` */
};
/* Replaces each ":name" in a statement by a constant, so that a database can describe its result.
 *
 * `unused` receives an RVUnusedArgument, and may be null. Returns the statement, which the caller frees with rvStgFree,
 * or null if it contains an unknown name. */
RV_API char16_t *rvDefaultArgs(const char16_t *statement, const RVInfoArgument *arguments, int32_t count,
                               int32_t *unused);

#ifdef __cplusplus
}
#endif
#endif
