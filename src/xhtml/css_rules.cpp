#include "xhtml/css_rules.h"

#include <algorithm>

#include "html/page/looks.h"

namespace rowvane {

namespace {

constexpr std::u16string_view lineEnd = u"\r\n";

void appendRule(std::u16string& out, std::u16string_view selectors, std::u16string_view declarations) {
    out.append(selectors).append(u"{").append(declarations).append(u"}").append(lineEnd);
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
        auto [other, isFirst] = others_.try_emplace(wanted.look + u"|" + wanted.place);
        if (isFirst) appendNumber(other->second = prefix_ + u"-", static_cast<std::int64_t>(others_.size()));
        name.append(u" ").append(other->second);
        if (!isFirst) return name;
        selector = other->second;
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

std::u16string CssRules::text() const {
    std::u16string text;
    if (!gridLines_.empty()) {
        Declarations line;
        line.add(u"background-color", u"transparent")
            .add(u"border-style", u"groove")
            .add(u"border-width", u"1px");
        appendRule(text, gridLines_, line.add(u"width", u"1px").add(u"height", lineHeight_).text());
    }
    std::vector<const Rule*> ordered;
    for (const Rule& rule : rules_) ordered.push_back(&rule);
    std::ranges::stable_sort(ordered, {}, &Rule::position);
    for (const Rule* rule : ordered) appendRule(text, rule->selectors, rule->declarations);
    return text;
}

CssRules::Looks CssRules::looks() const {
    Looks looks;
    for (const auto& [name, known] : classes_)
        looks.emplace(name, std::hash<std::u16string>()(known.look + u"|" + known.place));
    for (const auto& [look, name] : others_) looks.emplace(name, std::hash<std::u16string>()(look));
    return looks;
}

}  // namespace rowvane
