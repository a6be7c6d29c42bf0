#pragma once

#include <functional>
#include <memory>

#include "platform/database/database.h"

namespace rowvane {

// A statement whose work is done on another thread, while this one looks after people. One that doesn't even
// end when it is cancelled is left to that thread, and the connection with it (see Database::inUse).
class BackgroundCursor final : public DbCursor {
 public:
    // Called again and again while the database works. It answers whether to wait on: the work is cancelled
    // when it doesn't, and also when it throws.
    using Meanwhile = std::function<bool()>;

    // Once it works, only Database::close() may end it.
    BackgroundCursor(std::shared_ptr<Database>, Meanwhile);
    ~BackgroundCursor() override;

    Status prepare(std::u16string_view statement) override;
    Status prepareProcedure(std::u16string_view call, int resultNumber) override;
    Status bind(std::span<const DbParameter> parameters) override;
    Status describe() override;
    Status peek() override;
    Result<std::int64_t> execute() override;
    Result<Fetched> fetch() override;
    void pause() override;
    void close() override;

 private:
    struct Statement;
    template <typename Function>
    auto forThread(std::shared_ptr<Database::Busy>, Function) const;
    template <typename Function>
    std::invoke_result_t<Function, Statement&> await(Function);
    template <typename Function>
    void settle(Function);
    void leave();
    void forgetRows();
    Status withColumns(Status (DbCursor::*describe)());

    const Meanwhile meanwhile_;
    std::shared_ptr<Statement> statement_;  // none once it was left behind
    std::size_t next_ = 0;                  // cell of its rows
};

}  // namespace rowvane
