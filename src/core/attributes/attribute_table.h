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

// Each class lists its attributes in a table. A row describes one attribute: its name, the member that stores
// its value, the form of the value in statements, and the effects of a change. The functions at the end of
// this file use these tables to read, describe, modify and write all objects, bands, settings and the report
// itself. A class only needs code for attributes that are unusual.

namespace rowvane {

// A pointer to the member that stores a value. Enumerations of one byte are treated as numbers.
using FieldPointer = std::variant<std::monostate, RVAttribute*, std::int32_t*, std::uint32_t*, std::uint8_t*,
                                  bool*, std::u16string*>;
using FieldAccess = FieldPointer (*)(void* object);

// Accesses a value through a function of the object, such as `at<RVGroup, &headerHeight>()`. For members, use
// the function below.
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
// Accesses a member, such as `at<&RVTextGob::text>()`, or a member of a member, such as `at<&RVTextGob::font,
// &Font::face>()`.
template <auto member, auto... inner>
constexpr FieldAccess at() {
    using Class = typename MemberOf<decltype(member)>::type;
    return at<Class, memberOf<Class, member, inner...>>();
}

// The form of a value in statements and descriptions.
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
    std::int32_t value;  // if several words have the same value, the first one is written
};

// Specifies when an attribute is written in statements. WhenSet: if the text isn't empty, if the expression
// exists, or if the number differs from the default.
enum class Written : std::uint8_t { Never, WhenSet, Always };

struct Attribute;

// Functions that replace the standard behavior for unusual attributes. Null means the standard behavior.
struct AttributeHooks {
    bool (*read)(RVSyntaxContext&, void* object, const Attribute&) = nullptr;
    Answer (*describe)(RVDescribeContext&, void* object, const Attribute&) = nullptr;
    Answer (*modify)(RVSyntaxContext&, void* object, const Attribute&) = nullptr;
    void (*write)(RVDescribeContext&, void* object, const Attribute&) = nullptr;
    // Calls `visit` for each expression, if the value contains several.
    void (*expressions)(void* object, const std::function<void(RVAttribute&)>& visit) = nullptr;
};

struct Attribute {
    const char16_t* name;  // in any case; written as it is here
    FieldAccess field = nullptr;
    Form form = Form::Expression;
    RootKind kind = RootKind::Measure;  // the type of an expression
    Axis axis = Axis::None;

    // Numbers outside this range are refused.
    std::int32_t least = INT32_MIN;
    std::int32_t most = INT32_MAX;
    std::int32_t fallback = 0;  // the default, equal to the initial value of the member
    // Modify ignores a missing or invalid number, and succeeds.
    bool keepsOnBadNumber = false;
    std::span<const Choice> choices = {};

    const char16_t* absent = u"?";  // the result of Describe if there is no value
    bool answersEscaped = false;    // Describe returns strings as they are written in statements
    bool answersOneZero = false;    // Describe returns 1 or 0, not yes or no
    Written written = Written::WhenSet;
    bool (*writtenIf)(const void* holder) = nullptr;  // written only if this returns true
    Effect effects = Effect::None;

    bool inStatement = true;  // false: only for Describe and Modify
    bool inDescribe = true;   // false: Describe fails
    bool inModify = true;     // false: can't be changed after the definition was compiled
    bool (*fixedIf)(const void* holder) = nullptr;  // can't be changed either if this returns true
    bool listed = true;                             // included in the property "attributes"
    Whose whose = Whose::Report;                    // for properties of a crosstab

    const AttributeHooks* hooks = nullptr;
};

// The attributes of a class, including those that it shares with other classes, such as font and background.
// They are written in the order of the table. A row of the class replaces an earlier row with the same name
// in a shared table.
class AttributeTable {
 public:
    // A shared table. Its rows apply to a base class, or to one member of the class.
    struct Part {
        const AttributeTable& table;
        void* (*member)(void* object);
    };
    using Section = std::variant<std::span<const Attribute>, Part>;

    // Specifies where listedNames() returns the names of this table if another table includes it: sorted
    // among the other names, or after them.
    enum class Listed : std::uint8_t { WithTheOthers, Behind };

    AttributeTable(std::initializer_list<Section> sections, Listed = Listed::WithTheOthers);

    struct Entry {
        const Attribute* attribute = nullptr;
        std::vector<void* (*)(void*)> path;  // from the object to the part that contains the field
        Listed listed = Listed::WithTheOthers;

        void* holder(void* object) const {
            for (auto step : path) object = step(object);
            return object;
        }
    };

    // Ignores case. Returns null if the class has no such attribute.
    const Entry* find(std::u16string_view name) const;
    const std::vector<Entry>& entries() const { return entries_; }
    // Returns the names of the listed attributes in alphabetical order, each with the prefix, separated by
    // tabs.
    std::u16string listedNames(std::u16string_view prefix = {}) const;

 private:
    std::vector<Entry> entries_;         // in the order in which they are written
    std::vector<std::uint16_t> byName_;  // indexes into `entries_`, sorted by name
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

// Reads `keyword = value …` up to the closing parenthesis, which isn't consumed. Returns false at the first
// error. The values before it remain set.
bool readAttributes(RVSyntaxContext&, const AttributeTable&, void* object);
// Reads "= value" after a keyword. If the value is invalid or the entry is null, stores an error in the
// context and returns false.
bool readAttribute(RVSyntaxContext&, std::u16string_view keyword, const AttributeTable::Entry*, void* object);
// Returns true if the attribute exists and is set for this object.
bool hasAttribute(const AttributeTable&, void* object, std::u16string_view name);

Answer describeAttribute(RVDescribeContext&, const AttributeTable&, void* object, std::u16string_view name);
Answer modifyAttribute(RVSyntaxContext&, const AttributeTable&, void* object, std::u16string_view name);
// Writes all attributes, each followed by a space.
void writeAttributes(RVDescribeContext&, const AttributeTable&, void* object);

// Calls `visit` for each attribute that contains an expression. `visit` can replace the expression.
void forEachExpression(const AttributeTable&, void* object,
                       const std::function<void(RVAttribute&, const Attribute&)>& visit);

}  // namespace rowvane
