/*
 * Implements the object that shows a column of the data source: reading its statement, tying it to
 * the table, answering and changing its attributes, and measuring its cells. `editStyle` is the
 * state on which most of the code turns, because it selects which of the settings structs counts.
 * read() derives it from the attributes of a statement, complete() then needs it together with the
 * column number, and modify() can switch it later. The captions of a check box are also kept as a
 * code table in the table's column definition, which complete() and modify() write.
 * describeColumn() and modifyColumn() start from a column number and fall back to the data source
 * if no object shows the column.
 */
#include "objects/column_gob.h"

#include <algorithm>

#include "core/attributes/code_table.h"
#include "core/definition/describe.h"
#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "objects/column_attributes.h"
#include "objects/column_data.h"
#include "objects/column_number.h"
#include "objects/paint_context.h"
#include "platform/draw/text_layout.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

using Kind = RVEditStyleKind;

// The enumerators are distinct powers of two, so the number of a style already is its bit in a set
// of styles.
constexpr unsigned bit(Kind kind) {
    return static_cast<unsigned>(kind);
}

// Returns the styles whose attributes can't precede this one in a statement.
unsigned stylesExcludedBy(std::u16string_view keyword, Kind own) {
    // The sum of all seven styles, 1 + 2 + 4 + 8 + 16 + 32 + 64 = 127. A new style must be added
    // here, or it would never be excluded.
    constexpr unsigned all = 0x7F;
    if (keyword.ends_with(u".imemode")) return bit(Kind::RadioButtons) | bit(Kind::CheckBox);
    const bool isCalendarColor = keyword.starts_with(u"editmask.ddcal_") && keyword.ends_with(u"color");
    if (isCalendarColor || keyword == u"editmask.spinincr" || keyword == u"editmask.spinrange" ||
        keyword == u"inkedit.status")
        return 0;
    // Ink attributes may come before those of radio buttons or an edit mask: for EditMask the
    // result is 127 - 32 - 64 = 31. An ordinary attribute of InkEdit itself gets 127 - 64 = 63, so
    // it can't follow either of them.
    const bool allowsInk = own == Kind::RadioButtons || own == Kind::EditMask;
    return all & ~bit(own) & ~(allowsInk ? bit(Kind::InkEdit) : 0);
}

// Returns the edit style of a statement with attributes of several styles. The first one in this list takes
// precedence.
Kind chosenStyle(unsigned named) {
    // Edit isn't in the list because it is the fallback, also for a statement that names no style
    // at all. With EditMask and InkEdit both named (32 + 64 = 96), the result is EditMask.
    for (Kind kind : {Kind::RadioButtons, Kind::DropDownList, Kind::CheckBox, Kind::DropDownReport,
                      Kind::EditMask, Kind::InkEdit})
        if (named & bit(kind)) return kind;
    return Kind::Edit;
}

// Returns whether an attribute applies to several edit styles. Setting it doesn't change the style.
bool isForAnyStyle(std::u16string_view keyword) {
    // describe() and modify() let these through whatever the current style is, so a new limit
    // doesn't reset the settings of the column.
    return keyword.ends_with(u".limit") || keyword == u"inkedit.status";
}
// Returns whether an attribute only applies to columns in rich text.
bool isForRichText(std::u16string_view keyword) {
    return keyword == u"multiline" || keyword == u"lineremove" || keyword == u"width.autosize";
}

// Returns the code table that maps the stored values of a check box to its caption.
std::u16string checkBoxValues(const CheckBoxStyle& box) {
    // With the plain texts "Active", "1" and "0" and no third value, the result is "Active", tab,
    // "1", slash, "Active", tab, "0". Each stored value gets the same caption.
    std::u16string values;
    for (const std::u16string* value : {&box.on, &box.off, &box.other}) {
        // Compares addresses, not contents, so that only the third state can be left out. Empty
        // `on` and `off` values still get their entries.
        if (value == &box.other && value->empty()) break;
        if (!values.empty()) values += u'/';
        appendCodeText(values, box.text);
        values += u'\t';
        appendCodeText(values, *value);
    }
    return values;
}

// Looks only at the struct of the current style, as the others may hold settings that don't apply.
// Drop-downs, check boxes and radio buttons have no such flag and count as changeable.
bool isReadOnlyStyle(const RVColumnGob& column) {
    switch (column.editStyle) {
        case RVEditStyleKind::Edit:
            return column.edit.displayOnly;
        case RVEditStyleKind::InkEdit:
            return column.inkEdit.displayOnly;
        case RVEditStyleKind::EditMask:
            return column.editMask.readOnly;
        default:
            return false;
    }
}

}  // namespace

// Attributes of different edit styles exclude each other. Only a few are allowed together with another style,
// which ignores them.
bool RVColumnGob::read(RVSyntaxContext& context) {
    unsigned named = 0;  // the edit styles to which the attributes so far belong
    std::optional<Kind> styleOfLimit, styleOfIme;
    int checkBoxTexts = 0;
    while (auto keyword = readWord(context)) {
        // An unknown keyword gives a null entry and no style. It still goes to readAttribute(),
        // which decides about it.
        const AttributeTable::Entry* entry = attributes().find(*keyword);
        if (const std::optional<Kind> style = entry ? styleOf(*keyword) : std::nullopt) {
            // Tests the styles of earlier attributes only, since the bit of this one is added
            // afterwards. The order of attributes in a statement therefore matters.
            if (named & stylesExcludedBy(*keyword, *style))
                return syntaxError(context,
                                   u"'" + *keyword + u"' can't be combined with another edit style.");
            named |= bit(*style);
            // All styles share the single fields `limit` and `imeMode`, so the style that last set
            // each one is remembered until the final style is known.
            if (keyword->ends_with(u".limit")) styleOfLimit = style;
            if (keyword->ends_with(u".imemode")) styleOfIme = style;
        }
        if (!readAttribute(context, *keyword, entry, this)) return false;
        if (keyword->starts_with(u"ink.")) hasInk = true;
        if (*keyword == u"checkbox.text" || *keyword == u"checkbox.on" || *keyword == u"checkbox.off")
            ++checkBoxTexts;
    }
    editStyle = chosenStyle(named);
    // Drops a value that came with a style that wasn't chosen. For example, a limit read for Edit
    // is reset to 0 if a later attribute makes the column an EditMask.
    if (styleOfLimit != editStyle) limit = 0;
    if (styleOfIme != editStyle) imeMode = 0;
    // A statement without a band puts the object in the detail band. isEditableField()
    // dereferences `band`, so it must not stay null.
    if (!band) band = context.instance.detail.get();
    // Counts attributes, not their contents: three empty texts pass here, but isStyleComplete()
    // then makes complete() fail.
    return editStyle != Kind::CheckBox || checkBoxTexts >= 3 ||
           syntaxError(context, u"A check box needs 'checkbox.text', 'checkbox.on' and 'checkbox.off'.");
}

bool RVColumnGob::complete(RVSyntaxContext& context) {
    RVInstance& instance = context.instance;
    RVTableBlock& table = *instance.table;
    // Also catches the default 0, and keeps the index `column - 1` below from going negative.
    if (column < 1) return refuseColumn(context, column);
    if (rowInDetail > instance.rowsPerDetail) return false;
    // If the context has a list of numbers, `column` is a position in it, from 1. Column 3 reads
    // entry 2; if that holds 5, the object shows table column 5, and if it holds -2, it stands for
    // computedColumns[1].
    if (!context.columnNumbers.empty()) {
        if (static_cast<std::size_t>(column) > context.columnNumbers.size())
            return refuseColumn(context, column);
        column = context.columnNumbers[static_cast<std::size_t>(column) - 1];
        if (column < 0) {
            const RVColumnDef& computed = context.computedColumns[static_cast<std::size_t>(-column) - 1];
            if (name.empty()) name = toLower(computed.name);
            // `column` stays negative here and is no index into the table, so the steps below must
            // be skipped.
            compute = computed.compute;
            return true;
        }
    }
    // Checks the number after the mapping, so it covers both mapped and direct numbers.
    if (column > table.columnCount() || table.column(column).destroyed) return refuseColumn(context, column);
    if (!isStyleComplete()) return false;

    RVColumnDef& definition = table.column(column);
    if (editStyle == Kind::CheckBox) definition.values = checkBoxValues(checkBox);
    if (name.empty()) name = toLower(definition.name);
    // Only fills a gap: a format from the statement is kept.
    if (!format) format = rvGobDefaultFormat(definition.type);
    return true;
}

// A drop-down report needs all three names, whereas a single non-empty text is enough for a check
// box. The other styles are complete as they are.
bool RVColumnGob::isStyleComplete() const {
    if (editStyle == Kind::DropDownReport)
        return !dropDownReport.name.empty() && !dropDownReport.displayColumn.empty() &&
               !dropDownReport.dataColumn.empty();
    return editStyle != Kind::CheckBox ||
           !(checkBox.text.empty() && checkBox.on.empty() && checkBox.off.empty());
}

void RVColumnGob::writeSyntax(RVDescribeContext& context) {
    // Write an incomplete edit style as Edit, because its statement couldn't be compiled again.
    const Kind style = std::exchange(editStyle, isStyleComplete() ? editStyle : Kind::Edit);
    // The base class sees the temporary style, while the settings structs stay untouched. The real
    // style must be put back afterwards, because describing, modifying and measuring depend on it.
    RVGob::writeSyntax(context);
    editStyle = style;
}

Answer RVColumnGob::describe(RVDescribeContext& context, std::u16string_view property) {
    if (isForRichText(property) && context.instance.style != RVPresentationStyle::RichText)
        return Answer::Failed;
    const AttributeTable::Entry* entry = attributes().find(property);
    const std::optional<Kind> style = styleOf(property);
    const bool belongsToOtherStyle = style && *style != editStyle && !isForAnyStyle(property);
    const bool hasNoCalendar = property.starts_with(u"editmask.ddcal_") && !editMask.calendar;
    // The question mark is a successful answer meaning that the attribute has no value here, such
    // as "ddlb.sorted" for a column with the style Edit. Calendar attributes get it too while the
    // mask has no calendar.
    if (entry && entry->attribute->field && (belongsToOtherStyle || hasNoCalendar)) {
        answerText(context, u"?");
        return Answer::Done;
    }
    return RVGob::describe(context, property);
}

Answer RVColumnGob::modify(RVSyntaxContext& context, std::u16string_view property) {
    const RVPresentationStyle report = context.instance.style;
    if (isForRichText(property) && report != RVPresentationStyle::RichText) return Answer::Failed;
    if (property == u"tabsequence" && report == RVPresentationStyle::Crosstab) return Answer::Failed;
    const AttributeTable::Entry* entry = attributes().find(property);
    if (!entry || !entry->attribute->inModify) return Answer::Failed;
    const std::optional<Kind> style = styleOf(property);
    // The switch must come before RVGob::modify(), because setEditStyle() would otherwise wipe the
    // value just stored. The number of radio button columns can be set under another style;
    // setEditStyle() keeps it for a later switch.
    if (style && *style != editStyle && !isForAnyStyle(property) && property != u"radiobuttons.columns")
        setEditStyle(*style);
    if (property.starts_with(u"ink.")) hasInk = true;
    const Answer answer = RVGob::modify(context, property);
    if (answer != Answer::Done) return answer;
    if (style == Kind::EditMask) chooseSpinOrCalendar(property);
    // The code table is a copy of the check box texts and must be rebuilt when one of them
    // changes, or cells would go on using the old values.
    if (style == Kind::CheckBox && entry->attribute->form == Form::String)
        context.instance.table->column(column).values = checkBoxValues(checkBox);
    return answer;
}

// A mask can have either a spin control or a calendar. The one that was set last takes precedence.
void RVColumnGob::chooseSpinOrCalendar(std::u16string_view changed) {
    if (changed == u"editmask.ddcalendar") editMask.spin = false;
    // Runs after the new value is stored, so a code table counts only if it was turned on. Setting
    // an increment while a calendar is on gives `spin` true and `calendar` false.
    const bool needsSpin = changed == u"editmask.spinincr" || changed == u"editmask.spinrange" ||
                           (changed == u"editmask.codetable" && editMask.codeTable);
    editMask.spin |= needsSpin;
    if (needsSpin || changed == u"editmask.spin") editMask.calendar = false;
}

// Resets only the struct of the new style. The old one keeps its contents, but they are reset as
// soon as the column switches back to it.
void RVColumnGob::setEditStyle(Kind kind) {
    editStyle = kind;
    switch (kind) {
        case Kind::Edit:
            edit = {};
            break;
        case Kind::DropDownList:
            dropDownList = {};
            break;
        case Kind::CheckBox:
            checkBox = {};
            break;
        case Kind::RadioButtons:
            radioButtons = {.columns = radioButtons.columns};
            break;
        case Kind::DropDownReport:
            dropDownReport = {.autoRetrieve = true};
            break;
        case Kind::EditMask:
            editMask = {};
            break;
        case Kind::InkEdit:
            inkEdit = {};
            break;
    }
}

int RVColumnGob::autoHeight(RVInstance& instance, RVPaintContext& context, int row) {
    std::u16string& text = context.buffer();
    rvCellText(text, instance, *this, row);
    // DT_EXTERNALLEADING adds the font's external leading to the height of each line.
    const unsigned flags = useInternalLeading ? DT_EXTERNALLEADING : 0U;
    const int needed = context.textHeight(*this, font, alignment, text, flags);
    // A field that can be edited never gets lower than its defined height: with 20 defined, a
    // needed height of 12 gives 20 and one of 30 gives 30.
    return context.hasFields && isEditableField(instance, *this) ? std::max(needed, height(instance))
                                                                 : needed;
}

int RVColumnGob::displayWidth(RVInstance& instance, RVPaintContext& context, int row) {
    // The width of these styles is taken from the layout, not from the cell's text.
    if (editStyle == RVEditStyleKind::CheckBox || editStyle == RVEditStyleKind::RadioButtons)
        return rvExprAttrLiteralPixels(instance, place.width);
    std::u16string& text = context.buffer();
    rvCellText(text, instance, *this, row);
    // DT_NOPREFIX makes an ampersand count as a character, so "R&D" is measured with all three.
    return context.textWidth(*this, font, alignment, text, DT_NOPREFIX);
}

bool isEditableField(const RVInstance& instance, const RVColumnGob& column) {
    // The expression comes last, so it is evaluated only for columns that pass the other tests.
    // Any result other than 0 protects the cell.
    return column.band->kind() == RVBandKind::Detail && column.isTabStop() && !isReadOnlyStyle(column) &&
           rvExprEvalIntAttr(instance, column.protect) == 0;
}

RVColumnGob* findColumnObject(const RVInstance& instance, int column) {
    // The kind must be checked before the cast, since the object found for a column can be of
    // another class.
    RVGob* object = instance.findColumnObject(column);
    return object && object->kind() == RVGobKind::Column ? static_cast<RVColumnGob*>(object) : nullptr;
}

Answer describeColumn(RVDescribeContext& context, int column, std::u16string_view property) {
    if (RVColumnGob* object = findColumnObject(context.instance, column))
        return object->describe(context, property);
    // Without an object, only the attributes of the data source and the names are available.
    const RVColumnDef& definition = context.instance.table->column(column);
    if (definition.destroyed) return Answer::Failed;
    // A temporary object that carries only number and name, so just the attributes that need no
    // more than these or the data source may be passed on to it.
    RVColumnGob none;
    none.column = column;
    none.name = toLower(definition.name);
    const AttributeTable::Entry* entry = none.attributes().find(property);
    const bool isKnown = entry && (isOfDataSource(*entry->attribute) || property == u"attributes" ||
                                   property == u"id" || property == u"name" || property == u"type");
    // Unknown properties also go to describe(), so they get the same answer as for a column with
    // an object.
    if (!entry || isKnown) return none.describe(context, property);
    // A column without an object isn't shown, hence "0" for `visible`. Other known attributes have
    // no value.
    answerText(context, property == u"visible" ? u"0" : u"?");
    return Answer::Done;
}

Answer modifyColumn(RVSyntaxContext& context, int column, std::u16string_view property) {
    if (RVColumnGob* object = findColumnObject(context.instance, column))
        return object->modify(context, property);
    // The temporary is gone after this line but `entry` is still used, so the table from
    // attributes() must not be part of the object.
    const AttributeTable::Entry* entry = RVColumnGob().attributes().find(property);
    // `dbalias` can be changed only through an object.
    const bool isOfSource = entry && isOfDataSource(*entry->attribute) && property != u"dbalias";
    return isOfSource ? modifyTableColumn(context, column, property) : Answer::Failed;
}

}  // namespace rowvane
