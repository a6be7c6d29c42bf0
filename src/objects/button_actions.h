#pragma once

#include <cstdint>
#include <iterator>
#include <string_view>

namespace rowvane {

// An action of a button. Definitions refer to the actions by their numbers, from 1.
struct ButtonAction {
    // The condition for showing the button on a web page. `Fields` means that the page has fields that the
    // user can edit. A window also refuses these actions if the rows can't be changed.
    enum class Needs : std::uint8_t { Nothing, Fields, QueryMode, NetButtons };

    std::u16string_view name;     // on web pages, also of its picture there
    std::u16string_view meaning;  // as described by rowvane --reference
    Needs needs = Needs::Nothing;
    int picture = 0;  // the number of its picture in the resources of the library
};
inline constexpr ButtonAction buttonActions[] = {
    {u"Retrieve", u"retrieve in the background", ButtonAction::Needs::Nothing, 200},
    {u"Retrieve", u"retrieve", ButtonAction::Needs::Nothing, 200},
    {u"Cancel", u"cancel the retrieval", ButtonAction::Needs::NetButtons, 201},
    {u"PageNext", u"next page", ButtonAction::Needs::Nothing, 202},
    {u"PagePrior", u"prior page", ButtonAction::Needs::Nothing, 203},
    {u"PageFirst", u"first row", ButtonAction::Needs::Nothing, 204},
    {u"PageLast", u"last row", ButtonAction::Needs::Nothing, 205},
    {u"Sort", u"sort", ButtonAction::Needs::NetButtons, 206},
    {u"Filter", u"filter", ButtonAction::Needs::NetButtons, 207},
    {u"DeleteRow", u"delete row", ButtonAction::Needs::Fields, 208},
    {u"AppendRow", u"append row", ButtonAction::Needs::Fields, 209},
    {u"InsertRow", u"insert row", ButtonAction::Needs::Fields, 210},
    {u"Update", u"update", ButtonAction::Needs::Fields, 211},
    {u"SaveRowsAs", u"save as", ButtonAction::Needs::NetButtons, 212},
    {u"Print2", u"print", ButtonAction::Needs::NetButtons, 213},
    {u"Preview", u"print preview on or off", ButtonAction::Needs::NetButtons, 214},
    {u"Ruler", u"rulers of the preview on or off", ButtonAction::Needs::NetButtons, 215},
    {u"QueryModeOn", u"search criteria on or off", ButtonAction::Needs::QueryMode, 216},
    {u"QuerySortOn", u"sort order in the criteria on or off", ButtonAction::Needs::QueryMode, 217},
    {u"QueryClear", u"clear the criteria", ButtonAction::Needs::QueryMode, 218},
};

// Returns null if there is no action with this number.
constexpr const ButtonAction* buttonAction(int number) {
    return number >= 1 && number <= static_cast<int>(std::size(buttonActions)) ? &buttonActions[number - 1]
                                                                               : nullptr;
}

}  // namespace rowvane
