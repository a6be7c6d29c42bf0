#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace rowvane {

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
 public:
    // New classes begin with the prefix.
    explicit CssRules(std::u16string_view prefix);

    // How an element looks and where it stands. As many elements may have it as are alike.
    using Style = std::uint32_t;
    Style style(std::u16string_view look, std::u16string_view place);

    // The rules of an element stand before those of what is in it, though it is complete only afterwards.
    using Position = std::uint32_t;
    Position reserve() {
        rules_.emplace_back();
        return static_cast<Position>(rules_.size() - 1);
    }
    // Gives an element its style. Answers its class: this one, with a second one where it has to look other
    // than an element that has the class already. The answer holds until the next call.
    std::u16string_view add(std::u16string_view elementClass, Style, Position);
    // A rule by itself, for a selector.
    void addRule(std::u16string_view selector, Style style) { put({}, selector, style, reserve()); }
    // The lines of a grid share a rule, which comes first: each by its class, all with this height.
    void addGridLine(std::u16string_view elementClass);
    void setGridLineHeight(std::u16string_view height) { lineHeight_ = height; }

    // As XML, for programs that change them: "Stylesheet" with a "rule" for each, which has a "selector" for
    // each class and "declarations" with an element for each property.
    std::u16string document() const;
    // Each rule on a line of its own.
    void appendTo(std::u16string& text) const;
    // How long that is, or a little less.
    std::size_t length() const { return length_; }
    // What tells how each class looks, for those who ask whether another style sheet will do.
    using Looks = std::unordered_map<std::u16string, std::size_t>;
    Looks looks() const;

 private:
    static constexpr std::uint32_t none = -1;

    // There may be very many of them. At each position stand a rule for a look, which others may share, and
    // one for a place.
    struct Rule {
        std::size_t selector = 0;  // in the text of all selectors
        std::uint32_t selectorLength = 0;
        Style style = none;
        Position next = none;  // that has the same look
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
        std::size_t place;  // in the text of all places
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
    // For each rule its selectors, one by one, and then what it says.
    template <typename Selector, typename End>
    void forEach(const Selector&, const End&) const;

    const std::u16string prefix_;
    std::vector<Rule> rules_;
    std::vector<LookAndPlace> styles_;
    std::u16string selectors_, places_;
    std::vector<Look> looks_;
    std::unordered_map<std::u16string, std::uint32_t> byLook_;
    std::vector<Class> classes_;  // each where its hash says, or behind that when another one is there
    std::unordered_map<std::u16string, std::u16string> others_;  // second classes by look and place
    std::u16string bothClasses_;
    std::size_t length_ = 0;
    std::u16string gridLines_, lineHeight_;
};

}  // namespace rowvane
