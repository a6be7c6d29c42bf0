#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace rowvane {

// The codes that hosts get when an import fails.
enum ImportFailure : int {
    noMoreRows = -1,
    sourceMissing = -2,
    importRefused = -3,  // rows or columns that can't be, or no known format
    importStopped = -4,  // at a value that doesn't fit
    fileMissing = -5,
    fileBroken = -7,
    formatUnknown = -8,
    versionUnknown = -10,
};

// A source of rows that are texts: a file, the clipboard, a text in memory.
class RVImportData {
 public:
    virtual ~RVImportData() = default;

    // Goes on to the next row, at first to the first one. 0, noMoreRows, or why it can't be read.
    virtual int nextRow() = 0;
    // False at the end of the row.
    virtual bool nextField(std::u16string& text) = 0;
    // Numbers and dates stand as programs write them, not as the user does.
    virtual bool isInvariant() const { return false; }
};

// Lines with a separator between their fields. A field in quotes may hold separators and line ends.
std::unique_ptr<RVImportData> readTextRows(std::u16string text, char16_t separator);

// The records of a dBase II or III file that aren't deleted. Null with a reason when it is none.
std::unique_ptr<RVImportData> readDbaseRows(std::string file, int& failure);

}  // namespace rowvane
