#include "dialogs/sort_dialog.h"

#include "core/definition/describe_write.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "core/show_help.h"
#include "data/editing/accept_text.h"
#include "data/editing/current_cell.h"
#include "data/transaction.h"
#include "dialogs/item_dialog.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"
#include "rowvane/input_events.h"

namespace rowvane {

namespace {

constexpr int templateNumber = 14;
enum ControlId : int { Accept = 1, Cancel = 2, Keys = 111, Source = 112, Help = 116 };
constexpr int directionColumn = 2;
constexpr std::u16string_view ascending = u"a", descending = u"d";

// Returns the name of a column, followed by its name in the database.
std::u16string sourceText(const RVColumnDef& column, int number) {
    std::u16string text = column.name.empty() ? u'#' + numberText(number) : column.name;
    if (!column.databaseName.empty()) text.append(u" /* ").append(column.databaseName).append(u" */");
    return text;
}
std::u16string withoutComment(std::u16string_view text) {
    return std::u16string(trimSpace(text.substr(0, text.find(u"/*"))));
}

class SortDialog : public ItemDialog {
 public:
    explicit SortDialog(RVInstance& report) : ItemDialog(report), keys(report.table->source.sort) {}

    std::vector<SortKey> keys;

 private:
    std::vector<int> targets() const override { return {Keys}; }
    void start() override;
    void take(const ItemDrag::Drop&) override;
    void command(int id, unsigned notification) override;
    void addKey(int before, std::u16string_view text, bool isDescending) const;
    bool takeKeys();
};

void SortDialog::addKey(int before, std::u16string_view text, bool isDescending) const {
    ItemList items = list(Keys);
    items.setText(items.insert(before, text), isDescending ? descending : ascending, directionColumn);
}

void SortDialog::start() {
    for (const SortKey& key : keys) addKey(list(Keys).count() + 1, key.expression->source, key.descending);
    ItemList source = list(Source);
    const RVTableBlock& table = *report_.table;
    for (int number = 1; number <= table.columnCount(); ++number) {
        const RVColumnDef& column = table.column(number);
        if (!column.compute && !column.destroyed && column.type != RVColumnType::Blob)
            source.add(sourceText(column, number));
    }
    for (const auto& object : report_.detail->objects())
        if (object->kind() == RVGobKind::Compute && !object->name.empty()) source.add(object->name);
    if (report_.help.file.empty()) showWindow(childWithId(dialog_, Help), false);
}

void SortDialog::take(const ItemDrag::Drop& drop) {
    if (drop.from == Source && drop.to == Keys)
        addKey(drop.before, withoutComment(list(Source).text(drop.item)), false);
    else if (drop.from == Keys)
        list(Keys).remove(drop.item);
}

// Returns false if a key is invalid, and moves the user to it.
bool SortDialog::takeKeys() {
    const ItemList items = list(Keys);
    if (!items.report() || !acceptText(*items.report())) return false;
    std::vector<SortKey> chosen;
    for (int item = 1; item <= items.count(); ++item) {
        const std::u16string text = withoutComment(items.text(item));
        if (text.empty()) continue;
        RVAttribute key = rvExprCompile(report_, text, RootKind::Any, Split::Whole);
        if (!key) {
            showMessage(report_, stringOrNotice(text_id::SortNotValid));
            rvSetEditCell(*items.report(), item - 1);
            setFocus(items.window());
            return false;
        }
        chosen.push_back({std::move(key), items.text(item, directionColumn) == descending});
    }
    keys = std::move(chosen);
    return true;
}

void SortDialog::command(int id, unsigned notification) {
    switch (id) {
        case Accept:
            if (takeKeys()) end(true);
            break;
        case Cancel:
            end(false);
            break;
        case Help:
            rvShowHelp(report_, report_.help.setSort);
            break;
        case Keys:
        case Source:
            if (notification == RV_EVENT_CLICKED) drag(id);
            if (notification == RV_EVENT_DOUBLE_CLICKED && id == Keys) editItem(id, &report_);
            break;
        default:
            break;
    }
}

}  // namespace

std::optional<std::vector<SortKey>> rvSortDialog(RVInstance& report) {
    if (report.noUserPrompt) return std::nullopt;
    SortDialog dialog(report);
    return dialog.run(templateNumber) ? std::optional(std::move(dialog.keys)) : std::nullopt;
}

}  // namespace rowvane
