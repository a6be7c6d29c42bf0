/*
 * Keeps the text of a source apart from its references to arguments: a mark in the text stands for
 * each reference, and the n-th mark belongs to the n-th reference. Splitting comes first, then
 * each reference gets the index of its declared argument. Putting the references back restores the
 * text, which allows it to be split again for another dialect.
 */
#include "data/retrieve/source_text.h"

#include <algorithm>
#include <utility>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/query/query_select.h"
#include "platform/database/graphic_select.h"
#include "platform/database/sql_reader.h"
#include "platform/database/sql_text.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// Takes the statement separately from the source, because it can be a converted query with
// criteria. Its marks must still be in the order of the references.
std::u16string withReferences(const RVTableSource& source, std::u16string_view statement) {
    std::u16string text;
    auto reference = source.references.begin();
    for (char16_t c : statement) {
        if (c != RVTableSource::referenceMark)
            text += c;
        else if (reference != source.references.end())
            text += (reference++)->text;
    }
    return text;
}

bool areDeclared(RVTableSource& source) {
    for (RVTableSource::Reference& reference : source.references) {
        auto found =
            std::find_if(source.arguments.begin(), source.arguments.end(), [&](const RVArgument& argument) {
                // The stored text begins with a colon, which the declared name doesn't have. Case
                // is ignored, so ":Region" refers to "region".
                return equalCaseBlind(argument.name, std::u16string_view(reference.text).substr(1));
            });
        if (found == source.arguments.end()) return false;
        reference.argument = static_cast<int>(found - source.arguments.begin());
    }
    return true;
}

}  // namespace

void splitReferences(RVTableSource& source, std::u16string_view text, SqlDialect dialect) {
    source.text.clear();
    source.references.clear();
    // In a graphic query, expressions are quoted. Ignore the quotes to find references in them.
    std::u16string read(text);
    // Each quote is replaced by one space, so positions found in the copy also hold for the
    // original text.
    if (isGraphicSelect(text)) std::ranges::replace(read, u'"', u' ');
    std::size_t end = 0;
    // In "a = :day or b", the reference goes from 4 to 8. "a = " and a mark are added, and copying
    // continues at 8.
    for (const SqlRange& reference : shrSqlFindArguments(read, dialect)) {
        source.text += text.substr(end, reference.start - end);
        source.text += RVTableSource::referenceMark;
        end = reference.end;
        // The index stays -1 until areDeclared() finds the argument.
        source.references.push_back(
            {std::u16string(text.substr(reference.start, end - reference.start)), -1});
    }
    source.text += text.substr(end);
}

// Keeps the present split if all its names are declared. Otherwise, the first of the two dialects
// that yields only declared names determines the text and references.
bool resolveReferences(RVTableSource& source) {
    // A reference mark in the given text would be mistaken for a reference.
    if (std::ranges::count(source.text, RVTableSource::referenceMark) !=
        static_cast<std::ptrdiff_t>(source.references.size()))
        return false;
    // If the database isn't known yet, ":name" can be in a string or comment that only its server recognizes.
    return areDeclared(source) || findReferences(source, postgresSql) || findReferences(source, mariadbSql);
}

bool setSourceText(RVTableSource& source, std::u16string_view text, SqlDialect dialect) {
    splitReferences(source, text, dialect);
    return resolveReferences(source);
}

bool findReferences(RVTableSource& source, SqlDialect dialect) {
    // Works on a copy, which replaces the text and references only after all names are found.
    RVTableSource found;
    found.arguments = source.arguments;
    splitReferences(found, sourceTextWithReferences(source), dialect);
    if (!areDeclared(found)) return false;
    source.text = std::move(found.text);
    source.references = std::move(found.references);
    return true;
}

std::vector<RVArgument> argumentsIn(std::u16string_view statement, SqlDialect dialect) {
    std::vector<RVArgument> arguments;
    for (const SqlRange& reference : shrSqlFindArguments(statement, dialect)) {
        const std::vector<SqlToken> before = readTokens(statement.substr(0, reference.start), dialect);
        // The last token marks the end, so the two before it must be "in" and "(". In "a in (5,
        // :x)", a comma precedes the reference, and x isn't taken as a list.
        const bool isList =
            before.size() > 2 && before.end()[-2].kind == SqlKind::Open && before.end()[-3].is(u"in");
        const std::u16string name(statement.substr(reference.start + 1, reference.end - reference.start - 1));
        const auto isSame = [&](const RVArgument& other) { return equalCaseBlind(other.name, name); };
        // The first use of a name determines whether it is a list. Later uses, also in different
        // case, add nothing.
        if (std::ranges::none_of(arguments, isSame)) arguments.push_back({name, RVColumnType::Char, isList});
    }
    return arguments;
}

std::u16string sourceTextWithReferences(const RVTableSource& source) {
    return withReferences(source, source.text);
}

std::optional<std::u16string> rvSelectStatement(RVInstance& instance) {
    RVTableBlock& table = *instance.table;
    if (table.source.kind != RVTableSource::Kind::Retrieve) return std::nullopt;
    const Database* database = table.transaction.bound.get();
    // Without a connection, or if the source is already SQL, the text is returned without the
    // criteria of the user.
    if (!database || !isGraphicSelect(table.source.text)) return sourceTextWithReferences(table.source);
    std::u16string text = retrieveTextWithCriteria(instance, *database);
    // The text with the criteria can still be a graphic query, which is then converted while it
    // contains marks. The references are put back last.
    if (isGraphicSelect(text)) {
        auto sql = shrQFSelectToSql(text, *database);
        if (!sql) return std::nullopt;
        text = std::move(*sql);
    }
    return withReferences(table.source, text);
}

}  // namespace rowvane
