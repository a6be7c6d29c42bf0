#include <cstddef>
#include <cstdint>
#include <string>

#include "core/definition/compile.h"
#include "html/post/posted_action.h"
#include "layout/control_setup.h"

// A control withstands whatever is sent in the name of its page.

using namespace rowvane;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    auto instance = compileDefinition(
        u"release 10.5; rowvane(units=1 htmlrv=yes) detail(height=20) table(column=(type=long key=yes "
        u"name=id "
        u"dbname=\"id\") column=(type=char(9) name=nm dbname=\"nm\") column=(type=date name=day "
        u"dbname=\"day\")) "
        u"data(1,\"a\",2024-01-01,3,\"c\",null) group(level=1 by=(\"nm\")) "
        u"column(band=detail id=2 x=\"1\" y=\"1\" width=\"9\" height=\"9\" tabsequence=10) "
        u"column(band=detail id=3 x=\"1\" y=\"1\" width=\"9\" height=\"9\" tabsequence=20)");
    setUpDataStore(*instance);
    constexpr const char16_t* actions[] = {u"",          u"DeleteRow", u"InsertRow",
                                           u"AppendRow", u"PageNext",  u"Sort"};
    if (size == 0) return 0;
    performPostedAction(*instance, actions[data[0] % std::size(actions)],
                        std::u16string(data + 1, data + size));
    return 0;
}
