#ifndef ROWVANE_CODES_H
#define ROWVANE_CODES_H

/* The numbers that hosts and the library exchange. They never change. */

/* What calls answer when they can't do their work. 0 and above is success: most answer 0, some RV_DONE. */
enum RVApiResult {
    RV_DONE = 1,
    RV_ERR_ROW = -1, /* no such row */
    RV_ERR_FAILED = -1,
    RV_ERR_COLUMN = -2,             /* no such column */
    RV_ERR_NOTHING_CURRENT = -3,    /* no current row or cell, nothing to act on */
    RV_ERR_NO_COLUMN_OBJECT = -4,   /* nothing shows the column, or it has no such values */
    RV_ERR_HANDLE = -5,             /* no live control, or an argument that makes no sense */
    RV_ERR_NAME = -6,               /* no such name */
    RV_ERR_NULL = -6,               /* the item is null */
    RV_ERR_EXPRESSION = -7,         /* the expression is wrong */
    RV_ERR_BUSY = -7,               /* the database still works */
    RV_ERR_STORAGE = -8,
    RV_ERR_CANCELLED = -9,
    RV_ERR_NO_REPORT = -13,
    RV_ERR_NO_GRAPH = -14,
    RV_ERR_NO_CODE = -15,           /* no such entry among the values of a column */
    RV_ERR_NO_TREE = -16
};

/* Where rows are: shown, deleted and not yet written, or hidden by the filter. */
enum RVBufferCode { RV_PRIMARY = 0, RV_DELETED = 1, RV_FILTERED = 2 };

/* The types of columns and values. */
enum RVValueType {
    RV_TEXT = 1,     /* const char16_t * */
    RV_NUMBER = 2,   /* double */
    RV_DATETIME = 3, /* RVDateTime, also for the next two */
    RV_DATE = 4,
    RV_TIME = 5,
    RV_DECIMAL = 10, /* RVDecimal */
    RV_REAL = 11,    /* float */
    RV_LONG = 12,    /* int32_t */
    RV_ULONG = 13,   /* uint32_t */
    RV_BOOLEAN = 14  /* of functions in expressions */
};

/* Styles of a control, beside those of windows. */
enum RVControlStyle { RV_STYLE_DATA_STORE = 0x400, RV_STYLE_RIGHT_TO_LEFT = 0x800 };

/* Requests to a control, sent with rvSendMessage: wParam, lParam -> answer. Rows count from 1. */
enum RVControlMessage {
    RV_MSG_RELOAD_EDITOR = 1302, /* gives up what the user typed and didn't accept -> 0 */
    /* 1 to show how far the job is, - -> 0, or -1. "rowvane.print.filename" tells where it goes, the other properties
     * rowvane.print.* how. */
    RV_MSG_PRINT = 1303,
    /* 1 to leave the text that is being typed, 1 to keep the rows marked as changed -> 0, -1, or -9 when the owner
     * refused. On a connection of its own the host commits. After -1 its transaction is as it was before: it commits
     * or undoes what it did itself, and the rows are still marked as changed. */
    RV_MSG_UPDATE = 1304,
    RV_MSG_SAVE_AS = 1305, /* an RVSaveAsType, or -, const RVSaveAsRequest * -> rows written, below 0 for a failure */
    RV_MSG_RETRIEVE = 1306,        /* 1 to let messages through, const RVRetrieveArgs * or null -> as rvRetrieve */
    RV_MSG_DELETE_ROW = 1307,      /* -, row, 0 for the current one -> 1 */
    RV_MSG_SORT = 1308,            /* -> 1, or 0 when there is nothing to sort */
    RV_MSG_SET_SORT = 1309,        /* -, const char16_t * "name A, amount D", null to ask people -> 1, or -1 */
    RV_MSG_FILTER = 1310,          /* -> rows that are hidden now */
    RV_MSG_SET_FILTER = 1311,      /* -, const char16_t * expression, empty for none, null to ask -> 0, or -1 */
    RV_MSG_INSERT_ROW = 1312,      /* -, row before which it is put, 0 for the end -> the new row */
    RV_MSG_CURRENT_ROW = 1313,     /* -> row, 0 for none */
    RV_MSG_CURRENT_COLUMN = 1314,  /* 1 for its name in place of its number -> as rvGetCurrentCol */
    /* -, row: goes there and shows it -> the first row that can be seen, 0 for none */
    RV_MSG_GO_TO_ROW = 1315,
    RV_MSG_NEXT_ROW = 1316,        /* the same, without a row, as the next three */
    RV_MSG_PRIOR_ROW = 1317,
    RV_MSG_NEXT_PAGE = 1318,
    RV_MSG_PRIOR_PAGE = 1319,
    RV_MSG_ROW_COUNT = 1320,       /* -> rows that are shown */
    RV_MSG_DELETED_COUNT = 1321,   /* -> rows that wait to be deleted in the database */
    RV_MSG_FILTERED_COUNT = 1322,  /* -> rows that are hidden */
    RV_MSG_MODIFIED_COUNT = 1323,  /* -> rows that wait to be written */
    RV_MSG_FIRST_CELL = 1324,      /* as RV_MSG_GO_TO_ROW, also the next three */
    RV_MSG_FIRST_COLUMN = 1325,
    RV_MSG_LAST_CELL = 1326,
    RV_MSG_LAST_COLUMN = 1327,
    RV_MSG_IMPORT = 1328,          /* -, const RVImportDescriptor *, null: the user is asked -> rows, or below 0 */
    RV_MSG_RESET = 1329,           /* takes all rows out of the control; the database keeps them -> 1 */
    RV_MSG_SET_TAB_ORDER = 1330,   /* column, place in the order of the tab key, 0 for none -> the place before */
    RV_MSG_SELECT_ROW = 1333,      /* 1 or 0 to take it back, row or 0 for all -> 0 */
    RV_MSG_SELECTED_ROW = 1334,    /* -, row -> the first selected row behind it, 0 for none */
    RV_MSG_CLICKED_COLUMN = 1335,  /* -> as rvGetClickedColumn */
    RV_MSG_CLICKED_ROW = 1336,     /* -> as rvGetClickedRow */
    RV_MSG_IS_SELECTED = 1337,     /* -, row -> 1, 0, or -1 for no such row */
    RV_MSG_ACCEPT_TEXT = 1338,     /* takes what the user typed into its item -> 1, or -1 when it was refused */
    RV_MSG_GET_SELECT = 1339,      /* -, char16_t ** that gets the select, for rvStgFree -> 0, or -1 for none */
    RV_MSG_SET_SELECT = 1341,      /* -, const char16_t * select with the same columns -> 1, or -1 */
    RV_MSG_RESELECT_ROW = 1342,    /* -, row to read from the database again -> 1, or -1 */
    RV_MSG_COLUMN_BORDER = 1343,   /* column -> its border, from 0 to 6 */
    RV_MSG_SET_COLUMN_BORDER = 1344, /* column, border -> 0 */
    /* Where x and y of a picture go, in the lower and upper half, and what marks the current row: 0 nothing, 1 a
     * frame, 2 a hand -> 1 */
    RV_MSG_ROW_INDICATOR = 1345,
    RV_MSG_GO_TO_COLUMN = 1348,    /* column -> as RV_MSG_GO_TO_ROW */
    RV_MSG_RESET_TRANSACTION = 1350, /* -, RVTransactionHandle -> 0; as rvResetTrans where the control uses it */
    RV_MSG_CANCEL_PRINT = 1351,    /* ends the running print job -> 1, or -1 when there is none */
    /* 1 to make it when it wasn't shown yet, const char16_t * name of a graph -> its RVGraphHandle (rowvane/graph.h), or 0
     */
    RV_MSG_GRAPH = 1354,
    /* -, const char16_t * name of a column whose values are chosen from another report, or of a report in a composite
     * -> the RVHandle of that report, to give it rows; it ends with the object. 0 for any other name */
    RV_MSG_CHILD_REPORT = 1355,
    /* -, const char16_t * name -> 1 when this report, or one around it, stands in another one under that name */
    RV_MSG_IS_CHILD_NAMED = 1356,
    RV_MSG_TAB_STOPS = 1357,       /* -> columns that the tab key reaches */
    RV_MSG_NESTED_ROW_COUNT = 1358, /* -> rows that were retrieved for the reports inside this one */
    RV_MSG_APPEND_ROWS = 1359,     /* -, const RVPostedRows * -> 0, -10 a value can't be converted, -11 other columns */
    RV_MSG_SET_CALLBACK = 1363,    /* -, RVOwnerCallback -> 0, as DS_SetNotifyFunc */
    RV_MSG_IS_DROP_DOWN = 1365     /* -> 1 for the list of a column in another control */
};

/* What the owner of a control is told. For each event: the bit that asks for it, as word.bit of rvSetEventFlags
 * (without one it is always told); the words of rvGetNotifyArgs; and what rvSetRC may answer. An object is given by
 * its name, null when it has none. Rows count from 1. */
enum RVEvent {
    RV_EVENT_ITEM_CHANGED = 0x100,        /* 1.21: row, object, typed text, column -> 1 refuses the text */
    RV_EVENT_ITEM_ERROR = 0x200,          /* 1.19: row, object, refused text -> 1 stay without a message, 2 accept it
                                             all the same, 3 leave and keep the old value */
    RV_EVENT_RETRIEVE_START = 0x300,      /* 1.0: -> 1 refuses, 2 adds to the rows that are there */
    RV_EVENT_RETRIEVE_END = 0x301,        /* 1.2: rows */
    RV_EVENT_ROW_RETRIEVED = 0x302,       /* 1.1: row, while messages are handled -> 1 ends the retrieve */
    RV_EVENT_UPDATE_START = 0x400,        /* 2.24: -> 1 refuses */
    RV_EVENT_UPDATE_END = 0x401,          /* 2.25: rows inserted, updated, deleted */
    RV_EVENT_DATABASE_ERROR = 0x600,      /* 1.29: code, message, statement, buffer, row -> 1 for no message box */
    RV_EVENT_CELL_CHANGED = 0x700,        /* 1.20: row, object, column of the current cell */
    RV_EVENT_ROW_CHANGED = 0x800,         /* 2.31: the current row, 0 for none */
    RV_EVENT_ROW_CHANGING = 0x802,        /* 2.22: current row, new row -> 1 stays. Who stays when rows come or go above
                                             him isn't told the new number of his record, and neither is anybody whose
                                             people are in no field: rvGetCurrentRowCol knows it */
    RV_EVENT_FOCUS_LOST = 0x905,          /* 1.17 */
    RV_EVENT_FOCUS_GAINED = 0x906,        /* 2.30 */
    RV_EVENT_SQL_PREVIEW = 0x90F,         /* 2.29: 1 retrieve, 2 reselect or 3 update; 1 SELECT, 2 INSERT, 3 DELETE or
                                             4 UPDATE; statement, buffer, row -> 1 fails, 2 leaves it out */
    RV_EVENT_RESIZED = 0x910,             /* 1.3: kind, width, height */
    RV_EVENT_MOVED = 0x911,
    RV_EVENT_PRINT_START = 0x913,         /* 1.8: pages */
    RV_EVENT_PRINT_PAGE = 0x914,          /* 1.9: page, copy -> 1 leaves it out */
    RV_EVENT_PRINT_END = 0x915,           /* 1.11: printed pages */
    RV_EVENT_GRAPH_MADE = 0x918,          /* 1.23: name of the graph, which RV_MSG_GRAPH answers now: it can be changed
                                             before it is shown, while all else is being painted and stays as it is */
    RV_EVENT_CROSSTAB_MESSAGE = 0x922,    /* 1.13: text that tells how far a crosstab is */
    RV_EVENT_TRANSACTION_NEEDED = 0x925,  /* rvSetTrans may bind one now */
    RV_EVENT_WEB_ACTION = 0xC00,          /* 2.21: name of an action that a web page asks for -> 1 refuses */
    RV_EVENT_NODE_EXPANDING = 0xC01,      /* 2.20: row, level, also of the following -> 1 refuses */
    RV_EVENT_NODE_COLLAPSING = 0xC02,     /* 2.19: -> 1 refuses */
    RV_EVENT_NODE_EXPANDED = 0xC03,       /* 2.18 */
    RV_EVENT_NODE_COLLAPSED = 0xC04,      /* 2.17 */
    RV_EVENT_NODE_SELECTING = 0xC05,      /* 2.16: -> 1 refuses */
    RV_EVENT_NODE_SELECTED = 0xC06        /* 2.15 */
};

/* Formats for RV_MSG_SAVE_AS. With a minus sign the columns get headings, where the format has a place. */
enum RVSaveAsType {
    RV_SAVE_EXCEL = 1,
    RV_SAVE_TEXT = 2, /* separated by tabs */
    RV_SAVE_CSV = 3,
    RV_SAVE_SYLK = 4,
    RV_SAVE_WKS = 5,
    RV_SAVE_WK1 = 6,
    RV_SAVE_DIF = 7,
    RV_SAVE_DBASE2 = 8,
    RV_SAVE_DBASE3 = 9,
    RV_SAVE_SQL = 10,
    RV_SAVE_CLIPBOARD = 11, /* without a file */
    RV_SAVE_SNAPSHOT = 12,
    RV_SAVE_METAFILE = 13,
    RV_SAVE_HTML_TABLE = 14,
    RV_SAVE_EXCEL5 = 15,
    RV_SAVE_HTML = 16, /* with graphs after rvModify(control, u"rowvane.htmlgen.rendergraph=yes") */
    RV_SAVE_XML = 17,
    RV_SAVE_XSLFO = 18,
    RV_SAVE_PDF = 19,
    RV_SAVE_EXCEL8 = 20,
    RV_SAVE_ENHANCED_METAFILE = 21
};

/* Where RV_MSG_IMPORT finds rows, joined with the format in which they are. */
enum RVImportFlag {
    RV_IMPORT_CLIPBOARD = 1,
    RV_IMPORT_TEXT = 2,
    RV_IMPORT_NAMED_FILE = 4, /* its ending tells the format */
    RV_IMPORT_FILE = 8,

    RV_IMPORT_TAB_SEPARATED = 0x100,
    RV_IMPORT_DBASE = 0x200,
    RV_IMPORT_XML = 0x400,
    RV_IMPORT_CSV = 0x800,

    RV_IMPORT_HEADINGS = 0x1000 /* the first line of a text may have the names of the columns: then it is no row, and
                                 * each field goes to the column that is called like it */
};

enum RVEncoding { RV_ANSI = 2, RV_UTF8 = 4, RV_UTF16LE = 8, RV_UTF16BE = 9 };

#endif
