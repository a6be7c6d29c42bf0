#pragma once

#include <memory>
#include <optional>
#include <string>

#include "platform/draw/geometry.h"
#include "rowvane/ink.h"

namespace rowvane {

class RVColumnGob;
class RVInstance;

// The control of a program in which people write by hand over the current cell. The program may end the
// control of the report in each of its functions: InstanceDestroyed.
class InkEdit {
 public:
    // For the cells into which people go from now on. False without the functions that it can't do without.
    static bool use(const RVInkControl*);
    // Null without a program, or when it leaves the cell to the keys.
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
    std::optional<std::u16string> text_;  // that both sides know
};

}  // namespace rowvane
