#include "syntaxgen/criteria_edit.h"

#include "core/attributes/code_table.h"
#include "core/definition/describe_write.h"
#include "objects/column_gob.h"

namespace rowvane {

namespace {

void writeYesNo(std::u16string& out, std::u16string_view name, bool value) {
    writeWord(out, name, value ? u"yes" : u"no");
}

// Returns the values of a check box as a code table, such as "Y/N/".
std::u16string valuesOf(const CheckBoxStyle& box) {
    std::u16string values;
    for (const std::u16string* value : {&box.on, &box.off, &box.other}) {
        if (value->empty()) continue;
        appendCodeText(values, *value);
        values += u'/';
    }
    return values;
}

void writeList(std::u16string& out, const RVColumnGob& column) {
    out += u"ddlb.limit=0 ddlb.allowedit=yes ddlb.case=any ddlb.autohscroll=yes ddlb.useasborder=no ";
    const bool isList = column.editStyle == RVEditStyleKind::DropDownList;
    if (isList && column.dropDownList.sorted) writeYesNo(out, u"ddlb.sorted", true);
    writeYesNo(out, u"ddlb.vscrollbar", !isList || column.dropDownList.vScrollBar);
}

void writeReport(std::u16string& out, const DropDownReportStyle& report) {
    out += u"ddrv.limit=0 ddrv.allowedit=yes ddrv.case=any ddrv.autohscroll=yes ddrv.useasborder=no "
           u"ddrv.autoretrieve=yes ";
    if (!report.dataColumn.empty()) writeWord(out, u"ddrv.datacolumn", report.dataColumn);
    if (!report.displayColumn.empty()) writeWord(out, u"ddrv.displaycolumn", report.displayColumn);
    if (!report.name.empty()) writeWord(out, u"ddrv.name", report.name);
    writeYesNo(out, u"ddrv.hscrollbar", report.hScrollBar);
    writeYesNo(out, u"ddrv.hsplitscroll", report.hSplitScroll);
    writeYesNo(out, u"ddrv.vscrollbar", report.vScrollBar);
    out += u"ddrv.percentwidth=" + numberText(report.percentWidth) + u' ';
}

}  // namespace

CriteriaEdit criteriaEdit(const RVColumnGob& column, std::u16string_view values) {
    CriteriaEdit edit;
    const RVEditStyleKind style = column.editStyle;
    const bool isPlain = column.criteriaOverrideEdit || style == RVEditStyleKind::EditMask ||
                         style == RVEditStyleKind::InkEdit ||
                         (style == RVEditStyleKind::Edit && !column.edit.codeTable);
    if (isPlain) {
        writeYesNo(edit.attributes, u"criteria.override_edit", true);
    } else if (style == RVEditStyleKind::DropDownReport) {
        writeReport(edit.attributes, column.dropDownReport);
    } else {
        writeList(edit.attributes, column);
        edit.values = style == RVEditStyleKind::CheckBox ? valuesOf(column.checkBox) : values;
    }
    if (column.criteriaRequired) writeYesNo(edit.attributes, u"criteria.required", true);
    return edit;
}

}  // namespace rowvane
