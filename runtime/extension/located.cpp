/*
 * Lends out the value itself only for places of type any; for other or missing places show()
 * returns null and reports null.
 */
#include "located.h"

#include "values/any.h"

namespace extension {

bool located::is_any() const {
    const value_record* target = is_there_ ? where().target() : nullptr;
    return target && values::takes_any(*target);
}

IOV_Value* located::show(COV_Session& session, OVBool* is_null) {
    const bool is_shown = is_any();
    if (is_null) *is_null = !is_shown || this->is_null();
    return is_shown ? session.show(where()) : nullptr;
}

}  // namespace extension
