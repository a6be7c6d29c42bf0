#pragma once

#include <memory>
#include <optional>

#include "platform/draw/canvas.h"
#include "platform/window/window.h"
#include "rowvane/rich_text.h"

namespace rowvane {

class RVInstance;

// An editor of the host program, which replaces the library's own in windows of rich-text reports.
class ProgramEditor {
 public:
    // Sets the editor for windows that are shown later. Returns false if a required function is missing.
    static bool use(const RVRichTextEditor*);
    // Returns the editor of a control, and creates it if necessary. Returns null if the library shows the
    // document itself.
    static std::shared_ptr<ProgramEditor> of(RVInstance&);

    ProgramEditor(RVRichTextEditor functions, void* editor) : functions_(functions), editor_(editor) {}
    ~ProgramEditor() { functions_.destroy(editor_); }
    ProgramEditor(const ProgramEditor&) = delete;
    ProgramEditor& operator=(const ProgramEditor&) = delete;

    // These functions return false or nothing if the library has to do the work. They throw InstanceDestroyed
    // if the host program has destroyed the control.
    bool paint(RVInstance&, Canvas&, const Rect& area);
    std::optional<LResult> handle(RVInstance&, unsigned message, WParam, LParam);
    void update(RVInstance&);

 private:
    RVRichTextEditor functions_;
    void* editor_;
};

}  // namespace rowvane
