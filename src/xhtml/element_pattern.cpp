/*
 * Learns the structure of an object from its elements in one row, then extracts from other rows
 * just what varies. Maker walks the first elements once and writes two things side by side: XSLT
 * markup and a flat list of steps. Reader walks the elements of a row in the same order, compares
 * them with the steps and fills Data. The main value of the row becomes the text of its data
 * element, and other varying values become attributes. A mismatch makes the read fail, so a change
 * to what Maker emits needs its counterpart in Reader.
 */
#include "xhtml/element_pattern.h"

#include <algorithm>

#include "html/markup.h"
#include "html/page/looks.h"
#include "objects/column_gob.h"
#include "platform/text/text.h"
#include "xhtml/element_tree.h"

namespace rowvane {

namespace {

// Returns a string literal for an expression. XPath has no escape sequences for quotes.
std::u16string quoted(std::u16string_view text) {
    // A text with both kinds of quotes is split at the double ones: a"b'c becomes
    // concat("a",'"',"b'c"). At least one quote is found there, so concat gets three or more
    // arguments; XPath requires two.
    if (text.find(u'"') == text.npos) return u"\"" + std::u16string(text) + u"\"";
    if (text.find(u'\'') == text.npos) return u"'" + std::u16string(text) + u"'";
    std::u16string parts = u"concat(";
    for (std::size_t end; (end = text.find(u'"')) != text.npos; text.remove_prefix(end + 1))
        parts.append(u"\"").append(text.substr(0, end)).append(u"\",'\"',");
    return parts.append(u"\"").append(text).append(u"\")");
}

// Returns whether a node is visible in the page, unlike comments.
bool isContent(const XmlNode& node) {
    return node.kind != XmlNode::Kind::Comment && node.kind != XmlNode::Kind::Instruction;
}

// Adds an attribute that the element only has if the test is true.
void appendIf(std::u16string& out, std::u16string_view test, std::u16string_view name) {
    // The attribute gets its own name as its value, as in checked="checked". XSLT allows
    // attributes to be added only before the children of an element, so call this before writing
    // content.
    appendAttribute(out += u"<xsl:if", u"test", test);
    out.append(u"><xsl:attribute name=\"").append(name).append(u"\">").append(name);
    out += u"</xsl:attribute></xsl:if>";
}

bool isField(const XmlNode& element) {
    return element.name == u"input" || element.name == u"select" || element.name == u"textarea";
}

std::u16string_view typeOf(const XmlNode& element) {
    const std::u16string* type = element.attribute(u"type");
    return type ? std::u16string_view(*type) : std::u16string_view();
}

// Attributes without a value: those that prevent the user from changing a field, and those that mark a
// choice.
bool isLock(std::u16string_view attribute) {
    return attribute == u"readonly" || attribute == u"disabled";
}
bool isMark(std::u16string_view attribute) {
    return attribute == u"checked" || attribute == u"selected";
}

// Returns whether an attribute is expected to be equal in all rows; a row where it differs fails
// to match. The value of an option, button or radio button belongs to the definition of the field,
// while that of other fields is data of the row.
bool isConstant(const XmlNode& element, std::u16string_view name) {
    constexpr std::u16string_view known[] = {
        u"type",         u"maxlength",        u"xmlns",  u"x1",     u"y1", u"x2", u"y2", u"stroke",
        u"stroke-width", u"stroke-dasharray", u"hidden", u"onclick"};
    if (name == u"value")
        return element.name == u"option" || element.name == u"button" || typeOf(element) == u"radio";
    return (name.starts_with(u"data-") && name != u"data-row") ||
           std::ranges::find(known, name) != std::end(known);
}

// Returns whether an element can contain a text, although it is empty in this row.
bool isEmptyPlace(const XmlNode& element) {
    return element.children.empty() && (element.name == u"div" || element.name == u"textarea");
}

}  // namespace

std::u16string literalInSheet(std::u16string_view text) {
    std::u16string result;
    for (char16_t unit : text) {
        // For example, a{b} becomes a{{b}}, which XSLT outputs as a{b} again.
        if (unit == u'{' || unit == u'}') result += unit;
        result += unit;
    }
    return result;
}

class ElementPattern::Maker {
 public:
    // Writes directly into the pattern under construction, whose place_ must already be set.
    Maker(ElementPattern& pattern, const PageSink::Part& part)
        : steps_(pattern.steps_), markup_(pattern.markup_), part_(part), place_(pattern.place_) {}

    // Adds a node. The texts and styles of labels are the same in each row.
    void add(const XmlNode& node, bool isLabel = false) {
        if (node.kind == XmlNode::Kind::Element) return addElement(node, isLabel);
        if (!isContent(node)) return;
        // The data element has only one text, so the first text outside a label claims it. Further
        // texts become captions, and a row in which they differ doesn't match.
        if (!hasText_ && !isLabel) return addText();
        steps_.push_back({Step::Kind::Caption, u"", node.text});
        appendEscaped(markup_, node.text);
    }

 private:
    void addText() {
        hasText_ = true;
        steps_.push_back({Step::Kind::Text, u"", u""});
        markup_ += u"<xsl:value-of select=\"text()\"/>";
    }

    void addElement(const XmlNode& element, bool isLabel) {
        steps_.push_back({Step::Kind::Element, element.name, u""});
        markup_.append(u"<").append(element.name);
        isLabel = isLabel || element.name == u"label" || element.name == u"button";
        // Locks and marks can come and go between rows, so they get no step. Reader accepts them
        // without one, and the markup below adds them by tests.
        for (const auto& [name, value] : element.attributes)
            if (!isLock(name) && !isMark(name)) addAttribute(element, name, value, isLabel);
        markup_ += u'>';
        // These tests are written even if the first row isn't locked, because a later one can be.
        // They and the choice must precede the children.
        if (isField(element) || element.name == u"button")
            for (std::u16string_view test : {u"@readonly", u"@disabled"})
                appendIf(markup_, test, test.substr(1));
        addChoice(element);
        if (element.name == u"select") {
            addList(element);
        } else {
            for (const XmlNode& child : element.children) add(child, isLabel);
        }
        // An empty place gets a text step so that later rows with a text still match. Reader skips
        // this step if the place is empty again.
        if (!hasText_ && isEmptyPlace(element)) addText();
        markup_.append(u"</").append(element.name).append(u">");
        steps_.push_back({Step::Kind::End, u"", u""});
    }

    void addAttribute(const XmlNode& element, const std::u16string& name, const std::u16string& value,
                      bool isLabel) {
        // The minimum is needed because substr throws if the position is beyond the end of a
        // shorter value.
        const std::u16string_view rest =
            std::u16string_view(value).substr(std::min(part_.name.size(), value.size()));
        // The rest is checked so that a longer number isn't mistaken for the name: for the name
        // price_1, the value price_12 leaves the rest 2 and is treated as an ordinary attribute.
        if (value.starts_with(part_.name) && (rest.empty() || rest.front() == u' ' || rest == u"_a"))
            return addName(name, rest);
        if (isConstant(element, name) || (isLabel && name == u"style")) {
            steps_.push_back({Step::Kind::Constant, name, value});
            return appendAttribute(markup_, name, literalInSheet(value));
        }
        // The first value that isn't constant becomes the text of the data element. If the text is
        // already claimed, the value is stored as an attribute.
        const bool isValue = name == u"value" && !hasText_;
        hasText_ = hasText_ || isValue;
        steps_.push_back({isValue ? Step::Kind::Value : Step::Kind::Attribute, name, u""});
        appendAttribute(markup_, name, isValue ? u"{text()}" : u"{@" + name + u"}");
    }

    // Adds an attribute that contains the name of the element. The row number in this name begins with 0 on
    // each page.
    void addName(const std::u16string& attribute, std::u16string_view rest) {
        const bool hasLooks = rest.starts_with(u' ');
        std::u16string name(part_.key);
        // With 3 rows in a line, price_4 has place 1, and the name becomes price_{$pagerow+1}. In
        // the second line pagerow is 3, which gives price_4 again.
        if (part_.name != part_.key) {
            name += u"_{$pagerow";
            if (place_ > 0) appendNumber(name += u'+', place_);
            name += u'}';
        }
        // The classes after the name vary, so they go to the looks attribute, including their
        // leading space. A fixed suffix stays in the markup and in the step.
        name += hasLooks ? u"{@looks}" : rest;
        appendAttribute(markup_, attribute, name);
        steps_.push_back({hasLooks ? Step::Kind::NameAndLooks : Step::Kind::Name, attribute,
                          std::u16string(hasLooks ? u"" : rest)});
    }

    void addChoice(const XmlNode& element) {
        const std::u16string_view type = typeOf(element);
        // The box is checked if the text of the row equals the value for on. The data-on attribute
        // takes precedence over the setting of the column, and the cast relies on the check of the
        // kind.
        if (type == u"checkbox" && part_.object && part_.object->kind() == RVGobKind::Column) {
            const std::u16string* on = element.attribute(u"data-on");
            if (!on) on = &static_cast<const RVColumnGob&>(*part_.object).checkBox.on;
            appendIf(markup_, u".=" + quoted(*on), u"checked");
        }
        const bool isRadio = type == u"radio", isOption = element.name == u"option";
        if (!isRadio && !isOption) return;
        // The text of the row is the chosen value, so each button or option compares it with its
        // own. Claiming the text before the children are visited turns the label of an option into
        // a caption.
        hasText_ = true;
        if (const std::u16string* value = element.attribute(u"value"))
            appendIf(markup_, u".=" + quoted(*value), isRadio ? u"checked" : u"selected");
    }

    // Adds the entries of a list. A list that opens as a report only has an entry for the current value.
    void addList(const XmlNode& list) {
        hasText_ = true;
        // The single entry changes with the row, so its value and its shown text are both data
        // instead of captions.
        if (list.children.size() == 1) {
            steps_.push_back({Step::Kind::Choice, u"", u""});
            markup_ += u"<option value=\"{text()}\" selected=\"selected\"><xsl:value-of "
                       u"select=\"@shown\"/></option>";
            return;
        }
        // An entry that isn't in the list belongs to this row only. It gets no step, and the test
        // after the list creates it for the rows that need it.
        for (const XmlNode& option : list.children)
            if (!option.attribute(u"notinoption")) add(option);
        markup_ += u"<xsl:if test=\"@notinoption\"><option value=\"{text()}\" selected=\"selected\">"
                   u"<xsl:value-of select=\"text()\"/></option></xsl:if>";
    }

    std::vector<Step>& steps_;
    std::u16string& markup_;
    const PageSink::Part& part_;
    const std::int32_t place_;
    bool hasText_ = false;
};

class ElementPattern::Reader {
 public:
    Reader(const ElementPattern& pattern, const PageSink::Part& part, Data& out)
        : next_(pattern.steps_.data()), name_(part.name), out_(out) {}

    bool read(const XmlNode& node) {
        if (node.kind == XmlNode::Kind::Element) return readElement(node);
        if (!isContent(node)) return true;
        // Each content node uses up one step. The End step that closes the list matches no node,
        // and the callers stop at the first failure, so next_ isn't read beyond the list.
        const Step& step = *next_++;
        if (step.kind == Step::Kind::Text) out_.text = node.text;
        return step.kind == Step::Kind::Text || (step.kind == Step::Kind::Caption && step.value == node.text);
    }
    bool isAtEnd() const { return next_->kind == Step::Kind::End; }

 private:
    bool readElement(const XmlNode& element) {
        if (next_->kind != Step::Kind::Element || next_->name != element.name) return false;
        ++next_;
        // The order of the attributes matters. If one is missing, its step remains and fails the
        // comparison with the children or the End step below.
        for (const auto& [name, value] : element.attributes)
            if (!readAttribute(element, name, value)) return false;
        // An unlisted entry has no step, so it is read without advancing and can stand anywhere
        // among the options.
        const auto readChild = [this](const XmlNode& child) {
            return child.attribute(u"notinoption") ? readUnlisted(child) : read(child);
        };
        if (next_->kind == Step::Kind::Choice) {
            if (!readChoice(element)) return false;
        } else if (next_->kind == Step::Kind::Text && isEmptyPlace(element)) {
            ++next_;
        } else if (!std::ranges::all_of(element.children, readChild)) {
            return false;
        }
        return next_++->kind == Step::Kind::End;
    }

    bool readAttribute(const XmlNode& element, std::u16string_view name, std::u16string_view value) {
        const Step& step = *next_;
        // Only locks and marks may occur without a step. A lock is stored with a dummy value,
        // since the sheet tests just its presence. A marked radio button or option supplies the
        // text of the row; a checkbox gets it from its value attribute instead.
        if (step.name != name) {
            if (isLock(name)) return out_.add(name, u"1");
            const std::u16string* chosen = isMark(name) ? element.attribute(u"value") : nullptr;
            if (chosen && typeOf(element) != u"checkbox") out_.text = *chosen;
            return isMark(name);
        }
        ++next_;
        switch (step.kind) {
            case Step::Kind::Constant:
                return value == step.value;
            case Step::Kind::Name:
                return value.starts_with(name_) && value.substr(name_.size()) == step.value;
            case Step::Kind::NameAndLooks:
                return value.starts_with(name_) && value.substr(name_.size()).starts_with(u' ') &&
                       out_.add(u"looks", value.substr(name_.size()));
            case Step::Kind::Value:
                out_.text = value;
                return true;
            case Step::Kind::Attribute:
                return out_.add(name, value);
            // Steps of elements have names, too, so an attribute can meet one that isn't meant for
            // it.
            default:
                return false;
        }
    }

    bool readChoice(const XmlNode& list) {
        ++next_;
        if (list.children.size() != 1) return false;
        const XmlNode& chosen = list.children.front();
        out_.text = *chosen.attribute(u"value");
        return out_.add(u"shown",
                        chosen.children.empty() ? std::u16string_view() : chosen.children.front().text);
    }

    // Reads a value that isn't in the list.
    bool readUnlisted(const XmlNode& option) {
        // The sheet creates the extra option from this text if the notinoption attribute is
        // present.
        out_.text = *option.attribute(u"value");
        return out_.add(u"notinoption", u"true");
    }

    const Step* next_;
    const std::u16string_view name_;
    Data& out_;
};

bool ElementPattern::Data::add(std::u16string_view name, std::u16string_view value) {
    // All elements of the object share one set of attributes. Equal values are stored once, while
    // a different value under the same name can't be represented and fails.
    for (const auto& [known, text] : attributes)
        if (known == name) return text == value;
    attributes.emplace_back(name, value);
    return true;
}

// rowsInLine_ is declared before place_ and so is initialized first, which placeInLine() relies
// on.
ElementPattern::ElementPattern(const PageSink::Part& first, std::int32_t rowsInLine)
    : rowsInLine_(rowsInLine), place_(placeInLine(first)) {
    Maker maker(*this, first);
    for (const XmlNode& element : first.elements) maker.add(element);
    steps_.push_back({Step::Kind::End, u"", u""});
}

bool ElementPattern::read(Data& data, const PageSink::Part& part) const {
    // The data is reset first, as empty places leave the text untouched. After a failure it can be
    // partly filled and must not be used.
    data.text = {};
    data.attributes.clear();
    // The markup contains the place as a fixed offset. With 3 rows in a line, a pattern made from
    // price_4 (place 1) would give price_5 (place 2) a wrong name.
    if (placeInLine(part) != place_) return false;
    Reader reader(*this, part, data);
    // Steps that are left over mean that this row has fewer elements than the first.
    return std::ranges::all_of(part.elements, [&](const XmlNode& element) { return reader.read(element); }) &&
           reader.isAtEnd();
}

std::int32_t ElementPattern::placeInLine(const PageSink::Part& part) const {
    // A name that differs from the key must consist of the key, one separator and the row number:
    // price_4 gives 4 % 3 = 1 for 3 rows in a line.
    if (rowsInLine_ == 1 || part.name == part.key) return 0;
    return textToLong(part.name.substr(part.key.size() + 1)) % rowsInLine_;
}

}  // namespace rowvane
