#pragma once

#include "saveas/save_as.h"

namespace rowvane {

// A request with its code taken apart.
struct RVSaveAsArgs {
    explicit RVSaveAsArgs(const RVSaveAsRequest&);

    std::u16string fileName;
    RVSaveAsType type = RVSaveAsType::Ask;
    bool headings = false;
    std::int32_t encoding;
    bool shortList = false;  // the user chooses among fewer formats
};

// Asks where and in which format to save; the arguments tell what is chosen at first. False when the user
// gives up; they then stay as they were.
bool rvSaveAsFileDialog(RVInstance&, RVSaveAsArgs&);

}  // namespace rowvane
