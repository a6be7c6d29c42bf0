#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace rowvane {

// The declarations of a CSS rule, in the order in which they are written.
class Declarations {
 public:
    // Appends a declaration. Does nothing if the value is empty.
    Declarations& add(std::u16string_view property, std::u16string_view value);
    // Replaces the value of a property, or removes the property if the value is empty.
    void change(std::u16string_view property, std::u16string_view value);
    bool has(std::u16string_view property) const { return find(property) != text_.npos; }
    // Returns the CSS text, such as "left:0.250in;".
    const std::u16string& text() const { return text_; }
    bool isEmpty() const { return text_.empty(); }

 private:
    std::size_t find(std::u16string_view property) const;

    std::u16string text_;
};

// The style sheet of a page and its nested reports. Elements with the same appearance share a rule, and each
// has another one for its position.
class CssRules {
 public:
    // The names of generated classes begin with `prefix`.
    explicit CssRules(std::u16string_view prefix);

    // The appearance and the position of an element. Several elements can have the same style.
    using Style = std::uint32_t;
    Style style(std::u16string_view look, std::u16string_view place);

    // The position of a rule in the style sheet. Call reserve before the inner elements are written, because
    // their rules follow that of the outer element, whose style is only known later.
    using Position = std::uint32_t;
    Position reserve() {
        rules_.emplace_back();
        return static_cast<Position>(rules_.size() - 1);
    }
    // Assigns a style to an element. Returns the value for its class attribute. If another element with this
    // class has a different style, a second class is added. The result is valid until the next call.
    std::u16string_view add(std::u16string_view elementClass, Style, Position);
    // Adds a rule for any selector.
    void addRule(std::u16string_view selector, Style style) { put({}, selector, style, reserve()); }
    // The grid lines share a rule, which is written first. These functions add the class of a line, and set
    // the height of all lines.
    void addGridLine(std::u16string_view elementClass);
    void setGridLineHeight(std::u16string_view height) { lineHeight_ = height; }

    // Returns the rules as XML, so that a host program can change them. The element "Stylesheet" has a "rule"
    // for each rule. It contains a "selector" for each class, and "declarations" with an element for each
    // property.
    std::u16string document() const;
    // Appends the rules as CSS, one on each line.
    void appendTo(std::u16string& text) const;
    // Returns the approximate length of the CSS text.
    std::size_t length() const { return length_; }
    // The hash of each class's declarations, to find out whether another style sheet has the same classes.
    using Looks = std::unordered_map<std::u16string, std::size_t>;
    Looks looks() const;

 private:
    static constexpr std::uint32_t none = -1;

    // Rules are stored compactly, because there can be very many. Each position has a rule for the
    // appearance, which other elements can share, and one for the position of the element.
    struct Rule {
        std::size_t selector = 0;  // in `selectors_`
        std::uint32_t selectorLength = 0;
        Style style = none;
        Position next = none;  // the next rule with the same appearance
    };
    struct Look {
        std::u16string_view declarations;
        Position first = none, last = none;
    };
    struct Class {
        std::uint32_t hash = 0;  // of its name
        Position rules = none;
    };
    struct LookAndPlace {
        std::uint32_t look, placeLength;
        std::size_t place;  // in `places_`
    };
    std::u16string_view selectorOf(Position position) const {
        const Rule& rule = rules_[position];
        return std::u16string_view(selectors_).substr(rule.selector, rule.selectorLength);
    }
    std::u16string_view lookOf(Style style) const { return looks_[styles_[style].look].declarations; }
    std::u16string_view placeOf(Style style) const {
        return std::u16string_view(places_).substr(styles_[style].place, styles_[style].placeLength);
    }
    std::u16string_view classAt(Position position) const { return selectorOf(position).substr(1); }
    Class& find(std::uint32_t hash, std::u16string_view elementClass);
    Position& rulesOf(std::u16string_view elementClass);
    void put(std::u16string_view sign, std::u16string_view name, Style, Position);
    // For each rule, calls `selector` with each of its selectors, and then `end` with its declarations.
    template <typename Selector, typename End>
    void forEach(const Selector&, const End&) const;

    const std::u16string prefix_;
    std::vector<Rule> rules_;
    std::vector<LookAndPlace> styles_;
    std::u16string selectors_, places_;
    std::vector<Look> looks_;
    std::unordered_map<std::u16string, std::uint32_t> byLook_;
    std::vector<Class> classes_;                                 // a hash table with linear probing
    std::unordered_map<std::u16string, std::u16string> others_;  // additional classes, by their declarations
    std::u16string bothClasses_;
    std::size_t length_ = 0;
    std::u16string gridLines_, lineHeight_;
};

}  // namespace rowvane
