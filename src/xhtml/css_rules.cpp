#include "xhtml/css_rules.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <utility>

#include "html/page/looks.h"
#include "platform/text/text.h"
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
        forEachPart(declarations, u';',
                    [&](std::u16string_view own) { isOwn = isOwn || own.starts_with(property); });
        if (!isOwn) declarations.append(property).append(u"initial;");
    });
}

}  // namespace

void appendCssText(std::u16string& out, std::u16string_view text, std::u16string_view special) {
    for (std::size_t i = 0; i < text.size();) {
        const Character character = characterAt(text, i);
        const bool isPlain = character.code >= U' ' && character.code < 0x7F && character.code != U'<' &&
                             character.code != U'&' && special.find(text[i]) == special.npos;
        i += character.length;
        if (isPlain) {
            out += static_cast<char16_t>(character.code);
            continue;
        }
        char escape[12];
        out.append(escape, escape + std::snprintf(escape, sizeof escape, "\\%X ",
                                                  static_cast<unsigned>(character.code)));
    }
}

// Where it is said what the property is.
std::size_t Declarations::find(std::u16string_view property) const {
    for (std::size_t at = 0; at < text_.size(); at = text_.find(u';', at) + 1)
        if (text_.compare(at, property.size(), property) == 0 && text_[at + property.size()] == u':')
            return at;
    return text_.npos;
}

Declarations& Declarations::add(std::u16string_view property, std::u16string_view value) {
    if (!value.empty()) text_.append(property).append(u":").append(value).append(u";");
    return *this;
}

void Declarations::change(std::u16string_view property, std::u16string_view value) {
    const std::size_t at = find(property);
    if (at == text_.npos) return void(add(property, value));
    if (value.empty()) return void(text_.erase(at, text_.find(u';', at) + 1 - at));
    const std::size_t start = at + property.size() + 1;
    text_.replace(start, text_.find(u';', start) - start, value);
}

CssRules::CssRules(std::u16string_view prefix)
    : prefix_([prefix] {
          std::u16string name(prefix);
          std::ranges::replace(name, u'_', u'-');
          return name;
      }()) {}

CssRules::Style CssRules::style(std::u16string_view look, std::u16string_view place) {
    Style style{.place = places_.size(), .placeLength = place.size()};
    places_ += place;
    if (look.empty()) return style;
    const auto [known, isNew] = byLook_.try_emplace(std::u16string(look), looks_.size());
    if (isNew) looks_.push_back({known->first});
    style.look = known->second;
    return style;
}

// The rules of a class; `none` when it has none yet.
CssRules::Position& CssRules::positionOf(std::u16string_view elementClass) {
    if (classes_.size() < 2 * rules_.size()) {
        const std::vector<Position> before =
            std::exchange(classes_, std::vector<Position>(std::bit_ceil(4 * rules_.size()), none));
        for (Position position : before)
            if (position != none) positionOf(classAt(position)) = position;
    }
    const std::size_t last = classes_.size() - 1;
    std::size_t at = std::hash<std::u16string_view>()(elementClass) & last;
    while (classes_[at] != none && classAt(classes_[at]) != elementClass) at = (at + 1) & last;
    return classes_[at];
}

std::u16string_view CssRules::add(std::u16string_view elementClass, const Style& style, Position position) {
    Position& known = positionOf(elementClass);
    if (known == none) {
        known = position;
        put(u".", elementClass, style, position);
        return elementClass;
    }
    const Style first = rules_[known].style;
    if (first.look == style.look && placeOf(first) == placeOf(style)) return elementClass;
    std::u16string look(lookOf(style)), place(placeOf(style));
    takeBack(look, lookOf(first));
    takeBack(place, placeOf(first));
    auto [other, isFirst] = others_.try_emplace(look + u"|" + place);
    if (isFirst) {
        appendNumber(other->second = prefix_ + u"-", static_cast<std::int64_t>(others_.size()));
        // Named twice, it counts for more than the first class wherever the rules stand.
        put(u"." + other->second + u".", other->second, this->style(look, place), position);
    }
    return bothClasses_.assign(elementClass).append(u" ").append(other->second);
}

void CssRules::put(std::u16string_view sign, std::u16string_view name, const Style& style,
                   Position position) {
    rules_[position] = {
        .selector = selectors_.size(), .selectorLength = sign.size() + name.size(), .style = style};
    selectors_.append(sign).append(name);
    if (style.look == none) return;
    Look& look = looks_[style.look];
    (look.first == none ? look.first : rules_[look.last].next) = position;
    look.last = position;
}

void CssRules::addRule(std::u16string_view selector, const Style& style) {
    put({}, selector, {.place = style.place, .placeLength = style.placeLength}, reserve());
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
    std::u16string selectors;
    for (Position position = 0; position < rules_.size(); ++position) {
        const Style& style = rules_[position].style;
        if (style.look != none && looks_[style.look].first == position) {
            selectors.clear();
            for (Position each = position; each != none; each = rules_[each].next)
                selectors.append(selectorOf(rules_[each])).append(u",");
            selectors.pop_back();
            use(selectors, lookOf(style));
        }
        if (style.placeLength > 0) use(selectorOf(rules_[position]), placeOf(style));
    }
}

void CssRules::appendTo(std::u16string& text) const {
    forEach([&text](std::u16string_view selectors, std::u16string_view declarations) {
        text.append(selectors).append(u"{").append(declarations).append(u"}\r\n");
    });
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
    for (Position position : classes_) {
        if (position == none) continue;
        const Style& style = rules_[position].style;
        std::u16string look(lookOf(style));
        looks.emplace(classAt(position),
                      std::hash<std::u16string>()(look.append(u"|").append(placeOf(style))));
    }
    for (const auto& [look, name] : others_) looks.emplace(name, std::hash<std::u16string>()(look));
    return looks;
}

}  // namespace rowvane
