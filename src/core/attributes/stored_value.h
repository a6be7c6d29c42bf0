#pragma once

#include <cstddef>
#include <string>

#include "core/types.h"
#include "platform/values/byte_reader.h"
#include "platform/values/byte_writer.h"
#include "platform/values/cell_value.h"

namespace rowvane {

// The values of data columns as stored files have them, each in a length that its surroundings know. Blobs
// and null have no such form.

struct StoredForm {
    bool wideTexts = true;      // otherwise in the code page of the settings
    bool decimalTexts = false;  // decimals in their text form
};

bool hasStoredForm(RVColumnType);
// The bytes that each value takes; 0 for texts, which have any length.
std::size_t storedSize(RVColumnType);

// A value of so many bytes, in the order of the reader, which fails when that is no value of this type. A
// text is lent from `text`.
CellValue readStoredValue(ByteReader&, std::size_t size, RVColumnType, std::u16string& text,
                          const StoredForm& = {});
// A value as RowSet::value() gives it for a column of this type, in the form that StoredForm() stands for.
void writeStoredValue(ByteWriter&, RVColumnType, const CellValue&);

}  // namespace rowvane
