// Tells an object that a script has assigned one of its fields.
#include "app.h"
#include "transactions.h"

std::uint32_t FN_FieldUpdate(COB_THIS* session, OB_OBJECT* object, std::uint32_t field, std::uint32_t) {
    sql::field_changed(session, object, field);
    return 0;
}
