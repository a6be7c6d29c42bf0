#include <unistd.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"

namespace {

// The host program provides the functions discount(price, kind) and known(name).
std::int32_t find(void*, const char16_t* name, const std::int32_t* types, std::int32_t count) {
    const std::u16string function = name;
    if (function == u"known") return RV_BOOLEAN;
    if (function != u"discount") return 0;
    return count == 2 && types[0] == RV_NUMBER && types[1] == RV_TEXT ? RV_NUMBER : -1;
}

void call(void* host, const char16_t* name, const RVFunctionValue* arguments, std::int32_t count,
          RVFunctionValue* result) {
    ++*static_cast<int*>(host);
    if (std::u16string(name) == u"known") {
        *result = {.type = RV_BOOLEAN, .number = count == 1 && arguments[0].type == RV_TEXT ? 1.0 : 0.0};
    } else if (arguments[0].type != 0) {
        const bool gold = std::u16string(arguments[1].text) == u"gold";
        *result = {.type = RV_NUMBER, .number = arguments[0].number * (gold ? 0.5 : 1)};
    }
}

std::int32_t resolve(void*, const char16_t* name, char16_t* text, std::int32_t length) {
    if (std::u16string(name) != u"shop.ini") return 0;
    const std::string file = testing::TempDir() + "rowvane_host_services_" + std::to_string(getpid());
    EXPECT_LT(file.size(), static_cast<std::size_t>(length));
    *std::copy(file.begin(), file.end(), text) = u'\0';
    return 1;
}

}  // namespace

TEST(HostServices, ProvideFunctionsForExpressions) {
    int calls = 0;
    const RVHostServices services{.size = sizeof services,
                                  .title = u"Shop",
                                  .findFunction = find,
                                  .callFunction = call,
                                  .resolveName = resolve};
    const std::string file = testing::TempDir() + "rowvane_host_services_" + std::to_string(getpid());
    std::ofstream(file) << "[shop]\ncity=Rome\n";
    EXPECT_EQ(rvSetHostServices(nullptr, &services), RV_ERR_HANDLE);
    ASSERT_EQ(rvSetHostServices(&calls, &services), 0);
    RVHandle control = compileControl(&calls, uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=number name=price dbname="price"))
        data(8 null))");
    const struct {
        const char16_t *request, *answer;
    } cases[] = {
        {u"evaluate('Discount(price, ~\"gold~\") + 1', 1)", u"5"},
        {u"evaluate('isnull(discount(price, ~\"gold~\"))', 2)", u"true"},
        {u"evaluate('if(known(~\"Ann~\"), 1, 2)', 1)", u"1"},
        {u"evaluate('discount(1)', 1)", u"!"},
        {u"evaluate('unheard(1)', 1)", u"!"},
        {u"rowvane.message.title", u"Shop"},
        {uR"(evaluate('profilestring(~"shop.ini~", ~"shop~", ~"city~", ~"?~")', 1))", u"Rome"},
    };
    for (const auto& [request, answer] : cases) {
        char16_t* text = rvDescribe(control, request);
        EXPECT_EQ(std::u16string(text), answer);
        rvStgFree(control, text);
    }
    EXPECT_EQ(calls, 3);

    // Without the host program, its functions return null.
    const char16_t* createHalf = uR"=(
        create compute(name=half band=detail expression="discount(price, 'gold')" x="0" y="0" width="9"
            height="9"))=";
    EXPECT_EQ(rvModify(control, createHalf), nullptr);
    double half = 0;
    EXPECT_EQ(rvGetItemDouble(control, 1, 1001, &half, RV_PRIMARY, 0), 0);
    EXPECT_EQ(half, 4);
    rvSetHostServices(&calls, nullptr);
    EXPECT_NE(rvGetItemDouble(control, 1, 1001, &half, RV_PRIMARY, 0), 0);
    rvFree(control);
    std::remove(file.c_str());
}

namespace {

struct DestroyingHost {
    RVHandle control = nullptr;
    int calls = 0;
};

}  // namespace

TEST(HostServices, ProvideTheLibrariesOfNestedReports) {
    const std::string folder = testing::TempDir() + "rowvane_host_libraries_" + std::to_string(getpid());
    std::filesystem::create_directories(folder);
    std::ofstream(folder + "/child.rv") << R"(
        release 10.5; rowvane(units=1) detail(height=20)
        table(column=(type=long name=n dbname="n"))
        data(4711)
        column(band=detail id=1 x="0" y="0" width="90" height="16"))";
    const std::u16string library(folder.begin(), folder.end());
    const char16_t* const libraries[] = {library.c_str()};
    const RVHostServices services{
        .size = sizeof services, .isSilent = 1, .libraries = libraries, .libraryCount = 1};
    int host = 0;
    ASSERT_EQ(rvSetHostServices(&host, &services), 0);
    RVHandle control = compileControl(&host, uR"(
        release 10.5; rowvane(units=1) detail(height=40)
        table(column=(type=long name=n dbname="n"))
        data(1)
        report(band=detail x="0" y="0" width="100" height="30" dataobject="child"))");
    char16_t* page = rvDescribe(control, u"rowvane.data.htmltable");
    EXPECT_NE(std::u16string(page).find(u"4711"), std::u16string::npos);
    rvStgFree(control, page);
    rvFree(control);
    rvSetHostServices(&host, nullptr);
    std::filesystem::remove_all(folder);
}

TEST(HostServices, MayDestroyTheControlThatSavesItsRows) {
    const RVHostServices services{
        .size = sizeof services,
        .findFunction = [](void*, const char16_t* name, const std::int32_t*, std::int32_t) -> std::int32_t {
            return std::u16string(name) == u"quit" ? RV_NUMBER : 0;
        },
        .callFunction =
            [](void* host, const char16_t*, const RVFunctionValue*, std::int32_t, RVFunctionValue*) {
                auto& destroying = *static_cast<DestroyingHost*>(host);
                ++destroying.calls;
                rvFree(destroying.control);
            }};
    const std::u16string file = u"/dev/null";
    for (std::int32_t format : {RV_SAVE_XML, RV_SAVE_HTML_TABLE}) {
        DestroyingHost destroying;
        ASSERT_EQ(rvSetHostServices(&destroying, &services), 0);
        destroying.control = compileControl(&destroying, uR"=(
            release 10.5; rowvane(units=1) detail(height=20)
            table(column=(type=number name=n dbname="n"))
            data(1, 2)
            compute(name=last band=detail x="0" y="0" width="50" height="20" expression="quit()")
            export.xml(usetemplate="t" template=(name="t" xml="<a><r __qfband='detail'>last</r></a>")))=");
        const RVSaveAsRequest request = {file.c_str(), format, RV_UTF8};
        EXPECT_LT(
            rvSendMessage(destroying.control, RV_MSG_SAVE_AS, 0, reinterpret_cast<std::intptr_t>(&request)),
            0);
        EXPECT_EQ(destroying.calls, 1) << format;
        rvSetHostServices(&destroying, nullptr);
    }
}

namespace {

// Tries to modify the controls whose expressions call it.
struct ModifyingHost {
    RVHandle asked = nullptr, changed = nullptr;
    int calls = 0, refusals = 0;
};

void modifyControls(void* host, const char16_t*, const RVFunctionValue*, std::int32_t,
                    RVFunctionValue* result) {
    auto& modifying = *static_cast<ModifyingHost*>(host);
    *result = {.type = RV_NUMBER, .number = static_cast<double>(++modifying.calls % 3)};
    if (!modifying.changed) return;
    const double value = 5;
    const std::intptr_t answers[] = {
        rvSendMessage(modifying.changed, RV_MSG_RESET, 0, 0),
        rvSendMessage(modifying.changed, RV_MSG_INSERT_ROW, 0, 0),
        rvSendMessage(modifying.changed, RV_MSG_SORT, 0, 0),
        rvSetItemDouble(modifying.changed, 1, 1, &value),
        rvRowsDiscard(modifying.changed, 1, 2, RV_PRIMARY),
        rvShareDataOff(modifying.changed),
    };
    for (std::intptr_t answer : answers) modifying.refusals += answer < 0;
    for (const char16_t* change :
         {u"destroy t", u"t.text=\"x\"", u"table(column=(type=char(3) name=z dbname=\"z\"))"}) {
        char16_t* error = rvModify(modifying.changed, change);
        modifying.refusals += error != nullptr;
        rvStgFree(nullptr, error);
    }
    // Reading is allowed.
    EXPECT_EQ(rvSendMessage(modifying.asked, RV_MSG_ROW_COUNT, 0, 0), 3);
    EXPECT_GT(rvFind(modifying.asked, u"n = 2", 1, 3), 0);
}

std::int32_t findModifyControls(void*, const char16_t* name, const std::int32_t*, std::int32_t) {
    return std::u16string(name) == u"meddle" ? RV_NUMBER : 0;
}

constexpr const char16_t* threeRows = uR"=(
    release 10.5; rowvane(units=1) header(height=0) detail(height=20 height.autosize=yes) footer(height=0)
    table(column=(type=number name=n dbname="n"))
    data(3, 2, 1)
    text(name=t band=detail x="0" y="0" width="50" height="20" text="0~tstring(meddle())")
    compute(name=c band=detail x="0" y="0" width="50" height="20" expression="sum(n + meddle())"))=";

}  // namespace

TEST(HostServices, CannotModifyControlsWhileAnExpressionIsEvaluated) {
    ModifyingHost modifying;
    const RVHostServices services{
        .size = sizeof services, .findFunction = findModifyControls, .callFunction = modifyControls};
    ASSERT_EQ(rvSetHostServices(&modifying, &services), 0);
    RVHandle control = compileControl(&modifying, threeRows);
    RVHandle sharer = compileControl(&modifying, threeRows);
    rvCreateWindow(nullptr, u"", 0x10000000, 0, 0, 100, 200, nullptr, 0, nullptr, control);
    ASSERT_EQ(rvShareData(control, sharer), 0);
    std::vector<std::uint32_t> pixels(100 * 200);
    const RVPixels device{pixels.data(), 100, 200, 100};
    const std::u16string file = u"/dev/null";
    const RVSaveAsRequest save = {file.c_str(), RV_SAVE_HTML_TABLE, RV_UTF8};
    auto text = [](const char16_t* value) { return reinterpret_cast<std::intptr_t>(value); };
    modifying.asked = control;
    for (RVHandle changed : {control, sharer}) {
        const auto meddled = [&](const char* what, auto work) {
            modifying.calls = modifying.refusals = 0;
            modifying.changed = changed;
            work();
            modifying.changed = nullptr;
            EXPECT_GT(modifying.calls, 0) << what;
            EXPECT_EQ(modifying.refusals, 9 * modifying.calls) << what;
            EXPECT_EQ(rvSendMessage(control, RV_MSG_ROW_COUNT, 0, 0), 3) << what;
        };
        double value = 0;
        meddled("paint", [&] { rvPaintDC(control, &device, nullptr); });
        meddled("save", [&] {
            rvSendMessage(control, RV_MSG_SAVE_AS, 0, text(reinterpret_cast<const char16_t*>(&save)));
        });
        rvStgFree(nullptr, rvModify(control, u"c.expression=\"sum(n * meddle())\""));
        meddled("sum", [&] { rvGetItemDouble(control, 1, 1001, &value, RV_PRIMARY, 0); });
        rvSendMessage(control, RV_MSG_SET_SORT, 0, text(u"meddle() A, n A"));
        meddled("sort", [&] { rvSendMessage(control, RV_MSG_SORT, 0, 0); });
        rvSendMessage(control, RV_MSG_SET_FILTER, 0, text(u"meddle() < 9"));
        meddled("filter", [&] { rvSendMessage(control, RV_MSG_FILTER, 0, 0); });
        meddled("find", [&] { rvFind(control, u"meddle() > 9", 1, 3); });
    }
    rvFree(sharer);
    rvFree(control);
    rvSetHostServices(&modifying, nullptr);
}

TEST(HostServices, MayDestroyTheControlThatOwnsSharedRows) {
    DestroyingHost destroying;
    const RVHostServices services{
        .size = sizeof services,
        .findFunction = findModifyControls,
        .callFunction = [](void* host, const char16_t*, const RVFunctionValue*, std::int32_t,
                           RVFunctionValue*) { rvFree(static_cast<DestroyingHost*>(host)->control); }};
    ASSERT_EQ(rvSetHostServices(&destroying, &services), 0);
    RVHandle owner = compileControl(&destroying, threeRows);
    RVHandle sharer = compileControl(&destroying, threeRows);
    ASSERT_EQ(rvShareData(owner, sharer), 0);
    destroying.control = owner;
    EXPECT_EQ(rvFind(sharer, u"meddle() + n > 9", 1, 3), RV_ERR_ROW);
    EXPECT_EQ(rvSendMessage(sharer, RV_MSG_ROW_COUNT, 0, 0), 0);
    rvFree(sharer);
    rvSetHostServices(&destroying, nullptr);
}
