#include "xhtml/css_rules.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "html/markup.h"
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

// Resets the properties that `others` sets and `declarations` doesn't. An element with both classes would
// otherwise get them from the other class.
void resetInherited(std::u16string& declarations, std::u16string_view others) {
    forEachPart(others, u';', [&declarations](std::u16string_view other) {
        const std::u16string_view property = other.substr(0, other.find(u':') + 1);
        bool isOwn = false;
        forEachPart(declarations, u';',
                    [&](std::u16string_view own) { isOwn = isOwn || own.starts_with(property); });
        if (!isOwn) declarations.append(property).append(u"initial;");
    });
}

}  // namespace

// Returns the position of a property's declaration, or npos.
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
    const auto [known, isNew] = byLook_.try_emplace(std::u16string(look), looks_.size());
    if (isNew) looks_.push_back({known->first});
    styles_.push_back({known->second, static_cast<std::uint32_t>(place.size()), places_.size()});
    places_ += place;
    return static_cast<Style>(styles_.size() - 1);
}

// Returns the entry of a class, or the free entry where it has to be stored.
CssRules::Class& CssRules::find(std::uint32_t hash, std::u16string_view elementClass) {
    const std::size_t last = classes_.size() - 1;  // has all bits set, because the size is a power of two
    const auto isOther = [&](const Class& known) {
        return known.rules != none && (known.hash != hash || classAt(known.rules) != elementClass);
    };
    std::size_t at = hash & last;
    while (isOther(classes_[at])) at = (at + 1) & last;
    return classes_[at];
}

// Returns the position of a class's rules, or `none` if it is new.
CssRules::Position& CssRules::rulesOf(std::u16string_view elementClass) {
    if (classes_.size() < 2 * rules_.size()) {
        const auto before = std::exchange(classes_, std::vector<Class>(std::bit_ceil(4 * rules_.size())));
        for (const Class& known : before)
            if (known.rules != none) find(known.hash, classAt(known.rules)) = known;
    }
    const auto hash = static_cast<std::uint32_t>(std::hash<std::u16string_view>()(elementClass));
    Class& known = find(hash, elementClass);
    known.hash = hash;
    return known.rules;
}

std::u16string_view CssRules::add(std::u16string_view elementClass, Style style, Position position) {
    Position& known = rulesOf(elementClass);
    if (known == none) {
        known = position;
        put(u".", elementClass, style, position);
        return elementClass;
    }
    const Style first = rules_[known].style;
    if (lookOf(first) == lookOf(style) && placeOf(first) == placeOf(style)) return elementClass;
    std::u16string look(lookOf(style)), place(placeOf(style));
    resetInherited(look, lookOf(first));
    resetInherited(place, placeOf(first));
    auto [other, isFirst] = others_.try_emplace(look + u"|" + place);
    if (isFirst) {
        appendNumber(other->second = prefix_ + u"-", static_cast<std::int64_t>(others_.size()));
        // Repeating the class in the selector gives it precedence over the first class, regardless of the
        // order of the rules.
        put(u"." + other->second + u".", other->second, this->style(look, place), position);
    }
    return bothClasses_.assign(elementClass).append(u" ").append(other->second);
}

void CssRules::put(std::u16string_view sign, std::u16string_view name, Style style, Position position) {
    const std::size_t length = sign.size() + name.size();
    rules_[position] = {selectors_.size(), static_cast<std::uint32_t>(length), style};
    selectors_.append(sign).append(name);
    Look& look = looks_[styles_[style].look];
    length_ += 2 * length + styles_[style].placeLength + 5;
    if (look.first == none) length_ += look.declarations.size() + 4;
    (look.first == none ? look.first : rules_[look.last].next) = position;
    look.last = position;
}

void CssRules::addGridLine(std::u16string_view elementClass) {
    if (!gridLines_.empty()) gridLines_ += u',';
    gridLines_.append(u".").append(elementClass);
}

template <typename Selector, typename End>
void CssRules::forEach(const Selector& selector, const End& end) const {
    if (!gridLines_.empty()) {
        Declarations line;
        line.add(u"background-color", u"transparent")
            .add(u"border-style", u"groove")
            .add(u"border-width", u"1px");
        selector(gridLines_);
        end(line.add(u"width", u"1px").add(u"height", lineHeight_).text());
    }
    for (Position position = 0; position < rules_.size(); ++position) {
        const Style style = rules_[position].style;
        if (style == none) continue;
        const Look& look = looks_[styles_[style].look];
        if (look.first == position && !look.declarations.empty()) {
            for (Position each = position; each != none; each = rules_[each].next) selector(selectorOf(each));
            end(look.declarations);
        }
        if (styles_[style].placeLength == 0) continue;
        selector(selectorOf(position));
        end(placeOf(style));
    }
}

void CssRules::appendTo(std::u16string& text) const {
    const auto append = [&text](std::u16string_view selector) {
        if (std::ranges::all_of(selector, [](char16_t unit) { return unit < 0x80; }))
            text += selector;
        else
            appendCssText(text, selector);
        text += u',';
    };
    forEach(append, [&text](std::u16string_view declarations) {
        text.back() = u'{';
        text.append(declarations).append(u"}\r\n");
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
    bool isInRule = false;
    const auto addSelectors = [&](std::u16string_view selectors) {
        if (!std::exchange(isInRule, true)) out.open(u"rule");
        forEachPart(selectors, u',', [&](std::u16string_view selector) { element(u"selector", selector); });
    };
    const auto endRule = [&](std::u16string_view declarations) {
        out.open(u"declarations");
        forEachPart(declarations, u';', [&](std::u16string_view declaration) {
            const std::size_t colon = declaration.find(u':');
            element(declaration.substr(0, colon), declaration.substr(colon + 1));
        });
        out.close();
        out.close();
        isInRule = false;
    };
    forEach(addSelectors, endRule);
    out.close();
    return out.take();
}

CssRules::Looks CssRules::looks() const {
    Looks looks;
    for (const auto& [hash, position] : classes_) {
        if (position == none) continue;
        const Style style = rules_[position].style;
        std::u16string look(lookOf(style));
        looks.emplace(classAt(position),
                      std::hash<std::u16string>()(look.append(u"|").append(placeOf(style))));
    }
    for (const auto& [look, name] : others_) looks.emplace(name, std::hash<std::u16string>()(look));
    return looks;
}

}  // namespace rowvane
