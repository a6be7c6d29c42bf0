/*
 * Compiles its definitions into images once per process, then for each input copies one image,
 * overwrites parts of it and loads the result. An image that loads is written out again, set up as
 * a data store and described, so that code working on the loaded blocks meets the damage too. The
 * results are thrown away, so a run finds trouble only when one of these calls does not return
 * normally.
 */
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <vector>

#include "core/definition/describe.h"
#include "fuzz/fuzz_input.h"
#include "image/definition_image.h"
#include "layout/control_setup.h"
#include "tests/support/compile_report.h"

// Any bytes must load as a compiled definition or be refused.

using namespace rowvane;

namespace {

// The first text holds a closing bracket directly followed by a quote, as after sum(id for group
// 1), which would end a plain raw string. Hence the extra = in its delimiters.
constexpr const char16_t* definitions[] = {
    uR"=(
        release 10.5; rowvane(units=1)
        table(column=(type=long key=yes name=id dbname="id" validation="id > 0")
            column=(type=char(9) name=city dbname="city" values="a~tb/")
            retrieve="SELECT id FROM t WHERE a = :a" arguments=(("a", string)) sort="city A" filter="id < 9"
            update="t" delete.method="d" delete.arguments=(("x", COLUMN=("id", NEW, IN))))
        data(1, "a")
        group(level=1 by=("city") sort="sum(id for group 1) D" header.height=9 trailer.height=9)
        tree(type=1 level=(treenodeiconname="x.bmp"))
        sparse(names="id")
        column(id=2 band=detail ddlb.limit=3 font.face="Arial" html.link="x" html.linkargs="a='id'|b='1'"
            x="1" y="1" height="9" width="9")
        compute(name=c band=trailer.1 expression="sum(id for group 1)" font.face="Arial" x="1" y="1"
            height="9" width="9")
        report(band=summary dataobject="d" nest_arguments=(("id")) x="1" y="1" height="9" width="9")
        graph(band=summary values="sum(id for graph)" category="city, id" x="1" y="1" height="9"
            width="9"))=",
    uR"(
        release 10.5; rowvane(units=1) header[2](height=7)
        table(column=(type=long name=id dbname="id"))
        line(band=header[2] x1="1" y1="1" x2="2" y2="2")
        column(id=1 band=header editmask.mask="#" x="1" y="1" height="9" width="9")
        htmlgen(selfLink="a" selfLinkArgs="a='1'")
        export.xhtml(template=(name="a") template=(name="b")))",
};

// Images lie in pairs, little-endian before big-endian. With two definitions, number 6 gives 6 % 4
// = 2, the little-endian image of the second.
const std::string& image(unsigned number) {
    static const std::vector<std::string> images = [] {
        std::vector<std::string> all;
        for (const char16_t* definition : definitions) {
            auto instance = compileReport(definition);
            for (std::endian order : {std::endian::little, std::endian::big})
                all.push_back(rvInstanceImageOut(*instance, order));
        }
        return all;
    }();
    return images[number % images.size()];
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    FuzzInput input(data, size);
    // This has to be a copy, because the images are static and serve later inputs too.
    std::string bytes = image(input.byte());
    // Most bytes of a record only matter as the number of another block, usually of one of the first few
    // hundred.
    while (!input.isEmpty()) {
        const std::size_t position = (input.word() | input.below(2) << 16) % bytes.size();
        const std::uint32_t value = input.flag() ? input.word() : input.word() << 8 | input.byte();
        // The position is always below the size, so at least one byte is written. At size - 2 only
        // two of the four bytes fit.
        std::memcpy(bytes.data() + position, &value, std::min(bytes.size() - position, sizeof value));
    }
    auto instance = rvInstanceImageIn(std::as_bytes(std::span(bytes)), nullptr);
    if (!instance) return 0;
    rvInstanceImageOut(*instance);
    setUpDataStore(*instance);
    describeProperties(*instance, u"rowvane.data rowvane.bands rowvane.visualobjects rowvane.syntax");
    return 0;
}
