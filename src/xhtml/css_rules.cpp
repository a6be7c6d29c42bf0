#include "xhtml/css_rules.h"

#include <algorithm>
#include <cstdio>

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

std::u16string_view CssRules::placeOf(Position position) const {
    const Rule& rule = rules_[position];
    return std::u16string_view(places_).substr(rule.declarations, rule.end - rule.declarations);
}

std::u16string CssRules::add(std::u16string_view elementClass, const Declarations& look,
                             const Declarations& place, Position position) {
    std::u16string name(elementClass);
    auto [known, isNew] = classes_.try_emplace(name);
    if (isNew) {
        known->second = addRules(u"." + name, look.text(), place.text(), position);
        return name;
    }
    const std::u16string_view knownLook = lookOf(known->second), knownPlace = placeOf(known->second.place);
    if (knownLook == look.text() && knownPlace == place.text()) return name;
    std::u16string otherLook = look.text(), otherPlace = place.text();
    takeBack(otherLook, knownLook);
    takeBack(otherPlace, knownPlace);
    auto [other, isFirst] = others_.try_emplace(otherLook + u"|" + otherPlace);
    if (isFirst) {
        appendNumber(other->second = prefix_ + u"-", static_cast<std::int64_t>(others_.size()));
        // Named twice, it counts for more than the first class wherever the rules stand.
        addRules(u"." + other->second + u"." + other->second, otherLook, otherPlace, position);
    }
    return name.append(u" ").append(other->second);
}

CssRules::Known CssRules::addRules(std::u16string_view selector, std::u16string_view look,
                                   std::u16string_view place, Position position) {
    addPlace(selector, place, position);
    if (look.empty()) return {none, position};
    auto [entry, isNew] = byLook_.try_emplace(std::u16string(look), looks_.size());
    if (isNew) {
        looks_.push_back({entry->first, std::u16string(selector)});
        rules_[position].look = entry->second;
    } else {
        looks_[entry->second].selectors.append(u",").append(selector);
    }
    return {entry->second, position};
}

void CssRules::addPlace(std::u16string_view selector, std::u16string_view declarations, Position position) {
    Rule& rule = rules_[position];
    rule.selector = places_.size();
    rule.declarations = places_.append(selector).size();
    rule.end = places_.append(declarations).size();
}

void CssRules::addRule(std::u16string_view selector, const Declarations& declarations) {
    addPlace(selector, declarations.text(), reserve());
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
    const std::u16string_view places = places_;
    for (const Rule& rule : rules_) {
        if (rule.look != none) use(looks_[rule.look].selectors, looks_[rule.look].declarations);
        if (rule.end > rule.declarations)
            use(places.substr(rule.selector, rule.declarations - rule.selector),
                places.substr(rule.declarations, rule.end - rule.declarations));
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
    for (const auto& [name, known] : classes_) {
        std::u16string look(lookOf(known));
        looks.emplace(name, std::hash<std::u16string>()(look.append(u"|").append(placeOf(known.place))));
    }
    for (const auto& [look, name] : others_) looks.emplace(name, std::hash<std::u16string>()(look));
    return looks;
}

}  // namespace rowvane
