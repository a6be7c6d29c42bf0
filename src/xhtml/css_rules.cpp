#include "xhtml/css_rules.h"

#include <algorithm>

#include "html/page/looks.h"
#include "xml/markup.h"

namespace rowvane {

namespace {

template <typename Use>
void forEachPart(std::u16string_view text, char16_t sign, const Use& use) {
    while (!text.empty()) {
        const std::size_t end = std::min(text.find(sign), text.size());
        use(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}

// Adds what an element with these declarations must not take from another rule that it has, too.
void takeBack(std::u16string& declarations, std::u16string_view others) {
    forEachPart(others, u';', [&declarations](std::u16string_view other) {
        const std::u16string_view property = other.substr(0, other.find(u':') + 1);
        bool isOwn = false;
        forEachPart(declarations, u';', [&](std::u16string_view own) { isOwn = isOwn || own.starts_with(property); });
        if (!isOwn) declarations.append(property).append(u"initial;");
    });
}

}  // namespace

Declarations& Declarations::add(std::u16string_view property, std::u16string_view value) {
    if (!value.empty()) all_.emplace_back(property, value);
    return *this;
}

void Declarations::change(std::u16string_view property, std::u16string_view value) {
    const auto known =
        std::ranges::find(all_, property, [](const auto& one) -> const std::u16string& { return one.first; });
    if (known == all_.end())
        add(property, value);
    else if (value.empty())
        std::erase_if(all_, [property](const auto& one) { return one.first == property; });
    else
        known->second = value;
}

bool Declarations::has(std::u16string_view property) const {
    return std::ranges::any_of(all_, [property](const auto& one) { return one.first == property; });
}

std::u16string Declarations::text() const {
    std::u16string text;
    for (const auto& [property, value] : all_) text.append(property).append(u":").append(value).append(u";");
    return text;
}

CssRules::CssRules(std::u16string_view prefix)
    : prefix_([prefix] {
          std::u16string name(prefix);
          std::ranges::replace(name, u'_', u'-');
          return name;
      }()) {}

std::u16string CssRules::add(std::u16string_view elementClass, const Declarations& look,
                             const Declarations& place, Position position) {
    std::u16string name(elementClass);
    Known wanted{look.text(), place.text()};
    auto [known, isNew] = classes_.try_emplace(name, wanted);
    if (!isNew && known->second.look == wanted.look && known->second.place == wanted.place) return name;
    std::u16string selector = name;
    if (!isNew) {
        takeBack(wanted.look, known->second.look);
        takeBack(wanted.place, known->second.place);
        auto [other, isFirst] = others_.try_emplace(wanted.look + u"|" + wanted.place);
        if (isFirst) appendNumber(other->second = prefix_ + u"-", static_cast<std::int64_t>(others_.size()));
        name.append(u" ").append(other->second);
        if (!isFirst) return name;
        // Named twice, it counts for more than the first class wherever the rules stand.
        selector = other->second + u"." + other->second;
    }
    selector.insert(0, 1, u'.');
    if (!wanted.look.empty()) {
        auto [rule, isFirst] = byLook_.try_emplace(wanted.look, rules_.size());
        if (isFirst)
            rules_.push_back({position, selector, wanted.look});
        else
            rules_[rule->second].selectors.append(u",").append(selector);
    }
    if (!wanted.place.empty()) rules_.push_back({position, selector, std::move(wanted.place)});
    return name;
}

void CssRules::addRule(std::u16string_view selector, const Declarations& declarations) {
    rules_.push_back({reserve(), std::u16string(selector), declarations.text()});
}

void CssRules::addGridLine(std::u16string_view elementClass) {
    if (!gridLines_.empty()) gridLines_ += u',';
    gridLines_.append(u".").append(elementClass);
}

template <typename Use>
void CssRules::forEach(const Use& use) const {
    if (!gridLines_.empty()) {
        Declarations line;
        line.add(u"background-color", u"transparent")
            .add(u"border-style", u"groove")
            .add(u"border-width", u"1px");
        use(gridLines_, line.add(u"width", u"1px").add(u"height", lineHeight_).text());
    }
    std::vector<const Rule*> ordered;
    for (const Rule& rule : rules_) ordered.push_back(&rule);
    std::ranges::stable_sort(ordered, {}, &Rule::position);
    for (const Rule* rule : ordered) use(rule->selectors, rule->declarations);
}

std::u16string CssRules::text() const {
    std::u16string text;
    forEach([&text](std::u16string_view selectors, std::u16string_view declarations) {
        text.append(selectors).append(u"{").append(declarations).append(u"}\r\n");
    });
    return text;
}

std::u16string CssRules::document() const {
    XmlWriter out(true);
    const auto element = [&out](std::u16string_view name, std::u16string_view text) {
        out.open(name);
        out.text(text);
        out.close();
    };
    out.open(u"Stylesheet");
    forEach([&](std::u16string_view selectors, std::u16string_view declarations) {
        out.open(u"rule");
        forEachPart(selectors, u',', [&](std::u16string_view selector) { element(u"selector", selector); });
        out.open(u"declarations");
        forEachPart(declarations, u';', [&](std::u16string_view declaration) {
            const std::size_t colon = declaration.find(u':');
            element(declaration.substr(0, colon), declaration.substr(colon + 1));
        });
        out.close();
        out.close();
    });
    out.close();
    return out.take();
}

CssRules::Looks CssRules::looks() const {
    Looks looks;
    for (const auto& [name, known] : classes_)
        looks.emplace(name, std::hash<std::u16string>()(known.look + u"|" + known.place));
    for (const auto& [look, name] : others_) looks.emplace(name, std::hash<std::u16string>()(look));
    return looks;
}

}  // namespace rowvane
