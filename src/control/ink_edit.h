#pragma once

#include <memory>
#include <optional>
#include <string>

#include "platform/draw/geometry.h"
#include "rowvane/ink.h"

namespace rowvane {

class RVColumnGob;
class RVInstance;

// A control of the host program for handwriting, which covers the editor of the current cell. Each function
// of the host program may destroy the control of the report; the functions here throw InstanceDestroyed then.
class InkEdit {
 public:
    // Sets the functions of the host program for the cells that are edited from now on. Null turns
    // handwriting off. Returns false if a required function is missing.
    static bool use(const RVInkControl*);
    // Opens a control over the cell. Returns null if there are no functions, or if the host program prefers
    // typing in this cell.
    static std::shared_ptr<InkEdit> open(RVInstance&, const RVColumnGob&, const Rect& cell);

    InkEdit(RVInkControl functions, void* ink) : functions_(functions), ink_(ink) {}
    ~InkEdit() { functions_.close(ink_); }
    InkEdit(const InkEdit&) = delete;
    InkEdit& operator=(const InkEdit&) = delete;

    void follow(RVInstance&, const RVColumnGob&, const Rect& cell);
    void setText(const RVInstance&, const std::u16string& text);
    const std::u16string& text(const RVInstance&);
    int status(const RVInstance&);
    void recognize(const RVInstance&);

 private:
    RVInkControl functions_;
    void* ink_;
    Rect cell_;
    int row_ = -1;
    std::optional<std::u16string> text_;  // last text that was exchanged with the control
};

}  // namespace rowvane
