#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string>

#include "core/definition/modify.h"
#include "html/post/posted_action.h"
#include "layout/control_setup.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

// Any requests in the name of a web page must be handled or refused, even if they are repeated. Each line is
// a request, whose first character selects the action.

using namespace rowvane;

static std::u16string definition(bool hasKey) {
    return withValues({hasKey ? u"key=yes" : u""}, uR"(
        release 10.5; rowvane(units=1 htmlrv=yes) detail(height=20)
        table(column=(type=long update=yes name=id dbname="id" {})
            column=(type=char(9) update=yes name=nm dbname="nm")
            column=(type=date name=day dbname="day")
            retrieve="select id, nm, day from t" update="t")
        data(1,"a",2024-01-01,3,"c",null,30,"z",null)
        group(level=1 by=("nm"))
        htmlgen(pagesize="2")
        column(band=detail id=2 x="1" y="1" width="9" height="9" tabsequence=10)
        column(band=detail id=3 x="1" y="1" width="9" height="9" tabsequence=20))");
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) return 0;
    // The characters "0" to "9" select a report with a key, "@" to "I" one without.
    constexpr std::uint8_t withKey = 0x10, actionBits = 0x0F;
    auto instance = compileReport(definition((data[0] & withKey) != 0));
    setUpDataStore(*instance);
    modifyProperties(*instance, u"rowvane.htmlgen.querymoderendering=yes");
    constexpr const char16_t* actions[] = {u"",           u"DeleteRow", u"InsertRow",   u"AppendRow",
                                           u"PageNext",   u"Sort",      u"QueryModeOn", u"QuerySortOn",
                                           u"QueryClear", u"Retrieve",  u"PageLast"};
    const std::u16string posts(data, data + size);
    for (std::size_t at = 0; at < posts.size();) {
        const std::size_t end = std::min(posts.find(u'\n', at), posts.size());
        if (end > at)
            performPostedAction(*instance, actions[(posts[at] & actionBits) % std::size(actions)],
                                posts.substr(at + 1, end - at - 1));
        at = end + 1;
    }
    return 0;
}
