#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/window/user_interface.h"

namespace rowvane {

class RVInstance;

// Specifies what is imported, and into which columns. Rows and columns are numbered from 1. 0 means the first
// one, or no limit.
struct ImportSource {
    enum Flags : std::int32_t {
        // The source.
        Clipboard = 1,
        Text = 2,
        FileByEnding = 4,  // the file extension determines the format
        File = 8,
        // The format.
        TabSeparated = 0x100,
        Dbase = 0x200,
        Xml = 0x400,
        Csv = 0x800,
        Headings = 0x1000,  // the first line of a text can contain the names of the fields
    };

    std::u16string source;  // the name of the file, or the text itself
    std::int32_t flags = FileByEnding;
    std::int32_t startRow = 1, endRow = 0, startColumn = 1, endColumn = 0;
    std::int32_t targetColumn = 1;  // the column for the first imported field
};

// Asks the user for a file. Its extension determines the format. Returns null if the user cancels.
std::optional<ImportSource> askForImportFile(FileRequest = {});

// Appends the imported rows. In query mode, fills the criteria instead. Returns the number of rows, or an
// RVImportResult. If no source is specified, the user selects a file.
int importRows(RVInstance&, std::optional<ImportSource>);

}  // namespace rowvane
