#include <cstddef>
#include <cstdint>
#include <string>

#include "core/definition/describe.h"
#include "core/definition/modify.h"
#include "layout/control_setup.h"
#include "tests/support/compile_report.h"

// A running report must handle or refuse any change and any request.

using namespace rowvane;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    auto instance = compileReport(uR"=(
        release 10.5; rowvane(units=1) detail(height=20)
        table(column=(type=long name=id dbname="id") column=(type=char(9) name=nm dbname="nm") sort="id D")
        data(1,"a" 3,"c")
        group(level=1 by=("nm"))
        text(name=t band=detail x="1" y="1" width="9" height="9" text="Hi")
        column(name=c band=detail id=2 x="1" y="1" width="9" height="9")
        compute(name=s band=header.1 x="1" y="1" width="9" height="9" expression="sum(id for group 1)"))=");
    setUpDataStore(*instance);
    std::u16string text(data, data + size);
    modifyProperties(*instance, text);
    describeProperties(*instance, text);
    describeProperties(*instance, u"rowvane.syntax rowvane.data s.expression evaluate('s + id', 1)");
    return 0;
}
