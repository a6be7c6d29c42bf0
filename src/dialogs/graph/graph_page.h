#pragma once

#include <memory>
#include <string>

#include "dialogs/graph/code_names.h"
#include "dialogs/graph/graph_editing.h"
#include "platform/window/list_control.h"

namespace rowvane {

// A page of the property sheet for graphs. It applies input to the working copy at once. "Apply" copies this
// to the graph.
class GraphPage {
 public:
    virtual ~GraphPage() = default;

 protected:
    explicit GraphPage(WindowHandle page, std::shared_ptr<GraphEditing> editing)
        : page_(page), editing_(std::move(editing)) {}

    // The window procedure of a page class.
    template <typename Page>
    static LResult procedure(WindowHandle page, unsigned message, WParam wParam, LParam lParam) {
        const auto make = [](WindowHandle window, const GraphPageStart& start) -> std::shared_ptr<GraphPage> {
            return std::make_shared<Page>(window, start);
        };
        return handle(page, message, wParam, lParam, make);
    }

    // Fills the controls. Called again when the user returns to the page.
    virtual void fill() = 0;
    virtual void command(int id, unsigned notification) = 0;
    virtual void scroll(int /*id*/, int /*code*/, int /*thumb*/) {}
    virtual bool drawItem(int /*id*/, const ListItem&) { return false; }
    // Copies all fields to the working copy. Returns the id of the first invalid field, or 0.
    virtual int read() = 0;
    virtual void apply(BGRGraph& target) = 0;
    // Returns an additional message for an invalid field; 0 if there is none.
    virtual int reason(int /*id*/) const { return 0; }
    virtual int helpTopic() const = 0;

    BGRGraph& graph() const { return editing_->working.graph; }
    WindowHandle control(int id) const { return childWithId(page_, id); }
    std::u16string text(int id) const { return windowText(control(id)); }
    void setText(int id, std::u16string_view text) const { setWindowText(control(id), text); }
    void setNumber(int id, int number) const;
    void enable(int id, bool on) const { enableWindow(control(id), on); }
    // Returns whether the user has changed the field since the last call.
    bool takeModified(int id) const;

    // Calls fill(), and ignores the resulting notifications.
    void refill();
    // Marks the page as changed, and repaints everything that shows the working copy.
    void changed();
    // Shows the message for an invalid field after the current input has been processed.
    void complain(int id);

    WindowHandle page_;
    std::shared_ptr<GraphEditing> editing_;
    int shownId_ = 0;  // the control in which drawShown draws the graph or a part of it
    virtual void drawShown(Canvas&, const Rect&) {}

 private:
    using Make = std::shared_ptr<GraphPage> (*)(WindowHandle, const GraphPageStart&);
    static LResult handle(WindowHandle, unsigned message, WParam, LParam, Make);
    static LResult paintShown(WindowHandle, unsigned message, WParam, LParam);
    static std::shared_ptr<GraphPage> pageIn(WindowHandle);

    void showComplaint(int id);
    bool take(bool applies);

    bool isFilling_ = false, hasComplaint_ = false;
};

}  // namespace rowvane
