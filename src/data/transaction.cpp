#include "data/transaction.h"

#include "core/instance.h"
#include "core/notify.h"
#include "core/table_block.h"
#include "platform/message_format.h"
#include "platform/string_table.h"
#include "platform/user_interface.h"

namespace rowvane {

namespace {

bool isComplete(const DbLogin& login) {
    return !login.vendor.empty() && !login.logId.empty() && !login.logPassword.empty() &&
           !login.server.empty() && !login.database.empty() && !login.userId.empty() &&
           !login.databasePassword.empty();
}

}  // namespace

void showMessage(RVInstance& instance, std::u16string_view text) {
    instance.messageText = text;
    if (instance.noUserPrompt) return;
    MessageBox box;
    box.owner = WindowHandle(instance.window);
    box.text = text;
    box.caption =
        instance.messageTitle.empty() ? stringOrNotice(text_id::RowvaneError) : instance.messageTitle;
    box.style = MessageBox::taskModal | MessageBox::exclamation;
    showMessageBox(box);
}

bool reportDatabaseError(RVInstance& instance, int message, const Error& reason) {
    RVTransaction& transaction = instance.table->transaction;
    transaction.errorCode = reason.code;
    transaction.errorText = rvMessageFormat(message, {reason.text}).value_or(u"");
    instance.notify.words[0] = reason.code;
    instance.notify.text = transaction.errorText;
    std::u16string text = transaction.errorText;
    if (notifyOwner(instance, RVNotifyCode::DatabaseError) == 0) showMessage(instance, text);
    return false;
}

Database* openTransaction(RVInstance& instance) {
    RVTransaction& transaction = instance.table->transaction;
    if (isComplete(transaction.login)) {
        auto connected = connectDatabase(transaction.login);
        if (!connected) {
            reportDatabaseError(instance, text_id::CannotConnect, connected.error());
            return nullptr;
        }
        transaction.current = std::move(*connected);
        return transaction.current.get();
    }
    // The host may bind a connection now.
    if (!transaction.bound) notifyOwner(instance, RVNotifyCode::TransactionNeeded);
    if (!transaction.bound) reportDatabaseError(instance, text_id::TransactionMissing);
    transaction.current = transaction.bound;
    return transaction.current.get();
}

void closeTransaction(RVInstance& instance) {
    RVTransaction& transaction = instance.table->transaction;
    transaction.cursor.reset();
    transaction.current.reset();
}

}  // namespace rowvane
