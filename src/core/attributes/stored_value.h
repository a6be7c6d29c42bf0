#pragma once

#include <cstddef>
#include <string>

#include "core/types.h"
#include "platform/values/byte_reader.h"
#include "platform/values/byte_writer.h"
#include "platform/values/cell_value.h"

namespace rowvane {

// Functions that read and write column values in stored files. The length of a value is stored separately.
// Blobs and null can't be stored in this form.

struct StoredForm {
    bool wideTexts = true;      // otherwise, texts are in the code page of the settings
    bool decimalTexts = false;  // decimals are stored as text
};

bool hasStoredForm(RVColumnType);
// Returns the number of bytes for a value of this type, or 0 for strings, whose length varies.
std::size_t storedSize(RVColumnType);

// Reads a value of `size` bytes. If it isn't a valid value of this type, the reader fails. Strings are stored
// in `text`, and the result refers to it.
CellValue readStoredValue(ByteReader&, std::size_t size, RVColumnType, std::u16string& text,
                          const StoredForm& = {});
// Writes a value in the form that StoredForm() describes. The value must have the type that RowSet::value()
// returns for such a column.
void writeStoredValue(ByteWriter&, RVColumnType, const CellValue&);

}  // namespace rowvane
