#include "xml/web_settings.h"

#include "core/attributes/settings_of.h"
#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"
#include "core/expression.h"
#include "core/instance.h"
#include "data/report_job.h"
#include "xml/named_number.h"

namespace rowvane {

namespace {

constexpr Attribute text(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .kind = RootKind::Text};
}
constexpr Attribute yesNo(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .kind = RootKind::Boolean};
}
constexpr Attribute number(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field};
}
constexpr Attribute running(const char16_t* name, FieldAccess field) {
    return {.name = name,
            .field = field,
            .form = Form::YesNo,
            .written = Written::Never,
            .inStatement = false,
            .listed = false};
}

const AttributeTable& fileAttributes() {
    static constexpr Attribute rows[] = {text(u"publishPath", at<&PublishedFile::publishPath>()),
                                         text(u"resourceBase", at<&PublishedFile::resourceBase>())};
    static const AttributeTable table{std::span(rows)};
    return table;
}

// Old definitions contain the rows per page here. The number is ignored.
bool readPaging(RVSyntaxContext& context, void*, const Attribute&) {
    return readInteger(context).has_value();
}
constexpr AttributeHooks pagingHooks = {.read = readPaging};

constexpr Choice pagingMethods[] = {{u"PostBack!", 0}, {u"Callback!", 1}, {u"XMLClientSide!", 2}};

// The new page size is evaluated for the next page.
Answer modifyPageSize(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto& settings = *static_cast<RVHTMLGen*>(holder);
    RVAttribute size = readExpression(context, RootKind::Measure);
    if (!size) return Answer::Failed;
    settings.pageSize = std::move(size);
    settings.currentPageSize = -1;
    return Answer::Done;
}
constexpr AttributeHooks pageSizeHooks = {.modify = modifyPageSize};

// The style sheet is a part of the page.
Answer describePage(RVDescribeContext& context, void*, const Attribute&) {
    const ReportJob job(context.instance, ReportJob::Message::Kept);
    const std::u16string page = rvHtmlTable(context.instance);
    if (const Status whole = job.status(); !whole) {
        context.instance.messageText = whole.error().text;
        return Answer::Failed;
    }
    answerText(context, page);
    return Answer::Done;
}
constexpr AttributeHooks pageHooks = {.describe = describePage};

}  // namespace

const AttributeTable& RVJSGen::attributes() const {
    static const AttributeTable table{AttributeTable::Part{fileAttributes(), memberPart<&RVJSGen::file>()}};
    return table;
}

const AttributeTable& RVXSLTGen::attributes() const {
    static const AttributeTable table{AttributeTable::Part{fileAttributes(), memberPart<&RVXSLTGen::file>()}};
    return table;
}

const AttributeTable& RVXMLGen::attributes() const {
    static constexpr Attribute rows[] = {yesNo(u"inline", at<&RVXMLGen::isInline>()),
                                         {.name = u"paging",
                                          .written = Written::Never,
                                          .inModify = false,
                                          .listed = false,
                                          .hooks = &pagingHooks}};
    static const AttributeTable table{AttributeTable::Part{fileAttributes(), memberPart<&RVXMLGen::file>()},
                                      std::span(rows)};
    return table;
}

const AttributeTable& RVCSSGen::attributes() const {
    static constexpr Attribute rows[] = {yesNo(u"sessionSpecific", at<&RVCSSGen::sessionSpecific>())};
    static const AttributeTable table{AttributeTable::Part{fileAttributes(), memberPart<&RVCSSGen::file>()},
                                      std::span(rows)};
    return table;
}

const AttributeTable& RVXHTMLGen::attributes() const {
    static constexpr Attribute rows[] = {text(u"browser", at<&RVXHTMLGen::browser>())};
    static const AttributeTable table{std::span(rows)};
    return table;
}

const AttributeTable& RVHTMLTable::attributes() const {
    static constexpr Attribute rows[] = {
        number(u"border", at<&RVHTMLTable::border>()),
        number(u"cellPadding", at<&RVHTMLTable::cellPadding>()),
        number(u"cellSpacing", at<&RVHTMLTable::cellSpacing>()),
        yesNo(u"generateCSS", at<&RVHTMLTable::generateCSS>()),
        yesNo(u"noWrap", at<&RVHTMLTable::noWrap>()),
        number(u"width", at<&RVHTMLTable::width>()),
        {.name = u"styleSheet",
         .field = at<&RVHTMLTable::styleSheet>(),
         .form = Form::String,
         .inModify = false,
         .hooks = &pageHooks},
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

const AttributeTable& RVHTMLGen::attributes() const {
    using Gen = RVHTMLGen;
    static constexpr Attribute rows[] = {
        text(u"browser", at<&Gen::browser>()),
        yesNo(u"clientComputedFields", at<&Gen::clientComputedFields>()),
        yesNo(u"clientEvents", at<&Gen::clientEvents>()),
        yesNo(u"clientFormatting", at<&Gen::clientFormatting>()),
        yesNo(u"clientScriptable", at<&Gen::clientScriptable>()),
        yesNo(u"clientValidation", at<&Gen::clientValidation>()),
        text(u"commonJSFile", at<&Gen::commonJSFile>()),
        text(u"dateJSFile", at<&Gen::dateJSFile>()),
        yesNo(u"encodeSelfLinkArgs", at<&Gen::encodeSelfLinkArgs>()),
        yesNo(u"firstOnPage", at<&Gen::firstOnPage>()),
        yesNo(u"generateDDRVFrames", at<&Gen::generateDDRVFrames>()),
        yesNo(u"generateJavaScript", at<&Gen::generateJavaScript>()),
        text(u"htmlVersion", at<&Gen::htmlVersion>()),
        yesNo(u"netscapeLayers", at<&Gen::netscapeLayers>()),
        text(u"numberJSFile", at<&Gen::numberJSFile>()),
        text(u"objectName", at<&Gen::objectName>()),
        {.name = u"pageSize", .field = at<&Gen::pageSize>(), .hooks = &pageSizeHooks},
        {.name = u"pagingMethod",
         .field = at<&Gen::pagingMethod>(),
         .form = Form::Integer,
         .choices = pagingMethods,
         .written = Written::Always,
         .hooks = &namedNumberHooks},
        text(u"resourceBase", at<&Gen::resourceBase>()),
    };
    static constexpr Attribute lastRows[] = {
        text(u"stringJSFile", at<&Gen::stringJSFile>()),
        number(u"tabIndexBase", at<&Gen::tabIndexBase>()),
        text(u"userJSFile", at<&Gen::userJSFile>()),
        {.name = u"fourGLWeb",
         .field = at<&Gen::fourGLWeb>(),
         .form = Form::YesNo,
         .written = Written::Never,
         .inStatement = false},
        running(u"clientcallbackable", at<&Gen::clientCallbackable>()),
        running(u"controldisable", at<&Gen::controlDisable>()),
        running(u"disabledatacontext", at<&Gen::disableDataContext>()),
        running(u"disablerowselectedstate", at<&Gen::disableRowSelectedState>()),
        running(u"displayonly", at<&Gen::displayOnly>()),
        running(u"doubleclickedevent", at<&Gen::doubleClickedEvent>()),
        running(u"pagecallbackrendering", at<&Gen::pageCallbackRendering>()),
        running(u"qfnetbuttonrendering", at<&Gen::netButtonRendering>()),
        running(u"querymoderendering", at<&Gen::queryModeRendering>()),
        running(u"rbuttondownevent", at<&Gen::rightButtonDownEvent>()),
        running(u"renderbackground", at<&Gen::renderBackground>()),
        running(u"renderforeground", at<&Gen::renderForeground>()),
        {.name = u"rendergobsinzeroheightband",
         .field = at<&Gen::renderInZeroHeightBand>(),
         .form = Form::YesNo,
         .written = Written::Never,
         .inStatement = false,
         .inDescribe = false,
         .listed = false},
        running(u"rendergraph", at<&Gen::renderGraph>()),
        running(u"sharedatarendering", at<&Gen::shareDataRendering>()),
        running(u"sharedatarenderingasslave", at<&Gen::shareDataRenderingAsSlave>()),
        running(u"standardcompliant", at<&Gen::standardCompliant>()),
        {.name = u"masterobjectname",
         .field = at<&Gen::masterObjectName>(),
         .form = Form::String,
         .absent = u"",
         .written = Written::Never,
         .inStatement = false,
         .listed = false},
    };
    static const AttributeTable table{
        std::span(rows),
        AttributeTable::Part{selfLinkAttributes(), memberPart<&Gen::selfLink>()},
        std::span(lastRows),
    };
    return table;
}

bool rvSettingIsOn(const RVInstance& instance, const RVAttribute& setting, bool absent) {
    return setting ? rvExprEvalIntAttr(instance, setting) != 0 : absent;
}

const RVHTMLGen* rvRendersGraphs(const RVInstance& instance) {
    const RVInstance* outermost = &instance;
    while (outermost->parent) outermost = outermost->parent;
    const auto* gen = settingsOf<RVHTMLGen>(*outermost);
    return gen && gen->renderGraph ? gen : nullptr;
}

}  // namespace rowvane
