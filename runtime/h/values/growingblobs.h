// Blobs that grow in place, as texts do (convert.h): a loop that appends only copies what is appended.
#pragma once

#include "values/value.h"

namespace values {

// Appends a part, which may be the blob itself, to a blob of the value sub-pool. Returns the blob, or a
// larger one that replaces it. Returns null when the result is too long or memory runs out; then the blob is
// as it was.
ob_blob* append_blob(COB_THIS* session, ob_blob* blob, const ob_blob* part);

}  // namespace values
