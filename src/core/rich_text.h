#pragma once

#include <string>

#include "core/attributes/attribute_table.h"
#include "core/attributes/settings_object.h"
#include "core/notify_word.h"
#include "core/owned.h"
#include "core/types.h"

namespace rowvane {

class ProgramEditor;   // richtext/program_editor.h
class ReportDocument;  // richtext/report_document.h

// The document of a report in the rich-text style: the texts of its bands, and how people see and edit them.
// Its attributes stand in the statement "rowvane(…)" and are asked for as "rowvane.richtext.toolbar".
class RVRichTextSettings : public RVSettings {
 public:
    std::u16string_view keyword() const override { return u"richtext"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    // The bands' texts; the attributes are written with those of the report.
    void writeSyntax(RVDescribeContext&) override;

    // Null for a band that has none.
    std::u16string* text(RVBandKind);

    std::u16string detail, header, footer, initialFile;
    RVColor backColor = windowColor, inputFieldBackColor = windowColor;
    bool headerFooter = true, popMenu = true, wordWrap = true;
    bool inputFieldNamesVisible = false, inputFieldsVisible = false, pictureFrame = false;
    bool tabsVisible = false, returnsVisible = false, spacesVisible = false, controlCharsVisible = false;
    Owned<ReportDocument> made;             // the texts as they were read and shown last
    std::shared_ptr<ProgramEditor> editor;  // that shows them in the window
    bool isShownByLibrary = false;          // without one
    NotifyWords eventWords;                 // that the editor has set for the event of which it tells next
    bool tabBar = false, rulerBar = false, toolBar = false, statusBar = false, displayOnly = false;
};

RVRichTextSettings& richTextOf(RVInstance&);

}  // namespace rowvane
