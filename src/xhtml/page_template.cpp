#include "xhtml/page_template.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "core/attributes/settings_of.h"
#include "core/instance.h"
#include "html/markup.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"
#include "xhtml/css_rules.h"
#include "xhtml/element_tree.h"
#include "xhtml/page_scale.h"
#include "xml/export_rows.h"
#include "xml/export_settings.h"
#include "xml/template_lists.h"

namespace rowvane {

namespace {

constexpr std::u16string_view formEnding = u"_dataForm";

// Returns an empty string if the element has no such attribute.
std::u16string_view valueOf(const XmlNode& element, std::u16string_view attribute) {
    const std::u16string* value = element.attribute(attribute);
    return value ? std::u16string_view(*value) : std::u16string_view();
}

bool isField(const XmlNode& element) {
    constexpr std::u16string_view known[] = {u"input", u"select", u"textarea", u"button"};
    return std::ranges::find(known, element.name) != std::end(known);
}

// Returns the first class of an element. Generated elements can have a second one.
std::u16string_view firstClass(const XmlNode& element) {
    const std::u16string_view all = valueOf(element, u"class");
    return all.substr(0, all.find(u' '));
}

bool isGroupOf(const XmlNode* group, const XmlNode& control) {
    const std::u16string_view name = valueOf(control, u"name");
    return group && !name.empty() && firstClass(*group) == name;
}

// Returns the text next to a button, on either side.
std::u16string_view labelOf(const XmlNode& control, const XmlNode* around) {
    if (!around) return {};
    const auto& all = around->children;
    const auto at = std::ranges::find_if(all, [&](const XmlNode& child) { return &child == &control; });
    if (at == all.end()) return {};
    if (at + 1 != all.end() && !(at + 1)->text.empty()) return (at + 1)->text;
    return at == all.begin() ? std::u16string_view() : std::u16string_view((at - 1)->text);
}

template <typename Use>
void forEachInput(std::vector<XmlNode>& nodes, const Use& use) {
    for (XmlNode& node : nodes) {
        if (node.name == u"input") use(node);
        forEachInput(node.children, use);
    }
}

void check(XmlNode& button, bool isChecked) {
    if (isChecked)
        setAttribute(button, u"checked", u"checked");
    else
        removeAttribute(button, u"checked");
}

// Copies the attributes by which the page finds the field.
void copyIdentity(const XmlNode& from, XmlNode& to) {
    for (const auto& [name, value] : from.attributes)
        if (name != u"type" && name != u"value" && name != u"checked") setAttribute(to, name, value);
}

// Returns the radio buttons of the template that replace a check box.
std::vector<XmlNode> buttonsFor(const XmlNode& box, const XmlNode& wanted) {
    std::vector<XmlNode> buttons = wanted.children;
    forEachInput(buttons, [&](XmlNode& button) {
        copyIdentity(box, button);
        check(button, valueOf(button, u"value") == valueOf(box, u"value"));
    });
    return buttons;
}

// Returns the field that replaces radio buttons. It has the value of the selected one.
std::vector<XmlNode> fieldFor(std::vector<XmlNode>& buttons, std::vector<XmlNode> wanted, bool hasSameLabel) {
    std::vector<const XmlNode*> all;
    forEachInput(buttons, [&](const XmlNode& button) { all.push_back(&button); });
    const auto chosen = std::ranges::find_if(
        all, [](const XmlNode* button) { return button->attribute(u"checked") != nullptr; });
    const bool isChosen = chosen != all.end();
    // A check box corresponds to the first radio button if both have the same label, and otherwise to the
    // second one.
    std::u16string_view on = valueOf(*all.front(), u"value"),
                        off = valueOf(*all[all.size() > 1 ? 1 : 0], u"value");
    if (!hasSameLabel) std::swap(on, off);
    forEachInput(wanted, [&](XmlNode& field) {
        copyIdentity(*all.front(), field);
        setAttribute(field, u"value", isChosen ? valueOf(**chosen, u"value") : u"");
        if (valueOf(field, u"type") != u"checkbox") return;
        setAttribute(field, u"data-on", on);
        setAttribute(field, u"data-off", off);
        check(field, isChosen && (chosen == all.begin()) == hasSameLabel);
    });
    return wanted;
}

// Returns nothing if the report has no template.
std::optional<Result<XmlDocument>> readTemplate(RVInstance& instance) {
    auto* settings = settingsOf<RVXHTMLExport>(instance);
    IRV_DataTemplate* chosen = settings ? chosenTemplate(instance, settings->list()) : nullptr;
    if (!chosen) return std::nullopt;
    IRV_String* text = static_cast<IRV_ExportDataXHTMLTemplate*>(chosen)->GetXHTML();
    return parseXml(text ? text->GetText() : u"");
}

}  // namespace

std::unique_ptr<RVXHTMLTemplateParser> RVXHTMLTemplateParser::of(RVInstance& instance) {
    std::optional<Result<XmlDocument>> found = readTemplate(instance);
    if (!found || !*found) return nullptr;
    XmlDocument& read = **found;
    const std::u16string_view form = valueOf(read.root, u"name");
    const std::size_t end = form.find(formEnding);
    if (end == 0 || end == form.npos) return nullptr;
    std::u16string name(form.substr(0, end));
    return std::unique_ptr<RVXHTMLTemplateParser>(
        new RVXHTMLTemplateParser(std::move(read), std::move(name)));
}

std::u16string RVXHTMLTemplateParser::problem(RVInstance& instance) {
    const std::optional<Result<XmlDocument>> found = readTemplate(instance);
    if (!found || *found) return {};
    const std::u16string& reason = found->error().text;
    return reason.empty() ? stringOrNotice(text_id::TreeAscentFailed) : reason;
}

RVXHTMLTemplateParser::RVXHTMLTemplateParser(XmlDocument document, std::u16string controlName)
    : document_(std::move(document)), controlName_(std::move(controlName)) {
    index(document_.root, nullptr, nullptr);
}

// Adds an element and its children to the index. If several elements have the same name, the first one is
// used.
void RVXHTMLTemplateParser::index(const XmlNode& element, const XmlNode* around, const XmlNode* group) {
    const Control control{&element, around, isGroupOf(group, element) ? group : nullptr};
    const std::u16string_view id = valueOf(element, u"id");
    const auto add = [&](Identity identity, std::u16string_view text) {
        if (text.empty()) return;
        controls_[identity].try_emplace(std::u16string(text), control);
        controls_[Any].try_emplace(std::u16string(text), control);
    };
    add(Name, valueOf(element, u"name"));
    add(Source, valueOf(element, u"src"));
    add(Class, id.empty() ? valueOf(element, u"class") : id);
    const XmlNode* inner = element.attribute(u"class") ? &element : group;
    for (const XmlNode& child : element.children)
        if (child.kind == XmlNode::Kind::Element) index(child, &element, inner);
}

const RVXHTMLTemplateParser::Control* RVXHTMLTemplateParser::FindElement(Identity identity,
                                                                         std::u16string_view object) const {
    const auto& controls = controls_[identity];
    auto found = controls.find(std::u16string(object));
    if (found == controls.end()) found = controls.find(prefixOf(controlName_) + std::u16string(object));
    return found == controls.end() ? nullptr : &found->second;
}

bool RVXHTMLTemplateParser::isGeneratedName(std::u16string_view text, std::u16string_view object) const {
    return text == prefixOf(controlName_) + std::u16string(object);
}

void RVXHTMLTemplateParser::changeLook(std::u16string_view object, Declarations& look,
                                       Declarations& place) const {
    const Control* control = FindElement(Any, object);
    if (!control) return;
    std::u16string_view rest = valueOf(*control->element, u"style");
    while (!rest.empty()) {
        const std::size_t end = std::min(rest.find(u';'), rest.size());
        const std::u16string_view declaration = rest.substr(0, end);
        rest.remove_prefix(std::min(end + 1, rest.size()));
        const std::size_t colon = declaration.find(u':');
        if (colon == declaration.npos) return;
        const std::u16string_view property = trimSpace(declaration.substr(0, colon));
        std::u16string value;
        appendCssText(value, declaration.substr(colon + 1));
        (place.has(property) ? place : look).change(property, value);
    }
}

bool RVXHTMLTemplateParser::GivesIdentity(std::u16string_view object) const {
    const Control* control = FindElement(Any, object);
    if (!control) return false;
    const XmlNode& element = *control->element;
    const std::u16string_view id = valueOf(element, u"id"), ownClass = valueOf(element, u"class");
    if (!id.empty()) return !isGeneratedName(id, object);
    return !valueOf(element, u"name").empty() && !ownClass.empty() && !isGeneratedName(ownClass, object);
}

void RVXHTMLTemplateParser::ApplyTemplate(std::u16string_view object, std::span<XmlNode> elements) const {
    std::u16string name(object);
    for (XmlNode& element : elements) apply(name, element, nullptr, nullptr);
}

bool RVXHTMLTemplateParser::apply(std::u16string& object, XmlNode& element, XmlNode* around,
                                  XmlNode* group) const {
    if (element.kind != XmlNode::Kind::Element) return false;
    if (element.name == u"a") object += u"_a";
    const Identity identity = element.attribute(u"name") ? Name : element.attribute(u"src") ? Source : Class;
    const Control* control = FindElement(identity, object);
    if (control && MergeControl(object, *control, element, around, group)) return true;
    XmlNode* inner = element.attribute(u"class") ? &element : group;
    for (XmlNode& child : element.children)
        if (apply(object, child, &element, inner)) return inner != &element;
    return false;
}

bool RVXHTMLTemplateParser::MergeControl(std::u16string_view object, const Control& control, XmlNode& element,
                                         XmlNode* around, XmlNode* group) const {
    const XmlNode& wanted = *control.element;
    if (!wanted.attribute(u"id") && !wanted.attribute(u"name")) return false;
    // A page that can't be edited shows text instead of fields.
    if (isField(wanted) != isField(element)) return false;
    const std::u16string type(valueOf(element, u"type"));
    const std::u16string_view wantedType = valueOf(wanted, u"type");
    if (wantedType.empty() || wantedType == type) {
        copyAttributes(object, wanted, element);
        return false;
    }
    if (type.empty() && element.name == u"select" && wantedType == u"text") {
        XmlNode input{.name = u"input"};
        copyAttributes(object, wanted, input);
        copyIdentity(element, input);
        for (const XmlNode& option : element.children)
            if (option.attribute(u"selected")) setAttribute(input, u"value", valueOf(option, u"value"));
        element = std::move(input);
        return true;
    }
    const bool isBox = type == u"checkbox" && wantedType == u"radio";
    const bool isGroup = isGroupOf(group, element);
    if (isBox && control.group && isGroup) {
        group->children = buttonsFor(element, *control.group);
        return true;
    }
    if (type == u"radio" && isGroup) {
        const bool hasSameLabel = labelOf(element, around) == labelOf(wanted, control.around);
        XmlNode field{.name = u"input"};
        copyAttributes(object, wanted, field);
        group->children =
            fieldFor(group->children, control.group ? control.group->children : std::vector{std::move(field)},
                     hasSameLabel);
        return true;
    }
    copyAttributes(object, wanted, element);
    if (isBox) {
        const std::u16string_view value = valueOf(wanted, u"value");
        if (!value.empty()) check(element, valueOf(element, u"value") == value);
        setAttribute(element, u"value", value);
    } else {
        removeAttribute(element, u"checked");
    }
    return true;
}

// Copies the attributes of the template. An empty attribute deletes that of the page. Empty event attributes
// are kept, because they tell the script of the page not to handle the event.
void RVXHTMLTemplateParser::copyAttributes(std::u16string_view object, const XmlNode& from,
                                           XmlNode& to) const {
    constexpr std::u16string_view ownAttributes[] = {u"name", u"src", u"id", u"style", u"value"};
    for (const auto& [name, value] : from.attributes) {
        if (std::ranges::find(ownAttributes, name) != std::end(ownAttributes)) continue;
        if (name == u"class" && isGeneratedName(value, object)) continue;
        if (value.empty() && !name.starts_with(u"on"))
            removeAttribute(to, name);
        else
            setAttribute(to, name, value);
    }
}

}  // namespace rowvane
