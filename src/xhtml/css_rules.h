#pragma once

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
    bool has(std::u16string_view property) const;
    // "left:0.250in;"
    std::u16string text() const;
    bool isEmpty() const { return all_.empty(); }

 private:
    std::vector<std::pair<std::u16string, std::u16string>> all_;
};

// The style sheet of a page and of the reports inside it. Elements that look the same share a rule, and each
// has one for its place.
class CssRules {
 public:
    // New classes begin with the prefix.
    explicit CssRules(std::u16string_view prefix);

    // Gives an element its look and its place. Answers its class: this one, with a second one where it has to
    // look other than an element that has the class already.
    std::u16string add(std::u16string_view elementClass, const Declarations& look,
                       const Declarations& place) {
        return add(elementClass, look, place, reserve());
    }
    // The same for an element whose rules stand before those of what is in it, though it is complete only
    // afterwards.
    using Position = std::size_t;
    Position reserve() { return positions_++; }
    std::u16string add(std::u16string_view elementClass, const Declarations& look, const Declarations& place,
                       Position);
    // A rule by itself, for a selector.
    void addRule(std::u16string_view selector, const Declarations& declarations);
    // The lines of a grid share a rule, which comes first: each by its class, all with this height.
    void addGridLine(std::u16string_view elementClass);
    void setGridLineHeight(std::u16string_view height) { lineHeight_ = height; }

    // As XML, for programs that change them: "Stylesheet" with a "rule" for each, which has a "selector" for
    // each class and "declarations" with an element for each property.
    std::u16string document() const;
    // Each rule on a line of its own.
    std::u16string text() const;
    // What tells how each class looks, for those who ask whether another style sheet will do.
    using Looks = std::unordered_map<std::u16string, std::size_t>;
    Looks looks() const;

 private:
    struct Rule {
        Position position;
        std::u16string selectors, declarations;
    };
    template <typename Use>
    void forEach(const Use&) const;

    struct Known {
        std::u16string look, place;
    };

    const std::u16string prefix_;
    Position positions_ = 0;
    std::vector<Rule> rules_;
    std::unordered_map<std::u16string, std::size_t> byLook_;
    std::unordered_map<std::u16string, Known> classes_;
    std::unordered_map<std::u16string, std::u16string> others_;  // second classes by look and place
    std::u16string gridLines_, lineHeight_;
};

}  // namespace rowvane
