#include "dialogs/crosstab_dialog.h"

#include <algorithm>

#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "core/show_help.h"
#include "crosstab/cross_table.h"
#include "crosstab/crosstab_change.h"
#include "crosstab/crosstab_definition.h"
#include "crosstab/crosstab_root.h"
#include "crosstab/crosstab_source.h"
#include "data/retrieve/result_columns.h"
#include "data/transaction.h"
#include "dialogs/item_dialog.h"
#include "objects/crosstab_gob.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"
#include "platform/window/dialogs.h"
#include "platform/window/message_queue.h"
#include "platform/window/user_interface.h"
#include "platform/window/window_messages.h"
#include "rowvane/input_events.h"

namespace rowvane {

namespace {

constexpr int templateNumber = 19;
enum ControlId : int {
    Accept = 1,
    Cancel = 2,
    Help = 110,
    Columns = 111,
    Rows = 112,
    Values = 113,
    Source = 114,
    Rebuild = 118,
};

// --- Converting items for another list

constexpr std::u16string_view valueEnd = u" for crosstab)";

std::u16string asValue(RVInstance* source, const std::u16string& item) {
    const RVAttribute compiled = source ? rvExprCompile(*source, item, RootKind::Any, Split::Whole) : nullptr;
    const bool isNumber =
        compiled && (compiled->kind == RootKind::Number || compiled->kind == RootKind::Measure ||
                     compiled->kind == RootKind::Decimal);
    return (isNumber ? u"sum(" : u"count(") + item + std::u16string(valueEnd);
}

// Returns the expression inside a value, such as "amount" in "sum(amount for crosstab)"; nothing if the value
// has another form.
std::optional<std::u16string> insideValue(std::u16string_view value) {
    const std::size_t open = value.find(u'('), end = toLower(value).find(valueEnd);
    if (open == value.npos || end == value.npos || end < open) return std::nullopt;
    return std::u16string(trimSpace(value.substr(open + 1, end - open - 1)));
}

// --- Dialog

class CrosstabDialog : public ItemDialog {
 public:
    explicit CrosstabDialog(RVInstance& crosstab) : ItemDialog(crosstab) {}

 private:
    std::vector<int> targets() const override { return {Columns, Rows, Values}; }
    void start() override;
    void take(const ItemDrag::Drop&) override;
    void command(int id, unsigned notification) override;

    // Read again each time, because the data source can change while the dialog is open.
    RVInstance* source() const { return sourceColumns(*crosstabRoot(report_)); }
    bool isComplete() const {
        return std::ranges::all_of(targets(), [this](int id) { return list(id).count() > 0; });
    }
    std::u16string joined(int id) const;
};

void CrosstabDialog::start() {
    if (const RVInstance* columns = source())
        for (int column : retrievedColumns(*columns->table))
            list(Source).add(columns->table->column(column).name);
    const CrosstabLists lists = listsOf(*findCrosstab(report_));
    for (const auto& [id, expressions] :
         {std::pair{Columns, lists.columns}, {Rows, lists.rows}, {Values, lists.values}})
        for (const std::u16string& expression : splitList(expressions)) list(id).add(expression);
    if (report_.help.file.empty()) showWindow(childWithId(dialog_, Help), false);
    checkButton(dialog_, Rebuild, 1);
    enableWindow(childWithId(dialog_, Accept), isComplete());
}

// Moves an item. It is removed from its list after it has been inserted into another one, or if it is dropped
// outside of all lists.
void CrosstabDialog::take(const ItemDrag::Drop& drop) {
    std::optional<std::u16string> text = list(drop.from).text(drop.item);
    if (drop.to == Values) text = asValue(source(), *text);
    if (drop.from == Values && drop.to != 0) text = insideValue(*text);
    if (drop.to != 0 && text) list(drop.to).insert(drop.before, *text);
    if (drop.from != Source && (drop.to == 0 || text)) list(drop.from).remove(drop.item);
    enableWindow(childWithId(dialog_, Accept), isComplete());
}

std::u16string CrosstabDialog::joined(int id) const {
    std::u16string all;
    for (const std::u16string& text : list(id).texts()) all.append(all.empty() ? u"" : u", ").append(text);
    return all;
}

void CrosstabDialog::command(int id, unsigned notification) {
    switch (id) {
        case Accept:
            if (changeLists(report_, {joined(Columns), joined(Rows), joined(Values)}))
                end(true);
            else
                messageBeep();
            break;
        case Cancel:
            end(false);
            break;
        case Help:
            rvShowHelp(report_, report_.help.setCrosstab);
            break;
        case Columns:
        case Rows:
        case Values:
        case Source:
            if (notification == RV_EVENT_CLICKED) drag(id);
            if (notification == RV_EVENT_DOUBLE_CLICKED && id != Source) editItem(id, source());
            break;
        default:
            break;
    }
}

}  // namespace

bool runCrosstabDialog(RVInstance& crosstab) {
    RVCrosstabRV* root = crosstabRoot(crosstab);
    const RVCrosstabGob* described = findCrosstab(crosstab);
    if (!root || !described || crosstab.noUserPrompt || !sourceColumns(*root)) return false;
    if (compareLists(crosstab, listsOf(*described))) return CrosstabDialog(crosstab).run(templateNumber);
    showMessage(crosstab, stringOrNotice(text_id::BaseEnvironmentLost));
    return false;
}

}  // namespace rowvane
