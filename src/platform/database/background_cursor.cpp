#include "platform/database/background_cursor.h"

#include <algorithm>
#include <chrono>
#include <future>
#include <utility>

namespace rowvane {

namespace {

using namespace std::chrono_literals;

constexpr std::size_t mostRows = 1000;
// People notice no delay of that length.
constexpr auto moment = 10ms;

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
    rows_ = next_ = 0;
    last_.reset();
    return await([this] { return cursor_->execute(); });
}

// Until there are many, or people wait for them.
void BackgroundCursor::fetchSome() {
    const std::size_t width = columns_.size();
    const auto end = std::chrono::steady_clock::now() + moment;
    cells_.resize(mostRows * width);
    texts_.resize(mostRows * width);
    next_ = 0;
    for (rows_ = 0; rows_ < mostRows && std::chrono::steady_clock::now() < end; ++rows_) {
        auto fetched = cursor_->fetch();
        if (!fetched || *fetched == Fetched::End) {
            last_ = std::move(fetched);
            return;
        }
        const std::span<const CellValue> row = cursor_->row();
        for (std::size_t column = 0; column < width; ++column) {
            const std::size_t place = rows_ * width + column;
            cells_[place] = row[column];
            if (const auto* text = std::get_if<std::u16string_view>(&row[column]))
                cells_[place] = std::u16string_view(texts_[place].assign(*text));
        }
    }
}

Result<DbCursor::Fetched> BackgroundCursor::fetch() {
    while (next_ == rows_) {
        if (last_) return *last_;
        await([this] { fetchSome(); });
    }
    const std::size_t width = columns_.size();
    const auto first = cells_.begin() + static_cast<std::ptrdiff_t>(next_++ * width);
    row_.assign(first, first + static_cast<std::ptrdiff_t>(width));
    return Fetched::Row;
}

void BackgroundCursor::close() {
    cursor_->close();
    columns_.clear();
    rows_ = next_ = 0;
    last_.reset();
}

}  // namespace rowvane
