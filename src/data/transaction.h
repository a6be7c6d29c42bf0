#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "core/rows/transaction.h"
#include "platform/database/database.h"

namespace rowvane {

class RVInstance;

// A control that has no connection and nothing that it takes to connect works with that of the control whose
// rows it shows.
RVInstance& connectedControl(RVInstance&);
// The connection for the next statements: the host's, or one of the control's own. Tells the owner when there
// is none, and answers null.
std::shared_ptr<Database> openTransaction(RVInstance&);
// A connection to the database in which documents of the rows were left; null when none leads there any more.
// Nobody hears of it when there can't be one now. One of the control's own is only made for somebody.
Result<std::shared_ptr<Database>> documentConnection(RVInstance&, std::optional<ConnectFor>);
// Whether the connection is free. It isn't while the database works for somebody and messages are processed:
// then the owner is told.
bool isConnectionFree(RVInstance&);
// Whether there is one, or all that it takes to connect.
bool hasTransaction(const RVInstance&);
// Whether a retrieve runs, or waits to bring more rows.
bool isRetrieving(const RVInstance&);
// Ends the retrieve that runs or waits, and its hold on the connection.
void closeTransaction(RVInstance&);

// Marks a control as busy with its rows, which keeps others from starting that again. Taken back on every way
// out.
class TransactionMark {
 public:
    TransactionMark(RVInstance&, bool RVTransaction::*mark);
    ~TransactionMark();
    TransactionMark(const TransactionMark&) = delete;
    TransactionMark& operator=(const TransactionMark&) = delete;

 private:
    RVInstance& instance_;
    bool RVTransaction::*const mark_;
    const bool before_;
};
class FetchMark : public TransactionMark {
 public:
    explicit FetchMark(RVInstance& instance) : TransactionMark(instance, &RVTransaction::fetching) {}
};

// A statement that the owner sees, and may replace before it is sent. The one that he saw before comes back
// behind it.
class ShownStatement {
 public:
    ShownStatement(RVInstance&, std::u16string_view text);
    ~ShownStatement();
    ShownStatement(const ShownStatement&) = delete;
    ShownStatement& operator=(const ShownStatement&) = delete;
    const std::u16string& text() const;

 private:
    RVInstance& instance_;
    std::u16string before_;
};

// A box with a text and the caption of the control's messages; nothing when it shows none.
void showMessage(RVInstance&, std::u16string_view text);
// The same under another caption than that of the control's messages.
void showMessageWithCaption(RVInstance&, std::u16string_view text, std::u16string_view caption);
using ShowError = std::function<void(RVInstance&, std::u16string_view text)>;

// Tells the owner about an error, or the user when the owner doesn't handle it. `message` is the number of a
// text that may take the reason and the statement. Always false.
bool reportDatabaseError(RVInstance&, int message, const Error& reason = {},
                         std::u16string_view statement = {}, ShowError = showMessage);
// The same with a text that is complete.
bool tellDatabaseError(RVInstance&, int code, std::u16string text, std::u16string_view statement = {},
                       ShowError = showMessage);

// For buttons and pages, to which hosts leave it to end the transaction on their connection. One of the
// control's own is committed by whoever uses it. What can't be committed is rolled back, and the reason told.
bool commitTransaction(RVInstance&, ShowError = showMessage);
Status rollbackTransaction(RVInstance&);

// As what the database knows the values of a column.
DbType databaseType(RVColumnType);

}  // namespace rowvane
