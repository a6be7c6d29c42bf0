#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "html/post/posted_context.h"
#include "html/post/posted_rows.h"

namespace rowvane {

class RVColumnGob;
class RVInstance;
struct PageSettings;

// Repeats in a control what a page tells of its rows. What can't be done is left out, and the rest goes on.
class PostedChanges {
 public:
    PostedChanges(RVInstance&, const PageSettings&, const PostedContext&, ServedPages::Page&);

    // The changes that the page had when it was made.
    void replay();
    // What people did on it, with the checks that typed texts go through.
    void apply();
    // The first that was left out: -5 for a value, -1 for a row that is gone; 0 for none. The message of the
    // control tells why.
    int refusal();

    // The row that the action is about, from 0; -1 for none.
    int rowOfAction() const;

 private:
    // Of the record that a change is for.
    struct Place {
        int row = -1;  // from 0
        RVBuffer buffer = RVBuffer::Primary;
    };

    void note(int answer);
    void applyAll(std::span<const PostedChange>);
    int applyOne(const PostedChange&, PostedRows::Row);
    std::u16string_view actionOf(const PostedChange&) const;
    int repeatChange(const PostedChange&, ServedPages::NewRow&);
    int insertRow(const PostedChange&);
    int modifyRow(const PostedChange&, PostedRows::Row);
    int deleteRow(PostedRows::Row);
    int selectRow(const PostedChange&, PostedRows::Row);
    void setValues(Place, const std::vector<PostedValue>&);
    int setValue(Place, const PostedValue&);
    int checkValue(int row, const PostedValue&);
    std::vector<const RVColumnGob*> fieldsFor(int row, int column) const;

    Place placeOf(PostedRows::Row) const;
    Place showOrHide(Place, bool isShown);
    void placeAsOnPage();

    RVInstance& instance_;
    const PostedContext& context_;
    ServedPages::Page& page_;
    PostedRows rows_;
    const bool mayChangeAll_;  // programs on the page can
    const bool takesChanges_;  // otherwise people only look at it
    bool checks_ = false;      // what is applied at the moment was done by people
    PostedRows::Row actionRow_;
    int refusal_ = 0;
    std::u16string message_;
};

}  // namespace rowvane
