#pragma once

#include <functional>
#include <memory>

#include "platform/database/database.h"

namespace rowvane {

// A cursor that works on another thread, so that the current thread can handle user input in the meantime. If
// a statement doesn't end even when it is canceled, the cursor leaves the statement and its connection to
// that thread (see Database::inUse).
class BackgroundCursor final : public DbCursor {
 public:
    // Called repeatedly while the database works. If it returns false or throws, the statement is canceled.
    using Meanwhile = std::function<bool()>;

    // While the cursor works, only Database::close() may destroy it.
    BackgroundCursor(std::shared_ptr<Database>, Meanwhile);
    ~BackgroundCursor() override;

    Status prepare(std::u16string_view statement) override;
    Status prepareProcedure(std::u16string_view call, int resultNumber) override;
    Status bind(std::span<const DbParameter> parameters) override;
    Status describe() override;
    Status peek() override;
    bool canWrite() const override;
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
    void runBriefly(Function);
    void leave();
    void forgetRows();
    Status withColumns(Status (DbCursor::*describe)());

    const Meanwhile meanwhile_;
    std::shared_ptr<Statement> statement_;  // null after the statement was left to its thread
    std::size_t next_ = 0;                  // index of the next cell in the fetched rows
};

}  // namespace rowvane
