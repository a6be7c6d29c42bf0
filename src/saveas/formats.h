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

// What files say above a column: the last part of the name that it has in the database.
std::u16string savedHeading(const RVColumnDef&, int number);

// Rows in the columns of the data source, through the writer of the format.
Status saveColumns(RVInstance&, const SaveJob&);

// A format in which reports are saved, and all that dialogs, programs and graphs know of it.
struct SaveFormat {
    std::int32_t code;  // an RVSaveAsType
    // In dialogs; null where people can't choose it.
    const char16_t *name = nullptr, *pattern = nullptr;
    bool isInShortList = false;
    bool hasHeadings = false;
    bool isText = false;           // its characters can be stored in several ways
    bool countsRows = true;        // which programs get as the answer, otherwise 1
    bool needsValidText = false;   // others leave a text out that is being typed and can't be accepted
    bool leavesOutBinary = false;  // columns without a text, which others refuse

    Status (*save)(RVInstance&, const SaveJob&) = saveColumns;
    std::unique_ptr<ColumnWriter> (*makeWriter)() = nullptr;  // of a format that is made of columns

    // The number by which graphs know it, BGR_SaveAs; 0: their points aren't saved so.
    int writerType = 0;
    const char16_t *graphName = nullptr, *graphPattern = nullptr;  // where graphs have others
};

// In the order in which dialogs have them.
std::span<const SaveFormat> saveFormats();
// Text for codes that are none.
const SaveFormat& saveFormat(std::int32_t code);
// Null for a number that graphs don't use.
const SaveFormat* graphFormat(int writerType);

}  // namespace rowvane
