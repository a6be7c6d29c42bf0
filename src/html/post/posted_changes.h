#pragma once

#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "html/post/posted_context.h"

namespace rowvane {

class RVInstance;

// Repeats in a control what a page tells of its rows.
class PostedChanges {
 public:
    explicit PostedChanges(RVInstance&);

    // Finds the rows that the changes name by their keys. Comes before anything is changed.
    void findKeys(const PostedContext&);

    // As it was when the page was made. 0, or why it stopped.
    int replay(std::span<const PostedChange>);
    // What people did on the page, with the checks that typed texts go through. 0, -5 for a value that was
    // refused, -1 for a row that is gone.
    int apply(std::span<const PostedChange>);

    // The row with a key, from 0; -1 for none.
    int rowWithKey(const std::vector<PostedValue>& key);

 private:
    struct FoundRow {
        std::uint32_t id = 0;  // 0: none
        int row = 0;           // where it stood
    };

    int applyOne(const PostedChange&);
    int insertRow(const PostedChange&);
    int modifyRow(const PostedChange&);
    int deleteRow(const PostedChange&);
    int selectRow(const PostedChange&);
    int takeCriteria(const PostedChange&);
    int setValue(int row, const PostedValue&);
    int checkValue(int row, const PostedValue&);
    bool mayChange(int row, int column) const;

    int resolveRow(const PostedChange&);
    int rowWithId(std::uint32_t id, int near) const;
    std::u16string keyText(const std::vector<PostedValue>& key) const;

    RVInstance& instance_;
    const bool mayChangeAll_;  // programs on the page can
    bool checks_ = false;  // what is applied at the moment was done by people
    std::unordered_map<std::u16string, FoundRow> keys_;
    std::unordered_map<std::int32_t, std::uint32_t> recordedRows_;  // the ids of replayed rows by their numbers
};

}  // namespace rowvane
