// Makes the context in which the objects of several classes of ours share one transaction.
#pragma once

#include "automation/transactions.h"

namespace comserver {

com::reference<IClassFactory> transaction_factory();

}  // namespace comserver
