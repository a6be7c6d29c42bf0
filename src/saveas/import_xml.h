#pragma once

#include <cstddef>
#include <memory>
#include <string>

#include "saveas/import_reader.h"
#include "xml/markup.h"
#include "xml/xml_reader.h"

namespace rowvane {

class RVTableBlock;

// Collects the rows of an XML document while it is parsed. It doesn't store the rest of the document.
class XmlRowReader : public XmlEvents {
 public:
    virtual std::ptrdiff_t rowCount() const = 0;
    // Returns whether the document has to be read a second time, because its structure was only known at the
    // end.
    virtual bool needsSecondPass() { return false; }
    virtual std::unique_ptr<RVImportData> take() = 0;
};

// Writes a log file that shows how each text of the import template was interpreted. It helps developers who
// create documents for a report.
class ImportTrace {
 public:
    ~ImportTrace();

    void open(std::u16string fileName) { fileName_ = std::move(fileName); }
    void line(const std::u16string& text) {
        if (!fileName_.empty()) (text_ += text) += u'\n';
    }

 private:
    std::u16string fileName_, text_;
};

// Creates a reader that treats each element with only values as a row, and adds the values of the elements
// around it.
std::unique_ptr<XmlRowReader> readPlainXmlRows();
// Creates a reader that finds the values according to a template. Returns null if the template refers to no
// column.
std::unique_ptr<XmlRowReader> readXmlRowsByTemplate(const RVTableBlock&, const XmlNode& pattern,
                                                    ImportTrace&);

// The rows of an XML document. Their values have the invariant format, unless an environment variable
// specifies that of the user's settings.
class XmlRows : public RVImportData {
 public:
    XmlRows();
    bool isInvariant() const final { return isInvariant_; }

 private:
    const bool isInvariant_;
};

}  // namespace rowvane
