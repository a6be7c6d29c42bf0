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
    Position reserve() {
        rules_.emplace_back();
        return rules_.size() - 1;
    }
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
    void appendTo(std::u16string& text) const;
    // What tells how each class looks, for those who ask whether another style sheet will do.
    using Looks = std::unordered_map<std::u16string, std::size_t>;
    Looks looks() const;

 private:
    static constexpr std::size_t none = -1;

    // At each position one for a look, which others may share, and one for a place.
    struct Rule {
        std::size_t look = none;
        std::size_t selector = 0, declarations = 0, end = 0;  // in the text of all places
    };
    struct Look {
        std::u16string declarations, selectors;
    };
    struct Known {
        std::size_t look;
        Position place;
    };
    std::u16string_view lookOf(const Known& known) const {
        return known.look == none ? std::u16string_view() : looks_[known.look].declarations;
    }
    std::u16string_view placeOf(Position) const;
    Known addRules(std::u16string_view selector, std::u16string_view look, std::u16string_view place,
                   Position);
    void addPlace(std::u16string_view selector, std::u16string_view declarations, Position);
    template <typename Use>
    void forEach(const Use&) const;

    const std::u16string prefix_;
    std::vector<Rule> rules_;
    std::vector<Look> looks_;
    std::u16string places_;
    std::unordered_map<std::u16string, std::size_t> byLook_;
    std::unordered_map<std::u16string, Known> classes_;
    std::unordered_map<std::u16string, std::u16string> others_;  // second classes by look and place
    std::u16string gridLines_, lineHeight_;
};

}  // namespace rowvane
