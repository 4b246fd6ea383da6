// Makes the context in which objects of several deployed classes share a transaction.
#pragma once

#include "automation/transactions.h"

namespace comserver {

com::reference<ITransactionContextEx> make_transaction_context();

}  // namespace comserver
