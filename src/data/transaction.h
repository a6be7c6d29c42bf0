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

// Returns the control whose connection this control uses: itself if it has a connection or login data,
// otherwise the control that owns its rows.
RVInstance& connectedControl(RVInstance&);
// Returns the connection for the next statements: the one that the host program has set, or one that the
// control opens with its login data. If there is none, reports an error and returns null.
std::shared_ptr<Database> openTransaction(RVInstance&);
// Returns a connection to the database in which documents were left when their rows were retrieved. Returns
// null if there is none, and an error if it is busy or can't be opened. Opens a new connection only if the
// second parameter is given. Errors aren't reported to the host program.
Result<std::shared_ptr<Database>> documentConnection(RVInstance&, std::optional<ConnectFor>);
// Returns whether the connection can be used. It is busy if the database works for another call while
// messages are processed. An error is reported then.
bool isConnectionFree(RVInstance&);
// Returns whether the control has a connection, or the data to open one.
bool hasTransaction(const RVInstance&);
// Returns how the database of the control reads SQL, or the standard if there is no connection yet.
SqlDialect sqlDialect(const RVInstance&);
// Returns whether a retrieve is running, or has paused before its last row.
bool isRetrieving(const RVInstance&);
// Ends a running or paused retrieve, and releases its connection.
void closeTransaction(RVInstance&);

// Sets a flag that marks the control as busy with its rows, so that no other operation of this kind starts.
// The destructor restores the previous value.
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

// A statement that the host program can read, and replace before it is sent. The destructor restores the
// previous statement.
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

// Shows a message box with the caption that the control uses for messages. If the control must not show
// messages, only stores the text.
void showMessage(RVInstance&, std::u16string_view text);
// Shows a message box with a caption that differs from that of the control.
void showMessageWithCaption(RVInstance&, std::u16string_view text, std::u16string_view caption);
using ShowError = std::function<void(RVInstance&, std::u16string_view text)>;

// Reports an error to the host program, or to the user if the host program doesn't handle it. `message` is
// the number of a message in strings.def that can contain the reason and the statement. Always returns false.
bool reportDatabaseError(RVInstance&, int message, const Error& reason = {},
                         std::u16string_view statement = {}, ShowError = showMessage);
// Reports an error like reportDatabaseError(), but with a complete text.
bool tellDatabaseError(RVInstance&, int code, std::u16string text, std::u16string_view statement = {},
                       ShowError = showMessage);

// Commits the transaction on the connection that the host program has set. Buttons and web pages use it where
// the host program leaves this to the library. If the commit fails, rolls back and reports the reason.
// Connections that the control has opened itself are committed by the code that uses them.
bool commitTransaction(RVInstance&, ShowError = showMessage);
Status rollbackTransaction(RVInstance&);

// Returns the type that the database interface uses for a column type.
DbType databaseType(RVColumnType);

}  // namespace rowvane
