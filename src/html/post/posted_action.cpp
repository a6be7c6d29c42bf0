#include "html/post/posted_action.h"

#include <algorithm>
#include <optional>

#include "core/definition/describe_write.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/notify.h"
#include "core/rows/table_block.h"
#include "data/arrange.h"
#include "data/editing/accept_text.h"
#include "data/editing/current_cell.h"
#include "data/editing/row_edit.h"
#include "data/exchange/sharing.h"
#include "data/query/query_mode.h"
#include "data/retrieve/retrieve.h"
#include "data/retrieve/retrieve_args.h"
#include "data/row_events.h"
#include "data/transaction.h"
#include "data/update/update.h"
#include "expr/node.h"
#include "html/page/page_settings.h"
#include "html/page/row_context.h"
#include "html/page/served_pages.h"
#include "html/post/posted_changes.h"
#include "objects/button_actions.h"
#include "platform/text/text.h"
#include "xml/web_settings.h"

namespace rowvane {

namespace {

constexpr int refusedByOwner = -4;

// Expressions from outside may compute with rows, not read files, ask for the definition or call the program.
bool reachesOut(const SortKey& key) {
    bool found = false;
    auto look = [&found](const RVExprNode& node) {
        using enum RVExprOpcode;
        constexpr RVExprOpcode outside[] = {Bitmap, Describe, ProfileInt, ProfileString};
        found = found || infoOf(node.opcode).layout == NodeLayout::Call ||
                std::ranges::find(outside, node.opcode) != std::end(outside);
        return !found;
    };
    if (key.expression->tree) visitNodes(*key.expression->tree, look);
    return found;
}

class PostedAction {
 public:
    PostedAction(RVInstance& instance, const PostedContext& context)
        : instance_(instance),
          settings_(instance, PageUse::Page),
          gen_(settings_.gen),
          pages_(servedPages(instance)),
          context_(context),
          rowsOnPage_(rowsOnPage(instance, gen_)) {}

    // Goes on with the files and the style sheet that the browser has. The control of the page before may be
    // gone.
    void takeSession() {
        const bool isSession =
            context_.xmlSession >> (pageNumberBits - 1) == 1 && context_.xmlGeneration <= INT32_MAX;
        if (isSession && pages_.session == 0) {
            pages_.session = context_.xmlSession;
            pages_.pagesBefore = context_.xmlGeneration;
            pages_.isTakenOver = true;
        }
        pages_.keepsStyleSheet = context_.keepsStyleSheet;
    }

    // Takes over what the page says.
    int takeOver() {
        const auto known = pages_.pages.find(context_.pageNumber);
        const bool isKnown = known != pages_.pages.end(), isOther = !isKnown && context_.pageNumber != 0;
        // Somebody else may look for something in the same control.
        const bool showsCriteria =
            isKnown ? known->second.showsCriteria : instance_.queryMode && !changesData();
        if (showsCriteria != instance_.queryMode) rvQueryModeToggle(instance_);
        const bool repeats = isOther && !gen_.disableDataContext;
        const int sorted = repeats ? sortAsOnPage() : 0;
        ServedPages::RowIds newRows = isKnown ? known->second.newRows : ServedPages::RowIds();
        const std::uint64_t generation = instance_.table->data().generation();
        if (isKnown && known->second.rowsGeneration != generation)
            for (auto& [number, id] : newRows) id = 0;  // they came back with others, or are gone
        changes_.emplace(instance_, settings_, context_, std::move(newRows));
        if (repeats) changes_->replay();
        changes_->apply();
        if (isOther)
            pages_.pages[context_.pageNumber] = {instance_.queryMode, changes_->newRows(), generation};
        if (context_.firstRow >= 0) pages_.firstRow = context_.firstRow;
        goToCell();
        return sorted != 0 ? sorted : changes_->refusal();
    }

    int run(std::u16string_view action) {
        struct Known {
            std::u16string_view name;
            int (PostedAction::*run)();
        };
        static constexpr Known all[] = {
            {u"AppendRow", &PostedAction::appendRow},   {u"DeleteRow", &PostedAction::deleteRow},
            {u"InsertRow", &PostedAction::insertRow},   {u"PageFirst", &PostedAction::pageFirst},
            {u"PageLast", &PostedAction::pageLast},     {u"PageNext", &PostedAction::pageNext},
            {u"PagePrior", &PostedAction::pagePrior},   {u"QueryClear", &PostedAction::queryClear},
            {u"QueryModeOn", &PostedAction::queryMode}, {u"QuerySortOn", &PostedAction::querySort},
            {u"Retrieve", &PostedAction::retrieve},     {u"Sort", &PostedAction::sort},
            {u"Update", &PostedAction::update},
        };
        constexpr auto isButton = [](const Known& known) {
            return std::ranges::find(buttonActions, known.name, &ButtonAction::name) !=
                   std::end(buttonActions);
        };
        static_assert(std::ranges::all_of(all, isButton));
        const auto found = std::ranges::find_if(
            all, [action](const Known& known) { return equalCaseBlind(known.name, action); });
        if (found == std::end(all)) return RV_ERR_HANDLE;
        using enum ButtonAction::Needs;
        const ButtonAction::Needs needs =
            std::ranges::find(buttonActions, found->name, &ButtonAction::name)->needs;
        if (needs == Fields && !settings_.takesChanges) return RV_ERR_COLUMN;
        if (needs == QueryMode && !gen_.queryModeRendering) return RV_ERR_COLUMN;
        return (this->*found->run)();
    }

 private:
    bool changesData() const {
        const auto isOfData = [](const PostedChange& change) {
            return change.kind != PostedChange::Kind::Query && change.kind != PostedChange::Kind::QuerySort;
        };
        return std::ranges::any_of(context_.recorded, isOfData) ||
               std::ranges::any_of(context_.done, isOfData);
    }

    int rowCount() const { return instance_.table->rowCount(); }
    int firstRow() const { return std::clamp(pages_.firstRow, 0, rowCount()); }
    bool isOnPage(int row) const {
        return rowsOnPage_ == 0 || (row >= firstRow() && row - firstRow() < rowsOnPage_);
    }

    void goToCell() {
        const RVTableBlock& table = *instance_.table;
        const int row = context_.currentRow, column = context_.currentColumn;
        if (row >= 0 && column > 0)
            rvSetEditCell(instance_, row, column);
        else if (row >= 0)
            rvSetCurrentRow(instance_, row);
        else if (column > 0)
            rvSetEditCell(instance_, table.currentRow, column);
    }

    int appendRow() {
        const int row = rvTableInsertRow(instance_, 0, RVBuffer::Primary);
        regroup();
        pages_.firstRow = rowsOnPage_ > 0 ? std::max(rowCount() - rowsOnPage_, 0) : 0;
        return row;
    }
    int insertRow() {
        if (context_.row < 0) return appendRow();
        const int row = rvTableInsertRow(instance_, context_.row + 1, RVBuffer::Primary);
        regroup();
        return row;
    }

    int deleteRow() {
        const int row = context_.row >= 0 && changes_ ? changes_->rowOfAction() : -1;
        if (row < 0 && context_.row >= 0) return RV_ERR_ROW;
        // Without a row it is the current one, but none that the page doesn't show.
        if (row < 0 && context_.firstRow >= 0 && !isOnPage(instance_.table->currentRow)) return RV_ERR_ROW;
        const int answer = rvTableDeleteRow(instance_, row + 1, RVBuffer::Primary);
        regroup();
        if (firstRow() >= rowCount()) pages_.firstRow = std::max(rowCount() - 1, 0);
        return answer;
    }
    void regroup() {
        if (instance_.groups.empty()) return;
        rvGroupsRecalc(instance_);
        rowsReplaced(instance_);
    }

    int showFrom(int row) {
        pages_.firstRow = rowsOnPage_ > 0 ? std::max(row, 0) : 0;
        return 0;
    }
    int pageFirst() { return showFrom(0); }
    int pageLast() { return showFrom(rowCount() - rowsOnPage_); }
    int pageNext() {
        return showFrom(firstRow() + rowsOnPage_ < rowCount() ? firstRow() + rowsOnPage_ : firstRow());
    }
    int pagePrior() { return showFrom(firstRow() - rowsOnPage_); }

    int queryClear() { return rvQueryClear(instance_), 0; }
    int queryMode() { return rvQueryModeToggle(instance_) ? 0 : RV_ERR_COLUMN; }
    int querySort() {
        if (!instance_.queryMode && !rvQueryModeToggle(instance_)) return RV_ERR_COLUMN;
        return rvQuerySortToggle(instance_) ? 0 : RV_ERR_COLUMN;
    }

    RVTableSource& source() const { return rowsOwner(instance_).table->source; }

    // With the arguments of the last time; where there are none, the user is asked.
    int retrieveRows() {
        const RetrieveArguments args{source().argumentValues};
        const int rows = rvTableRetrieve(instance_, args.arguments.empty() ? nullptr : &args);
        return rows > 0 && !commitTransaction(instance_) ? int{RV_ERR_ROW} : rows;
    }
    // A control that was made anew has them already.
    int retrieve() {
        if (instance_.queryMode) return 0;
        if (pages_.firstRow >= 0) return retrieveRows();
        showFrom(context_.firstRow);
        return sortAsOnPage();
    }

    // A control that was made anew has the order of its definition.
    int sortAsOnPage() {
        return isOtherOrder(context_.sortOnPage) ? std::min(sortBy(context_.sortOnPage), 0) : 0;
    }
    bool isOtherOrder(const std::optional<std::u16string>& order) const {
        return order && *order != sortText(source().sort);
    }
    int sort() { return sortBy(context_.sort); }
    int sortBy(const std::optional<std::u16string>& order) {
        if (isOtherOrder(order)) {
            auto keys = rvExprCompileSortKeys(rowsOwner(instance_), *order);
            if (!keys || std::ranges::any_of(*keys, reachesOut)) return RV_ERR_ROW;
            source().sort = std::move(*keys);
        }
        const int answer = rvTableSort(instance_);
        regroup();
        return answer;
    }

    int update() {
        if (instance_.queryMode) return 0;
        if (source().updateTable.empty()) return RV_ERR_COLUMN;
        if (!acceptText(instance_)) return RV_ERR_ROW;
        const int answer = rvUpdateRun(instance_);
        if (answer < 0) {
            // The reason stands in the message already.
            return rollbackTransaction(instance_) ? answer : int{RV_ERR_ROW};
        }
        if (!commitTransaction(instance_)) return RV_ERR_ROW;
        const int page = pages_.firstRow;
        retrieveRows();
        pages_.firstRow = page;
        return 1;
    }

    RVInstance& instance_;
    const PageSettings settings_;
    RVHTMLGen& gen_;
    ServedPages& pages_;
    const PostedContext& context_;
    std::optional<PostedChanges> changes_;  // made when they are taken over
    const std::int32_t rowsOnPage_;
};

}  // namespace

int performPostedAction(RVInstance& instance, std::u16string_view action, std::u16string_view context) {
    if (!instance.table) return RV_ERR_COLUMN;
    // What a retrieve brings takes the place of all that was changed.
    const bool retrieves = equalCaseBlind(action, u"Retrieve"), ignoresChanges = retrieves || context.empty();
    std::optional<PostedContext> posted = parsePostedContext(context);
    if (!posted && !ignoresChanges) return RV_ERR_HANDLE;
    if (!posted) posted.emplace();
    instance.messageText.clear();
    if (!retrieves) (void)retrieveRest(instance);  // pages are made of all rows
    PostedAction work(instance, *posted);
    work.takeSession();
    if (!ignoresChanges)
        if (int answer = work.takeOver(); answer != 0) return answer;
    if (action.empty()) return 0;
    if (notifyOwner(instance, RVNotifyCode::WebAction, {action}) == 1) return refusedByOwner;
    return work.run(action);
}

}  // namespace rowvane
