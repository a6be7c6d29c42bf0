#pragma once

#include <cstddef>
#include <deque>
#include <utility>
#include <vector>

namespace rowvane {

// A list that inserts and erases elements quickly at any position, even if it has hundreds of thousands. The
// elements are in pieces of equal size, of which only the last isn't full, so that an element can be accessed
// directly.
template <typename Element>
class LongList {
 public:
    std::size_t size() const { return size_; }
    const Element& operator[](std::size_t place) const {
        return pieces_[place / pieceSize][place % pieceSize];
    }
    Element& operator[](std::size_t place) { return pieces_[place / pieceSize][place % pieceSize]; }

    void insert(std::size_t place, Element element) {
        if (size_++ % pieceSize == 0) pieces_.emplace_back();
        auto piece = pieces_.begin() + static_cast<std::ptrdiff_t>(place / pieceSize);
        piece->insert(piece->begin() + static_cast<std::ptrdiff_t>(place % pieceSize), std::move(element));
        for (; piece->size() > pieceSize; ++piece) {
            piece[1].push_front(std::move(piece->back()));
            piece->pop_back();
        }
    }
    void push_back(Element element) { insert(size_, std::move(element)); }

    void erase(std::size_t place) {
        auto piece = pieces_.begin() + static_cast<std::ptrdiff_t>(place / pieceSize);
        piece->erase(piece->begin() + static_cast<std::ptrdiff_t>(place % pieceSize));
        for (; piece + 1 != pieces_.end(); ++piece) {
            piece->push_back(std::move(piece[1].front()));
            piece[1].pop_front();
        }
        if (--size_ % pieceSize == 0) pieces_.pop_back();
    }

    void clear() {
        pieces_.clear();
        size_ = 0;
    }

 private:
    static constexpr std::size_t pieceSize = 512;

    // A std::vector copies its elements when it grows unless they can be moved without exceptions.
    struct Piece : std::deque<Element> {
        Piece() = default;
        Piece(const Piece&) = default;
        Piece(Piece&&) noexcept = default;
        Piece& operator=(const Piece&) = default;
        Piece& operator=(Piece&&) noexcept = default;
    };
    std::vector<Piece> pieces_;
    std::size_t size_ = 0;
};

}  // namespace rowvane
