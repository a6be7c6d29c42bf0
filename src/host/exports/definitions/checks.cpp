#include <algorithm>
#include <set>
#include <span>

#include "core/definition/load_library.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/compile.h"
#include "expr/function_table.h"
#include "host/api_frame.h"
#include "objects/bitmap_gob.h"
#include "objects/column_gob.h"
#include "objects/report_gob.h"
#include "platform/database/sql_text.h"
#include "platform/host_vm.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"
#include "rowvane/definition_walk.h"

// Functions that check expressions before they are added to a definition, and others for writing definitions.

using namespace rowvane;

namespace {

void appendName(std::u16string& list, std::u16string_view name) {
    if (!list.empty()) list += u'\t';
    list += name;
}

// Creates a report that only has these columns. Returns null if one of the types is invalid.
std::unique_ptr<RVInstance> reportWith(std::span<const RVInfoName> columns) {
    auto report = std::make_unique<RVInstance>();
    report->noUserPrompt = true;
    report->table = makeOwned<RVTableBlock>();
    for (const RVInfoName& column : columns) {
        const bool isType = (column.type >= RV_TEXT && column.type <= RV_TIME) ||
                            (column.type >= RV_DECIMAL && column.type <= RV_ULONG);
        if (!isType) return nullptr;
        report->table->addColumn(
            {.name = toLower(textOf(column.name)), .type = static_cast<RVColumnType>(column.type)});
    }
    return report;
}

// Calls `check` with a report that has these columns. `check` returns an error message, or an empty string.
template <typename Check>
int32_t verify(const RVInfoName* columns, int32_t count, char16_t* error, Check check) {
    return guarded([&]() -> int32_t {
        if (count < 0 || (count > 0 && !columns)) return 0;
        const auto report = reportWith({columns, static_cast<std::size_t>(count)});
        const std::u16string fault = report ? check(*report) : stringOrNotice(text_id::ExpressionNotValid);
        copyError(fault, error);
        return fault.empty();
    });
}

}  // namespace

int32_t rvInfoVerifyCompute(const char16_t* expression, const RVInfoName* columns, int32_t count,
                            char16_t* error) {
    return verify(columns, count, error, [=](RVInstance& report) {
        return expressionFault(report, textOf(expression), RootKind::Any);
    });
}

int32_t rvInfoVerifyFilter(const char16_t* expression, const RVInfoName* columns, int32_t count,
                           char16_t* error) {
    return verify(columns, count, error, [=](RVInstance& report) -> std::u16string {
        std::u16string fault = expressionFault(report, textOf(expression), RootKind::Any);
        if (!fault.empty()) return fault;
        const RVAttribute filter = rvExprCompile(report, textOf(expression), RootKind::Boolean, Split::Whole);
        if (!filter || !filter->tree) return stringOrNotice(text_id::ExpressionNotBoolean);
        return rvExprHasAggregate(*filter->tree) ? stringOrNotice(text_id::ExpressionHasAggregate) : fault;
    });
}

char16_t* rvInfoVerifyStmt(const char16_t* expressions, const RVInfoName* columns, int32_t count,
                           char16_t* error) {
    std::u16string parts;
    const int32_t isValid = verify(columns, count, error, [&](RVInstance& report) {
        const std::u16string_view text = textOf(expressions);
        std::u16string fault = expressionFault(report, text, RootKind::List);
        if (!fault.empty()) return fault;
        TokenStream tokens(text);
        int depth = 0;
        std::size_t start = 0;
        for (;;) {
            const std::size_t end = tokens.mark();
            const bool isLast = tokens.match(TokenKind::End);
            if (isLast || (depth == 0 && tokens.matchOperator(u","))) {
                appendName(parts, trimSpace(text.substr(start, end - start)));
                if (isLast) return fault;
                start = tokens.mark();
            } else if (tokens.match(TokenKind::OpenParen)) {
                ++depth;
            } else if (tokens.match(TokenKind::CloseParen)) {
                --depth;
            } else {
                tokens.next(tokens.peek());
            }
        }
    });
    return isValid == 1 ? guarded([&] { return handOut(parts); }) : nullptr;
}

char16_t* rvInfoFunctions(int32_t scope) {
    return guarded([=] {
        std::u16string list;
        for (const std::u16string& shown : functionTemplates(scope)) appendName(list, shown);
        return handOut(list);
    });
}

// --- Names that a report uses

namespace {

// Accepts all functions, and stores the names of those that are used.
class FunctionNames final : public HostVm {
 public:
    Function vmFunctionFind(std::u16string_view name, std::span<const Type>) override {
        names.emplace(name);
        return {Found::Yes, Number, 1};
    }
    std::set<std::u16string> names;
};

std::u16string namedFile(const RVGob& gob) {
    constexpr std::u16string_view reportEnding = u".rvo";
    switch (gob.kind()) {
        case RVGobKind::Bitmap: {
            const RVAttribute& file = static_cast<const RVBitmapGob&>(gob).fileName;
            return file ? file->source.substr(0, file->source.find(u'\t')) : std::u16string();
        }
        case RVGobKind::Column: {
            const auto& column = static_cast<const RVColumnGob&>(gob);
            const bool isReport = column.editStyle == RVEditStyleKind::DropDownReport;
            return isReport ? column.dropDownReport.name + std::u16string(reportEnding) : std::u16string();
        }
        case RVGobKind::Report:
            return static_cast<const RVReportGob&>(gob).definition + std::u16string(reportEnding);
        default:
            return {};
    }
}

}  // namespace

char16_t* rvInfoResourceNames(const char16_t* library, const char16_t* entry) {
    return guarded([=] {
        FunctionNames functions;
        const std::u16string libraries[] = {std::u16string(textOf(library))};
        std::u16string error, list;
        const auto report = loadFromLibrary(libraries, textOf(entry), &error, &functions);
        if (!report) return handOut(list);
        for (const RVBand* band : report->bands())
            for (const auto& gob : band->objects())
                if (const std::u16string name = namedFile(*gob); !name.empty()) appendName(list, name);
        for (const std::u16string& name : functions.names) appendName(list, name + u".fun");
        return handOut(list);
    });
}

// --- Statements with arguments

namespace {

// Returns a value that every database accepts for an argument of this type.
std::u16string_view defaultLiteral(int32_t type) {
    switch (type) {
        case RV_TEXT:
            return u"'0'";
        case RV_DATE:
        case RV_DATETIME:
            return u"'1990-07-14'";
        case RV_TIME:
            return u"'00:00:00'";
        default:
            return u"0";
    }
}

// Replaces "top 0" with "top 1" in a statement, because databases don't describe the columns of an empty
// result.
void askForOneRow(std::u16string& statement) {
    const auto top = shrSqlFindKeyword(u"top", statement, standardSql);
    if (!top || !shrSqlFindKeyword(u"select", statement, standardSql)) return;
    const std::size_t digit = statement.find_first_not_of(u" \t\r\n", top->end);
    if (digit == statement.npos || digit == top->end || statement[digit] != u'0') return;
    const bool standsAlone = statement.find_first_of(u" \t\r\n", digit) == digit + 1;
    if (standsAlone) statement[digit] = u'1';
}

}  // namespace

char16_t* rvDefaultArgs(const char16_t* statement, const RVInfoArgument* arguments, int32_t count,
                        int32_t* unused) {
    if (unused) *unused = RV_ARGUMENTS_UNKNOWN_NAME;
    return guarded([=]() -> char16_t* {
        const std::span<const RVInfoArgument> known(
            arguments, arguments && count > 0 ? static_cast<std::size_t>(count) : 0);
        std::vector<bool> isUsed(known.size());
        const std::u16string_view text = textOf(statement);
        std::u16string out;
        std::size_t end = 0;
        for (const SqlRange& reference : shrSqlFindArguments(text, standardSql)) {
            const std::u16string_view name =
                text.substr(reference.start + 1, reference.end - reference.start - 1);
            const auto argument = std::ranges::find_if(
                known, [=](const RVInfoArgument& each) { return equalCaseBlind(textOf(each.name), name); });
            if (argument == known.end()) return nullptr;
            isUsed[static_cast<std::size_t>(argument - known.begin())] = true;
            out.append(text.substr(end, reference.start - end)).append(defaultLiteral(argument->type));
            end = reference.end;
        }
        out.append(text.substr(end));
        askForOneRow(out);
        const auto left = std::ranges::find(isUsed, false);
        if (unused)
            *unused = left == isUsed.end() ? int32_t{RV_ARGUMENTS_ALL_USED}
                                           : static_cast<int32_t>(left - isUsed.begin());
        return handOut(out);
    });
}
