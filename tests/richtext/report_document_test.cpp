/*
 * Checks reports whose detail is an RTF document that is repeated for each row of data. Most tests
 * compile a small definition, set up its data, lay it out in pages and search the recorded drawing
 * calls of a page for texts. This order matters, because the layout needs the rows and the painter
 * needs the layout. Pages are counted from 0 in the calls but from 1 in the printed numbers. The
 * last test creates a control window instead and works in it with clicks and keys.
 */
#include "richtext/report_document.h"

#include <gtest/gtest.h>

#include "control/control.h"
#include "control/window_procedure.h"
#include "core/definition/modify.h"
#include "core/rows/table_block.h"
#include "data/editing/accept_text.h"
#include "data/editing/current_cell.h"
#include "layout/control_setup.h"
#include "paint/painter.h"
#include "platform/text/text.h"
#include "platform/window/input.h"
#include "platform/window/message_queue.h"
#include "platform/window/window_messages.h"
#include "platform/window/window_paint.h"
#include "tests/support/compile_report.h"
#include "tests/support/recording_canvas.h"
#include "tests/support/user_actions.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

// Returns letters to three people. The second letter is longer than a page of 100 pixels.
std::unique_ptr<RVInstance> letters(std::u16string_view settings = {}) {
    // `settings` replaces the {} in the first line of the definition. The raw string needs the
    // delimiter =, because the expressions contain a parenthesis followed by a quotation mark.
    // Bob's note has nine lines, the letters a to e with an empty line between each two, and this
    // makes his letter long.
    auto instance = compileReport(withValues({settings}, uR"=(
        release 10.5; rowvane(units=1 processing=7 {})
        header(text="{\rtf1\fs20 Page {\field{\*\fldinst PAGE}}/{\field{\*\fldinst NUMPAGES}} {\field{\*\fldinst MERGEFIELD place}}\par}")
        detail(text="{\rtf1\fs20 Dear {\field{\*\fldinst MERGEFIELD Name}{\fldrslt ?}},\par {\field{\*\fldinst MERGEFIELD note}}\par {\field{\*\fldinst MERGEFIELD twice}{\fldrslt ?}}\par}")
        table(column=(type=char(10) name=name dbname="name" update=yes)
            column=(type=char(99) name=note dbname="note")
            column=(type=number name=n dbname="n"))
        data("Ann","",1,"Bob","a~n~nb~n~nc~n~nd~n~ne",2,"Eve","",3)
        column(id=1 name=name tabsequence=10)
        column(id=2 name=note multiline=yes lineremove=yes)
        compute(name=place expression="string(page()) + '-of-' + string(pagecount())")
        compute(name=twice expression="n * 2" format="0.0"))="));
    setUpDataStore(*instance);
    return instance;
}

std::string painted(ReportView& view, std::int32_t page) {
    RecordingCanvas canvas;
    // The description puts drawn texts in quotation marks. A search for "Ann" with its quotation
    // marks therefore finds only a piece of text that was drawn exactly like that.
    RVPainter(view, canvas).paintPage(page);
    return canvas.describe();
}

bool holds(const std::string& text, const char* part) {
    return text.find(part) != text.npos;
}

}  // namespace

TEST(ReportDocument, BeginsAPageForEachRow) {
    auto instance = letters();
    ReportView view(*instance);
    view.size = {200, 100};
    view.show(layout(*instance, {.medium = LayoutRequest::Medium::Pages, .height = 100, .width = 200}));
    // Ann and Eve take one page each and Bob takes the three between them: 1 + 3 + 1 = 5.
    ASSERT_EQ(view.layout.pages(), 5);
    const std::string first = painted(view, 0), last = painted(view, 4);
    // The second text is the compute `twice`: n is 1 for Ann, and 1 * 2 in the format 0.0 gives
    // 2.0. For Eve, 3 * 2 gives 6.0.
    EXPECT_TRUE(holds(first, "\"Ann\"") && holds(first, "\"2.0\"")) << first;
    EXPECT_TRUE(holds(last, "\"Eve\"") && holds(last, "\"6.0\"")) << last;
    EXPECT_TRUE(holds(last, "\"5\"")) << last;  // the total number of pages
    // Bob's name stands only at the beginning of his letter, on page 1, while the header with its
    // page numbers is repeated on page 2.
    EXPECT_FALSE(holds(painted(view, 2), "\"Bob\""));
    EXPECT_TRUE(holds(painted(view, 2), "3-of-5")) << painted(view, 2);  // in the middle of a row
}

TEST(ReportDocument, ShowsTheHeadersOfItsSections) {
    auto instance = compileReport(uR"(
        release 10.5; rowvane(units=1 processing=7)
        detail(text="{\rtf1\fs20\titlepg{\headerf Letterhead}{\header Contract}{\footer Page {\field{\*\fldinst PAGE}}}One\par\page Two\sect\sectd{\header Annex to {\field{\*\fldinst MERGEFIELD n}}}Three\par}")
        table(column=(type=number name=n dbname="n"))
        data(17,18))");
    setUpDataStore(*instance);
    ReportView view(*instance);
    view.size = {200, 100};
    view.show(layout(*instance, {.medium = LayoutRequest::Medium::Pages, .height = 100, .width = 200}));
    // Each letter has three pages: the title page, the page after \page and the second section.
    // Two rows make 6, and pages 3 to 5 belong to the row with n = 18.
    ASSERT_EQ(view.layout.pages(), 6);
    const std::vector<const char*> shown[] = {{"\"Letterhead\"", "\"One\""},
                                              {"\"Contract\"", "\"Two\"", "\"Page \"", "\"5\""},
                                              {"\"Annex to \"", "\"18\"", "\"Three\"", "\"6\""}};
    for (std::int32_t page = 0; page < 3; ++page) {
        const std::string calls = painted(view, page + 3);  // of the second letter
        // Each page must show its own texts and none of the others, so `texts` is a reference
        // whose address tells the lists apart. The exception is shown[1][2], the footer "Page ":
        // the second section has no footer of its own and inherits it. The title page has none,
        // since \titlepg is set without a footer for the first page.
        for (const auto& texts : shown)
            for (const char* text : texts)
                EXPECT_EQ(holds(calls, text), &texts == &shown[page] || (page > 0 && text == shown[1][2]))
                    << text << " on page " << page << '\n'
                    << calls;
    }
}

TEST(ReportDocument, ShowsItsLetterheadBelowTheHeaderOfTheDefinition) {
    auto instance = compileReport(uR"(
        release 10.5; rowvane(units=1 processing=7)
        header(text="{\rtf1\fs20 Copy\par}")
        detail(text="{\rtf1\fs20\titlepg{\headerf Letterhead}{\header Contract}One\par\page Two\par}")
        table(column=(type=number name=n dbname="n"))
        data(17))");
    setUpDataStore(*instance);
    ReportView view(*instance);
    view.size = {200, 100};
    view.show(layout(*instance, {.medium = LayoutRequest::Medium::Pages, .height = 100, .width = 200}));
    ASSERT_EQ(view.layout.pages(), 2);
    for (const std::int32_t page : {0, 1}) {
        const std::string calls = painted(view, page);
        EXPECT_TRUE(holds(calls, "\"Copy\"")) << calls;
        // \titlepg limits the letterhead to the first page of the letter.
        EXPECT_EQ(holds(calls, "\"Letterhead\""), page == 0) << calls;
        // The document's ordinary header gives way to the one of the definition, even on page 1,
        // where it would otherwise stand.
        EXPECT_FALSE(holds(calls, "\"Contract\"")) << calls;
    }
}

TEST(ReportDocument, WordsMoveToFitPageNumbers) {
    // Tests the same text as a header and as the detail. The first value brings a detail of its
    // own, "x", and ends with the word that the text belongs to.
    for (const char16_t* place : {u"detail(text=\"x\") header", u"detail"}) {
        auto instance = compileReport(withValues({place}, uR"(
            release 10.5; rowvane(units=1 processing=7)
            {}(text="{\rtf1\fs20 Page {\field{\*\fldinst PAGE}{\fldrslt 1}} of {\field{\*\fldinst NUMPAGES}{\fldrslt 1}} of our contract\par}")
            table(column=(type=number name=n dbname="n"))
            data(1,2,3,4,5,6,7,8,9,10,11,12))"));
        setUpDataStore(*instance);
        ReportView view(*instance);
        view.size = {300, 100};
        view.show(layout(*instance, {.medium = LayoutRequest::Medium::Pages, .height = 100, .width = 300}));
        ASSERT_EQ(view.layout.pages(), 12);
        // Returns the position at which the words after the page numbers are drawn. It goes back
        // from the words to the start of their call, "text ", and reads the number 5 characters
        // later.
        const auto lastWords = [&](std::int32_t page) {
            const std::string calls = painted(view, page);
            const std::size_t words = calls.find("\" of our contract\"");
            EXPECT_NE(words, calls.npos) << calls;
            return std::stoi(calls.substr(calls.rfind("text ", words) + 5));
        };
        constexpr int digit = 7;
        // Page 11 begins with "Page 12 of 12" and page 1 with "Page 2 of 12", so the words stand
        // one digit further to the right. The result stored in each field is just 1, so the layout
        // must measure the real numbers. The tolerance of 1 allows for rounding.
        EXPECT_NEAR(lastWords(11), lastWords(1) + digit, 1);
    }
}

TEST(ReportDocument, LetsTheUserEditTheDocumentOfTheCurrentRow) {
    // The unique_ptr gives up the instance, and the window receives its id as the creation
    // parameter.
    RVInstance* instance = letters(u"richtext.inputfieldsvisible=yes").release();
    const WindowHandle window =
        createWindow({.className = controlWindowClass(),
                      .style = WS_VISIBLE,
                      .width = 300,
                      .height = 200,
                      .parameter = reinterpret_cast<void*>(std::uintptr_t{instance->id})});
    ASSERT_TRUE(window);
    dispatchMessages();
    RVRowvaneCtrl& control = *rvInstanceGetCtrl(*instance);
    const RVGob& name = *instance->findObject(u"name");
    // `name` belongs to a column that can be updated and is an input field. `twice` is computed
    // and is not.
    EXPECT_TRUE(fieldFont(*instance, name, 0));
    EXPECT_FALSE(fieldFont(*instance, *instance->findObject(u"twice"), 0));
    // Paints the control anew at each call, so the checks see its present state.
    auto shown = [&] {
        RecordingCanvas canvas;
        control.Paint(canvas, Rect{0, 0, 300, 200});
        return canvas.describe();
    };
    EXPECT_TRUE(holds(shown(), "\"Ann\""));
    rvSetCurrentRow(*instance, 2);
    EXPECT_TRUE(holds(shown(), "\"Eve\""));
    // The control shows only the document of the current row, so the name in row 0 has no place
    // while row 2 is current.
    EXPECT_FALSE(rvObjectRowRect(control.view(), name, 0));

    const auto place = rvObjectRowRect(control.view(), name, 2);
    ASSERT_TRUE(place);
    click(window, {place->left + 3, place->top + 3});
    EXPECT_EQ(instance->table->currentColumn, 1);
    ASSERT_TRUE(control.editor().isOpen());
    const int before = clientSize(control.editor().window()).width;
    typeText(u"Evelyn");
    EXPECT_GT(clientSize(control.editor().window()).width, before);  // the editor grows with its text
    EXPECT_TRUE(acceptText(*instance));
    // The click puts the caret somewhere in "Eve", so old letters may remain around the typed
    // ones. "lyn" is in the result in any case and was not in the old text.
    EXPECT_TRUE(holds(toUtf8(instance->table->text(*instance->table->row(2), 1)), "lyn"));
    EXPECT_TRUE(holds(shown(), "lyn"));

    rvSetCurrentRow(*instance, 0);
    // Page Down moves on by a whole row, from 0 to 1 and 2, and stays at the last row when pressed
    // again.
    for (int row : {1, 2, 2}) {
        typeKey(VK_NEXT);
        EXPECT_EQ(instance->table->currentRow, row);
    }
    typeKey(VK_PRIOR);
    EXPECT_TRUE(holds(shown(), "\"Bob\""));
    rvSetCurrentRow(*instance, 2);

    // The new text is not RTF, so it is shown as it stands. The control must lay the document out
    // again for this.
    EXPECT_EQ(modifyProperties(*instance, u"rowvane.detail.text=\"just text\""), u"");
    EXPECT_TRUE(holds(shown(), "\"just text\"")) << shown();
    moveWindow(window, 0, 0, 60, 200);
    // The words no longer fit on one line of a window 60 pixels wide, so they are not drawn as one
    // piece.
    EXPECT_FALSE(holds(shown(), "\"just text\"")) << shown();
    destroyWindow(window);
}
