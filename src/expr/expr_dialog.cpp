#include "expr/expr_dialog.h"

#include "core/control_dialog.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "core/show_help.h"
#include "expr/compile.h"
#include "expr/function_table.h"
#include "platform/text/message_format.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"
#include "platform/window/user_interface.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

constexpr std::u16string_view contextProperty = u"CMPDILOG";

enum ButtonId : int { Accept = 1, Cancel = 2 };

// The dialogs have the same controls with different ids. Buttons for operators insert their text.
struct Layout {
    int number;
    int expression, columns, functions, verify, help, firstOperator, lastOperator;
    int validMessage;
};
constexpr Layout expressionLayout{.number = 18,
                                  .expression = 110,
                                  .columns = 112,
                                  .functions = 113,
                                  .verify = 111,
                                  .help = 122,
                                  .firstOperator = 114,
                                  .lastOperator = 119,
                                  .validMessage = text_id::ExpressionValid};
constexpr Layout filterLayout{.number = 7,
                              .expression = 103,
                              .columns = 106,
                              .functions = 105,
                              .verify = 104,
                              .help = 114,
                              .firstOperator = 107,
                              .lastOperator = 113,
                              .validMessage = text_id::FilterValid};

struct RVExprDialogContext {
    RVInstance& instance;
    const Layout& layout;
    std::u16string title;
    std::optional<std::u16string> text;
    bool emptyAllowed;
    RootKind kind;  // Boolean for a condition, otherwise Any

    bool isFilter() const { return &layout == &filterLayout; }
};

void addItem(WindowHandle list, const std::u16string& text, int data) {
    LResult item = sendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LParam>(text.c_str()));
    sendMessage(list, LB_SETITEMDATA, static_cast<WParam>(item), data);
}

// A column without a name is shown by its number and its name in the database.
std::u16string columnText(const RVColumnDef& column, int number) {
    if (!column.name.empty()) return column.name;
    std::size_t end = column.databaseName.rfind(u'.');
    if (end == column.databaseName.npos) end = column.databaseName.rfind(u')');
    return formatText(u"#%d=%s", {number, column.databaseName.substr(end + 1)});
}

void rvExprDlgInit(WindowHandle dialog, const RVExprDialogContext& context) {
    const Layout& layout = context.layout;
    if (context.text) setWindowText(childWithId(dialog, layout.expression), *context.text);
    if (!context.title.empty()) setWindowText(dialog, context.title);
    if (context.instance.help.file.empty()) showWindow(childWithId(dialog, layout.help), false);
    if (const RVTableBlock* table = context.instance.table.get()) {
        for (int number = 1; number <= table->columnCount(); ++number) {
            const RVColumnDef& column = table->column(number);
            if (!column.compute && !column.destroyed && column.type != RVColumnType::Blob)
                addItem(childWithId(dialog, layout.columns), columnText(column, number), number);
        }
    }
    for (auto& function : functionTemplates(allRows))
        addItem(childWithId(dialog, layout.functions), function, 0);
}

void showMessage(WindowHandle dialog, const RVExprDialogContext& context, int message) {
    showMessageBox(
        {dialog, stringOrNotice(message), messageCaption(context.instance), MessageBox::exclamation});
}

// Returns whether the expression is valid, and stores it in `result`. `result` stays empty if an empty text
// is allowed.
bool rvExprDlgCheck(WindowHandle dialog, const RVExprDialogContext& context,
                    std::optional<std::u16string>& result, bool verifyOnly) {
    result.reset();
    std::u16string text = windowText(childWithId(dialog, context.layout.expression));
    if (trimSpace(text).empty()) {
        if (context.emptyAllowed && verifyOnly) showMessage(dialog, context, context.layout.validMessage);
        if (!context.emptyAllowed) showMessage(dialog, context, text_id::NullExpressionNotValid);
        return context.emptyAllowed;
    }
    const RVAttribute compiled = rvExprCompileReport(context.instance, text, context.kind);
    if (!compiled) return false;
    if (context.isFilter() && compiled->tree && rvExprHasAggregate(*compiled->tree)) {
        showMessage(dialog, context, text_id::ExpressionHasAggregate);
        return false;
    }
    if (verifyOnly) {
        showMessage(dialog, context, context.layout.validMessage);
    } else {
        result = std::move(text);
    }
    return true;
}

// Returns the part of an inserted text that the user will replace: the number of a column, or the text in
// parentheses.
std::u16string_view partToReplace(std::u16string_view text) {
    std::size_t start = text.find(u'#');
    std::size_t end = text.npos;
    if (start != text.npos) {
        for (char16_t stop : {u' ', u',', u')'})
            if (end == text.npos) end = text.find(stop, start);
    } else if (start = text.find(u'('); start != text.npos) {
        end = text.find(u')', ++start);
    }
    return end == text.npos ? text.substr(0, 0) : text.substr(start, end - start);
}

void rvExprDlgInsertText(WindowHandle dialog, const RVExprDialogContext& context,
                         const std::u16string& text) {
    WindowHandle edit = childWithId(dialog, context.layout.expression);
    std::uint32_t caret = 0;
    sendMessage(edit, EM_GETSEL, reinterpret_cast<WParam>(&caret));
    sendMessage(edit, EM_REPLACESEL, 0, reinterpret_cast<LParam>(text.c_str()));
    std::u16string_view part = partToReplace(text);
    if (!part.empty()) {
        std::size_t start = caret + static_cast<std::size_t>(part.data() - text.data());
        sendMessage(edit, EM_SETSEL, start, static_cast<LParam>(start + part.size()));
        sendMessage(edit, EM_SCROLLCARET);
    }
    setFocus(edit);
}

// Returns whether an expression can refer to a column by its name. Otherwise, the name is invalid there or
// has another meaning, such as "E-Mail".
bool isReadAsColumn(RVInstance& instance, const std::u16string& name, int column) {
    const RVAttribute named = rvExprCompile(instance, name, RootKind::Any, Split::Whole);
    const RVAttribute meant = rvExprFromColumn(instance, column);
    return named && named->tree && meant && meant->tree && rvExprEqual(*named->tree, *meant->tree);
}

void insertChosen(WindowHandle dialog, const RVExprDialogContext& context, int listId) {
    WindowHandle list = childWithId(dialog, listId);
    LResult item = sendMessage(list, LB_GETCURSEL);
    if (item < 0) return;
    auto index = static_cast<WParam>(item);
    std::u16string text(static_cast<std::size_t>(sendMessage(list, LB_GETTEXTLEN, index)) + 1, u'\0');
    sendMessage(list, LB_GETTEXT, index, reinterpret_cast<LParam>(text.data()));
    text.pop_back();
    if (listId == context.layout.columns) {
        auto number = static_cast<int>(sendMessage(list, LB_GETITEMDATA, index));
        const std::u16string& name = context.instance.table->column(number).name;
        text = isReadAsColumn(context.instance, name, number) ? formatText(u" %s ", {name})
                                                              : formatText(u" #%d ", {number});
    }
    sendMessage(list, LB_SETCURSEL, static_cast<WParam>(-1));
    rvExprDlgInsertText(dialog, context, text);
}

void command(WindowHandle dialog, RVExprDialogContext& context, int id, unsigned notification) {
    const Layout& layout = context.layout;
    std::optional<std::u16string> text;
    // After an error message, the focus returns to the text.
    const auto goOnWriting = [&] { setFocus(childWithId(dialog, layout.expression)); };
    if (id == Accept) {
        if (!rvExprDlgCheck(dialog, context, text, false)) {
            messageBeep();
            return goOnWriting();
        }
        context.text = std::move(text);
        endDialog(dialog, 1);
    } else if (id == Cancel) {
        endDialog(dialog, 0);
    } else if (id == layout.verify) {
        rvExprDlgCheck(dialog, context, text, true);
        goOnWriting();
    } else if (id == layout.columns || id == layout.functions) {
        if (notification == LBN_SELCHANGE) insertChosen(dialog, context, id);
    } else if (id == layout.help) {
        const HelpSettings& help = context.instance.help;
        rvShowHelp(context.instance, context.isFilter() ? help.setFilter : help.setSortExpression);
    } else if (id >= layout.firstOperator && id <= layout.lastOperator) {
        rvExprDlgInsertText(dialog, context, formatText(u" %s ", {windowText(childWithId(dialog, id))}));
    }
}

LResult rvModifyExprDlgProc(WindowHandle dialog, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_INITDIALOG) {
        setWindowProperty(dialog, contextProperty, static_cast<std::uintptr_t>(lParam));
        rvExprDlgInit(dialog, *reinterpret_cast<RVExprDialogContext*>(lParam));
        return 1;
    }
    if (message != WM_COMMAND) return 0;
    auto* context = reinterpret_cast<RVExprDialogContext*>(windowProperty(dialog, contextProperty));
    if (context) command(dialog, *context, lowWord(wParam), static_cast<unsigned>(highWord(wParam)));
    return 1;
}

int run(RVExprDialogContext context, WindowHandle owner, std::optional<std::u16string>& text) {
    if (context.instance.noUserPrompt) return 0;
    int answer = controlDialog(context.instance, context.layout.number, owner, rvModifyExprDlgProc, &context);
    if (answer > 0) text = std::move(context.text);
    return std::max(answer, 0);
}

}  // namespace

int rvExprDialogRun(RVInstance& instance, WindowHandle owner, std::u16string_view title,
                    std::optional<std::u16string>& text, EmptyExpression empty) {
    return run({instance, expressionLayout, std::u16string(title), text, empty == EmptyExpression::Allowed,
                RootKind::Any},
               owner, text);
}

int rvValidationExprDialogRun(RVInstance& instance, WindowHandle owner, std::u16string_view title,
                              std::optional<std::u16string>& text, EmptyExpression empty) {
    return run({instance, expressionLayout, std::u16string(title), text, empty == EmptyExpression::Allowed,
                RootKind::Boolean},
               owner, text);
}

std::optional<std::u16string> rvFilterDialogRun(RVInstance& instance) {
    const RVAttribute& filter = instance.table->source.filter;
    std::optional<std::u16string> text;
    if (filter) text = filter->source;
    const int answer =
        run({instance, filterLayout, {}, text, true, RootKind::Boolean}, WindowHandle{instance.window}, text);
    return answer > 0 ? std::optional(text.value_or(u"")) : std::nullopt;
}

}  // namespace rowvane
