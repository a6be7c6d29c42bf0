#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/database/database.h"

namespace rowvane {

// A statement whose work is done on another thread, while this one looks after people.
class BackgroundCursor final : public DbCursor {
 public:
    // Called again and again while the database works. It answers whether to wait on: the work is cancelled
    // when it doesn't, and also when it throws.
    using Meanwhile = std::function<bool()>;

    // Once it works, only Database::close() may end it.
    BackgroundCursor(std::shared_ptr<Database>, Meanwhile);

    Status prepare(std::u16string_view statement) override;
    Status prepareProcedure(std::u16string_view call, int resultNumber) override;
    Status bind(std::span<const DbParameter> parameters) override { return cursor_->bind(parameters); }
    Status describe() override;
    Result<std::int64_t> execute() override;
    Result<Fetched> fetch() override;
    void pause() override { cursor_->pause(); }
    void close() override;

 private:
    template <typename Work>
    std::invoke_result_t<Work> await(Work work);
    void fetchSome();

    const std::shared_ptr<Database> database_;
    const Meanwhile meanwhile_;
    const std::unique_ptr<DbCursor> cursor_;

    // Rows that came and weren't read yet, and how it went on behind them.
    std::vector<CellValue> cells_;
    std::deque<std::u16string> texts_;  // of the cells; they keep their memory
    std::size_t next_ = 0;              // cell
    std::optional<Result<Fetched>> last_;
};

}  // namespace rowvane
