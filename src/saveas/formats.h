#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "platform/files.h"
#include "platform/result.h"

namespace rowvane {

class ColumnWriter;
class RVInstance;
struct RVColumnDef;
struct SaveFormat;

struct SaveJob {
    const SaveFormat& format;
    std::u16string fileName;
    bool headings = false;
    TextEncoding encoding = TextEncoding::Ansi;
};

// Returns the heading of a column in saved files, which is the last part of its name in the database.
std::u16string savedHeading(const RVColumnDef&, int number);

// Saves the rows with all columns of the data source, using the writer of the format.
Status saveColumns(RVInstance&, const SaveJob&);

// A file format for reports, with everything that dialogs, host programs and graphs need to know about it.
struct SaveFormat {
    std::int32_t code;  // an RVSaveAsType
    // The description and the file pattern in dialogs. They are null if the user can't select the format.
    const char16_t *name = nullptr, *pattern = nullptr;
    bool isInShortList = false;
    bool hasHeadings = false;
    bool isText = false;          // the user can select its encoding
    bool countsRows = true;       // the host program gets the number of rows as result, otherwise 1
    bool needsValidText = false;  // fails if the pending edit is invalid; other formats are saved without it
    bool omitsBinaryColumns = false;  // omits binary columns; other formats fail

    Status (*save)(RVInstance&, const SaveJob&) = saveColumns;
    std::unique_ptr<ColumnWriter> (*makeWriter)() = nullptr;  // set for formats that store columns

    // The number of the format for graphs (BGR_SaveAs), or 0 if graphs don't support it.
    int writerType = 0;
    const char16_t *graphName = nullptr, *graphPattern = nullptr;  // for graphs, if they differ
};

// Returns all formats in the order in which dialogs show them.
std::span<const SaveFormat> saveFormats();
// Returns the format for tab-separated text if the code is unknown.
const SaveFormat& saveFormat(std::int32_t code);
// Returns null if graphs don't support a format with this number.
const SaveFormat* graphFormat(int writerType);

}  // namespace rowvane
