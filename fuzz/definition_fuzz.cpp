#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <string>

#include "core/compile.h"
#include "core/describe.h"
#include "layout/control_setup.h"

// Any text is a definition or an error, and what a definition writes is one again.

using namespace rowvane;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::u16string text = u"release 10.5;";
    text.append(data, data + size);
    auto instance = rvCompile(text);
    if (!instance) return 0;
    setUpDataStore(*instance);
    rvDescribe(*instance, u"rowvane.data rowvane.bands rowvane.visualobjects evaluate('rowcount()', 1)");
    if (!rvCompile(rvDescribe(*instance, u"rowvane.syntax rowvane.syntax.data"))) std::abort();
    return 0;
}
