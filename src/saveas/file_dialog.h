#pragma once

#include "saveas/save_as.h"

namespace rowvane {

// A request with its code taken apart.
struct RVSaveAsArgs {
    static constexpr std::int32_t askForType = 0;

    explicit RVSaveAsArgs(const SaveRequest&);

    std::u16string fileName;
    std::int32_t type = askForType;  // an RVSaveAsType
    bool headings = false;
    std::int32_t encoding;
    bool shortList = false;  // the user chooses among fewer formats
};

// Asks where and in which format to save; the arguments tell what is chosen at first. False when the user
// gives up; they then stay as they were.
bool rvSaveAsFileDialog(RVInstance&, RVSaveAsArgs&);

}  // namespace rowvane
