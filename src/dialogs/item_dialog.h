#pragma once

#include <optional>

#include "dialogs/item_drag.h"

namespace rowvane {

// A dialog with lists between which the user drags items.
class ItemDialog {
 public:
    virtual ~ItemDialog() = default;
    // Returns false if the user canceled. Throws InstanceDestroyed if the report was destroyed in the
    // meantime.
    bool run(int templateNumber);

 protected:
    explicit ItemDialog(RVInstance& report) : report_(report) {}

    ItemList list(int id) const { return {dialog_, id}; }
    void end(bool accepted) const;
    // Handles a click on an item.
    void drag(int id) { drag_->begin(id); }
    // Handles a double click: shows the dialog for expressions over the columns of a report.
    void editItem(int id, RVInstance* columns) const;

    virtual std::vector<int> targets() const = 0;  // the lists that accept items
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
