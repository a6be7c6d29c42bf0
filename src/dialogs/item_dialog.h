#pragma once

#include <optional>

#include "dialogs/item_drag.h"

namespace rowvane {

// A dialog between whose lists people drag items.
class ItemDialog {
 public:
    virtual ~ItemDialog() = default;
    // False when people cancelled. The report may be ended meanwhile: InstanceDestroyed.
    bool run(int templateNumber);

 protected:
    explicit ItemDialog(RVInstance& report) : report_(report) {}

    ItemList list(int id) const { return {dialog_, id}; }
    void end(bool accepted) const;
    // Answers a click on an item.
    void drag(int id) { drag_->begin(id); }
    // Answers a double click with the dialog for expressions over the columns of a report.
    void editItem(int id, RVInstance* columns) const;

    virtual std::vector<int> targets() const = 0;  // the lists that take items
    virtual void start() = 0;
    virtual void take(const ItemDrag::Drop&) = 0;
    virtual void command(int id, unsigned notification) = 0;

    RVInstance& report_;
    WindowHandle dialog_;

 private:
    static LResult procedure(WindowHandle, unsigned message, WParam, LParam);

    std::optional<ItemDrag> drag_;
};

}  // namespace rowvane
