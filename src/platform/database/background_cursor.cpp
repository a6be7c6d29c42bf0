#include "platform/database/background_cursor.h"

#include <algorithm>
#include <chrono>
#include <future>
#include <utility>

namespace rowvane {

namespace {

using namespace std::chrono_literals;

constexpr std::size_t mostRows = 10'000;
// How long the first rows may wait for others, and people for an answer.
constexpr auto longestFetch = 50ms, moment = 10ms;

}  // namespace

BackgroundCursor::BackgroundCursor(std::shared_ptr<Database> database, Meanwhile meanwhile)
    : database_(std::move(database)), meanwhile_(std::move(meanwhile)), cursor_(database_->openCursor()) {}

template <typename Work>
std::invoke_result_t<Work> BackgroundCursor::await(Work work) {
    // Once nobody wants this cursor any more, it goes at the end of `busy`.
    const std::shared_ptr<Database> database = database_;
    const Database::Busy busy(*database);
    auto answer = std::async(std::launch::async | std::launch::deferred, std::move(work));
    const auto isWorking = [&] {
        return answer.valid() && answer.wait_for(moment) == std::future_status::timeout;
    };
    // A statement that was about to begin doesn't hear of the first cancel().
    const auto end = [&](void*) {
        while (isWorking()) database->cancel();
    };
    const std::unique_ptr<void, decltype(end)> ending(database.get(), end);
    while (isWorking() && meanwhile_()) {
    }
    end(nullptr);
    return answer.get();
}

Status BackgroundCursor::prepare(std::u16string_view statement) {
    close();
    return await([this, text = std::u16string(statement)] { return cursor_->prepare(text); });
}

Status BackgroundCursor::prepareProcedure(std::u16string_view call, int resultNumber) {
    close();
    return await([this, text = std::u16string(call), resultNumber] {
        return cursor_->prepareProcedure(text, resultNumber);
    });
}

Status BackgroundCursor::describe() {
    Status described = await([this] { return cursor_->describe(); });
    columns_ = cursor_->columns();
    return described;
}

Result<std::int64_t> BackgroundCursor::execute() {
    cursor_->columns() = columns_;
    cells_.clear();
    next_ = 0;
    last_.reset();
    return await([this] { return cursor_->execute(); });
}

// Until there are many, or people wait for them.
void BackgroundCursor::fetchSome() {
    const auto end = std::chrono::steady_clock::now() + longestFetch;
    cells_.clear();
    next_ = 0;
    std::size_t texts = 0;
    for (std::size_t row = 0; row < mostRows && std::chrono::steady_clock::now() < end; ++row) {
        auto fetched = cursor_->fetch();
        if (!fetched || *fetched == Fetched::End) {
            last_ = std::move(fetched);
            return;
        }
        for (const CellValue& value : cursor_->row()) {
            cells_.push_back(value);
            const auto* text = std::get_if<std::u16string_view>(&value);
            if (!text) continue;
            if (texts == texts_.size()) texts_.emplace_back();
            cells_.back() = std::u16string_view(texts_[texts++].assign(*text));
        }
    }
}

Result<DbCursor::Fetched> BackgroundCursor::fetch() {
    while (next_ == cells_.size()) {
        if (last_) return *last_;
        await([this] { fetchSome(); });
    }
    const auto first = cells_.begin() + static_cast<std::ptrdiff_t>(next_);
    next_ += columns_.size();
    row_.assign(first, cells_.begin() + static_cast<std::ptrdiff_t>(next_));
    return Fetched::Row;
}

void BackgroundCursor::close() {
    cursor_->close();
    columns_.clear();
    cells_.clear();
    next_ = 0;
    last_.reset();
}

}  // namespace rowvane
