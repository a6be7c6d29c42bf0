#include "rowvane/control_functions.h"

#include <algorithm>

#include "core/definition/describe_write.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "host/exports/tables/blocks.h"
#include "host/exports/tables/slots.h"
#include "objects/column_gob.h"
#include "platform/text/text.h"
#include "rowvane/documents.h"

// The table of functions for controls, in the order that script interpreters expect.

using namespace rowvane;

namespace {

// Returns "1<tab>name<tab>column" for an object that shows a column, otherwise its kind and name.
int32_t describeObject(const RVGob* object, char16_t* text, int32_t length) {
    if (!object) return RV_ERR_HANDLE;
    std::u16string found = numberText(static_cast<int>(object->kind())) + u'\t' + object->name;
    const bool showsColumn = object->kind() == RVGobKind::Column || object->kind() == RVGobKind::TableBlob;
    if (showsColumn) (found += u'\t') += numberText(object->tableColumn());
    return copyText(found, text, length);
}

int32_t objectText(RVHandle control, const char16_t* name, char16_t* text, int32_t length) {
    return askControl(control, [=](RVInstance& instance) {
        return describeObject(instance.findObject(toLower(textOf(name))), text, length);
    });
}
int32_t columnObjectText(RVHandle control, int32_t column, char16_t* text, int32_t length) {
    return askControl(control, [=](RVInstance& instance) -> int32_t {
        if (column < 1 || column > instance.table->columnCount()) return RV_ERR_COLUMN;
        return describeObject(instance.findColumnObject(column), text, length);
    });
}

int32_t columnNumberOf(RVHandle control) {
    return static_cast<int32_t>(rvGetCurrentCol(control, 0));
}
const char16_t* columnNameOf(RVHandle control) {
    return reinterpret_cast<const char16_t*>(rvGetCurrentCol(control, 1));
}
int32_t columnValue(RVHandle control, int32_t column, int32_t entry, char16_t* text, int32_t length) {
    return rvGetColumnValue(control, column, text, length, entry);
}
int32_t setDecimal(RVHandle control, int32_t row, int32_t column, const char16_t* text, int32_t buffer) {
    ::RVDecimal decimal;
    const int32_t read = rvDecimalFromText(text, &decimal);
    return read < 0 ? int32_t{RV_ERR_HANDLE} : rvSetItem(control, RV_DECIMAL, row, column, buffer, &decimal);
}
int32_t setItemValue(RVHandle control, int32_t type, int32_t row, int32_t column, const void* value) {
    return rvSetItem(control, type, row, column, RV_PRIMARY, value);
}
int32_t deleteRow(RVHandle control, int32_t row, int32_t) {
    return rvDeleteRow(control, row);
}
int32_t insertRow(RVHandle control, int32_t before, int32_t) {
    return rvInsertRow(control, before);
}
int32_t importFile(RVHandle control, int32_t, const ::RVImportDescriptor* source) {
    return rvImportFile(control, source);
}
int32_t applyBlob(RVHandle control, const void* bytes, int64_t length, int32_t) {
    return rvApplyChangeBlob(control, bytes, length);
}
int32_t retrieveRows(RVHandle control, int32_t messages, const ::RVRetrieveArgs* arguments) {
    return rvRetrieve(control, arguments, messages);
}
int32_t printAfterDialog(RVHandle control, int32_t showProgress) {
    constexpr uintptr_t withDialog = 0x10;
    return static_cast<int32_t>(
        rvSendMessage(control, RV_MSG_PRINT, withDialog | uintptr_t{showProgress != 0}, 0));
}
int32_t cancelPrint(RVHandle control) {
    rvPrintCancel(control);
    return 0;
}

// Doesn't call the function if the row doesn't exist.
template <auto function, typename... Arguments>
int32_t drawingSlot(RVHandle control, const char16_t* object, int32_t row, Arguments... arguments,
                    int32_t* answer) {
    if (findControl(control) && row > rvRowCount(control)) return storeIn(answer, RV_ERR_HANDLE), 0;
    return slot<function>(control, object, row, arguments..., answer);
}
// Returns the length of a drawing's ink, or an error.
int32_t inkData(RVHandle control, const char16_t* object, int32_t row, void** bytes) {
    int64_t length = 0;
    const int32_t found = rvInkPicExchangeOut(control, object, row, RV_PART_INK, bytes, &length);
    return found == RV_DONE ? static_cast<int32_t>(length) : found;
}

int32_t findChild(RVHandle control, const char16_t* object, RVHandle* child, RVHandle* window) {
    if (!findControl(control)) return 0;
    const RVHandle found = rvFindChildInstance(control, object);
    const WindowHandle shown = found ? windowOf(found) : WindowHandle();
    storeIn(child, found);
    storeIn(window, shown ? handleOf(shown) : nullptr);
    return 1;
}

// Some functions return either a value or an error. Stores them in separate arguments.
int32_t split(RVHandle control, int32_t found, int32_t* value, int32_t* answer) {
    if (!findControl(control)) return storeIn(answer, RV_ERR_NO_REPORT), 0;
    storeIn(value, std::max(found, 0));
    storeIn(answer, std::min(found, 0));
    return 1;
}
int32_t isNull(RVHandle control, int32_t row, int32_t column, int32_t buffer, int32_t original, int32_t* null,
               int32_t* answer) {
    return split(control, rvIsItemNull(control, row, column, buffer, original), null, answer);
}
int32_t isExpanded(RVHandle control, int32_t row, int32_t level, int32_t* expanded, int32_t* answer) {
    return split(control, rvIsExpanded(control, row, level), expanded, answer);
}
int32_t tabOrder(RVHandle control, const char16_t* object, int32_t* place, int32_t* answer) {
    return split(control, rvGetTabOrder(control, object), place, answer);
}

int32_t scroll(RVHandle control, int32_t request, int32_t row, int32_t* answer) {
    if (!findControl(control)) return storeIn(answer, RV_ERR_NO_REPORT), 0;
    const int32_t first = rvScroll(control, request, row);
    if (first != RV_ERR_HANDLE) storeIn(answer, first);
    return 1;
}

int32_t setLogin(RVHandle control, const char16_t* database, const char16_t* vendor,
                 const char16_t* databasepass, const char16_t* logid, const char16_t* logpass,
                 const char16_t* server, const char16_t* userid, const char16_t* parm, int32_t* answer) {
    if (!findControl(control)) return storeIn(answer, RV_ERR_NO_REPORT), 0;
    rvSetDBdatabase(control, database);
    rvSetDBvendor(control, vendor);
    rvSetDBdatabasepass(control, databasepass);
    rvSetDBlogid(control, logid);
    rvSetDBlogpass(control, logpass);
    rvSetDBserver(control, server);
    rvSetDBuserid(control, userid);
    const int32_t last = rvSetDBparm(control, parm);
    if (parm) storeIn(answer, last);
    return 1;
}

constexpr RVSemanticFunctions functions = {
    .Release = [](const RVSemanticFunctions*) -> int32_t { return 1; },
    .AcceptText = slot<rvAcceptText>,
    .ResetColumnValues = slot<rvResetColumnValues>,
    .Compile =
        [](const char16_t* definition, char16_t* error, RVHandle* control) {
            storeIn(control, rvCompile(definition, error, nullptr, nullptr));
            return int32_t{1};
        },
    .CompileFromResultSet =
        [](RVHandle control, RVResultSet* rows, RVHandle* made, int32_t* answer) {
            storeIn(answer, rvResultSetSyntaxWrite(control, rows, made));
            return int32_t{1};
        },
    .CrosstabDialog = slot<rvCrosstabDLG>,
    .DescribeByWindow = slot<rvDescribe>,
    .Describe = slot<rvDescribe>,
    .Find = slot<rvFind>,
    .FindGroupChange = slot<rvFindGroupChange>,
    .FindRequired = slot<rvFindRequired>,
    .NewResultSet = slot<rvResultSetCreate>,
    .SendResultsToServer = slot<rvResultSetSend>,
    .GetBandUnderMouse = silentSlot<rvGetBandUnderMouse>,
    .GetObjectUnderMouse = silentSlot<rvGetObjectUnderMouse>,
    .FindChildInstance = findChild,
    .GetItemStatus = slot<rvGetItemStatus>,
    .GetNextModifiedByWindow = slot<rvGetNextModifiedRow>,
    .GetNextModified = slot<rvGetNextModifiedRow>,
    .GetSQLSyntax = slot<rvSQLGetSyntax>,
    .GetUpdateStatus =
        [](RVHandle control, int32_t* row, int32_t* buffer) {
            if (!findControl(control)) return int32_t{0};
            storeIn(row, rvUpdateSQLGetRow(control));
            storeIn(buffer, rvUpdateSQLGetQ(control));
            return int32_t{1};
        },
    .WriteChangeBlob = slot<rvWriteChangeBlob>,
    .GroupCalc = slot<rvGroupCalc>,
    .SaveSnapshotToBlob = saveReportBlock,
    .RowToRowId = slot<rvRowToRowId>,
    .RowIdToRow = slot<rvRowIdToRow>,
    .ModifyByWindow = slot<rvModify>,
    .Modify = slot<rvModify>,
    .OleActivate = slot<rvOleActivateItem>,
    .ClearOriginalValues = slot<rvClearOriginalValues>,
    .SetItemStatus = slot<rvSetItemStatus>,
    .Position = slot<rvPosition>,
    .SetSQLSyntax = slot<rvSQLSetSyntax>,
    .ShareData =
        [](RVHandle control, RVHandle secondary, int32_t* answer) {
            return slot<rvShareData>(findControl(secondary) ? control : nullptr, secondary, answer);
        },
    .ShareDataOff = slot<rvShareDataOff>,
    .DBCancel = slot<rvDBCancel>,
    .GetDBError = slot<rvGetDBError>,
    .DeletedCount = slot<rvDeletedCount>,
    .DeleteRow = slot<deleteRow>,
    .DeleteRowDefault = slot<rvDeleteRow>,
    .Filter = silentSlot<rvFilter>,
    .FilteredCount = slot<rvFilteredCount>,
    .GetColumnBorder = slot<rvGetColumnBorder>,
    .GetClickedColumn = slot<rvGetClickedColumn>,
    .GetClickedRow = slot<rvGetClickedRow>,
    .GetColumnByWindow = slot<columnNumberOf>,
    .GetColumn = slot<columnNumberOf>,
    .GetColumnName = slot<columnNameOf>,
    .GetColumnFormat = silentSlot<rvGetColumnFormat>,
    .GetItemValueByWindow = slot<rvGetItemDateTime>,
    .GetItemDateTime = slot<rvGetItemDateTime>,
    .GetItemDecimal = slot<rvGetItemDecimal>,
    .GetItemDouble = slot<rvGetItemDouble>,
    .GetItemStringEx = slot<rvGetItemStringLong>,
    .GetItemStringExByWindow = slot<rvGetItemStringLong>,
    .GetItemText = slot<rvGetItemStringLong>,
    .GetItemFormattedString = slot<rvGetItemFormattedString>,
    .GetRow = slot<rvGetRow>,
    .GetSelectedRow = slot<rvGetSelectedRow>,
    .GetSelectStatement =
        [](RVHandle control, char16_t** select, int32_t* answer) {
            if (!findControl(control)) return storeIn(answer, RV_ERR_NO_REPORT), 0;
            char16_t* found = rvGetSelectStatement(control);
            storeIn(select, found);
            storeIn(answer, found ? 0 : RV_ERR_FAILED);
            return int32_t{1};
        },
    .GetCurrentText = slot<rvGetCurrentText>,
    .GetDBvendor = slot<rvGetDBvendor>,
    .GetDBlogid = slot<rvGetDBlogid>,
    .GetDBlogpass = slot<rvGetDBlogpass>,
    .GetDBserver = slot<rvGetDBserver>,
    .GetDBdatabase = slot<rvGetDBdatabase>,
    .GetDBuserid = slot<rvGetDBuserid>,
    .GetDBdatabasepass = slot<rvGetDBdatabasepass>,
    .GetDBparm = slot<rvGetDBparm>,
    .GetColumnValidation = slot<rvGetColumnValidation>,
    .GetColumnValue = slot<columnValue>,
    .ImportFile = slot<importFile>,
    .InsertRow = slot<insertRow>,
    .InsertRowDefault = slot<rvInsertRow>,
    .IsSelected = slot<rvIsSelected>,
    .GetMessageText = slot<rvGetMessageText>,
    .SetDetailHeight = slot<rvSetDetailHeight>,
    .SetHTMLAction = slot<rvSetHTMLAction>,
    .Print = slot<rvPrint>,
    .PrintWithDialog = slot<printAfterDialog>,
    .PrintCancel = slot<cancelPrint>,
    .RowsMove = slot<rvRowsMove>,
    .RowsDiscardByWindow = slot<rvRowsDiscard>,
    .RowsDiscard = slot<rvRowsDiscard>,
    .ModifiedCount = slot<rvModifiedCount>,
    .RefreshNestedByWindow = slot<rvReset>,
    .RefreshNestedReports = slot<rvReset>,
    .ReselectRow = slot<rvReselectRow>,
    .ResetTrans = slot<rvResetTrans>,
    .Retrieve = slot<retrieveRows>,
    .ResetInk = drawingSlot<rvResetInk>,
    .RowCount = slot<rvRowCount>,
    .SaveAs = slot<rvSaveAs>,
    .SaveAsAscii = slot<rvSaveAsAscii>,
    .SaveAsAsciiEx = slot<rvSaveAsAsciiEx>,
    .InkPicExchangeOut = drawingSlot<rvInkPicExchangeOut, int32_t, void**, int64_t*>,
    .InkPicGetData = drawingSlot<inkData, void**>,
    .InkPicExchangeIn = drawingSlot<rvInkPicExchangeIn, int32_t, const void*, int64_t>,
    .Scroll = scroll,
    .SelectRow = slot<rvSelectRow>,
    .SetColumnBorder = slot<rvSetColumnBorder>,
    .SetColumnByWindow = slot<rvSetColumn>,
    .SetColumn = slot<rvSetColumn>,
    .SetFilter = slot<rvSetFilter>,
    .SetColumnFormat = slot<rvSetColumnFormat>,
    .ApplyChangeBlob = slot<applyBlob>,
    .LoadSnapshotFromBlob = loadReportBlock,
    .LoadSnapshotFromBlobWithWindow = loadReportBlockInWindow,
    .SetItemValue = slot<setItemValue>,
    .SetItem = slot<rvSetItem>,
    .SetItemFromText = slot<rvSetItemFromText>,
    .SetRowByWindow = slot<rvSetRow>,
    .SetRow = slot<rvSetRow>,
    .SetSelectStatement = slot<rvSetSelectStatement>,
    .SetSort = slot<rvSetSort>,
    .SetTabOrder = slot<rvSetTabOrder>,
    .SetCurrentText = slot<rvSetCurrentText>,
    .SetTransFields = setLogin,
    .SetTrans = slot<rvSetTrans>,
    .SetColumnValidation = slot<rvSetColumnValidation>,
    .SetColumnValue = slot<rvSetColumnValue>,
    .Sort = slot<rvSort>,
    .Update = slot<rvUpdate>,
    .SetRowFocusIndicator = slot<rvSetRowFocusIndicator>,
    .SetRowFocusIndicator2 = slot<rvSetRowFocusIndicator2>,
    .IsItemNull = isNull,
    .SetItemNull = slot<rvSetItemNull>,
    .DescribeObject = slot<objectText>,
    .DescribeColumnObject = slot<columnObjectText>,
    .GetTabOrder = tabOrder,
    .SetItemDecimal = slot<setDecimal>,
    .PrintDirect = slot<printAfterDialog>,
    .Expand = slot<rvExpand>,
    .Collapse = slot<rvCollapse>,
    .ExpandAllTreeNodes = slot<rvExpandAllTreeNodes>,
    .CollapseAllTreeNodes = slot<rvCollapseAllTreeNodes>,
    .ExpandTreeNodeRecursive = slot<rvExpandTreeNodeRecursive>,
    .CollapseTreeNodeRecursive = slot<rvCollapseTreeNodeRecursive>,
    .ExpandTreeLevel = slot<rvExpandTreeLevel>,
    .CollapseTreeLevel = slot<rvCollapseTreeLevel>,
    .IsExpanded = isExpanded,
    .SelectTreeNode = slot<rvSelectTreeNode>,
    .DeletingDestructor = [](const RVSemanticFunctions*, int32_t) -> int32_t { return 1; },
};

}  // namespace

const RVSemanticFunctions* CreateSemanticFunctions(void) {
    return &functions;
}
