#pragma once

#include <memory>
#include <string>

#include "dialogs/graph/code_names.h"
#include "dialogs/graph/graph_editing.h"
#include "platform/window/list_control.h"

namespace rowvane {

// A page of the property sheet for graphs. What people change goes into the working copy at once; Apply takes
// it from there to the graph.
class GraphPage {
 public:
    virtual ~GraphPage() = default;

 protected:
    explicit GraphPage(WindowHandle page, std::shared_ptr<GraphEditing> editing)
        : page_(page), editing_(std::move(editing)) {}

    // Whatever a page class answers to the messages of its window.
    template <typename Page>
    static LResult procedure(WindowHandle page, unsigned message, WParam wParam, LParam lParam) {
        const auto make = [](WindowHandle window, const GraphPageStart& start) -> std::shared_ptr<GraphPage> {
            return std::make_shared<Page>(window, start);
        };
        return handle(page, message, wParam, lParam, make);
    }

    // Fills the controls, and again when people come back to the page.
    virtual void fill() = 0;
    virtual void command(int id, unsigned notification) = 0;
    virtual void scroll(int /*id*/, int /*code*/, int /*thumb*/) {}
    virtual bool drawItem(int /*id*/, const ListItem&) { return false; }
    // Takes all fields into the working copy. Answers the first whose text is no good, 0 for none.
    virtual int read() = 0;
    virtual void apply(BGRGraph& target) = 0;
    // What else a message about a field says; 0 for nothing.
    virtual int reason(int /*id*/) const { return 0; }
    virtual int helpTopic() const = 0;

    BGRGraph& graph() const { return editing_->working.graph; }
    WindowHandle control(int id) const { return childWithId(page_, id); }
    std::u16string text(int id) const { return windowText(control(id)); }
    void setText(int id, std::u16string_view text) const { setWindowText(control(id), text); }
    void setNumber(int id, int number) const;
    void enable(int id, bool on) const { enableWindow(control(id), on); }
    // Whether people typed into the field since somebody asked.
    bool takeModified(int id) const;

    // fill(), without taking that for what people do.
    void refill();
    // The working copy is another one now: the page is marked, and what shows the graph shows it anew.
    void changed();
    // Tells people, as soon as they are done with what they do, that a field is no good.
    void complain(int id);

    WindowHandle page_;
    std::shared_ptr<GraphEditing> editing_;
    int shownId_ = 0;  // of the control in which drawShown shows the graph or a part of it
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
