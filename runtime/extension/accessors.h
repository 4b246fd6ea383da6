// Converts between tabular results and the simpler interface by which extensions give and read them.
#pragma once

#include "objmgr/slots.h"
#include "ovx.h"
#include "resultset.h"

namespace extension {

// Returns a result that reads from an extension's accessor; null when the accessor fails.
slots::counted<IOV_ResultSet> result_of(IOV_ResultSetAccessor* accessor);
// Returns an accessor to the result. The extension releases its one reference.
IOV_ResultSetAccessor* accessor_of(IOV_ResultSet* result);

}  // namespace extension
