#pragma once

#include <memory>
#include <optional>

#include "platform/draw/canvas.h"
#include "platform/window/window.h"
#include "rowvane/rich_text.h"

namespace rowvane {

class RVInstance;

// The editor that a program brings for the windows of reports in the rich-text style.
class ProgramEditor {
 public:
    // For the controls that are shown from now on. False without the functions that it can't do without.
    static bool use(const RVRichTextEditor*);
    // The editor of a control, made when it is asked for first; null when the library shows the document
    // itself.
    static std::shared_ptr<ProgramEditor> of(RVInstance&);

    ProgramEditor(RVRichTextEditor functions, void* editor) : functions_(functions), editor_(editor) {}
    ~ProgramEditor() { functions_.destroy(editor_); }
    ProgramEditor(const ProgramEditor&) = delete;
    ProgramEditor& operator=(const ProgramEditor&) = delete;

    // False when the library has to do it. The program may end the control meanwhile: InstanceDestroyed.
    bool paint(RVInstance&, Canvas&, const Rect& area);
    std::optional<LResult> handle(RVInstance&, unsigned message, WParam, LParam);
    void update(RVInstance&);

 private:
    RVRichTextEditor functions_;
    void* editor_;
};

}  // namespace rowvane
