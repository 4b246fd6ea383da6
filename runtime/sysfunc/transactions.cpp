#include "calls.h"

// The end of a transaction object. None can be connected yet, so there is nothing to disconnect.
OV_EXPORT std::uint32_t fnDestroyTrans(COB_THIS* session, std::uint32_t) {
    ot_no_return_val(session);
    return 1;
}
