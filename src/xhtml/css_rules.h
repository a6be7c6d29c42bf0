#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace rowvane {

// Plain ASCII, whatever the encoding of the page or file, and nothing that XML reads; nor what is special
// where the text stands.
void appendCssText(std::u16string& out, std::u16string_view text, std::u16string_view special = {});

// What a rule says, property by property in the order in which it is written.
class Declarations {
 public:
    // Nothing is added for an empty value.
    Declarations& add(std::u16string_view property, std::u16string_view value);
    // In place of what was said before; an empty value takes that away.
    void change(std::u16string_view property, std::u16string_view value);
    bool has(std::u16string_view property) const { return find(property) != text_.npos; }
    // "left:0.250in;"
    const std::u16string& text() const { return text_; }
    bool isEmpty() const { return text_.empty(); }

 private:
    std::size_t find(std::u16string_view property) const;

    std::u16string text_;
};

// The style sheet of a page and of the reports inside it. Elements that look the same share a rule, and each
// has one for its place.
class CssRules {
    static constexpr std::size_t none = -1;

 public:
    // New classes begin with the prefix.
    explicit CssRules(std::u16string_view prefix);

    // How an element looks and where it stands. As many elements may have it as are alike.
    struct Style {
        std::size_t look = none;
        std::size_t place = 0, placeLength = 0;
    };
    Style style(std::u16string_view look, std::u16string_view place);

    // The rules of an element stand before those of what is in it, though it is complete only afterwards.
    using Position = std::size_t;
    Position reserve() {
        rules_.emplace_back();
        return rules_.size() - 1;
    }
    // Gives an element its style. Answers its class: this one, with a second one where it has to look other
    // than an element that has the class already. The answer holds until the next call.
    std::u16string_view add(std::u16string_view elementClass, const Style&, Position);
    // A rule by itself, for a selector. It has only the place of the style.
    void addRule(std::u16string_view selector, const Style&);
    void addRule(std::u16string_view selector, const Declarations& declarations) {
        addRule(selector, style({}, declarations.text()));
    }
    // The lines of a grid share a rule, which comes first: each by its class, all with this height.
    void addGridLine(std::u16string_view elementClass);
    void setGridLineHeight(std::u16string_view height) { lineHeight_ = height; }

    // As XML, for programs that change them: "Stylesheet" with a "rule" for each, which has a "selector" for
    // each class and "declarations" with an element for each property.
    std::u16string document() const;
    // Each rule on a line of its own.
    void appendTo(std::u16string& text) const;
    // What tells how each class looks, for those who ask whether another style sheet will do.
    using Looks = std::unordered_map<std::u16string, std::size_t>;
    Looks looks() const;

 private:
    // At each position one for a look, which others may share, and one for a place.
    struct Rule {
        std::size_t selector = 0, selectorLength = 0;
        Style style;
        Position next = none;  // that has the same look
    };
    struct Look {
        std::u16string_view declarations;
        Position first = none, last = none;
    };
    std::u16string_view selectorOf(const Rule& rule) const {
        return std::u16string_view(selectors_).substr(rule.selector, rule.selectorLength);
    }
    std::u16string_view lookOf(const Style& style) const {
        return style.look == none ? std::u16string_view() : looks_[style.look].declarations;
    }
    std::u16string_view placeOf(const Style& style) const {
        return std::u16string_view(places_).substr(style.place, style.placeLength);
    }
    std::u16string_view classAt(Position position) const { return selectorOf(rules_[position]).substr(1); }
    Position& positionOf(std::u16string_view elementClass);
    void put(std::u16string_view sign, std::u16string_view name, const Style&, Position);
    template <typename Use>
    void forEach(const Use&) const;

    const std::u16string prefix_;
    std::vector<Rule> rules_;
    std::u16string selectors_, places_;
    std::vector<Look> looks_;
    std::unordered_map<std::u16string, std::size_t> byLook_;
    std::vector<Position> classes_;  // by the hash of the name, or behind that when another is there
    std::unordered_map<std::u16string, std::u16string> others_;  // second classes by look and place
    std::u16string bothClasses_;
    std::u16string gridLines_, lineHeight_;
};

}  // namespace rowvane
