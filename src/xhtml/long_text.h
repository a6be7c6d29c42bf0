#pragma once

#include <iterator>
#include <string>
#include <vector>

namespace rowvane {

// A long string that is stored in several pieces, so that appending never has to move the whole string.
class LongText {
 public:
    // Returns the piece to which text can be appended. Call it again for each part of the text.
    std::u16string& end() {
        constexpr std::size_t pieceLength = 1 << 14;
        if (pieces_.empty() || pieces_.back().size() > pieceLength * 7 / 8)
            pieces_.emplace_back().reserve(pieceLength);
        return pieces_.back();
    }
    void append(LongText&& other) {
        pieces_.insert(pieces_.end(), std::move_iterator(other.pieces_.begin()),
                       std::move_iterator(other.pieces_.end()));
        other.pieces_.clear();
    }
    const std::vector<std::u16string>& pieces() const { return pieces_; }
    std::size_t size() const {
        std::size_t size = 0;
        for (const std::u16string& piece : pieces_) size += piece.size();
        return size;
    }
    void appendTo(std::u16string& text) const {
        for (const std::u16string& piece : pieces_) text += piece;
    }

 private:
    std::vector<std::u16string> pieces_;
};

}  // namespace rowvane
