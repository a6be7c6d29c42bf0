#include "html/page/page_settings.h"

#include <algorithm>

#include "core/attributes/settings_of.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/edit_rules.h"
#include "html/page/served_pages.h"
#include "html/report_walk.h"
#include "objects/column_gob.h"
#include "platform/settings.h"
#include "platform/text/text.h"
#include "xml/web_settings.h"

namespace rowvane {

namespace {

// All current browsers use this name. The settings also allow for older ones.
constexpr std::u16string_view anyBrowser = u"Mozilla", positionedVersion = u"4.0";

}  // namespace

bool hasTabStop(const RVInstance& instance) {
    return hasTabStops(instance) && std::ranges::any_of(instance.detail->objects(), [&](const auto& object) {
               if (object->kind() != RVGobKind::Column) return false;
               const auto& column = static_cast<const RVColumnGob&>(*object);
               return column.isTabStop() && column.rowInDetail <= rowsPerDetail(instance);
           });
}

bool isLaidOut(const RVInstance& instance) {
    constexpr RVPresentationStyle others[] = {RVPresentationStyle::Ole, RVPresentationStyle::RichText};
    const bool isHiddenGraph = instance.style == RVPresentationStyle::Graph && !rvRendersGraphs(instance);
    return !isHiddenGraph && std::ranges::find(others, instance.style) == std::end(others) &&
           std::ranges::any_of(instance.bands(), [](const RVBand* band) { return !band->objects().empty(); });
}

RVHTMLGen& rvHtmlGen(RVInstance& instance) {
    if (auto* gen = settingsOf<RVHTMLGen>(instance)) return *gen;
    instance.settings.push_back(std::make_unique<RVHTMLGen>());
    return static_cast<RVHTMLGen&>(*instance.settings.back());
}

std::int32_t rowsOnPage(RVInstance& instance, RVHTMLGen& gen) {
    // The largest number of rows on a page. More rows can be added to it without an overflow.
    constexpr std::int64_t all = 1 << 30;
    if (gen.currentPageSize < 0) gen.currentPageSize = std::max(rvExprEvalIntAttr(instance, gen.pageSize), 0);
    return static_cast<std::int32_t>(
        std::min(std::int64_t{gen.currentPageSize} * rowsPerDetail(instance), all));
}

std::u16string fileAddress(RVInstance& instance, const RVHTMLGen& gen, std::u16string_view fileName) {
    std::u16string address = rvExprEvalStringAttr(instance, gen.resourceBase);
    if (fileName.empty() || address.empty() || fileName.find(u"//") != fileName.npos)
        return std::u16string(fileName);
    if (!address.ends_with(u'/') && !fileName.starts_with(u'/')) address += u'/';
    return address.append(fileName);
}

std::u16string scriptName(std::u16string_view text) {
    std::u16string name;
    for (char16_t unit : text) {
        const bool isPlain = unit < 0x80 && isLetterOrDigit(unit);
        if (name.empty() && isDigit(unit)) name += u'_';
        name += isPlain || unit == u'$' ? unit : u'_';
    }
    return name;
}

PageSettings::PageSettings(RVInstance& instance, PageUse use) : gen(rvHtmlGen(instance)) {
    const std::u16string browser = rvExprEvalStringAttr(instance, gen.browser);
    const bool isCurrent = browser.starts_with(anyBrowser) ||
                           equalCaseBlind(rvExprEvalStringAttr(instance, gen.htmlVersion), positionedVersion);
    const bool isXhtml = use == PageUse::Xhtml;
    const bool wantsScript = (isCurrent && !isXhtml) || rvSettingIsOn(instance, gen.generateJavaScript, true);
    name = scriptName(rvExprEvalStringAttr(instance, gen.objectName));
    if (name.empty()) name = u"htmlrv";

    isWebReport = isXhtml || ((use == PageUse::Page || use == PageUse::File) && instance.htmlRowvane);
    namesBands = isWebReport;
    hasScript = isWebReport && wantsScript;
    isPositioned = isXhtml || (use != PageUse::Inside && isCurrent && !instance.isGridLike() &&
                               isLaidOut(instance) && instance.style != RVPresentationStyle::Composite);
    const auto isAsked = [](std::u16string_view key) {
        return settings().flag(u"VodoDuvod Behavior", key, false);
    };
    hasGridCells =
        use != PageUse::Inside && isCurrent && instance.isGridLike() && isAsked(u"HTMLEnhancedGrid");
    cutsLabels = isAsked(u"HTMLClipText");
    thinsBorders = isAsked(u"HTMLThinBorder");
    const auto* table = settingsOf<RVHTMLTable>(instance);
    hasStyles =
        (isCurrent && use != PageUse::Inside) || !table || rvSettingIsOn(instance, table->generateCSS, true);
    isScriptable = hasScript && rvSettingIsOn(instance, gen.clientScriptable, false);
    const bool canType = hasTabStop(instance);
    takesChanges = canType && (!gen.displayOnly || isScriptable);
    hasFields = use == PageUse::Fields ||
                (use != PageUse::Inside && canType && !gen.displayOnly && (hasScript || !isWebReport));

    endRow = rowCount = instance.table ? instance.table->rowCount() : 0;
    // Without a link to a server, nothing could show the other pages of a file.
    const bool hasPages =
        use != PageUse::File || gen.selfLink.link || gen.pagingMethod == RVHTMLGen::inBrowser;
    if (!isWebReport || !hasPages) return;
    rowsOnPage = rowvane::rowsOnPage(instance, gen);
    if (rowsOnPage == 0) return;
    firstRow = std::clamp(firstRowShown(instance), 0, std::max(rowCount - 1, 0));
    pagesInBrowser = hasScript && gen.pagingMethod == RVHTMLGen::inBrowser;
    endRow = std::min(firstRow + rowsOnPage, rowCount);
}

}  // namespace rowvane
