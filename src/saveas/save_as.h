#pragma once

#include <cstdint>
#include <string>

#include "platform/result.h"

namespace rowvane {

class RVInstance;

// The formats in which rows are saved, with the numbers by which hosts ask for them. Higher numbers stand for
// Text.
enum class RVSaveAsType : std::int32_t {
    Ask = 0,
    Excel = 1,  // a single worksheet, as the first versions read it
    Text = 2,   // tab-separated
    Csv = 3,
    Sylk = 4,
    Wks = 5,
    Wk1 = 6,
    Dif = 7,
    DBase2 = 8,
    DBase3 = 9,
    Sql = 10,
    Clipboard = 11,  // tab-separated text, without a file
    Snapshot = 12,
    Metafile = 13,
    HtmlTable = 14,
    Excel5 = 15,
    HtmlPage = 16,
    Xml = 17,
    XslFo = 18,
    Pdf = 19,
    Excel8 = 20,
    EnhancedMetafile = 21,
};

struct RVSaveAsRequest {
    static constexpr std::int32_t askFromShortList = 999;

    std::u16string fileName;     // empty: the user is asked; "/dev/stdout" is the standard output
    std::int32_t code = 0;       // an RVSaveAsType; below 0 the same with column headings
    std::int32_t encoding = -1;  // of text formats, a TextEncoding; any other number stands for ANSI
};

// Saves the rows of the primary buffer and answers how many they are. The code of an error is what hosts get:
// -2 when no file name could be had, otherwise -1. A file appears under its name only when it is complete;
// until then, and whatever goes wrong, an older one stays as it is.
Result<std::int32_t> rvSaveAs(RVInstance&, const RVSaveAsRequest&);

}  // namespace rowvane
