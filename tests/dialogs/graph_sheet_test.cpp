/*
 * Operates the property sheet of a graph through a scripted user and checks both the fields on the
 * pages and the graph behind them. The tests go through edit(), which opens the sheet at the page
 * for a selector, runs the given function on the sheet and that page, and reports whether the user
 * closed with OK. Edits stay in the sheet until Apply or OK, so a test that ends without either
 * expects the graph unchanged. Rejected values show up in user.messages, which collects messages
 * over all the edit() calls of a test.
 */
#include "dialogs/graph/graph_editing.h"
#include "platform/window/message_queue.h"
#include "platform/window/property_sheet.h"
#include "platform/window/window_messages.h"
#include "tests/dialogs/simulated_user.h"
#include "tests/support/user_actions.h"

using namespace rowvane;

namespace {

using testing::ElementsAre;

// The enumerations are unscoped so that the control ids convert to int, as windowId comparisons
// and the lists of ids below need.
enum : int {
    Legend = 1517,
    Overlap = 1527,
    Gap = 1528,
    Title = 1529,
    Types = 1557,
    Elevation = 1614,
    Depth = 1619
};
enum : int {
    Label = 1710,
    Autoscale = 1712,
    Scale = 1713,
    Maximum = 1715,
    Minimum = 1716,
    MajorCount = 1721
};
enum : int { DropLines = 1723, Unit = 1795, DataType = 1796 };
enum : int {
    Formats = 1902,
    Alignment = 1912,
    Rotation = 1913,
    Autosize = 1914,
    Format = 1915,
    Expression = 1919
};
enum : int { More = 1920, Texts = 1921, Style = 1924, Height = 1925 };
// Selectors for edit(), where 0 opens the page with the graph type. Selectors for the text page
// come from selectorOf.
constexpr int seriesAxis = 1, categoryAxis = 2, valueAxis = 3;

class GraphSheet : public testing::Test {
 protected:
    GraphSheet() : graph(BGRGraph(500, 300)) { graph.graph.setTestData(); }

    // Opens the sheet at the page of a selector and runs `does`. Returns true if the user closes the sheet
    // with OK.
    bool edit(int selector, const std::function<void(Dialog& sheet, Dialog& page)>& does) {
        // This callback refers to does by reference, so it is meant only for the sheet opened by
        // this call.
        user.does = [&](Dialog& sheet) {
            // Holds the page shown at the start; it does not follow a later change of tab.
            Dialog page(shownPage(sheet.window()));
            does(sheet, page);
            // Handles messages still waiting, so their effects arrive before the callback returns.
            dispatchMessages();
        };
        return bgrPropertySheetRun({}, std::make_shared<GraphEditing>(graph), selector);
    }

    SimulatedUser user;
    UserInterfaceScope here{user};
    ShownGraph graph;
};

TEST_F(GraphSheet, ChangesTheGraphWhenTheUserAppliesIt) {
    const auto makePie = [](Dialog& page) {
        EXPECT_TRUE(choose(page, Types, u"3D Pie"));
        EXPECT_TRUE(type(page, Title, u"Shares"));
    };
    EXPECT_FALSE(edit(0, [&](Dialog&, Dialog& page) { makePie(page); }));
    // Choosing a type in the sheet must not touch the graph by itself.
    EXPECT_EQ(graph.graph.type(), BGRGraphType::Column) << "it was cancelled";

    EXPECT_TRUE(edit(0, [&](Dialog& sheet, Dialog& page) {
        EXPECT_FALSE(sheet.canReach(SheetApply)) << "nothing to apply yet";
        makePie(page);
        EXPECT_TRUE(press(sheet, SheetApply));
        // Checked while the sheet is still open: Apply writes to the graph at once, and its button
        // is then out of reach until the next change.
        EXPECT_EQ(graph.graph.type(), BGRGraphType::Pie3D);
        EXPECT_EQ(graph.graph.title, u"Shares");
        EXPECT_FALSE(sheet.canReach(SheetApply));
        choose(page, Types, u"Line");
        press(sheet, SheetOk);
    }));
    // The later choice of Line replaces the applied pie, which shows that OK also writes changes
    // made after Apply.
    EXPECT_EQ(graph.graph.type(), BGRGraphType::Line);
}

TEST_F(GraphSheet, StaysInAFieldWithAnInvalidValue) {
    edit(0, [&](Dialog& sheet, Dialog& page) {
        type(page, Overlap, u"101");
        press(sheet, SheetOk);
        // The focus returns to the field only reliably after waiting messages are handled, so they
        // are dispatched before it is read.
        dispatchMessages();
        EXPECT_TRUE(sheet.isOpen());
        EXPECT_EQ(windowId(focusWindow()), Overlap);
        choose(sheet, SheetTabs, u"Text");
        dispatchMessages();
        // Changing the tab is refused just like OK, which is why the same message is expected
        // twice.
        EXPECT_EQ(shownPage(sheet.window()), page.window());
    });
    const char* message = "Entry '101' not valid!\n\nOverlap must be a whole percentage.";
    EXPECT_THAT(user.messages, ElementsAre(message, message));
    EXPECT_EQ(graph.graph.overlap, 0);
}

// Each type of graph enables other fields.
TEST_F(GraphSheet, EnablesTheFieldsThatTheGraphTypeUses) {
    // A field in neither list is not checked for that case.
    struct Case {
        BGRGraphType type;
        int page;
        std::vector<int> reachable, others;
    };
    // Each case gives the type, the selector of the page and the fields that can and cannot be
    // reached. A flat column graph has no label for its series axis, but a 3D one does. The
    // category axis of a scatter graph can be scaled, that of a column graph cannot. The bounds of
    // the line graph are out of reach because autoscale is on.
    const Case cases[] = {
        {BGRGraphType::Column, 0, {Gap, Overlap, Legend}, {Elevation, Depth}},
        {BGRGraphType::Pie, 0, {Legend}, {Gap, Overlap, Elevation}},
        {BGRGraphType::Pie3D, 0, {Elevation, Depth}, {Overlap}},
        {BGRGraphType::Pie, valueAxis, {}, {Label, Autoscale, Scale, MajorCount}},
        {BGRGraphType::Column, seriesAxis, {}, {Label, MajorCount}},
        {BGRGraphType::Column3D, seriesAxis, {Label}, {Autoscale, MajorCount, DataType}},
        {BGRGraphType::Column, categoryAxis, {Label, DataType}, {Autoscale, Scale, MajorCount, Minimum}},
        {BGRGraphType::Line, valueAxis, {Autoscale, Scale, MajorCount, DropLines}, {Minimum, Maximum}},
        {BGRGraphType::StackedColumn, valueAxis, {Scale}, {DataType, DropLines}},
        {BGRGraphType::Scatter, categoryAxis, {Autoscale, Scale, MajorCount}, {Minimum}},
    };
    for (const Case& each : cases) {
        // The graph is shared by all cases. Since no case presses OK or Apply, only this type
        // carries over.
        graph.graph.setType(each.type);
        edit(each.page, [&](Dialog&, Dialog& page) {
            for (int id : each.reachable)
                EXPECT_TRUE(page.canReach(id)) << int(each.type) << " " << each.page << " " << id;
            for (int id : each.others)
                EXPECT_FALSE(page.canReach(id)) << int(each.type) << " " << each.page << " " << id;
        });
    }
}

TEST_F(GraphSheet, KeepsTheBoundsOfAnAxisWhileAutoscaleIsOn) {
    edit(valueAxis, [&](Dialog& sheet, Dialog& page) {
        // Autoscale is on at first, so this press turns it off and makes the bounds editable. The
        // second press blanks them and the third brings back the typed texts, so the page has to
        // remember them while they are hidden.
        press(page, Autoscale);
        type(page, Maximum, u"1200");
        type(page, Minimum, u"-50.5");
        press(page, Autoscale);
        EXPECT_EQ(page.text(Minimum), u"");
        press(page, Autoscale);
        EXPECT_EQ(page.text(Minimum), u"-50.5");
        EXPECT_EQ(page.text(Maximum), u"1200");
        press(sheet, SheetApply);
        EXPECT_EQ(graph.graph.valueAxis().minimum, -50.5);

        // 1300 is above the maximum of 1200, so OK is refused. The graph keeps the values from the
        // earlier Apply.
        type(page, Minimum, u"1300");
        press(sheet, SheetOk);
        dispatchMessages();
        EXPECT_TRUE(sheet.isOpen());
    });
    EXPECT_THAT(user.messages,
                ElementsAre("Entry '1300' not valid!\n\nMinimum Value must be a valid value less "
                            "than Maximum Value."));
    EXPECT_EQ(graph.graph.valueAxis().maximum, 1200);
    EXPECT_FALSE(graph.graph.valueAxis().autoscale);
}

TEST_F(GraphSheet, ReadsBackTheBoundsOfDates) {
    BGRAxis& axis = graph.graph.valueAxis();
    graph.graph.setType(BGRGraphType::Line);
    // Set before the range, whose texts are meant as dates.
    graph.graph.setDataType(BGRAxisKind::Value, BGRDataType::Date);
    axis.autoscale = false;
    // The minimum lies well before 1970, and it must come through the text field and OK as the
    // same date. A result of 0 means the texts were accepted.
    EXPECT_EQ(axis.setRangeTexts(u"1890-02-03", u"2024-12-31"), 0);
    EXPECT_TRUE(edit(valueAxis, [&](Dialog& sheet, Dialog& page) {
        EXPECT_EQ(page.text(Minimum), u"1890-02-03");
        press(sheet, SheetOk);
    }));
    EXPECT_EQ(graph.graph.valueAxis().minimumText(), u"1890-02-03");
}

TEST_F(GraphSheet, OffersTheUnitsOfAnAxis) {
    graph.graph.setType(BGRGraphType::Line);
    edit(categoryAxis, [&](Dialog&, Dialog& page) {
        // The list of units is rebuilt as soon as a data type is chosen, without Apply, and
        // Default stays its last entry.
        EXPECT_THAT(page.items(Unit), ElementsAre(u"Default"));
        choose(page, DataType, u"Date");
        EXPECT_THAT(page.items(Unit), ElementsAre(u"Years", u"Months", u"Days", u"Default"));
        choose(page, DataType, u"Time");
        EXPECT_THAT(page.items(Unit),
                    ElementsAre(u"Hours", u"Minutes", u"Seconds", u"Microseconds", u"Default"));
    });
}

TEST_F(GraphSheet, ChangesTheAppearanceOfTexts) {
    // A selector for a text opens the text page with that text already chosen; the legend is item
    // 1, after the title.
    const int legend = selectorOf(BGRTextKind::Legend), ticks = selectorOf(BGRTextKind::CategoryText);
    EXPECT_TRUE(edit(legend, [&](Dialog& sheet, Dialog& page) {
        EXPECT_EQ(page.chosen(Texts), 1);
        EXPECT_EQ(page.text(Alignment), u"Auto");
        EXPECT_FALSE(page.canReach(Alignment) || page.canReach(Rotation) || page.canReach(Height));
        choose(page, Texts, u"Category Axis Text");
        // Turns automatic sizing off for this text, before a fixed height is typed.
        press(page, Autosize);
        type(page, Height, u"18");
        choose(page, Style, u"Bold Italic");
        choose(page, Rotation, u"45 Degrees Left");
        // Switches to another text before OK, so the changes to the axis text must have been
        // stored when the choice moved away.
        choose(page, Texts, u"Title");
        press(sheet, SheetOk);
    }));
    const Font& font = graph.graph.text(BGRTextKind::CategoryText)->font;
    // A height of 18 points is 18 * 96 / 72 = 24 pixels at 96 dpi, and the negative sign marks it
    // as character height. The escapement below counts tenths of a degree, so 45 degrees give 450.
    EXPECT_EQ(font.height, -24);
    EXPECT_EQ(font.weight, 700);
    EXPECT_TRUE(font.italic);
    EXPECT_EQ(font.escapement, 450);

    graph.graph.setType(BGRGraphType::Pie);
    // This selector names the category text, which a pie lacks, so the page falls back to the
    // first item.
    edit(ticks, [&](Dialog&, Dialog& page) {
        EXPECT_THAT(page.items(Texts), ElementsAre(u"Title", u"Legend", u"Pie Graph Labels"));
        EXPECT_EQ(page.chosen(Texts), 0) << "a pie has no such text";
    });
}

TEST_F(GraphSheet, AcceptsExpressionsAndPlainTexts) {
    const int ticks = selectorOf(BGRTextKind::ValueText);
    struct Case {
        const char16_t *typed, *kept;
    };
    // Text that parses as an expression is kept as typed. Anything else is turned into a quoted
    // string, with inner quotes escaped by a tilde, and an empty field becomes an empty string
    // literal.
    const Case cases[] = {
        {u"value / 1000", u"value / 1000"},
        {u"say \"hello\"", uR"("say ~"hello~"")"},
        {u"", u"\"\""},
    };
    for (const Case& each : cases) {
        edit(ticks, [&](Dialog& sheet, Dialog& page) {
            type(page, Expression, each.typed);
            press(sheet, SheetOk);
        });
        EXPECT_EQ(graph.graph.text(BGRTextKind::ValueText)->expression, each.kept);
    }
    // The available formats depend on the type of the expression.
    edit(ticks, [&](Dialog&, Dialog& page) {
        type(page, Expression, u"value");
        // The number value allows a percentage format, the text series does not. The list follows
        // the typed expression while the page stays open.
        EXPECT_THAT(page.items(Format), testing::Contains(u"0.00%"));
        type(page, Expression, u"series");
        EXPECT_THAT(page.items(Format), testing::Not(testing::Contains(u"0.00%")));
        press(page, Formats);
    });
    // This is the only message of the whole test, so the plain texts above were converted without
    // complaint.
    EXPECT_THAT(user.messages, ElementsAre("Error loading library: rorov105.dll"));
}

// The expression dialog contains the columns that can be used for this text.
TEST_F(GraphSheet, OpensTheExpressionDialog) {
    constexpr int expressionField = 110, columns = 112;
    edit(selectorOf(BGRTextKind::Legend), [&](Dialog& sheet, Dialog& page) {
        // Replaces the callback before More is pressed, so that the dialog opened by that button
        // runs this one.
        user.does = [&](Dialog& dialog) {
            EXPECT_EQ(dialog.caption(), u"Graph Expression for Legend");
            EXPECT_THAT(dialog.items(columns), testing::Contains(u"sumforseries"));
            // A legend entry stands for a whole series, so totals for the series are offered but a
            // single value is not.
            EXPECT_THAT(dialog.items(columns), testing::Not(testing::Contains(u"value")));
            type(dialog, expressionField, u"upper(series)");
            press(dialog, acceptButton);
        };
        press(page, More);
        // OK in the inner dialog fills just the field of the page; the graph receives the
        // expression with OK of the sheet.
        EXPECT_EQ(page.text(Expression), u"upper(series)");
        press(sheet, SheetOk);
    });
    EXPECT_EQ(graph.graph.text(BGRTextKind::Legend)->expression, u"upper(series)");
}

TEST_F(GraphSheet, LetsTheUserChooseAFormatWithKeys) {
    edit(selectorOf(BGRTextKind::ValueText), [&](Dialog& sheet, Dialog& page) {
        const WindowHandle format = childWithId(page.window(), Format);
        // While the list is open, Return and Escape must close only the list, neither confirming
        // nor cancelling the sheet.
        for (const int key : {VK_RETURN, VK_ESCAPE}) {
            // Five pixels from the right edge lies the arrow that drops the list.
            click(format, {clientSize(format).width - 5, 5});  // opens the list
            typeKey(VK_DOWN);
            typeKey(key);
            EXPECT_TRUE(sheet.isOpen());
        }
        EXPECT_EQ(page.text(Format), page.items(Format)[2]);
        // Replaces the whole text with that of item 3. Down must then continue from the typed text
        // and reach item 4, so the field has to look up what was typed.
        sendMessage(focusWindow(), EM_SETSEL, 0, -1);
        typeText(page.items(Format)[3]);
        typeKey(VK_DOWN);
        EXPECT_EQ(page.text(Format), page.items(Format)[4]);
        // With the list closed, Escape belongs to the sheet again and closes it.
        typeKey(VK_ESCAPE);
        EXPECT_FALSE(sheet.isOpen());
    });
}

TEST_F(GraphSheet, MovesFromFieldToFieldWithKeys) {
    edit(0, [&](Dialog& sheet, Dialog& page) {
        EXPECT_EQ(windowId(focusWindow()), Types);
        typeKey(VK_TAB);
        EXPECT_EQ(windowId(focusWindow()), Title);
        typeText(u"x");
        EXPECT_EQ(page.text(Title), u"x") << "in place of what stood there";
        // Starts from a button outside the page to check that Tab keeps the focus within the
        // sheet.
        setFocus(childWithId(sheet.window(), SheetHelp));
        typeKey(VK_TAB);
        EXPECT_TRUE(isChild(sheet.window(), focusWindow()));
        setFocus(childWithId(page.window(), Title));
        // Holds Alt down, so that the letters below act as access keys and are not typed into a
        // field.
        setKeyDown(VK_MENU, true);
        typeKey('G');  // "Spacin&g"
        EXPECT_EQ(windowId(focusWindow()), Gap);
        typeKey('Y');  // "Graph T&ype"
        EXPECT_EQ(windowId(focusWindow()), Types);
        typeKey('D');  // a column graph has no depth
        // A key for a disabled field leaves the focus where it was.
        EXPECT_EQ(windowId(focusWindow()), Types);
        typeKey('K');  // no letter of "OK" is underlined
        typeKey('O');  // the underlined letter of "Overlap"
        EXPECT_EQ(windowId(focusWindow()), Overlap);
        // Alt must be released first, so that the next key arrives as a plain Escape.
        setKeyDown(VK_MENU, false);
        typeKey(VK_ESCAPE);
        EXPECT_FALSE(sheet.isOpen());
    });
}

}  // namespace
