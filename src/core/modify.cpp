#include "core/modify.h"

#include <vector>

#include "core/describe.h"
#include "core/instance.h"
#include "core/statement.h"
#include "core/syntax_read.h"
#include "core/table_block.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// "*.a=1" over n objects makes n runs, each of which may hold a "*" again.
constexpr int deepestStar = 2;

std::u16string modifyText(RVInstance&, std::u16string_view statements, int starDepth,
                          RVInstance* crosstab = nullptr);

bool modifyObject(RVSyntaxContext& context, RVObject& object, std::u16string_view property) {
    return context.tokens.matchOperator(u"=") && object.modify(context, property) == Answer::Done;
}

bool modifyNumberedColumn(RVSyntaxContext& context) {
    auto digits = context.tokens.next(TokenKind::ColumnNumber);
    if (!digits || !context.tokens.match(TokenKind::Dot)) return false;
    int column = textToLong(*digits);
    auto property = readWord(context);
    if (!property || column < 1 || column > context.instance.table->columnCount()) return false;
    return context.tokens.matchOperator(u"=") && modifyColumn(context, column, *property) == Answer::Done;
}

// "*.visible=0 …": the rest of the text for every named object.
bool modifyAllObjects(RVSyntaxContext& context) {
    std::u16string rest(context.tokens.rest());
    if (context.starDepth >= deepestStar) return false;
    std::vector<std::u16string> names;
    for (RVBand* band : context.instance.bands())
        for (auto& object : band->objects())
            if (!object->name.empty()) names.push_back(object->name);
    for (const std::u16string& name : names) modifyText(context.instance, name + rest, context.starDepth + 1);
    context.stop = true;
    return true;
}

bool modifyHeader(RVSyntaxContext& context) {
    auto number = context.tokens.next(TokenKind::Integer);
    if (!number || !context.tokens.matchOperator(u"]") || !context.tokens.match(TokenKind::Dot)) return false;
    auto property = readWord(context);
    RVBand* band = context.instance.header(textToLong(*number));
    return property && band && modifyObject(context, *band, *property);
}

// The columns of a crosstab follow from its rows.
bool fitsCrosstabs(std::u16string_view keyword) {
    return keyword != u"column" && keyword != u"inkpic" && keyword != u"report" && keyword != u"tableblob";
}

bool create(RVSyntaxContext& context) {
    auto keyword = readWord(context);
    if (!keyword || !context.tokens.match(TokenKind::OpenParen)) return false;
    if (*keyword == u"tablecolumn")
        return createTableColumn(context) && context.tokens.match(TokenKind::CloseParen);

    const Statement* statement = findStatement(*keyword);
    if (!statement || !statement->creatable) return false;
    if (context.instance.style == RVPresentationStyle::Crosstab && !fitsCrosstabs(*keyword)) return false;
    // The statement is read as in a definition, with its values in the same forms.
    context.mode = RVSyntaxContext::Mode::Definition;
    bool read = statement->read(context, 1);
    context.mode = RVSyntaxContext::Mode::Modify;
    if (!read) return false;
    objectCreated(context, *context.created);
    context.effects |= Effect::Repaint | Effect::GridColumnOrder | Effect::Labels | Effect::Dependencies;
    return context.tokens.match(TokenKind::CloseParen);
}

bool destroyNamedColumn(RVSyntaxContext& context) {
    int column = 0;
    if (auto name = readWord(context))
        column = context.instance.table->findColumn(*name);
    else if (auto digits = context.tokens.next(TokenKind::ColumnNumber))
        column = textToLong(*digits);
    else
        return false;
    // A column that isn't there is gone already.
    if (column >= 1 && column <= context.instance.table->columnCount()) destroyColumn(context, column);
    return true;
}

bool destroy(RVSyntaxContext& context) {
    auto name = readWord(context);
    if (!name) return false;
    context.effects |= Effect::ReportWidth | Effect::Relayout | Effect::GridColumnOrder | Effect::Labels;
    if (*name == u"column") return destroyNamedColumn(context);
    RVGob* gob = context.instance.findObject(*name);
    if (!gob) return false;
    destroyObject(context, *gob);
    return true;
}

bool modifyStatement(RVSyntaxContext& context) {
    TokenStream& tokens = context.tokens;
    auto word = readWord(context);
    if (!word) {
        if (tokens.peek() == TokenKind::ColumnNumber) return modifyNumberedColumn(context);
        return tokens.matchOperator(u"*") && tokens.nextCharacter() == u'.' && modifyAllObjects(context);
    }
    std::size_t dot = word->find(u'.');
    if (dot == word->npos) {
        if (*word == u"create") return create(context);
        if (*word == u"destroy") return destroy(context);
        return *word == u"table" && tokens.match(TokenKind::OpenParen) && modifyTable(context) &&
               tokens.match(TokenKind::CloseParen);
    }

    std::u16string_view name = std::u16string_view(*word).substr(0, dot);
    std::u16string_view property = std::u16string_view(*word).substr(dot + 1);
    RVInstance& instance = context.instance;
    if (name == u"rowvane") {
        if (property == u"header" && tokens.matchOperator(u"[")) return modifyHeader(context);
        if (property == u"table.crosstabdata" && !readKeywordNumber(context)) return false;
        return modifyObject(context, *instance.root, property);
    }
    if (RVGob* gob = instance.findObject(name)) {
        context.effects |= Effect::Labels;
        return modifyObject(context, *gob, property);
    }
    int column = instance.table->findColumn(name);
    return column > 0 && tokens.matchOperator(u"=") &&
           modifyColumn(context, column, property) == Answer::Done;
}

// A statement for the definition of a crosstab. Settings of the report hold for both; from all else the
// columns follow. What is only the crosstab's never reaches the definition.
bool modifyDefinition(RVSyntaxContext& context, std::u16string_view statements) {
    const std::size_t start = context.tokens.mark();
    const std::u16string word =
        toLower(context.tokens.peek() == TokenKind::Word ? context.tokens.peekText() : u"");
    const bool ofReport = word.starts_with(u"rowvane.");
    const bool ofCrosstab = word.starts_with(u"rowvane.crosstab.");
    if (!belongsToCrosstab(word) && !ofCrosstab && !modifyStatement(context)) return false;
    if (!ofReport || (ofCrosstab && !belongsToCrosstab(word))) context.effects |= Effect::CrosstabRebuild;
    if (!ofReport || context.stop) return true;

    RVSyntaxContext own(*context.crosstab, statements, RVSyntaxContext::Mode::Modify);
    own.tokens.rewind(start);
    const bool done = modifyStatement(own);
    if (has(own.effects, Effect::Dependencies)) own.instance.dependencies.reset();
    applyEffects(own);
    context.stop = own.stop;
    context.tokens.rewind(own.tokens.mark());
    return done;
}

std::u16string modifyText(RVInstance& instance, std::u16string_view statements, int starDepth,
                          RVInstance* crosstab) {
    instance.syntaxModified = true;
    RVSyntaxContext context(instance, statements, RVSyntaxContext::Mode::Modify);
    context.starDepth = starDepth;
    context.crosstab = crosstab;
    while (!context.stop && !context.tokens.match(TokenKind::End)) {
        if (crosstab ? modifyDefinition(context, statements) : modifyStatement(context)) continue;
        syntaxError(context);
        break;
    }
    if (has(context.effects, Effect::Dependencies)) instance.dependencies.reset();
    applyEffects(context);
    if (crosstab && has(context.effects, Effect::CrosstabRebuild)) definitionChanged(*crosstab);
    return std::move(context.error);
}

}  // namespace

void destroyObject(RVSyntaxContext& context, RVGob& gob) {
    context.instance.forgetName(gob);
    context.instance.dependencies.reset();
    std::erase(context.changedColumns, &gob);
    gob.band->take(gob);
}

std::u16string rvModify(RVInstance& instance, std::u16string_view statements) {
    return modifyText(instance, statements, 0);
}

std::u16string rvModifyCrosstab(RVInstance& crosstab, RVInstance& definition,
                                std::u16string_view statements) {
    return modifyText(definition, statements, 0, &crosstab);
}

}  // namespace rowvane
