#pragma once

#include <cstdint>
#include <string>

#include "platform/files.h"
#include "platform/result.h"

namespace rowvane {

class RVInstance;

struct SaveRequest {
    static constexpr std::int32_t askFromShortList = 999;

    std::u16string fileName;     // empty: the user is asked; "/dev/stdout" is the standard output
    std::int32_t code = 0;       // an RVSaveAsType; below 0 the same with headings; unknown ones give text
    std::int32_t encoding = -1;  // an RVEncoding for formats that are text; unknown ones give ANSI
};

// Saves the rows of the primary buffer and answers how many they are; for XML, 1. The code of an error is
// what hosts get: -2 when no file name could be had, otherwise -1. A file appears under its name only when it
// is complete; until then, and whatever goes wrong, an older one stays as it is.
Result<std::int32_t> saveRowsAs(RVInstance&, const SaveRequest&);

// Of an RVEncoding; unknown ones are ANSI.
TextEncoding encodingOf(std::int32_t code);

}  // namespace rowvane
