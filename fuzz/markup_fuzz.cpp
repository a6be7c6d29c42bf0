/*
 * Parses the input, writes the tree out as text, then parses and writes that text again, and
 * aborts if the second reading is refused or the texts differ.
 */
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <string>

#include "platform/text/code_page.h"
#include "xml/markup.h"

// Any bytes must be read as a document or refused. A document that is written and read again must not change.

using namespace rowvane;

namespace {

void write(XmlWriter& out, const XmlNode& node) {
    out.open(node.name);
    for (const auto& [name, value] : node.attributes) out.attribute(name, value);
    for (const XmlNode& child : node.children) {
        if (child.kind == XmlNode::Kind::Element) write(out, child);
        if (child.kind == XmlNode::Kind::Text) out.text(child.text);
        if (child.kind == XmlNode::Kind::CData) out.cdata(child.text);
    }
    out.close();
}

std::u16string written(const XmlDocument& document) {
    XmlWriter out(false);
    write(out, document.root);
    return out.take();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const Result<XmlDocument> read = parseXml(decodeText({reinterpret_cast<const char*>(data), size}));
    if (!read) return 0;
    const std::u16string once = written(*read);
    const Result<XmlDocument> again = parseXml(once);
    // The two written texts are compared, not the input, because one document can be spelled in
    // several ways: a='1' and a="1" are the same attribute in different bytes.
    if (!again || written(*again) != once) std::abort();
    return 0;
}
