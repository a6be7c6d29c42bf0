#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace rowvane {

class RVInstance;

// What is imported, and where to. Rows and columns count from 1; 0 stands for the first, or for no end.
struct ImportSource {
    enum Flags : std::int32_t {
        // Where from.
        Clipboard = 1,
        Text = 2,
        FileByEnding = 4,  // which tells the format
        File = 8,
        // In which format.
        TabSeparated = 0x100,
        Dbase = 0x200,
        Xml = 0x400,
        Csv = 0x800,
        Headings = 0x1000,  // the first line of a text may have the names of its fields
    };

    std::u16string source;  // the name of the file, or the text itself
    std::int32_t flags = FileByEnding;
    std::int32_t startRow = 1, endRow = 0, startColumn = 1, endColumn = 0;
    std::int32_t targetColumn = 1;  // takes the first imported field
};

// Appends rows from elsewhere, or fills the criteria when the user looks for something. Answers how many rows
// came, or an RVImportResult. Without a descriptor the user is asked for a file.
int importRows(RVInstance&, std::optional<ImportSource>);

}  // namespace rowvane
