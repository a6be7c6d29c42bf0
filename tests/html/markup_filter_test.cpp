#include "html/markup_filter.h"

#include <gmock/gmock.h>

#include "core/instance.h"
#include "html/page/web_page.h"
#include "layout/control_setup.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"

using namespace rowvane;

namespace {

// Splits a text into pieces. Text in braces is data.
TextPieces pieces(std::string_view text) {
    TextPieces all;
    bool isData = false;
    for (std::size_t end; !text.empty();
         text.remove_prefix(std::min(end + 1, text.size())), isData = !isData) {
        end = std::min(text.find(isData ? '}' : '{'), text.size());
        if (end > 0) all.push_back({fromUtf8(text.substr(0, end)), isData});
    }
    return all;
}

}  // namespace

TEST(PageMarkup, KeepsTheMarkupOfTheAuthor) {
    for (const char* text : {"<b onclick=\"show('x')\" STYLE='position:fixed'>1 & 2</b>", "</div><p>open",
                             "<br/>a<img src=x.png>", "<a href='javascript:go(1)'>&copy;</a>",
                             "<!-- <b> --><script>if (a<b && c) go(\"</b>\")</script>"})
        EXPECT_EQ(toUtf8(pageMarkup(pieces(text))), text);
}

TEST(PageMarkup, ConfinesDataToItsPosition) {
    constexpr std::pair<const char*, const char*> cases[] = {
        {"<img src=\"{Ann}.png\"/>", "<img src=\"Ann.png\"/>"},
        {R"(<img src="{x" onerror="alert(1)}.png">)", "<img src=\"x&quot; onerror=&quot;alert(1).png\">"},
        {"<td width={5 onclick=a()}>x", "<td width=\"5 onclick=a()\">x"},
        {"<b>{<script>a</script><i onclick=a()>b}</b>", "<b>&lt;script&gt;a&lt;/script&gt;<i>b</i></b>"},
        {"{</b></div>}<b>{a & b &amp; c}</b>", "<b>a &amp; b &amp; c</b>"},
        {"{<a href=\"p?a=1&amp;b=2\">x}", "<a href=\"p?a=1&amp;b=2\">x</a>"},
        {"{<a href=\"java\tscript:a\">x</a>}", "<a>x</a>"},
        {"{<img src=\"data:image/png;base64,AA==\" onerror=a() width=5><hr>}",
         R"(<img src="data:image/png;base64,AA==" width="5"><hr>)"},
        {"<{b} class=\"x\">a</{b}>", "<b class=\"x\">a</b>"},
        {"<{script}>a</{script}>", "&lt;script>a&lt;/script>"},
        {"<img{x}><{!--}a", "&lt;imgx>&lt;!--a"},
        {R"=(<b {title="x" onclick="a()" style="color:red;position:fixed"}>a)=",
         R"(<b title="x" style="color:red;">a)"},
        {"<b on{click}=\"a()\">a", "<b>a"},
        {"<b onclick=\"show({-1.5}, '{');a('})\">x",
         "<b onclick=\"show(-1.5, '\\u0027\\u0029\\u003Ba\\u0028\\u0027)\">x"},
        {"<a href=\"javascript:go('{'+a}')\">x", "<a href=\"javascript:go('\\u0027\\u002Ba')\">x"},
        {"<a href=\"{javascript:a}\">x", "<a>x"},
        {"<a href=\"{tel:+12}\">x", "<a href=\"tel:+12\">x"},
        {"<a href=\"java{script:a}\">x", "<a>x"},
        {"<script>var a = {1}, b = \"{</script><b>}\"</script>",
         "<script>var a = 1, b = \"\\u003C\\u002Fscript\\u003E\\u003Cb\\u003E\"</script>"},
        {"<svg><title><script>a({b()})", "<svg><title><script>a(b\\u0028\\u0029)"},
        {"<!-- {--><b>} -->", "<!-- --&gt;&lt;b&gt; -->"},
        {"<textarea>{</textarea><b>}</textarea>", "<textarea>&lt;/textarea&gt;&lt;b&gt;</textarea>"},
        {"<svg><title><a href={x onclick=a()}>", "<svg><title><a href=\"x onclick=a()\">"},
        {"<table><td>{</td><td>a}</td>{<td>b}</table>{<td>c}", "<table><td>a</td><td>b</td></table>c"},
        {"{<table><tr><td>a</table>b}", "<table><tr><td>a</td></tr></table>b"},
        {"</<xmp><a href={x onclick=a()}>", "</<xmp><a href=\"x onclick=a()\">"},
        {"<5 \"<a href={x onclick=a()}>", "<5 \"<a href=\"x onclick=a()\">"},
        {"{<b title=\"}<i>\"</i>", "&lt;b title=&quot;<i>\"</i>"},
        {"{<i>a</i><b title=\"<i>}b", "<i>a</i>&lt;b title=&quot;&lt;i&gt;b"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(toUtf8(pageMarkup(pieces(text))), expected) << text;
}

// An attribute for addresses can contain several, and other attributes can contain addresses, too.
TEST(PageMarkup, RunsNoScriptsFromData) {
    constexpr std::pair<const char*, const char*> cases[] = {
        {R"(<set attributeName="href" to="{javascript:a}">)", "<set attributeName=\"href\">"},
        {"<animate values=\"#a;{ java\tscript:a}\">", "<animate>"},
        {"<animate values=\"{#a;javascript:a}\">", "<animate>"},
        {"<animate from=\"{j}avascript:a\">", "<animate>"},
        {"<animate values=\"javascript:go('{'a})\">", "<animate values=\"javascript:go('\\u0027a)\">"},
        {"<animate values=\"#{a;b}\">", "<animate values=\"#a;b\">"},
        {"<meta content=\"0;url={data:text/html,a}\">", "<meta>"},
        {"<x other=\"{vbscript:a}\">", "<x>"},
        {"<b title=\"{data: 1}\">", "<b title=\"data: 1\">"},
        {"<iframe src=\"{data:image/svg+xml,a}\">", "<iframe>"},
        {"<embed {src=\"data:image/svg+xml,a\"}>", "<embed>"},
        {"<script {src=\"//a.com/a.js\"}>", "<script>"},
        {"<script src=\"/{/a.com/a}.js?{1}\">", "<script src=\"/%2Fa.com%2Fa.js?1\">"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(toUtf8(pageMarkup(pieces(text))), expected) << text;
}

TEST(PageMarkup, ConfinesDataToItsPartOfAStyle) {
    constexpr std::pair<const char*, const char*> cases[] = {
        {"<b style=\"color:{red;position:fixed}\">", "<b style=\"color:red\\3B position\\3A fixed\">"},
        {"<b style=\"color:{rgb(1, 2, 3)};{width:5px;position:fixed}\">",
         "<b style=\"color:rgb(1, 2, 3);width:5px;\">"},
        {"<b style=\"background:url('{a/b'}.png')\">", "<b style=\"background:url('a/b\\27 .png')\">"},
        {"<b style=\"background:url({data:image/png,a})\">",
         "<b style=\"background:url(data\\3A image/png,a)\">"},
        {"<style>a;{color:rgb(</style>}</style>", "<style>a;</style>"},
        {"<svg><style><b {onclick=a}>", "<svg><style><b onclick\\3D a>"},
        {"<style>.{</style>(}</style>", "<style>.\\3C /style\\3E \\28 </style>"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(toUtf8(pageMarkup(pieces(text))), expected) << text;
}

TEST(PageMarkup, ClosesAllElementsForXml) {
    constexpr std::pair<const char*, const char*> cases[] = {
        {"<B Class=x>a<br>b", "<b class=\"x\">a<br/>b</b>"},
        {"</p><ul><li>1<li>2</ul>&nbsp;&lt;", "<ul><li>1</li><li>2</li></ul>\u00A0&lt;"},
        {"<input checked><svg viewBox='0 0 1 1'><linearGradient/></svg>",
         R"(<input checked="checked"/><svg viewBox="0 0 1 1"><linearGradient/></svg>)"},
        {"<a href=\"?a=1&b=2\" onclick='a<b'>x</a> & y",
         R"(<a href="?a=1&amp;b=2" onclick="a&lt;b">x</a> &amp; y)"},
        {"1 < 2 <!-- a -- b --></<p b=c>", "1 &lt; 2 "},
        {"<script>a<b</script>", "<script>a&lt;b</script>"},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(toUtf8(markupAsXml(fromUtf8(text))), expected) << text;
}

TEST(PageMarkup, OfLabelsHasNoAccessKeys) {
    EXPECT_EQ(toUtf8(labelMarkup(pieces("&File <a href=\"?a=1&b=2\">R&&D</a> & &lt;{&x}"))),
              "File <a href=\"?a=1&b=2\">R&amp;D</a> & &lt;&amp;x");
}

TEST(PageAddress, AllowsScriptsOnlyFromTheAuthor) {
    for (const char* text :
         {"javascript:show(1)", "tel:+123", "file:///a.png", "a&amp;b", "{own:a}", "/p?x={javascript:a}"})
        EXPECT_FALSE(pageAddress(pieces(text), AddressOf::Link).empty()) << text;
    for (const char* text : {"{javascript:a}", "{ Java\nScript:a}", "{vbscript:a}", "{data:text/html,a}",
                             "{data:image/png,a}", ""})
        EXPECT_EQ(pageAddress(pieces(text), AddressOf::Link), u"") << text;
    EXPECT_EQ(pageAddress(pieces("{data:image/png,a}"), AddressOf::Picture), u"data:image/png,a");
}

// Constants in expressions are text of the author, however the expression combines them.
TEST(PageMarkup, TreatsConstantsInExpressionsAsTextOfTheAuthor) {
    auto instance = compileReport(uR"=(
        release 10.5; rowvane(units=1) detail(height=20)
        table(column=(type=char(40) name=name dbname="name"))
        data("<u>x~" onerror=~"a()")
        compute(band=detail name=tag
            expression="if(1=1, '<i ' + 'onclick=' + char(34) + 'go()' + char(34) + '>', name)" x="0" y="0"
            width="40" height="18" visible="0")
        compute(band=detail expression="tag + '<img src=~~~'' + name + '.png~~~'/>'" x="0" y="0" width="40"
            height="18" html.valueishtml="1" html.appendedhtml="~t'title=' + char(34) + name + char(34)"))=");
    setUpDataStore(*instance);
    EXPECT_THAT(
        toUtf8(rvHtmlPage(*instance)),
        testing::HasSubstr("<span title=\"&lt;u&gt;x&quot; onerror=&quot;a()\"><i onclick=\"go()\"><img "
                           "src=\"&lt;u&gt;x&quot; onerror=&quot;a().png\"/>"));
}
