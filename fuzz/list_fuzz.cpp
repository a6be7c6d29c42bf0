/*
 * Opens two forms whose column n takes its text from a drop-down list, then lets the input choose
 * steps: editing, sorting and filtering the lists, sharing rows between them, key strokes,
 * painting, and replacing the second form. After each step the texts that the first form shows are
 * compared with a map built from its list. The second form is not compared itself; it is there to
 * share rows and to disappear while doing so.
 */
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <string>
#include <vector>

#include "fuzz/fuzz_input.h"
#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"

// Whatever happens to a drop-down list and the rows that it shares, cells must show the text that the list
// has for their value.

namespace {

// The folder is made once per process. The stream is a temporary, so names.rv is complete and
// closed before the path is handed out. Its name must match ddrv.name in openForm.
const std::u16string& folder() {
    static const std::u16string path = [] {
        const std::filesystem::path made =
            std::filesystem::temp_directory_path() / ("list-fuzz-" + std::to_string(getpid()));
        std::filesystem::create_directories(made);
        std::ofstream(made / "names.rv") << R"(
            release 10.5; rowvane(units=1) detail(height=20)
            table(column=(type=long name=id dbname="id") column=(type=char(9) name=nm dbname="nm"))
            data(1,"a" 2,"b" 3,"c"))";
        return made.u16string();
    }();
    return path;
}

std::u16string item(RVHandle control, int row, int column) {
    char16_t text[20] = {};
    rvGetItemString(control, row, column, text, 20, RV_PRIMARY, 0);
    return text;
}

// The string that rvModify returns goes unread, but still has to be given back.
void modify(RVHandle control, const char16_t* change) {
    rvStgFree(control, rvModify(control, change));
}

RVHandle openForm() {
    RVHandle form = compileControl(uR"(
        release 10.5; rowvane(units=1) detail(height=20)
        table(column=(type=long name=n dbname="n"))
        data(1,2,3)
        column(name=n band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10 ddrv.name="names"
            ddrv.displaycolumn="nm" ddrv.datacolumn="id"))");
    const char16_t* libraries[] = {folder().c_str()};
    rvSetLibrary(form, libraries, 1);
    return rvCreateWindow(nullptr, u"", RV_STYLE_VISIBLE, 0, 0, 200, 100, nullptr, 0, nullptr, form);
}

// Expects the text of the first list row with the same id, as emplace ignores later duplicates, or
// the value itself if no row has it. With the starting rows filtered by id > 1, a form value of 2
// must show b, and 1 must show 1.
void compareNames(RVHandle form, RVHandle list, bool showsNumbers) {
    std::map<std::u16string, std::u16string> names;
    for (int row = 1; row <= rvRowCount(list); ++row)
        names.emplace(item(list, row, 1), item(list, row, showsNumbers ? 1 : 2));
    for (int row = 1; row <= rvRowCount(form); ++row) {
        const std::string question = "evaluate('lookupdisplay(n)'," + std::to_string(row) + ")";
        char16_t* shown = rvDescribe(form, std::u16string(question.begin(), question.end()).c_str());
        const std::u16string value = item(form, row, 1);
        const auto known = names.find(value);
        if (shown != (known == names.end() ? value : known->second)) std::abort();
        rvStgFree(form, shown);
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    FuzzInput input(data, size);
    RVHandle form = openForm(), other = openForm();
    RVHandle list = rvFindChildInstance(form, u"n"), names = rvFindChildInstance(other, u"n");
    bool showsNumbers = false;
    constexpr std::uint32_t keyDown = 0x100;
    while (!input.isEmpty()) {
        RVHandle changed = input.flag() ? list : names;
        // Rows run from 0 to 4 while each list starts with three, so some calls name a row that
        // isn't there.
        const int row = static_cast<int>(input.below(5));
        const char16_t text[] = {static_cast<char16_t>(u'0' + input.below(5)), 0};
        switch (input.below(12)) {
            case 0:
                rvInsertRow(changed, row);
                break;
            case 1:
                rvDeleteRow(changed, row);
                break;
            case 2:
                rvSetItemString(changed, row, 1, text);
                break;
            case 3:
                rvSetItemString(changed, row, 2, text);
                break;
            case 4:
                rvSetSort(changed, input.flag() ? u"id D" : u"nm A");
                rvSort(changed);
                break;
            case 5:
                rvSetFilter(changed, input.flag() ? u"id > 1" : u"");
                rvFilter(changed);
                break;
            case 6:
                rvShareData(names, list);
                break;
            case 7:
                rvShareDataOff(changed);
                break;
            case 8:  // the user opens the list and closes it again
                rvSetCurrentRowCol(form, row, 1);
                rvWinProc(form, keyDown, 115, 1);
                rvWinProc(form, keyDown, input.flag() ? 27 : 40, 1);
                break;
            case 9:
                // The flag has to change together with the property, since it tells compareNames
                // which list column to expect.
                showsNumbers = input.flag();
                modify(form, showsNumbers ? u"n.ddrv.displaycolumn=\"id\"" : u"n.ddrv.displaycolumn=\"nm\"");
                break;
            case 10: {
                // The buffer has the size of the window that openForm creates, 200 by 100.
                std::vector<std::uint32_t> picture(200 * 100);
                const RVPixels pixels{picture.data(), 200, 100, 200};
                rvPaintDC(form, &pixels, nullptr);
                break;
            }
            default:
                // The list in this form may be sharing rows with the first one at this point. Its
                // handle goes with the form, so names must be looked up again.
                rvFree(other);
                other = openForm();
                names = rvFindChildInstance(other, u"n");
        }
        compareNames(form, list, showsNumbers);
    }
    rvFree(input.flag() ? form : other);
    rvFree(form);
    rvFree(other);
    return 0;
}
