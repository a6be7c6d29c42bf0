#include "core/rows/transaction.h"

#include <utility>

#include "platform/database/database.h"

namespace rowvane {

RVTransaction::RVTransaction() = default;
RVTransaction::RVTransaction(RVTransaction&&) noexcept = default;
RVTransaction& RVTransaction::operator=(RVTransaction&&) noexcept = default;

RVTransaction::~RVTransaction() {
    if (cancelled) *cancelled = true;
    closeCursor();
}

void RVTransaction::closeCursor() {
    if (current) current->close(std::move(cursor));
}

}  // namespace rowvane
