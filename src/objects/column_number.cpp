/*
 * Supplies the hooks that write column numbers into a definition and the checks that refuse a
 * column in a statement. Both hooks translate numbers for the instance before they write them.
 */
#include "objects/column_number.h"

#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"
#include "core/rows/table_block.h"

namespace rowvane {

void writeColumnNumber(RVDescribeContext& context, void* holder, const Attribute& attribute) {
    const FieldPointer field = attribute.field(holder);
    // The field holds a pointer to the member: the first star unwraps get_if, the second reads the
    // number. get_if gives null for another type, so the attribute must have an int32 field.
    const std::int32_t column = **std::get_if<std::int32_t*>(&field);
    context.output += u"id=";
    writeNumber(context.output, writtenColumnNumber(context.instance, column));
    context.output += u' ';
}

void writeKeyClause(RVDescribeContext& context, void* holder, const Attribute& attribute) {
    const FieldPointer field = attribute.field(holder);
    const std::u16string& clause = **std::get_if<std::u16string*>(&field);
    if (!clause.empty())
        writeQuoted(context.output, attribute.name, withWrittenNumbers(context.instance, clause));
}

bool refuseColumn(RVSyntaxContext& context, std::int32_t number) {
    return syntaxError(context, u"The table has no column " + numberText(number) + u".");
}

bool isBlobColumn(RVSyntaxContext& context, std::int32_t number) {
    const RVTableBlock& table = *context.instance.table;
    // The range is tested first, so `column` is only asked for numbers from 1 to columnCount().
    if (number < 1 || number > table.columnCount() || table.column(number).destroyed)
        return refuseColumn(context, number);
    return table.column(number).type == RVColumnType::Blob ||
           syntaxError(context, u"Column " + numberText(number) + u" of the table isn't of type blob.");
}

}  // namespace rowvane
