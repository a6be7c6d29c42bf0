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

// Writes columns as the inputs of a form. Each edit style has its own kind of input.
class FieldWriter {
 public:
    FieldWriter(RVInstance& instance, const PageSettings& settings, const PageNames& names)
        : instance_(instance), settings_(settings), names_(names) {}

    // Writes the input of a column for the evaluation row. Returns false if the page shows the text of the
    // column instead, such as a link that the user can't change.
    bool write(ElementWriter&, const RVColumnGob&, const CellContent&);
    // Returns whether the input of a column shows its text in several lines.
    bool hasLines(const RVColumnGob&, const CellContent&) const;
    // Writes a computed field that the browser can compute.
    void writeComputed(ElementWriter&, const RVComputeGob&, const CellContent&);

    // An entry of a list, or one of several radio buttons.
    struct Choice {
        std::u16string shown, value;
        bool isNull = false;
    };
    // Returns the choices of a column. They are only computed once for each page.
    const std::vector<Choice>& choices(const RVColumnGob&);
    // Converts a value that the definition lists to the form that values of the column have in the script.
    std::u16string valueOnPage(const RVColumnGob&, const std::u16string& code) const;
    // Returns whether the user can choose to have no value.
    bool offersNull(const RVColumnGob&);
    // Returns whether the choices are a report that opens below the field.
    bool opensReport(const RVColumnGob&) const;

 private:
    bool isTypedWithoutChoices(const RVColumnGob&) const;
    bool isText(const RVColumnGob&) const;
    bool isTall(const RVColumnGob&, const CellContent&) const;
    void writeText(ElementWriter&, const RVColumnGob&, const CellContent&);
    void writeList(ElementWriter&, const RVColumnGob&, const CellContent&, const std::vector<Choice>&,
                   bool showsOne);
    void preventChange(ElementWriter&) const;
    void writeRadioButtons(ElementWriter&, const RVColumnGob&);
    void writeCheckBox(ElementWriter&, const RVColumnGob&);

    // Adds the attributes that all inputs have: name, position in the tab order, appended attributes.
    void describe(ElementWriter&, const RVGob&, std::u16string_view name);
    void describe(ElementWriter&, const RVColumnGob&);
    void placeInTabOrder(ElementWriter&, const RVColumnGob&);

    RVInstance& instance_;
    const PageSettings& settings_;
    const PageNames& names_;
    std::unordered_map<const RVColumnGob*, std::vector<Choice>> choices_;
    bool isEditable_ = false;  // whether the user can change the present input
    bool isInLabel_ = false;   // whether the present input is in an element with its caption
};

// Returns whether the column is a check box or radio buttons. XHTML pages show these as inputs even if the
// user can't change them.
bool isChoice(const RVColumnGob&);

}  // namespace rowvane
