#include "xml/metadata.h"

#include <algorithm>
#include <set>

#include "platform/text.h"
#include "xml/export_values.h"

namespace rowvane {

namespace {

using Kind = XmlNode::Kind;

bool isElement(const XmlNode& node) {
    return node.kind == Kind::Element;
}
bool isMixed(const XmlNode& node) {
    return std::any_of(node.children.begin(), node.children.end(), [](const XmlNode& child) {
        return child.kind == Kind::Text && !trimSpace(child.text).empty();
    });
}

std::vector<std::u16string_view> attributesOf(const XmlNode& element) {
    std::vector<std::u16string_view> names;
    for (const auto& [name, value] : element.attributes)
        if (name != bandAttribute || !isBand(element)) names.push_back(name);
    return names;
}

// The elements in another one, and which of them begins what repeats.
struct Content {
    explicit Content(const XmlNode& element) {
        for (const XmlNode& child : element.children) {
            if (!isElement(child)) continue;
            if (isBand(child)) repeats = elements.size();
            elements.push_back(&child);
        }
        if (repeats == none) repeats = elements.size();
    }
    bool isRepeated() const { return repeats < elements.size(); }

    static constexpr std::size_t none = static_cast<std::size_t>(-1);
    std::vector<const XmlNode*> elements;
    std::size_t repeats = none;
};

class SchemaWriter {
 public:
    SchemaWriter(RVInstance& instance, const XmlExport& wanted, Beside beside, XmlWriter& out)
        : instance_(instance), wanted_(wanted), beside_(beside), out_(out) {}

    void write() {
        out_.open(u"xs:schema");
        out_.attribute(u"xmlns:xs", u"http://www.w3.org/2001/XMLSchema");
        if (!wanted_.uri.empty()) {
            out_.attribute(u"targetNamespace", wanted_.uri);
            out_.attribute(beside_ == Beside::Yes ? u"xmlns" : wanted_.schemaNamespace(), wanted_.uri);
            out_.attribute(u"elementFormDefault", u"qualified");
            out_.attribute(u"attributeFormDefault", u"unqualified");
        }
        declare(wanted_.pattern.root, true);
        for (const XmlNode* leaf : leaves_) declareLeaf(*leaf);
        out_.close();
    }

 private:
    std::u16string reference(std::u16string_view name) const {
        return beside_ == Beside::Yes ? std::u16string(name) : wanted_.qualified(name);
    }
    void repeat() {
        out_.attribute(u"minOccurs", u"0");
        out_.attribute(u"maxOccurs", u"unbounded");
    }

    void declare(const XmlNode& element, bool isRoot) {
        if (!known_.insert(element.name).second) return;
        const Content content(element);
        if (content.elements.empty()) {
            leaves_.push_back(&element);
            return;
        }
        out_.open(u"xs:element");
        out_.attribute(u"name", element.name);
        out_.open(u"xs:complexType");
        if (isMixed(element)) out_.attribute(u"mixed", u"true");
        out_.open(u"xs:sequence");
        const bool isLast = content.repeats + 1 == content.elements.size();
        for (std::size_t i = 0; i < content.elements.size(); ++i) {
            if (i == content.repeats && !isLast) {
                out_.open(u"xs:sequence");
                repeat();
            }
            const bool before = i < content.repeats && isRoot && wanted_.repeatsHead;
            writeParticle(*content.elements[i], before || (isLast && i == content.repeats));
        }
        if (content.isRepeated() && !isLast) out_.close();
        out_.close();
        writeAttributes(element);
        out_.close();
        out_.close();
        for (const XmlNode* child : content.elements) declare(*child, false);
    }

    void writeParticle(const XmlNode& child, bool repeated) {
        out_.open(u"xs:element");
        if (child.hasElements() || attributesOf(child).empty()) {
            out_.attribute(u"ref", reference(child.name));
        } else {
            out_.attribute(u"name", child.name);
            out_.attribute(u"type", reference(child.name + u"_type"));
            if (!valueOf(child).isLiteral()) out_.attribute(u"nillable", u"true");
        }
        if (repeated) repeat();
        out_.close();
    }

    void writeAttributes(const XmlNode& element) {
        for (std::u16string_view name : attributesOf(element)) {
            out_.open(u"xs:attribute");
            out_.attribute(u"name", name);
            out_.attribute(u"type", u"xs:string");
            out_.close();
        }
    }

    XmlValue valueOf(const XmlNode& leaf) { return XmlValue::of(instance_, leaf.content()); }

    void declareLeaf(const XmlNode& leaf) {
        const XmlValue value = valueOf(leaf);
        const std::u16string_view type = value.schemaType(instance_);
        if (attributesOf(leaf).empty()) {
            out_.open(u"xs:element");
            out_.attribute(u"name", leaf.name);
            out_.attribute(u"type", type);
            if (!value.isLiteral()) out_.attribute(u"nillable", u"true");
            out_.close();
            return;
        }
        out_.open(u"xs:complexType");
        out_.attribute(u"name", leaf.name + u"_type");
        out_.open(u"xs:simpleContent");
        out_.open(u"xs:extension");
        out_.attribute(u"base", type);
        writeAttributes(leaf);
        for (int i = 0; i < 3; ++i) out_.close();
    }

    RVInstance& instance_;
    const XmlExport& wanted_;
    const Beside beside_;
    XmlWriter& out_;
    std::set<std::u16string_view> known_;
    std::vector<const XmlNode*> leaves_;
};

class TypeWriter {
 public:
    explicit TypeWriter(const XmlExport& wanted) : wanted_(wanted) { declare(wanted.pattern.root, true); }

    std::u16string text() const {
        std::u16string all;
        for (auto each = elements_.rbegin(); each != elements_.rend(); ++each) all += *each;
        return all + leaves_;
    }

 private:
    void declare(const XmlNode& element, bool isRoot) {
        if (!known_.insert(element.name).second) return;
        const Content content(element);
        std::u16string model;
        for (std::size_t i = 0; i < content.elements.size(); ++i) {
            if (i > 0) model += isMixed(element) ? u" | " : u", ";
            if (i == content.repeats && content.elements.size() > 1 && !isMixed(element)) model += u'(';
            model += content.elements[i]->name;
            if (isRoot && wanted_.repeatsHead && !content.isRepeated() && !isMixed(element)) model += u'*';
        }
        if (content.elements.empty()) {
            model = u"#PCDATA";
        } else if (isMixed(element)) {
            model = u"#PCDATA | " + model + u")*";
        } else if (content.isRepeated()) {
            model += content.elements.size() > 1 ? u")*" : u"*";
        }
        if (!isMixed(element) || content.elements.empty()) model += u')';
        std::u16string text = u"<!ELEMENT " + element.name + u" (" + model + u">\r\n";
        const std::vector<std::u16string_view> attributes = attributesOf(element);
        if (!attributes.empty()) text += u"<!ATTLIST " + element.name;
        for (std::u16string_view name : attributes)
            text.append(u"\r\n\t").append(name).append(u" CDATA #REQUIRED");
        if (!attributes.empty()) text += u">\r\n";
        for (const XmlNode* child : content.elements) declare(*child, false);
        if (content.elements.empty())
            leaves_ += text;
        else
            elements_.push_back(std::move(text));
    }

    const XmlExport& wanted_;
    std::set<std::u16string_view> known_;
    std::vector<std::u16string> elements_;  // the innermost first
    std::u16string leaves_;
};

}  // namespace

void writeSchema(RVInstance& instance, const XmlExport& wanted, Beside beside, XmlWriter& out) {
    SchemaWriter(instance, wanted, beside, out).write();
}

std::u16string schemaDocument(RVInstance& instance, const XmlExport& wanted) {
    XmlWriter out(wanted.indents);
    out.declaration(u"1.0", wanted.encoding, u"");
    writeSchema(instance, wanted, Beside::Yes, out);
    return out.take();
}

std::u16string typeDeclarations(const XmlExport& wanted) {
    return TypeWriter(wanted).text();
}

std::u16string typeDocument(const XmlExport& wanted) {
    XmlWriter out(false);
    out.declaration(u"1.0", wanted.encoding.empty() ? u"UTF-8" : wanted.encoding, u"");
    return out.take() + typeDeclarations(wanted);
}

}  // namespace rowvane
