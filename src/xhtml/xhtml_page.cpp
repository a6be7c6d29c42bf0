#include "xhtml/xhtml_page.h"

#include <optional>

#include "core/control_view.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "data/query_mode.h"
#include "html/markup.h"
#include "html/page/expression_script.h"
#include "html/page/page_script.h"
#include "html/page/page_shell.h"
#include "html/page/page_work.h"
#include "html/page/row_context.h"
#include "html/page_scope.h"
#include "platform/text/text.h"
#include "xhtml/element_tree.h"
#include "xhtml/page_bands.h"
#include "xhtml/page_scale.h"
#include "xhtml/page_session.h"
#include "xml/web_settings.h"

namespace rowvane {

namespace {

PageSettings settingsFor(RVInstance& instance, const PageFiles& files) {
    PageSettings settings(instance, PageUse::Xhtml);
    const std::u16string own = rvExprEvalStringAttr(instance, settings.gen.objectName);
    settings.name = scriptName(own.empty() ? files.stem() : own);
    settings.prefix = prefixOf(settings.name);
    settings.gen.firstRow = settings.firstRow;
    return settings;
}

class XhtmlPage {
 public:
    XhtmlPage(RVInstance& instance, const PageSettings& settings, const PageFiles& files)
        : settings_(settings),
          files_(files),
          session_(instance, settings, files, PageSession::Form::Page),
          work_(instance, settings, unused_),
          functions_(instance, work_.names),
          rules_(settings.prefix.substr(0, settings.prefix.size() - 1)) {}

    Result<std::u16string> write() {
        shell_.emplace(work_, HtmlWriter::Reader::OfXml);
        if (settings_.hasScript) {
            translateFields(work_, functions_);
            work_.functions = &functions_;
        }
        PageBands bands(work_, rules_, nullptr);
        std::u16string report;
        bands.write(report);
        if (settings_.hasFields) addFieldRules();

        std::u16string page = u"<div";
        const bool hasContainer = settings_.gen.clientCallbackable;
        if (hasContainer) page.append(u"><div id=\"").append(settings_.name).append(u"\"><div");
        page.append(u" style=\"")
            .append(bands.frameStyle())
            .append(u"\" id=\"")
            .append(work_.names.ofControl(u"rowvane"));
        page += u"\">";
        if (Status linked = session_.linkStyles(page, rules_, work_.names.ofControl(u"stylesheet")); !linked)
            return linked.error();
        page += u'\n';
        const bool hasForm = !settings_.gen.fourGLWeb;
        if (hasForm)
            page.append(u"<form name=\"")
                .append(work_.names.ofControl(u"dataForm"))
                .append(u"\" method=\"\" action=\"\" onsubmit=\"{return false;}\">\n");
        page += report;
        if (hasForm) page += u"</form>";
        if (hasContainer) page += u"</div></div>";
        if (settings_.hasScript)
            if (Status written = writeScripts(page); !written) return written.error();
        return page += u"</div>";
    }

 private:
    // Fields are as large as their objects.
    void addFieldRules() {
        Declarations rules;
        rules.add(u"box-sizing", u"border-box")
            .add(u"margin", u"0")
            .add(u"padding", u"0 1px")
            .add(u"resize", u"none");
        std::u16string selector;
        for (std::u16string_view field : {u"input", u"select", u"textarea", u"button"}) {
            if (!selector.empty()) selector += u',';
            selector.append(u"#").append(work_.names.ofControl(u"rowvane")).append(u" ").append(field);
        }
        rules_.addRule(selector, rules);
    }

    Status writeScripts(std::u16string& page) {
        const bool isCallback = settings_.gen.pageCallbackRendering;
        page += u'\n';
        if (!settings_.gen.fourGLWeb && !isCallback) shell_->writeSubmitForm(page);
        if (settings_.hasFields)
            page += shell_->openingElements([this](RVInstance& report, std::u16string_view name) {
                return reportInList(report, rules_, name);
            });
        if (!isCallback) {
            shell_->writeLibrary(page);
            if (Status written =
                    session_.writeScript(page, *shell_, files_.controlScript(session_.ofSession()), {},
                                         controlScript(work_, functions_), session_.isFirst());
                !written)
                return written;
        }
        return session_.writeScript(page, *shell_, files_.rowsScript(session_.number()),
                                    work_.names.ofControl(u"rowscript"),
                                    rowScript(work_, functions_, shell_->context()), true);
    }

    const PageSettings& settings_;
    const PageFiles& files_;
    PageSession session_;
    LookClasses unused_;
    PageWork work_;
    ScriptFunctions functions_;
    CssRules rules_;
    std::optional<PageShell> shell_;
};

}  // namespace

Result<std::u16string> rvXhtmlPage(RVInstance& instance) {
    const auto write = [&]() -> Result<std::u16string> {
        if (instance.view) instance.view->bringUpToDate();
        if (!isLaidOut(instance)) return std::u16string();
        const PageFiles files(instance);
        const PageSettings settings = settingsFor(instance, files);
        const PageScope scope(instance, {settings.firstRow, settings.endRow},
                              settings.rowsOnPage / rowsPerDetail(instance));
        const PageScale scale(instance);
        return XhtmlPage(instance, settings, files).write();
    };
    return rvHtmlGen(instance).queryModeRendering ? write() : withDataShown(instance, write);
}

}  // namespace rowvane
