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

// The settings of a report in the rich-text style, and the texts of its bands. The attributes are part of the
// statement "rowvane(…)" and have names such as "rowvane.richtext.toolbar".
class RVRichTextSettings : public RVSettings {
 public:
    std::u16string_view keyword() const override { return u"richtext"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    // Writes the texts of the bands. The attributes are written with those of the report.
    void writeSyntax(RVDescribeContext&) override;

    // Returns null if the band has no text.
    std::u16string* text(RVBandKind);

    std::u16string detail, header, footer, initialFile;
    RVColor backColor = windowColor, inputFieldBackColor = windowColor;
    bool headerFooter = true, popMenu = true, wordWrap = true;
    bool inputFieldNamesVisible = false, inputFieldsVisible = false, pictureFrame = false;
    bool tabsVisible = false, returnsVisible = false, spacesVisible = false, controlCharsVisible = false;
    Owned<ReportDocument> made;             // the parsed texts and their layout
    std::shared_ptr<ProgramEditor> editor;  // the editor of the host program, in the window
    bool isShownByLibrary = false;          // there is no such editor
    NotifyWords eventWords;  // parameters that the editor has set for the next event that it sends
    bool tabBar = false, rulerBar = false, toolBar = false, statusBar = false, displayOnly = false;
};

RVRichTextSettings& richTextOf(RVInstance&);

}  // namespace rowvane
