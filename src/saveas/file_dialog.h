#pragma once

#include "saveas/save_as.h"

namespace rowvane {

// The parameters of a SaveRequest. Its code is split into the format and the option to write headings.
struct RVSaveAsArgs {
    static constexpr std::int32_t askForType = 0;

    explicit RVSaveAsArgs(const SaveRequest&);

    std::u16string fileName;
    std::int32_t type = askForType;  // an RVSaveAsType
    bool headings = false;
    std::int32_t encoding;
    bool shortList = false;  // the dialog only offers the most common formats
};

// Asks the user for the name and the format of the file. The dialog initially shows the values of the
// arguments. Returns false without changing them if the user cancels it.
bool rvSaveAsFileDialog(RVInstance&, RVSaveAsArgs&);

}  // namespace rowvane
