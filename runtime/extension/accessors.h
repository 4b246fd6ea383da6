// Between tabular results and the simpler interface by which extensions give and read them.
#pragma once

#include "objmgr/slots.h"
#include "ovx.h"
#include "resultset.h"

namespace extension {

// A result that reads what the extension's accessor gives. Null when the accessor fails.
slots::counted<IOV_ResultSet> result_of(IOV_ResultSetAccessor* accessor);
// With one count, for the extension.
IOV_ResultSetAccessor* accessor_of(IOV_ResultSet* result);

}  // namespace extension
