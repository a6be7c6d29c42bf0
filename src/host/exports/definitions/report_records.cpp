/*
 * Answers queries about a report by copying parts of its definition into records for the caller.
 * The exported functions go through fillRecord, which finds the walk, clears the record and runs a
 * lambda that returns 1 when it has filled the record, or 0 when the report has nothing to
 * describe. Members named like attributes are filled by a RecordTable, and others are assigned by
 * hand. Text and arrays pass through the walk's keep, and the record holds the pointers it
 * returns. The column queries share the walk's current column: the first-column call resets it and
 * each successful next-column call moves it on by one.
 */
#include "core/definition/describe.h"
#include "core/definition/describe_write.h"
#include "core/expression.h"
#include "core/rich_text.h"
#include "core/rows/table_block.h"
#include "data/editing/item.h"
#include "data/exchange/stored_rows.h"
#include "data/retrieve/source_text.h"
#include "data/retrieve/table_column.h"
#include "data/retrieve/table_statement.h"
#include "host/api_frame.h"
#include "host/exports/definitions/record_table.h"
#include "objects/column_gob.h"
#include "objects/compute_gob.h"
#include "objects/tree_settings.h"

// Records for the report as a whole, and for its data source.

using namespace rowvane;

namespace {

// Shared entry of the exported functions. If the walk isn't found, the record is null or the walk
// has no instance, it returns 0 before the record is touched. After that the record is cleared, so
// a fill that gives up early leaves it empty, and so does any member that no later step sets.
template <typename Record, typename Fill>
int32_t fillRecord(RVInfoWalker* walker, Record* info, Fill fill) {
    return guarded([&]() -> int32_t {
        const auto walk = findWalk(walker);
        RVInstance* report = walk && info ? walk->instance() : nullptr;
        if (!report) return 0;
        *info = {};
        return fill(*report, *walk);
    });
}

// Fills a record with the settings of a statement for web pages or exports, if the definition contains this
// statement.
void fillSettings(const RVInstance& report, std::u16string_view keyword, void* record,
                  std::span<const RecordMember> members, DefinitionWalk& walker) {
    // Without a statement for the keyword nothing is written, and the members stay as fillRecord
    // cleared them. The loop doesn't stop at a match, so if two statements have the same keyword,
    // the later one overwrites the values of the earlier. The table is built anew on each match,
    // from the attributes that the settings object supplies.
    for (const auto& settings : report.settings)
        if (settings->keyword() == keyword)
            RecordTable(settings->attributes(), members).fill(record, settings->self(), walker);
}

// Works only where report, info and walk are in scope. The braces give each use its own Record,
// which MEMBER needs for its offsets, and its own list. The offsets count from the nested member,
// which is why its address is passed and not info itself.
#define SETTINGS(member, keyword, ...)                             \
    {                                                              \
        using Record = decltype(RVInfoRowvane::member);            \
        static constexpr RecordMember inner[] = {__VA_ARGS__};     \
        fillSettings(report, keyword, &info->member, inner, walk); \
    }

// Returns the fields in the text of a rich-text report.
std::vector<RVInfoField> fieldsOf(const RVInstance& report, DefinitionWalk& walker) {
    // Fields come band by band, in the order of the objects in each band. Objects that are neither
    // columns nor computes are left out.
    std::vector<RVInfoField> fields;
    // Sets what both kinds have in common and returns the new element, so that the caller can add
    // the rest. The reference holds only until the next emplace_back, which may move the elements.
    const auto add = [&](const auto& gob) -> RVInfoField& {
        return fields.emplace_back(RVInfoField{.name = walker.keep(gob.name),
                                               .format = walker.keep(gob.format),
                                               .lineremove = gob.lineRemove,
                                               .width_autosize = gob.widthAutosize,
                                               .multiline = gob.multiLine,
                                               .alignment = literalNumber(gob.alignment),
                                               .width = gob.width(report)});
    };
    for (const RVBand* band : report.bands())
        for (const auto& gob : band->objects()) {
            if (gob->kind() == RVGobKind::Column) {
                const auto& column = static_cast<const RVColumnGob&>(*gob);
                // The type is looked up in the table by column number, whereas a compute supplies
                // its own below. The expression of a column stays unset.
                add(column).valueType = static_cast<int32_t>(report.table->column(column.column).type);
            } else if (gob->kind() == RVGobKind::Compute) {
                const auto& field = static_cast<const RVComputeGob&>(*gob);
                RVInfoField& info = add(field);
                info.expression = walker.keep(field.expression);
                info.valueType = static_cast<int32_t>(field.valueType());
            }
        }
    return fields;
}

void fillRichText(RVInstance& report, RVInfoRowvane& info, DefinitionWalk& walker) {
    using Record = decltype(RVInfoRowvane::richtext);
    static constexpr RecordMember members[] = {MEMBER(headerfooter),   MEMBER(wordwrap),
                                               MEMBER(returnsvisible), MEMBER(spacesvisible),
                                               MEMBER(tabsvisible),    MEMBER(inputfieldsvisible),
                                               MEMBER(pictureframe),   MEMBER(inputfieldnamesvisible),
                                               MEMBER(popmenu),        MEMBER(toolbar),
                                               MEMBER(tabbar),         MEMBER(rulerbar),
                                               MEMBER(readonly),       MEMBER(inputfieldbackcolor),
                                               MEMBER(backcolor),      MEMBER(initialfile)};
    // This outer list adds the prefix, so toolbar is looked up as richtext.toolbar, and makes the
    // offsets count from the start of RVInfoRowvane. For that reason fill gets &info below and not
    // &info.richtext.
    static constexpr RecordMember all[] = {{offsetof(RVInfoRowvane, richtext), "richtext", false, members}};
    RVRichTextSettings& settings = richTextOf(report);
    RecordTable(settings.attributes(), all).fill(&info, settings.self(), walker);
    info.richtext.detail = walker.keep(settings.detail);
    info.richtext.header = walker.keep(settings.header);
    info.richtext.footer = walker.keep(settings.footer);
    std::vector<RVInfoField> fields = fieldsOf(report, walker);
    // The size is read before the move, since the vector can't be relied on to have its elements
    // afterwards.
    info.richtext.fieldCount = static_cast<int32_t>(fields.size());
    info.richtext.fields = walker.keep(std::move(fields));
}

}  // namespace

int32_t rvInfoRowvane(RVInfoWalker* walker, RVInfoRowvane* info) {
    using Record = RVInfoRowvane;
    // A dotted member such as print.margin.left is one flat entry here: offsetof reaches through
    // the nested structs, and the whole path becomes the name to look up. Each member must be
    // either a const char16_t* or a 32-bit number, because fill writes nothing else; another size
    // would damage its neighbours or stay half filled.
    static constexpr RecordMember members[] = {MEMBER(timer_interval),
                                               MEMBER(color),
                                               MEMBER(rows_per_detail),
                                               MEMBER(pointer),
                                               MEMBER(units),
                                               MEMBER(processing),
                                               MEMBER(print.documentname),
                                               MEMBER(print.printername),
                                               MEMBER(print.orientation),
                                               MEMBER(print.margin.left),
                                               MEMBER(print.margin.right),
                                               MEMBER(print.margin.top),
                                               MEMBER(print.margin.bottom),
                                               MEMBER(print.columns_width),
                                               MEMBER(print.columns),
                                               MEMBER(print.paper.size),
                                               MEMBER(print.paper.source),
                                               MEMBER(print.canusedefaultprinter),
                                               MEMBER(print.prompt),
                                               MEMBER(print.buttons),
                                               MEMBER(print.preview.buttons),
                                               MEMBER(print.preview.outline),
                                               MEMBER(print.overrideprintjob),
                                               MEMBER(print.cliptext),
                                               MEMBER(print.collate),
                                               MEMBER(ole_client_class),
                                               MEMBER(ole_client_name),
                                               MEMBER(label.name),
                                               MEMBER(label.width),
                                               MEMBER(label.height),
                                               MEMBER(label.rows),
                                               MEMBER(label.rows_spacing),
                                               MEMBER(label.columns),
                                               MEMBER(label.columns_spacing),
                                               MEMBER(label.topdown),
                                               MEMBER(label.sheet),
                                               MEMBER(label.shape),
                                               MEMBER(label.ellipse_height),
                                               MEMBER(label.ellipse_width),
                                               MEMBER(grid.lines),
                                               MEMBER(grid.columnmove),
                                               MEMBER(row_resize),
                                               MEMBER(selected_mouse),
                                               MEMBER(htmlrv),
                                               MEMBER(hidegrayline)};
    return fillRecord(walker, info, [=](RVInstance& report, DefinitionWalk& walk) {
        // Built on the first call and reused by later ones. That is possible because neither the
        // member list nor reportProperties() takes anything from the particular report.
        static const RecordTable table(reportProperties(), members);
        table.fill(info, &report, walk);
        // Has to run after the table, because it overrides what the table wrote. A label report
        // gives one row per detail whatever its attribute says, and for other styles the label
        // values just filled are cleared again.
        if (report.style == RVPresentationStyle::Label)
            info->rows_per_detail = 1;
        else
            info->label = {};
        // Names are looked up without a prefix here, so trace of import.xml is searched as plain
        // trace. The trailing underscore of inline_ is dropped in the lookup, which then finds
        // inline.
        SETTINGS(htmltable, u"htmltable", MEMBER(generateCSS), MEMBER(noWrap), MEMBER(border),
                 MEMBER(cellSpacing), MEMBER(cellPadding), MEMBER(styleSheet), MEMBER(width))
        SETTINGS(htmlgen, u"htmlgen", MEMBER(generateJavaScript), MEMBER(clientEvents),
                 MEMBER(clientValidation), MEMBER(clientComputedFields), MEMBER(clientFormatting),
                 MEMBER(clientScriptable), MEMBER(firstOnPage), MEMBER(pageSize), MEMBER(selfLink),
                 MEMBER(selfLinkArgs), MEMBER(encodeSelfLinkArgs), MEMBER(objectName), MEMBER(browser),
                 MEMBER(htmlVersion), MEMBER(resourceBase), MEMBER(commonJSFile), MEMBER(dateJSFile),
                 MEMBER(numberJSFile), MEMBER(stringJSFile), MEMBER(userJSFile), MEMBER(netscapeLayers),
                 MEMBER(tabIndexBase), MEMBER(pagingMethod), MEMBER(generateDDRVFrames))
        SETTINGS(xhtmlgen, u"xhtmlgen", MEMBER(browser))
        SETTINGS(cssgen, u"cssgen", MEMBER(resourceBase), MEMBER(publishPath), MEMBER(sessionSpecific))
        SETTINGS(xmlgen, u"xmlgen", MEMBER(resourceBase), MEMBER(publishPath), MEMBER(inline_))
        SETTINGS(xsltgen, u"xsltgen", MEMBER(resourceBase), MEMBER(publishPath))
        SETTINGS(jsgen, u"jsgen", MEMBER(resourceBase), MEMBER(publishPath))
        SETTINGS(import_xml, u"import.xml", MEMBER(trace), MEMBER(tracefile))
        if (report.style == RVPresentationStyle::RichText) fillRichText(report, *info, walk);
        // Absent settings are no failure: their nested records stay empty and the call still
        // returns 1.
        return 1;
    });
}

int32_t rvInfoTree(RVInfoWalker* walker, RVInfoTree* info) {
    return fillRecord(walker, info, [=](RVInstance& report, DefinitionWalk& walk) {
        // Only a tree of type 1 is described. Otherwise the caller gets 0 and a cleared record.
        if (!report.tree || report.tree->type != 1) return 0;
        // Sized up front, so that the loop can write to each level by index. The inner block keeps
        // its Record, members and table apart from those of the tree itself, which reuse the same
        // names below.
        std::vector<RVInfoTreeLevel> levels(report.tree->levels.size());
        {
            using Record = RVInfoTreeLevel;
            // The mixed case in collapsedtreenodeIconname has no effect on the lookup, which
            // ignores case.
            static constexpr RecordMember members[] = {
                MEMBER(expandedtreenodeiconname), MEMBER(collapsedtreenodeIconname),
                MEMBER(expandedtreenodeicontranscolor), MEMBER(collapsedtreenodeicontranscolor)};
            static const RecordTable table(levelAttributes(), members);
            for (std::size_t i = 0; i < levels.size(); ++i)
                table.fill(&levels[i], &report.tree->levels[i], walk);
        }
        using Record = RVInfoTree;
        static constexpr RecordMember members[] = {
            MEMBER(showconnectlines), MEMBER(showleafnodeconnectLines), MEMBER(indent),
            MEMBER(showtreenodeicon), MEMBER(stateiconalignmode),       MEMBER(selectnodebymouse),
            MEMBER(rtollayout)};
        static const RecordTable table(treeAttributes(), members);
        // The object must be of the kind that the attribute table works on: the tree settings
        // here, a single level in the loop above. Both are passed as void*, so the compiler
        // doesn't notice a mix-up.
        table.fill(info, report.tree.get(), walk);
        // The caller's value is one higher than the stored one: a stored 0 is given out as 1.
        info->defaultexpandtolevel = report.tree->expandToLevel + 1;
        info->levelCount = static_cast<int32_t>(levels.size());
        info->levels = walk.keep(std::move(levels));
        return 1;
    });
}

// --- The data source

int32_t rvInfoGetFirstColumn(RVInfoWalker* walker, ::RVInfoColumn* info) {
    // Puts the position before the first column, so that the call below describes column 1.
    // Without a walk nothing is reset, and rvInfoGetNextColumn returns 0.
    if (const auto walk = findWalk(walker)) walk->column = 0;
    return rvInfoGetNextColumn(walker, info);
}

int32_t rvInfoGetNextColumn(RVInfoWalker* walker, ::RVInfoColumn* info) {
    using Record = ::RVInfoColumn;
    static constexpr RecordMember members[] = {
        MEMBER(name),     MEMBER(dbname),          MEMBER(validation), MEMBER(validationmsg),
        MEMBER(values),   MEMBER(compute),         MEMBER(initial),    MEMBER(key),
        MEMBER(update),   MEMBER(criteria_dialog), MEMBER(identity),   MEMBER(updatewhereclause),
        MEMBER(binaryhex)};
    return fillRecord(walker, info, [=](RVInstance& report, DefinitionWalk& walk) {
        // Columns are numbered from 1, and walk.column holds the last one described. With 3
        // columns and walk.column at 3, number becomes 4 and the call returns 0; the position
        // stays at 3, so another call gives 0 again.
        const int number = walk.column + 1;
        if (!report.table || number > report.table->columnCount()) return 0;
        RVColumnDef& column = report.table->column(number);
        if (column.type == RVColumnType::Blob || column.type == RVColumnType::LargeValue) return 0;
        static const RecordTable table(columnAttributes(), members);
        table.fill(info, &column, walk);
        // The position moves only here, once the column has been filled in.
        info->number = walk.column = number;
        info->type = static_cast<int32_t>(column.type);
        // The meaning of column.length depends on the type. A Char column with 20 gives length 20
        // and decimals 0; a Decimal column with 2 gives decimals 2, and its length comes from
        // valueSize.
        info->length = column.type == RVColumnType::Char ? column.length : valueSize(column.type);
        info->decimals = column.type == RVColumnType::Decimal ? column.length : 0;
        return 1;
    });
}

namespace {

::RVInfoMethod methodOf(const RVUpdateMethod& method, DefinitionWalk& walker) {
    // Both given and procedure must be set. Otherwise the caller gets an empty record with no
    // arguments, whatever else the method holds.
    if (!method.given || !method.procedure) return {};
    std::vector<RVInfoMethodArgument> arguments;
    // The argument's value is its expression if there is one, and its column otherwise. The last
    // flag is false for In alone, so any other direction sets it.
    for (const RVMethodArg& argument : method.arguments)
        arguments.push_back(
            {walker.keep(argument.name),
             argument.expression ? walker.keep(argument.expression) : walker.keep(argument.column),
             argument.direction != RVMethodArg::Direction::In});
    // Counted before the return statement moves the vector away.
    const auto count = static_cast<int32_t>(arguments.size());
    return {walker.keep(method.name), count, walker.keep(std::move(arguments))};
}

}  // namespace

int32_t rvInfoTable(RVInfoWalker* walker, RVInfoTable* info) {
    return fillRecord(walker, info, [=](RVInstance& report, DefinitionWalk& walk) {
        if (!report.table) return 0;
        const RVTableBlock& table = *report.table;
        const RVTableSource& source = table.source;
        // Only the sort and the filter are read from the report that arrangedReport gives. The
        // other settings come from this report's own source, so the two references aren't
        // interchangeable.
        const RVTableSource& order = arrangedReport(report).table->source;
        info->sortCount = static_cast<int32_t>(order.sort.size());
        // The caller relies on sortCount for the length of this array, so sortKeys has to give one
        // key for each entry of order.sort.
        info->sort = walk.keep(walk.sortKeys(order.sort));
        std::vector<RVInfoArgument> arguments;
        for (const RVArgument& argument : source.arguments)
            arguments.push_back(
                {walk.keep(argument.name), static_cast<int32_t>(argument.type), argument.list});
        info->argumentCount = static_cast<int32_t>(arguments.size());
        info->arguments = walk.keep(std::move(arguments));
        info->updatetable = walk.keep(source.updateTable);
        info->filter = walk.keep(order.filter);
        info->retrieve = walk.keep(sourceTextWithReferences(source));
        info->language = walk.keep(source.language);
        info->data = walk.keep(definitionRows(report));
        info->columnCount = table.columnCount();
        info->kind = static_cast<int32_t>(source.kind);
        info->updatewhere = source.updateWhere;
        info->updatekeyinplace = source.updateKeyInPlace;
        // One key column is enough, but canUpdate needs an update table as well: a report with an
        // update table and no key column gives false.
        bool hasKey = false;
        for (int column = 1; column <= table.columnCount(); ++column) hasKey |= table.column(column).key;
        info->canUpdate = hasKey && !source.updateTable.empty();
        info->retrieve_asneeded = source.retrieveAsNeeded;
        info->isInMemory = !source.storesOnDisk;
        // Two things go to the walk: each text, and then the array of pointers to the kept texts.
        // The array alone wouldn't do, since the caller also follows its pointers.
        std::vector<const char16_t*> crosstab;
        for (const std::u16string& text : source.crosstabData) crosstab.push_back(walk.keep(text));
        info->crosstabCount = static_cast<int32_t>(crosstab.size());
        info->crosstabdata = walk.keep(std::move(crosstab));
        // A method that isn't given leaves its record empty and doesn't make the call fail.
        info->insert_method = methodOf(source.insertMethod, walk);
        info->delete_method = methodOf(source.deleteMethod, walk);
        info->update_method = methodOf(source.updateMethod, walk);
        return 1;
    });
}
