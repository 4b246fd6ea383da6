// Makes the context in which the objects of several classes of ours share one transaction.
#pragma once

#include "automation/transactions.h"

namespace comserver {

com::reference<ITransactionContextEx> make_transaction_context();

}  // namespace comserver
