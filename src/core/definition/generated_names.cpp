#include "core/definition/generated_names.h"

#include "platform/text/message_format.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr std::size_t longestName = 390;

std::u16string numbered(const char16_t* form, std::u16string_view name, int number) {
    return name.empty() ? formatText(form, {number}) : std::u16string(name);
}

std::u16string variantName(std::u16string name, const NameVariant& variant) {
    if (variant.forText) name += u"_t";
    if (variant.copies != 1 && variant.copy >= 0) name += formatText(u"_%d", {variant.copy + 1});
    return rvCleanIdentifier(name);
}

}  // namespace

std::u16string rvCleanIdentifier(std::u16string_view text) {
    std::u16string name(text.substr(0, longestName));
    if (!name.empty() && !isLetter(name[0])) name[0] = u'c';
    if (equalCaseBlind(name, u"column")) name += u"_c";
    for (char16_t& unit : name)
        if (!isLetterOrDigit(unit) && unit != u'$') unit = u'_';
    return toLower(name);
}

std::u16string generateXTableName(std::u16string_view name, int number, const NameVariant& variant) {
    return variantName(numbered(u"column_%.4d", name, number), variant);
}

std::u16string generateTableName(const GeneratedColumn& column, int tables, int number,
                                 const NameVariant& variant) {
    if (column.computed && !column.keepsName)
        return variantName(numbered(u"compute_%.4d", {}, number), variant);
    if (column.name.empty()) return generateXTableName({}, number, variant);
    std::u16string name;
    if (tables > 1 && !column.table.empty()) name.append(column.table).append(u"_");
    // A period at the end doesn't separate table and column, as in "Customer No."
    const std::size_t point = column.name.substr(0, column.name.size() - 1).rfind(u'.');
    return variantName(name.append(column.name.substr(point + 1)), variant);
}

std::u16string rvMakeUniqueName(std::u16string_view name,
                                const std::function<bool(const std::u16string&)>& isTaken, bool forText) {
    name = name.substr(0, longestName);
    for (int number = 1;;) {
        std::u16string candidate = formatText(forText ? u"%s_%d_t" : u"%s_%d", {name, number++});
        if (candidate.size() > longestName) {
            name.remove_suffix(1);
            number = 1;
        } else if (!isTaken(candidate)) {
            return toLower(candidate);
        }
    }
}

std::u16string rvFreeName(std::u16string name, std::set<std::u16string>& taken) {
    const auto isTaken = [&](const std::u16string& other) { return taken.contains(other); };
    if (isTaken(name)) name = rvMakeUniqueName(name, isTaken);
    taken.insert(name);
    return name;
}

}  // namespace rowvane
