#include "platform/storage/stream_bytes.h"

#include <algorithm>

namespace rowvane {

namespace {

constexpr std::size_t smallestPiece = 256, largestPiece = 1 << 20;

}  // namespace

bool StreamBytes::read(std::uint64_t position, std::span<std::byte> to) const {
    if (position > size_ || to.size() > size_ - position) return false;
    if (source_) return source_->read(start_ + position, to);
    auto piece =
        std::upper_bound(pieces_.begin(), pieces_.end(), position,
                         [](std::uint64_t place, const Piece& other) { return place < other.start; });
    while (!to.empty()) {
        const std::span<const std::byte> bytes =
            std::span((piece - 1)->bytes).subspan(position - (piece - 1)->start);
        const std::size_t count = std::min(bytes.size(), to.size());
        std::copy_n(bytes.begin(), count, to.begin());
        to = to.subspan(count);
        position += count;
        ++piece;
    }
    return true;
}

bool StreamBytes::visit(const std::function<bool(std::span<const std::byte>)>& visitor) const {
    for (const Piece& piece : pieces_)
        if (!visitor(piece.bytes)) return false;
    if (!source_) return true;
    std::vector<std::byte> piece;
    for (std::uint64_t done = 0; done < size_; done += piece.size()) {
        piece.resize(std::min<std::uint64_t>(size_ - done, largestPiece));
        if (!source_->read(start_ + done, piece) || !visitor(piece)) return false;
    }
    return true;
}

bool StreamBytes::bringIntoMemory() {
    if (!source_) return true;
    Piece piece{0, std::vector<std::byte>(size_)};
    if (!source_->read(start_, piece.bytes)) return false;
    source_.reset();
    if (size_ != 0) pieces_.push_back(std::move(piece));
    return true;
}

void StreamBytes::moveHome() {
    std::uint64_t end = start_;
    for (const Piece& piece : pieces_) {
        if (!home_->append(end, piece.bytes)) return home_.reset();
        end += piece.bytes.size();
    }
    pieces_.clear();
    source_ = std::move(home_);
}

bool StreamBytes::append(std::span<const std::byte> bytes) {
    if (home_ && size_ + bytes.size() > largestPiece) moveHome();
    if (source_ && source_->append(start_ + size_, bytes)) {
        size_ += bytes.size();
        return true;
    }
    if (!bringIntoMemory()) return false;
    while (!bytes.empty()) {
        if (pieces_.empty() || pieces_.back().bytes.size() == pieces_.back().bytes.capacity()) {
            Piece& piece = pieces_.emplace_back(Piece{size_, {}});
            const auto grown = static_cast<std::size_t>(std::min<std::uint64_t>(size_, largestPiece));
            piece.bytes.reserve(std::max({bytes.size(), smallestPiece, grown}));
        }
        std::vector<std::byte>& last = pieces_.back().bytes;
        const std::size_t count = std::min(bytes.size(), last.capacity() - last.size());
        last.insert(last.end(), bytes.begin(), bytes.begin() + static_cast<std::ptrdiff_t>(count));
        bytes = bytes.subspan(count);
        size_ += count;
    }
    return true;
}

bool StreamBytes::resize(std::uint64_t size) {
    if (!bringIntoMemory()) return false;
    while (!pieces_.empty() && pieces_.back().start >= size) pieces_.pop_back();
    if (size < size_) {
        if (!pieces_.empty()) pieces_.back().bytes.resize(size - pieces_.back().start);
        size_ = size;
    }
    const std::vector<std::byte> zeros(std::min<std::uint64_t>(size - size_, largestPiece));
    while (size_ < size) append(std::span(zeros).first(std::min<std::uint64_t>(size - size_, zeros.size())));
    return true;
}

}  // namespace rowvane
