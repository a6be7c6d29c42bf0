#include "rowvane/web_pages.h"

#include <gmock/gmock.h>

#include <string>

#include "rowvane/engine_functions.h"
#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"
#include "tests/support/with_values.h"

// Web pages as host programs use them.

using testing::HasSubstr;
using testing::Not;

namespace {

class WebPages : public testing::Test {
 protected:
    void TearDown() override { rvFree(control); }

    void open(const std::u16string& objects) {
        control = compileControl(withValues({objects}, uR"(
            release 10.5; rowvane(units=1 htmlrv=yes) detail(height=20) summary(height=90)
            table(column=(type=long key=yes name=id dbname="id")
                column=(type=char(9) name=name dbname="name"))
            data(1,"Ann",2,"Bob")
            column(band=detail id=2 x="0" y="0" width="90" height="18" tabsequence=10)
            htmlgen(objectname="p" htmlversion="4.0")
            {})"));
    }
    std::string page(const char16_t* property = u"rowvane.data.html") const {
        char16_t* text = rvDescribe(control, property);
        std::string ascii;
        for (const char16_t* sign = text; sign && *sign; ++sign) ascii += static_cast<char>(*sign);
        rvStgFree(control, text);
        return ascii;
    }

    RVHandle control = nullptr;
};

std::string kept;

int32_t keepPicture(RVHandle control, const void* picture, size_t size, const char16_t* graph, int32_t row,
                    char16_t* address, int32_t length) {
    EXPECT_EQ(length, 1024);
    EXPECT_EQ(rvRowCount(control), 2);
    EXPECT_LT(rvDeleteRow(control, 1), 0);  // the page is being written
    kept = std::string(static_cast<const char*>(picture), size).substr(1, 3) + std::to_string(row);
    if (graph == std::u16string(u"inside")) return 0;
    std::u16string(u"/pictures?a=1&b=2").copy(address, static_cast<std::size_t>(length));
    return 1;
}

}  // namespace

TEST_F(WebPages, GetTheAddressesOfGraphsFromTheProgram) {
    const auto graph = [](const char16_t* name) {
        return withValues({name}, uR"(
            graph(band=summary name={} x="0" y="0" height="80" width="160" graphtype="7" category="name"
                values="id" range=0))");
    };
    open(graph(u"outside"));
    EXPECT_EQ(CreateExternalFunctions()->SetGraphImageCallback(control, keepPicture), 1);
    EXPECT_EQ(rvModify(control, u"rowvane.htmlgen.rendergraph=yes"), nullptr);
    for (const char16_t* kind : {u"rowvane.data.html", u"rowvane.data.htmltable", u"rowvane.data.xhtml"}) {
        kept.clear();
        EXPECT_THAT(page(kind), HasSubstr("src=\"/pictures?a=1&amp;b=2\""));
        EXPECT_EQ(kept, "PNG1");
    }
    rvFree(control);
    open(graph(u"inside"));
    CreateExternalFunctions()->SetGraphImageCallback(control, keepPicture);
    rvModify(control, u"rowvane.htmlgen.rendergraph=yes");
    EXPECT_THAT(page(), HasSubstr("src=\"data:image/png;base64,"));
}

TEST_F(WebPages, MarkTheCurrentRow) {
    open(u"");
    EXPECT_THAT(page(), Not(HasSubstr("rowfocusindicator_left")));
    EXPECT_EQ(rvSetRowFocusIndicator2(control, 1, 0, 0), RV_DONE);
    for (const char16_t* kind : {u"rowvane.data.html", u"rowvane.data.xhtml"}) {
        EXPECT_THAT(page(kind), HasSubstr("id=\"p_rowfocusindicator_left\""));
        EXPECT_THAT(page(kind), HasSubstr("rowIndicator:{x:0,y:0,isRectangle:true}"));
    }
    EXPECT_EQ(rvSetRowFocusIndicator(control, u"here.png", -8, 3), RV_DONE);
    EXPECT_THAT(page(), HasSubstr(R"(<img src="here.png" alt="Focus" id="p_rowfocusindicator")"));
    EXPECT_THAT(page(), HasSubstr("rowIndicator:{x:-8,y:3}"));
}
