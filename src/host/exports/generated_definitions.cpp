#include "rowvane/definitions.h"

#include <algorithm>
#include <span>

#include "core/instance.h"
#include "data/retrieve/source_text.h"
#include "dialogs/criteria_dialog.h"
#include "dialogs/criteria_report.h"
#include "host/api_frame.h"
#include "host/exports/connections.h"
#include "host/retrieve_request.h"
#include "platform/window/property_page.h"
#include "platform/window/window_messages.h"
#include "syntaxgen/syntax_generator.h"

using namespace rowvane;

namespace {

template <typename Item>
std::span<const Item> listOf(const Item* items, int32_t count) {
    return items ? std::span(items, static_cast<std::size_t>(std::max(count, 0))) : std::span<const Item>();
}

// Returns nothing if one of the arguments has an invalid type.
std::optional<std::vector<RVArgument>> declaredArguments(const RVDeclaredArgument* arguments, int32_t count) {
    if (count > 0 && !arguments) return std::nullopt;
    std::vector<RVArgument> declared;
    for (const RVDeclaredArgument& given : listOf(arguments, count)) {
        if (!isArgumentType(given.type)) return std::nullopt;
        declared.push_back(
            {std::u16string(textOf(given.name)), static_cast<RVColumnType>(given.type), given.list != 0});
    }
    return declared;
}

// Limits the size of an object.
int lengthOf(int32_t given) {
    constexpr int32_t most = 500'000;
    return std::clamp(given, 0, most);
}

RVColumnType columnType(int32_t type) {
    constexpr int32_t known[] = {RV_NUMBER,  RV_DATETIME, RV_DATE, RV_TIME,
                                 RV_DECIMAL, RV_REAL,     RV_LONG, RV_ULONG};
    return std::ranges::count(known, type) > 0 ? static_cast<RVColumnType>(type) : RVColumnType::Char;
}

// The page for criteria in a dialog of the host program. The host program may destroy the control before the
// page.
struct HostCriteriaPage : CriteriaPage {
    RVHandle owner;
};
LResult hostPageProcedure(WindowHandle window, unsigned message, WParam wParam, LParam lParam) {
    auto* page = static_cast<HostCriteriaPage*>(shrPropPageGet(window));
    if (page && message == WM_NCDESTROY) return delete page, 0;
    return page && findControl(page->owner) ? RV_PSXcritDlgProc(window, message, wParam, lParam) : 0;
}

rowvane::DescribedColumn columnOf(const ::RVSyntaxGenColumn& column) {
    auto text = [](const char16_t* given) { return std::u16string(textOf(given)); };
    return {.name = text(column.name),
            .alias = text(column.alias),
            .heading = text(column.heading),
            .type = columnType(column.type),
            .characters = std::max(column.characters, 0),
            .decimals = std::max(column.decimals, 0),
            .width = std::max(column.width, 0),
            .key = column.isKey != 0,
            .expression = text(column.expression),
            .attributes = text(column.attributes)};
}

}  // namespace

char16_t* rvSyntaxFromSQL(RVTransactionHandle transaction, const char16_t* select,
                          const RVDeclaredArgument* arguments, int32_t count, const char16_t* style,
                          char16_t* error) {
    return guarded([=]() -> char16_t* {
        copyError(u"", error);
        const auto connection = findConnection(transaction);
        if (!connection) return nullptr;
        auto declared = count == RV_FIND_ARGUMENTS ? argumentsIn(textOf(select), connection->features.dialect)
                                                   : declaredArguments(arguments, count);
        if (!declared) return nullptr;
        if (connection->isBusy()) return copyError(Database::busyError().text, error), nullptr;
        const auto statement = select ? std::optional<std::u16string_view>(select) : std::nullopt;
        auto written = rowvane::syntaxFromSql(connection, statement, std::move(*declared), textOf(style));
        copyError(written ? written->complaint : written.error().text, error);
        return written ? handOut(written->definition) : nullptr;
    });
}

char16_t* rvSyntaxFromDesc(const ::RVSyntaxGenDesc* description, const char16_t* retrieve,
                           const RVDeclaredArgument* arguments, int32_t count, const char16_t* style,
                           char16_t* error) {
    return guarded([=]() -> char16_t* {
        copyError(u"", error);
        auto declared = declaredArguments(arguments, count);
        if (!description || !declared) return nullptr;
        rowvane::ReportDescription described{.columns = {},
                                             .report = findControl(description->report),
                                             .headingHeight = lengthOf(description->headingHeight),
                                             .columnHeight = lengthOf(description->columnHeight)};
        for (const ::RVSyntaxGenColumn& column : listOf(description->columns, description->columnCount))
            described.columns.push_back(columnOf(column));
        auto definition =
            rowvane::syntaxFromDescription(described, textOf(retrieve), std::move(*declared), textOf(style));
        copyError(definition ? u"" : definition.error().text, error);
        return definition ? handOut(*definition) : nullptr;
    });
}

char16_t* rvQryDialog(RVHandle control, const char16_t* select, const RVDeclaredArgument* arguments,
                      int32_t count) {
    return withControl(control, [=](RVInstance& instance) -> char16_t* {
        auto declared = declaredArguments(arguments, count);
        if (!select || !declared) return nullptr;
        const auto criteria = askForCriteria(instance, select, std::move(*declared));
        return criteria ? handOut(*criteria) : nullptr;
    });
}

char16_t* rvInvokeCriteriaUpdate(RVHandle control) {
    return askControl(control, [](RVInstance& instance) {
        return instance.lastCriteria.empty() ? nullptr : handOut(instance.lastCriteria);
    });
}

RVHandle rvOpenCriteriaPage(RVHandle control, const char16_t* select, const RVDeclaredArgument* arguments,
                            int32_t count, RVHandle sheet, const RVRect* place, void (*changed)(void*),
                            void* argument) {
    return withControl(control, [=](RVInstance& instance) -> RVHandle {
        auto declared = declaredArguments(arguments, count);
        const WindowHandle window = windowOf(sheet);
        if (!select || !declared || !place || !isWindow(window)) return nullptr;
        const auto tell = [=] {
            if (changed) changed(argument);
        };
        auto page = std::make_unique<HostCriteriaPage>(
            HostCriteriaPage{{instance, select, std::move(*declared), tell}, control});
        return handleOf(openPropertyPage(window, {place->left, place->top, place->right, place->bottom},
                                         hostPageProcedure, page.release()));
    });
}

int32_t rvTellPage(RVHandle page, int32_t notice) {
    return guarded([=]() -> int32_t {
        constexpr auto last = static_cast<int32_t>(PageNotice::Kind::Help);
        if (notice < 0 || notice > last || !isWindow(windowOf(page))) return 0;
        return notifyPage(windowOf(page), static_cast<PageNotice::Kind>(notice));
    });
}

char16_t* rvCriteriaSyntax(RVHandle control, const char16_t* select) {
    return askControl(control, [=](RVInstance& instance) -> char16_t* {
        if (!select) return nullptr;
        const auto syntax = rowvane::criteriaSyntax(instance, select);
        return syntax ? handOut(*syntax) : nullptr;
    });
}

int32_t rvCriteriaModifyReport(RVHandle control, RVHandle report) {
    return withControl(report, [=](RVInstance& shown) -> int32_t {
        const RVInstance* asked = findControl(control);
        if (!asked) return RV_ERR_HANDLE;
        rowvane::modifyCriteriaReport(*asked, shown, CriteriaFor::MarkedColumns);
        return 0;
    });
}

int32_t rvCriteriaDataSave(RVHandle control, RVHandle report) {
    return withControl(report, [=](RVInstance& shown) -> int32_t {
        RVInstance* asked = findControl(control);
        if (!asked) return RV_ERR_HANDLE;
        if (!acceptCriteria(*asked, shown)) return RV_ERR_FAILED;
        rowvane::saveCriteria(*asked, shown);
        return 0;
    });
}
