#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

#include "core/attributes/expr_root.h"
#include "core/definition/syntax_context.h"
#include "core/types.h"

// One row tells everything about one attribute of a class: its keyword, where its value lives, how the value
// is written in statements, answered and changed, what a change sets off. The functions below read these rows
// for all objects, bands, the report header and the export settings alike; a class adds only what is special
// to it.

namespace rowvane {

// Where a value lives. Small enumerations count as numbers of one byte.
using FieldPointer = std::variant<std::monostate, RVAttribute*, std::int32_t*, std::uint32_t*, std::uint8_t*,
                                  bool*, std::u16string*>;
using FieldAccess = FieldPointer (*)(void* object);

// What a function of the object answers: `at<RVGroup, &headerHeight>()`. Mostly a member is enough, see
// below.
template <typename Class, auto access>
constexpr FieldAccess at() {
    return [](void* object) -> FieldPointer {
        auto& value = std::invoke(access, *static_cast<Class*>(object));
        using Value = std::remove_reference_t<decltype(value)>;
        if constexpr (std::is_enum_v<Value>) {
            static_assert(sizeof(Value) == 1);
            return reinterpret_cast<std::uint8_t*>(&value);
        } else {
            return &value;
        }
    };
}
template <typename>
struct MemberOf;
template <typename Class, typename Value>
struct MemberOf<Value Class::*> {
    using type = Class;
};
template <typename Class, auto member, auto... inner>
constexpr auto& memberOf(Class& object) {
    return ((object.*member).*....*inner);
}
// `at<&RVTextGob::text>()`, or `at<&RVTextGob::font, &Font::face>()` for a member of a member.
template <auto member, auto... inner>
constexpr FieldAccess at() {
    using Class = typename MemberOf<decltype(member)>::type;
    return at<Class, memberOf<Class, member, inner...>>();
}

// How a value looks in statements and answers.
enum class Form : std::uint8_t {
    Expression,  // x="10", or with an expression x="10~t if(a > 1, 10, 20)"
    Integer,     // height=20
    ZeroOne,     // moveable=1
    YesNo,       // slideleft=yes
    String,      // text="…", never an expression
    Word,        // name=total
    Choice,      // one word of a list
};

struct Choice {
    const char16_t* word;
    std::int32_t value;  // the first word of a value is the one that is written
};

// When an attribute stands in a written statement. A text or an expression is set when there is one, a number
// when it differs from the default.
enum class Written : std::uint8_t { Never, WhenSet, Always };

struct Attribute;

// What an odd attribute does its own way; null means as the form says.
struct AttributeHooks {
    bool (*read)(RVSyntaxContext&, void* object, const Attribute&) = nullptr;
    Answer (*describe)(RVDescribeContext&, void* object, const Attribute&) = nullptr;
    Answer (*modify)(RVSyntaxContext&, void* object, const Attribute&) = nullptr;
    void (*write)(RVDescribeContext&, void* object, const Attribute&) = nullptr;
    // Calls `visit` for every expression of a value that holds several.
    void (*expressions)(void* object, const std::function<void(RVAttribute&)>& visit) = nullptr;
};

struct Attribute {
    const char16_t* name;  // as it is written; found in any case
    FieldAccess field = nullptr;
    Form form = Form::Expression;
    RootKind kind = RootKind::Measure;  // of an expression
    Axis axis = Axis::None;

    // Numbers outside are refused.
    std::int32_t least = INT32_MIN;
    std::int32_t most = INT32_MAX;
    std::int32_t fallback = 0;  // the default, which the object's member starts with
    bool keepsOnBadNumber =
        false;  // a Modify with no number, or one out of range, changes nothing and succeeds
    std::span<const Choice> choices = {};

    const char16_t* absent = u"?";  // what Describe answers without a value
    bool answersEscaped = false;    // a text is answered as it would stand in a statement
    bool answersOneZero = false;    // a yes or no
    Written written = Written::WhenSet;
    bool (*writtenIf)(const void* holder) = nullptr;  // written only while this holds
    Effect effects = Effect::None;

    bool inStatement = true;                        // false: only Describe and Modify know it
    bool inDescribe = true;                         // false: nobody can ask for it
    bool inModify = true;                           // false: fixed once the definition is compiled
    bool (*fixedIf)(const void* holder) = nullptr;  // and while this holds
    bool listed = true;                             // named in the answer to "attributes"
    Whose whose = Whose::Report;                    // of a property of the report

    const AttributeHooks* hooks = nullptr;
};

// The rows of a class, together with those of the parts that it shares with other classes (font, background,
// …). The order of the rows is the order in which they are written. A row of the class takes the place of one
// with its name in a part before it.
class AttributeTable {
 public:
    // Rows of a shared table, which apply to a base or one member of the class.
    struct Part {
        const AttributeTable& table;
        void* (*member)(void* object);
    };
    using Section = std::variant<std::span<const Attribute>, Part>;

    // Where its names stand among those of a class that takes it in.
    enum class Listed : std::uint8_t { WithTheOthers, Behind };

    AttributeTable(std::initializer_list<Section> sections, Listed = Listed::WithTheOthers);

    struct Entry {
        const Attribute* attribute = nullptr;
        std::vector<void* (*)(void*)> path;  // from the object to the one that holds the field
        Listed listed = Listed::WithTheOthers;

        void* holder(void* object) const {
            for (auto step : path) object = step(object);
            return object;
        }
    };

    // In any case; null when the class has no such attribute.
    const Entry* find(std::u16string_view name) const;
    const std::vector<Entry>& entries() const { return entries_; }
    // The listed names in alphabetical order, each with the prefix, separated by tabs.
    std::u16string listedNames(std::u16string_view prefix = {}) const;

 private:
    std::vector<Entry> entries_;         // in written order
    std::vector<std::uint16_t> byName_;  // sorted for find
};

template <typename Class, auto member>
constexpr auto memberPart() {
    return [](void* object) -> void* { return &(static_cast<Class*>(object)->*member); };
}
template <auto member>
constexpr auto memberPart() {
    return memberPart<typename MemberOf<decltype(member)>::type, member>();
}
template <typename Class, typename Base>
constexpr auto basePart() {
    return [](void* object) -> void* { return static_cast<Base*>(static_cast<Class*>(object)); };
}

// Reads `keyword = value …` up to the closing parenthesis, which stays. False on the first fault; what was
// read before it stays applied.
bool readAttributes(RVSyntaxContext&, const AttributeTable&, void* object);
// Reads "= value" behind a keyword, for which there may be no entry. False notes the reason.
bool readAttribute(RVSyntaxContext&, std::u16string_view keyword, const AttributeTable::Entry*, void* object);
// Whether the object has a value of its own for an attribute of this name.
bool hasAttribute(const AttributeTable&, void* object, std::u16string_view name);

Answer describeAttribute(RVDescribeContext&, const AttributeTable&, void* object, std::u16string_view name);
Answer modifyAttribute(RVSyntaxContext&, const AttributeTable&, void* object, std::u16string_view name);
// Each attribute followed by a blank.
void writeAttributes(RVDescribeContext&, const AttributeTable&, void* object);

// Calls `visit` for every expression attribute that is set, so that it can be recompiled, searched or
// replaced.
void forEachExpression(const AttributeTable&, void* object,
                       const std::function<void(RVAttribute&, const Attribute&)>& visit);

}  // namespace rowvane
