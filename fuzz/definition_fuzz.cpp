#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <string>

#include "core/definition/compile.h"
#include "core/definition/describe.h"
#include "html/page/web_page.h"
#include "layout/control_setup.h"
#include "paint/report_paint.h"
#include "platform/draw/raster_canvas.h"
#include "xhtml/xhtml_page.h"

// Any text must compile or be refused. Compiled reports must be painted and published without errors, and the
// definition that they write must compile again.

using namespace rowvane;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::u16string text = u"release 10.5;";
    text.append(data, data + size);
    auto instance = compileDefinition(text);
    if (!instance) return 0;
    setUpDataStore(*instance);
    describeProperties(*instance,
                       u"rowvane.data rowvane.bands rowvane.visualobjects evaluate('rowcount()', 1)");
    ReportView view(*instance);
    view.size = {300, 200};
    view.layOut();
    RasterCanvas canvas(view.size);
    paintReport(view, canvas, {0, 0, 300, 200});
    rvHtmlPage(*instance);
    generateHtmlForm(*instance, {});
    (void)rvXhtmlPage(*instance);
    (void)rvXmlWebPage(*instance);
    if (!compileDefinition(describeProperties(*instance, u"rowvane.syntax rowvane.syntax.data")))
        std::abort();
    return 0;
}
