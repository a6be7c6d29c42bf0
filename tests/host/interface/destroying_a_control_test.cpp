#include <gtest/gtest.h>
#include <sqlite3.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <vector>

#include "rowvane/desktop.h"
#include "rowvane/documents.h"
#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"

// A host program may do anything to a control whenever the library calls the program.

namespace {

std::function<void()> everyCall;  // runs in each call of the library to this program

template <typename Answer, Answer answer, typename... Arguments>
Answer answerWith(Arguments...) {
    everyCall();
    return answer;
}

const RVDocumentServer server{.size = sizeof server,
                              .rows = RV_ROWS_TEXT,
                              .load = [](void*, RVDocumentHandle, const void*, size_t) -> void* {
                                  everyCall();
                                  return new char;
                              },
                              .close =
                                  [](void* document) {
                                      everyCall();
                                      delete static_cast<char*>(document);
                                  },
                              .contents = answerWith<int32_t, 0, void*, const void**, size_t*>,
                              .draw = answerWith<int32_t, 1, void*, const RVPixels*, int32_t>,
                              .activate = answerWith<int32_t, 1, void*, RVHandle, const RVRect*>,
                              .deactivate = answerWith<int32_t, 1, void*>,
                              .takeRows = answerWith<int32_t, 1, void*, const RVDocumentRows*>};

const RVHostServices services{
    .size = sizeof services,
    .findFunction = answerWith<int32_t, RV_NUMBER, void*, const char16_t*, const int32_t*, int32_t>,
    .callFunction = [](void*, const char16_t*, const RVFunctionValue*, int32_t, RVFunctionValue* result) {
        everyCall();
        *result = {.type = RV_NUMBER, .number = 1};
    }};

const RVDesktopInput* people = nullptr;

void answerDialog(void*, RVHandle dialog) {
    everyCall();
    for (int key : {RV_KEY_TAB, RV_KEY_ENTER}) {
        if (!people->isOpen(dialog)) break;
        people->pressKey(key, 1);
        people->pressKey(key, 0);
    }
    everyCall();
}

const RVDesktop desktop{.size = sizeof desktop,
                        .windowChanged = [](void*, RVHandle, const RVWindowState*) { everyCall(); },
                        .painted = [](void*, RVHandle) { everyCall(); },
                        .workWaits = [](void*) { everyCall(); },
                        .letPeopleIn = [](void*) { everyCall(); },
                        .pointerChanged = [](void*, int32_t, const char16_t*) { everyCall(); },
                        .accessible = [](void*, const RVAccessibleEvent*) { everyCall(); },
                        .runDialog = answerDialog,
                        .showMessage = answerWith<int32_t, RV_ANSWER_YES, void*, const RVMessageQuestion*>,
                        .chooseFile = answerWith<int32_t, 1, void*, RVFileQuestion*>,
                        .setUpPrint = answerWith<int32_t, 1, void*, RVPrintQuestion*>};

int32_t hear(RVHandle, uint32_t, uintptr_t, intptr_t, void*) {
    everyCall();
    return 0;
}

struct DestroyingAControl : testing::Test {
    void SetUp() override {
        std::filesystem::create_directories(folder);
        std::filesystem::current_path(folder);  // some pages are printed into the current folder
        const std::string file = folder / "t.db";
        sqlite3* made = nullptr;
        sqlite3_open(file.c_str(), &made);
        const char* rows = R"(
            CREATE TABLE t (id INTEGER PRIMARY KEY, p BLOB);
            INSERT INTO t VALUES (1, x'01'), (2, x'02'))";
        sqlite3_exec(made, rows, nullptr, nullptr, nullptr);
        sqlite3_close(made);
        std::ofstream(folder / "inner.rv") << R"=(
            release 10.5; rowvane(units=1) detail(height=20)
            data(7)
            table(column=(type=long name=id dbname="id"))
            compute(band=detail expression="mine(id)" x="0" y="0" width="9" height="9"))=";
        database = std::filesystem::path(file).u16string();
        rvRegisterDocumentServer(u"mine", &server);
        rvSetHostServices(this, &services);
    }
    void TearDown() override {
        rvRegisterDocumentServer(u"mine", nullptr);
        std::filesystem::current_path(before);
        std::filesystem::remove_all(folder);
    }

    // Works with a report, and runs `act` in the call with this number. Returns the number of calls.
    int work(const char16_t* definition, int number, void (*act)(RVHandle)) {
        int calls = 0;
        RVHandle control = nullptr;
        everyCall = [&] {
            if (calls++ == number) act(control);
        };
        const RVLogin login{.database = database.c_str()};
        RVTransactionHandle connection = rvTransactionConnect(&login, nullptr);
        control = compileControl(this, definition);
        const std::u16string library = folder.u16string(), saved = (folder / "t.hlx").u16string();
        const char16_t* libraries[] = {library.c_str()};
        rvSetLibrary(control, libraries, 1);
        DS_SetNotifyFunc(control, hear);
        rvSetEventFlags(nullptr, ~0u, ~0u, control);
        control = rvCreateWindow(u"", u"", RV_STYLE_VISIBLE, 0, 0, 200, 200, nullptr, 0, nullptr, control);
        std::vector<uint32_t> pixels(200 * 200);
        const RVPixels device{pixels.data(), 200, 200, 200};
        const RVRect all{0, 0, 200, 200};
        rvSetTrans(control, connection);
        rvRetrieve(control, nullptr, 0);
        rvPaintDC(control, &device, &all);
        rvOleActivateItem(control, 1, 2, 0);
        rvOleDeactivate(control, 1, nullptr);
        rvSetDocument(control, u"p", 1, "abc", 3);
        rvPaintDC(control, &device, &all);
        rvSaveAs(control, RV_SAVE_SNAPSHOT, saved.c_str(), RV_UTF8);
        rvUpdate(control, 0, 0);
        rvFree(control);
        rvTransactionFree(connection);
        return calls;
    }

    const std::filesystem::path before = std::filesystem::current_path();
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("rowvane-ending-" + std::to_string(getpid()));
    std::u16string database;
};

}  // namespace

TEST_F(DestroyingAControl, IsSafeInEveryCallOfTheLibrary) {
    const char16_t* documents = uR"=(
        release 10.5; rowvane(units=1) detail(height=50)
        table(column=(type=long name=id dbname="id" key=yes)
            column=(type=blob name=p dbname="t.p" update=yes)
            retrieve="SELECT id, p FROM t" update="t")
        compute(band=detail expression="mine(id)" x="0" y="0" width="30" height="18")
        tableblob(name=p band=detail id=2 x="40" y="0" width="60" height="42" table="t" keyclause="id = :id"
            clientname="'a'" oleclass="mine")
        report(band=detail dataobject="inner" x="110" y="0" width="60" height="42"))=";
    const char16_t* crosstab = uR"=(
        release 10.5; rowvane(processing=4 crosstab.dynamic=yes)
        table(retrieve="SELECT id, 1 FROM t")
        crosstab(band=foreground sourcenames="id, one" rows="id" columns="mine(one)"
            values="sum(mine(one) for crosstab)"))=";
    void (*const acts[])(RVHandle) = {
        [](RVHandle control) { rvFree(control); }, [](RVHandle control) { rvReset(control); },
        [](RVHandle control) { rvStgFree(control, rvModify(control, u"destroy p")); }};
    for (const char16_t* definition : {documents, crosstab}) {
        const int calls = work(definition, -1, nullptr);
        EXPECT_GT(calls, 20);
        for (int number = 0; number < calls; ++number)
            for (auto* act : acts) work(definition, number, act);
    }
}

TEST_F(DestroyingAControl, IsSafeWhileDialogsAreOpen) {
    enum class Ends : std::uint8_t { Control, Desktop };
    const auto work = [this](int number, Ends what) {
        int calls = 0;
        RVHandle control = nullptr;
        everyCall = [&] {
            if (calls++ != number) return;
            what == Ends::Control ? (void)rvFree(control) : (void)rvSetDesktop(nullptr);
        };
        people = rvSetDesktop(&desktop);
        const RVLogin login{.database = database.c_str()};
        RVTransactionHandle connection = rvTransactionConnect(&login, nullptr);
        control = compileControl(this, uR"=(
            release 10.5; rowvane(units=1 print.filename="/dev/null") detail(height=20)
            table(column=(type=long name=id dbname="id")
                retrieve="SELECT id FROM t WHERE id > :low" arguments=(("low", number)))
            column(name=id band=detail id=1 x="0" y="0" width="60" height="18")
            compute(band=detail expression="mine(id)" x="70" y="0" width="30" height="18"))=");
        control = rvCreateWindow(u"", u"", RV_STYLE_VISIBLE, 0, 0, 200, 200, nullptr, 0, nullptr, control);
        rvSetTrans(control, connection);
        rvRetrieve(control, nullptr, 0);
        rvInsertRow(control, 0);
        people->work();
        for (double scale : {2, 1}) people->setScale(scale);
        rvSetSort(control, nullptr);
        rvSetFilter(control, nullptr);
        rvSetFilter(control, u"no such thing");
        rvSaveAs(control, RV_SAVE_CSV, nullptr, RV_UTF8);
        rvImportFile(control, nullptr);
        rvSendMessage(control, RV_MSG_PRINT_DIALOG, 1, 0);
        rvFree(control);
        EXPECT_EQ(rvRowCount(control), RV_ERR_HANDLE);
        rvTransactionFree(connection);
        rvSetDesktop(nullptr);
        return calls;
    };
    const int calls = work(-1, Ends::Control);
    EXPECT_GT(calls, 20);
    for (int number = 0; number < calls; ++number)
        for (Ends what : {Ends::Control, Ends::Desktop}) work(number, what);
}
