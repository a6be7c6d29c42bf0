#pragma once

#include <cstdint>
#include <string>

#include "platform/files.h"
#include "platform/result.h"

namespace rowvane {

class RVInstance;

struct SaveRequest {
    static constexpr std::int32_t askFromShortList = 999;

    std::u16string fileName;     // empty: the user selects a file; "/dev/stdout": the standard output
    std::int32_t code = 0;       // an RVSaveAsType, negative to write headings; tab-separated text if unknown
    std::int32_t encoding = -1;  // an RVEncoding, for text formats; ANSI if unknown
};

// Saves the rows of the primary buffer. Returns their number, or 1 for XML. Errors have the code that host
// programs get: RV_SAVE_ERR_NO_NAME if there is no file name, otherwise RV_ERR_FAILED. An existing file is
// only replaced when the new one is complete.
Result<std::int32_t> saveRowsAs(RVInstance&, const SaveRequest&);

// Returns ANSI for unknown numbers of RVEncoding.
TextEncoding encodingOf(std::int32_t code);

}  // namespace rowvane
