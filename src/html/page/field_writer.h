#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace rowvane {

class ElementWriter;
class PageNames;
class RVColumnGob;
class RVComputeGob;
class RVGob;
class RVInstance;
struct CellContent;
struct PageSettings;

// Columns as the inputs of a form: one for each edit style.
class FieldWriter {
 public:
    FieldWriter(RVInstance& instance, const PageSettings& settings, const PageNames& names)
        : instance_(instance), settings_(settings), names_(names) {}

    // False for a column that shows its text on the evaluation row, as one with a link does that nobody may
    // change.
    bool write(ElementWriter&, const RVColumnGob&, const CellContent&);
    // A value that the browser computes again.
    void writeComputed(ElementWriter&, const RVComputeGob&, const CellContent&);

    // What people choose from; computed once for a page.
    struct Choice {
        std::u16string shown, value;
        bool isNull = false;
    };
    const std::vector<Choice>& choices(const RVColumnGob&);
    // A value that the definition lists, in the form in which the script has those of the column.
    std::u16string valueOnPage(const RVColumnGob&, const std::u16string& code) const;
    // Whether people can choose to have no value.
    bool offersNull(const RVColumnGob&);
    // Whether its list is a report that opens below the field.
    bool opensReport(const RVColumnGob&) const;

 private:
    void writeText(ElementWriter&, const RVColumnGob&, const CellContent&);
    void writeList(ElementWriter&, const RVColumnGob&, const CellContent&, const std::vector<Choice>&,
                   bool showsOne);
    void closeChoice(ElementWriter&) const;
    void writeRadioButtons(ElementWriter&, const RVColumnGob&);
    void writeCheckBox(ElementWriter&, const RVColumnGob&);

    // What all have in common: name, place in the tab order, appended attributes.
    void describe(ElementWriter&, const RVGob&, std::u16string_view name);
    void describe(ElementWriter&, const RVColumnGob&);
    void placeInTabOrder(ElementWriter&, const RVColumnGob&);

    RVInstance& instance_;
    const PageSettings& settings_;
    const PageNames& names_;
    std::unordered_map<const RVColumnGob*, std::vector<Choice>> choices_;
    bool isOpen_ = false;     // whether people may change the present one
    bool isInLabel_ = false;  // whether it stands beside its caption
};

// A check box or radio buttons. Pages in XML show them as such also where nobody changes them.
bool isChoice(const RVColumnGob&);
// Whether people may change a column of a page on the evaluation row.
bool isOpenField(const RVInstance&, const RVColumnGob&);

}  // namespace rowvane
