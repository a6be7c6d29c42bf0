/*
 * Finds out what the objects of a report depend on, so that a change can refresh just the objects
 * that read the changed data. On first use, rvDependencies walks the expressions of bands and
 * objects and fills reader lists for columns, rows, page, time and current row, along with flags
 * for sums, selection and placement. The lists stay in instance.dependencies and are reused while
 * that is set. A separate check tells whether an expression can be computed from its own row
 * alone.
 */
#include "expr/depends.h"

#include <algorithm>

#include "core/attributes/attribute_table.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/field_reference.h"
#include "expr/node.h"

namespace rowvane {

using Op = RVExprOpcode;
using Readers = RVDependencies::Readers;

namespace {

void noteSums(RVDependencies& lists, const RVAttribute& attribute) {
    if (!attribute || !attribute->tree) return;
    visitNodes(*attribute->tree, [&lists](const RVExprNode& node) {
        if (!isAggregate(node.opcode)) return true;
        lists.sums = true;
        lists.groupSums |= node.range >= 0;
        // The flags are set, so the operands of the aggregate needn't be visited for this purpose.
        return false;
    });
}

// Functions that depend on more than their operands.
bool looksAround(Op function) {
    switch (function) {
        case Op::Describe:
        case Op::IsExpanded:
        case Op::IsRowModified:
        case Op::IsRowNew:
        case Op::IsSelected:
        case Op::LookupDisplay:
        case Op::ProfileInt:
        case Op::ProfileString:
        case Op::Rand:
            return true;
        default:
            return false;
    }
}

// Answers false in case of doubt: a layout without a case below, or a computed field that can't be
// found, counts as needing more than the row.
bool isOfRow(const RVExprNode& node, const RVInstance& instance, int height) {
    if (!node) return true;
    switch (infoOf(node.opcode).layout) {
        case NodeLayout::Column:
            // A column with an offset reads a neighbouring row, so its value can change while this
            // row doesn't.
            return node.rowOffset == 0;
        case NodeLayout::NumberConstant:
        case NodeLayout::TextConstant:
        case NodeLayout::DateTimeConstant:
        case NodeLayout::DecimalConstant:
        case NodeLayout::Argument:
            return true;
        case NodeLayout::Computed: {
            const RVExprRoot* field = node.field().find(instance);
            if (!field || !field->tree) return false;
            // Adds up tree heights along a chain of computed fields, which also ends circular
            // references. If two fields of heights 3 and 4 refer to each other, the height grows
            // 3, 7, 10, 14 until it passes maxHeight. It is passed by value, so sibling operands
            // don't add to each other.
            height += field->tree->height;
            return height <= RVExprNode::maxHeight && isOfRow(*field->tree, instance, height);
        }
        case NodeLayout::Unary:
        case NodeLayout::Binary:
        case NodeLayout::Ternary:
        case NodeLayout::Quaternary:
        case NodeLayout::Values:
        case NodeLayout::Case:
            return !looksAround(node.opcode) && std::ranges::all_of(node.operands, [&](auto& operand) {
                return isOfRow(operand, instance, height);
            });
        default:
            return false;
    }
}

class Registration {
 public:
    Registration(RVInstance& instance, RVGob& object)
        : instance_(instance), object_(object), lists_(*instance.dependencies) {
        // An object without a band is treated like one in the detail band.
        RVBandKind band = object.band ? object.band->kind() : RVBandKind::Detail;
        movesWithPage_ = band == RVBandKind::Header || band == RVBandKind::Footer;
    }

    void enter(Readers& list, bool everyRow = false, bool namesRow = false) {
        // Objects are registered one after another, so an earlier entry for this object can only
        // be the last in the list. Comparing with that one is enough to prevent duplicates. The
        // flags are merged and never reset, so the widest need wins.
        if (list.empty() || list.back().object != &object_) list.push_back({&object_, false, false});
        list.back().everyRow |= everyRow;
        list.back().namesRow |= namesRow;
    }

    void enterColumn(int column, bool everyRow = false, bool namesRow = false) {
        enter(lists_.ofColumn(column), everyRow, namesRow);
        // Headers and footers may show another row when the page changes, so their column readers
        // also have to follow the page.
        if (movesWithPage_) enter(lists_.page);
    }

    // Returns whether the expression reads the current row.
    bool walk(const RVAttribute& attribute) {
        asksCurrentRow_ = false;
        noteSums(lists_, attribute);
        // A graph reads many rows at once.
        if (attribute && attribute->tree) walk(*attribute->tree, object_.kind() == RVGobKind::Graph);
        return asksCurrentRow_;
    }

 private:
    void enterAllColumns() {
        for (int column = 1; instance_.table && column <= instance_.table->columnCount(); ++column)
            enter(lists_.ofColumn(column));
    }

    void walk(const RVExprNode& tree, bool everyRow) {
        visitNodes(tree, [this, everyRow](const RVExprNode& node) { return visit(node, everyRow); });
    }

    // Returns whether the operands have to be visited in the same way.
    bool visit(const RVExprNode& node, bool everyRow) {
        switch (infoOf(node.opcode).layout) {
            case NodeLayout::Column:
                // With an offset of -1, row 5 shows a value of row 4. A change in row 4 then has
                // to refresh more than row 4, so the reader is marked for every row.
                enterColumn(node.column, everyRow || node.rowOffset != 0, node.rowOffset != 0);
                return true;
            case NodeLayout::Aggregate:
            case NodeLayout::Ranked:
                enter(lists_.rows);
                if (node.range == pageRows) enter(lists_.page);
                // One changed operand value can alter the aggregate wherever it is shown, so the
                // operands are walked with everyRow set. Returning false afterwards prevents a
                // second visit without it.
                for (auto& operand : node.operands) walk(operand, true);
                return false;
            case NodeLayout::CrosstabValue:
            case NodeLayout::CrosstabHeader:
                // Which columns take part is decided during evaluation, so the object is
                // registered for every column of the table.
                enterAllColumns();
                return true;
            case NodeLayout::Computed: {
                const RVExprRoot* field = node.field().find(instance_);
                if (!field || !field->tree || std::ranges::find(visited_, field) != visited_.end())
                    return false;
                // Noted before the walk, so that a field that leads back to itself is found here
                // and the recursion ends.
                visited_.push_back(field);
                walk(*field->tree, everyRow);
                return false;
            }
            default:
                break;
        }
        switch (node.opcode) {
            case Op::Today:
            case Op::Now:
                enter(lists_.time);
                break;
            case Op::CurrentRow:
                enter(lists_.currentRow);
                asksCurrentRow_ = true;
                break;
            case Op::GetRow:
            case Op::Page:
            case Op::PageAbs:
            case Op::Describe:
                enter(lists_.rows);
                enter(lists_.page);
                break;
            case Op::PageCount:
            case Op::RowCount:
                enter(lists_.rows);
                break;
            case Op::IsRowModified:
                // A change in whichever column can make the row modified, so every column counts
                // as read.
                enterAllColumns();
                break;
            case Op::IsSelected:
                lists_.selection = true;
                break;
            default:
                break;
        }
        return true;
    }

    RVInstance& instance_;
    RVGob& object_;
    RVDependencies& lists_;
    bool movesWithPage_, asksCurrentRow_ = false;
    std::vector<const RVExprRoot*> visited_;  // computed fields, which can refer to each other
};

}  // namespace

// The list grows as needed: column 5 in an empty one creates indexes 0 to 5. Growth can move the
// inner lists, so a returned reference shouldn't be kept across another call.
Readers& RVDependencies::ofColumn(int column) {
    auto index = static_cast<std::size_t>(column);
    if (index >= columns_.size()) columns_.resize(index + 1);
    return columns_[index];
}

RVDependencies& rvDependencies(RVInstance& instance) {
    if (instance.dependencies) return *instance.dependencies;
    // Has to be set before the first Registration, whose constructor dereferences it.
    instance.dependencies = makeOwned<RVDependencies>();
    for (const auto& group : instance.groups)
        for (const SortKey& key : group->sort) noteSums(*instance.dependencies, key.expression);
    for (RVBand* band : instance.bands()) {
        noteSums(*instance.dependencies, band->color);
        instance.dependencies->bands |= band->color && !band->color->isLiteral();
        for (auto& object : band->objects()) {
            Registration registration(instance, *object);
            // Background objects follow the page even if none of their expressions reads it.
            if (band->kind() == RVBandKind::Background) registration.enter(instance.dependencies->page);
            if (object->kind() == RVGobKind::Graph) {
                // A graph depends on the set of rows as a whole, so it is entered without regard
                // to its expressions.
                registration.enter(instance.dependencies->rows);
                instance.dependencies->sums = true;
            }
            RVDependencies& lists = *instance.dependencies;
            lists.places |= object->slideLeft || object->slideUp != SlideUp::No;
            forEachExpression(object->attributes(), object->self(),
                              [&](RVAttribute& attribute, const Attribute& row) {
                                  // The walk comes before the return below, because attributes
                                  // such as colors have to register their readers too, although
                                  // they don't move anything.
                                  const bool asksCurrentRow = registration.walk(attribute);
                                  // Past this point are the attributes with an axis and the
                                  // visibility, which can change the layout. One that isn't a
                                  // literal makes places depend on data.
                                  if (row.axis == Axis::None && &attribute != &object->visible) return;
                                  lists.places |= !attribute->isLiteral();
                                  lists.currentPlaces |= asksCurrentRow;
                              });
            // An object bound to a table column also reads what that column's compute and
            // validation expressions read. Numbers outside the table mean that there is no such
            // column.
            int number = object->tableColumn();
            if (number < 1 || number > instance.table->columnCount()) continue;
            registration.enterColumn(number);
            registration.walk(instance.table->column(number).compute);
            registration.walk(instance.table->column(number).validation);
        }
    }
    return *instance.dependencies;
}

// The count starts at 0 because it measures the computed fields that are followed, not the height
// of the tree itself.
bool rvExprIsOfRow(const RVExprNode& tree, const RVInstance& instance) {
    return isOfRow(tree, instance, 0);
}

void rvDependsRefreshList(RVInstance& instance, const Readers& list, int row) {
    // Readers marked with everyRow get -1 in place of the row, since the changed row isn't the
    // only one that shows the value.
    for (auto& reader : list) rvObjectInvalidateRow(instance, *reader.object, reader.everyRow ? -1 : row);
}

}  // namespace rowvane
