#pragma once

#include <cstdint>
#include <iterator>
#include <string_view>

namespace rowvane {

// What buttons do. Definitions have the actions as numbers, from 1 in this order.
struct ButtonAction {
    // What a page has to have before the button stands there. Where nothing may be changed, a window refuses
    // those that need fields.
    enum class Needs : std::uint8_t { Nothing, Fields, QueryMode, NetButtons };

    std::u16string_view name;  // on pages, and of its picture there
    Needs needs = Needs::Nothing;
    int picture = 0;  // among those of the library
};
inline constexpr ButtonAction buttonActions[] = {
    {u"Retrieve", ButtonAction::Needs::Nothing, 200},
    {u"Retrieve", ButtonAction::Needs::Nothing, 200},
    {u"Cancel", ButtonAction::Needs::NetButtons, 201},
    {u"PageNext", ButtonAction::Needs::Nothing, 202},
    {u"PagePrior", ButtonAction::Needs::Nothing, 203},
    {u"PageFirst", ButtonAction::Needs::Nothing, 204},
    {u"PageLast", ButtonAction::Needs::Nothing, 205},
    {u"Sort", ButtonAction::Needs::NetButtons, 206},
    {u"Filter", ButtonAction::Needs::NetButtons, 207},
    {u"DeleteRow", ButtonAction::Needs::Fields, 208},
    {u"AppendRow", ButtonAction::Needs::Fields, 209},
    {u"InsertRow", ButtonAction::Needs::Fields, 210},
    {u"Update", ButtonAction::Needs::Fields, 211},
    {u"SaveRowsAs", ButtonAction::Needs::NetButtons, 212},
    {u"Print2", ButtonAction::Needs::NetButtons, 213},
    {u"Preview", ButtonAction::Needs::NetButtons, 214},
    {u"Ruler", ButtonAction::Needs::NetButtons, 215},
    {u"QueryModeOn", ButtonAction::Needs::QueryMode, 216},
    {u"QuerySortOn", ButtonAction::Needs::QueryMode, 217},
    {u"QueryClear", ButtonAction::Needs::QueryMode, 218},
};

// Null for a number without an action.
constexpr const ButtonAction* buttonAction(int number) {
    return number >= 1 && number <= static_cast<int>(std::size(buttonActions)) ? &buttonActions[number - 1]
                                                                               : nullptr;
}

}  // namespace rowvane
