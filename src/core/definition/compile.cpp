#include "core/definition/compile.h"

#include <algorithm>
#include <cmath>

#include "core/definition/compile_finish.h"
#include "core/definition/statement.h"
#include "core/definition/syntax_read.h"
#include "core/library_call.h"
#include "platform/host_vm.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"
#include "platform/window/user_interface.h"

namespace rowvane {

namespace {

constexpr std::u16string_view exportLine = u"$QFExport";

// Skips the export lines before the definition. If the last one has no line end, the definition is empty.
std::u16string_view skipExportLines(std::u16string_view text) {
    while (text.starts_with(exportLine)) {
        std::size_t end = text.find(u'\n');
        text = end == text.npos ? std::u16string_view() : text.substr(end + 1);
    }
    return text;
}

// Reads "release 10.5;". Returns false if this version can't read definitions of that release.
bool readRelease(TokenStream& tokens) {
    if (!tokens.matchWord(u"release")) return false;
    auto number = tokens.next(TokenKind::Integer);
    if (!number) number = tokens.next(TokenKind::Number);
    if (!number || !tokens.matchOperator(u";")) return false;
    auto release = static_cast<float>(textToDouble(*number));
    return release == 10.5 || (release >= 2 && release <= 10 && release == std::floor(release));
}

bool readStatement(RVSyntaxContext& context) {
    TokenStream& tokens = context.tokens;
    auto keyword = tokens.next(TokenKind::Word);
    if (!keyword) return syntaxError(context, u"A statement should begin here.");
    const std::u16string name(*keyword);
    const Statement* statement = findStatement(name);

    std::optional<std::int32_t> number;
    if (tokens.matchOperator(u"[")) {
        number = readInteger(context);
        if (!number || !tokens.matchOperator(u"]") || !equalCaseBlind(name, u"header"))
            return syntaxError(context, u"Only 'header' has a number, as in header[2](…).");
    } else {
        tokens.next(TokenKind::Operator);
    }
    if (!statement) return syntaxError(context, u"There is no statement '" + name + u"'.");
    if (!tokens.match(TokenKind::OpenParen)) return syntaxError(context, u"'" + name + u"' needs a '('.");
    if (statement->needsTable && !context.instance.table)
        return syntaxError(context, u"The statement table(…) has to stand before '" + name + u"'.");
    if (!statement->read(context, number.value_or(1))) return syntaxError(context);
    return tokens.match(TokenKind::CloseParen) || syntaxError(context, u"'" + name + u"' needs a ')' here.");
}

bool readStatements(RVSyntaxContext& context) {
    while (!context.tokens.match(TokenKind::End))
        if (!readStatement(context)) return false;
    if (!context.instance.table) return syntaxError(context, u"The statement table(…) is missing.");
    return finishDefinition(context);
}

}  // namespace

const Statement* findStatement(std::u16string_view keyword) {
    for (const Statement& statement : statements())
        if (equalCaseBlind(statement.keyword, keyword)) return &statement;
    return nullptr;
}

std::unique_ptr<RVInstance> compileDefinition(std::u16string_view text, std::u16string* error, HostVm* host) {
    if (text.empty()) return nullptr;
    auto instance = std::make_unique<RVInstance>();
    instance->host = host;
    RVSyntaxContext context(*instance, skipExportLines(text), RVSyntaxContext::Mode::Definition);
    if (!readRelease(context.tokens)) {
        context.error = stringOrNotice(text_id::ReleaseNotValid);
    } else if (readStatements(context)) {
        completeInstance(*instance, host);
        return instance;
    }
    if (error)
        *error = context.error;
    else if (!instance->noUserPrompt && !(host && host->isSilent()))
        showMessageBox({.text = context.error,
                        .caption = stringOrNotice(text_id::RowvaneError),
                        .style = MessageBox::taskModal | MessageBox::exclamation});
    return nullptr;
}

std::unique_ptr<RVInstance> compileFor(const RVInstance& control, std::u16string_view text,
                                       std::u16string* error) {
    const HostCallback call(control);
    auto compiled = compileDefinition(text, error, control.host);
    call.throwIfDestroyed();
    return compiled;
}

}  // namespace rowvane
