// Reads and writes the status fields of transaction objects, for the functions of transactions.h.
#pragma once

#include "sql/transactions.h"

namespace sql {

// Whether this is a transaction object of this session, whose fields can be reached directly.
bool is_transaction(const OB_OBJECT* object);
std::u16string message_text(COB_THIS* session, std::uint32_t number);
// Returns an empty text for null.
std::u16string_view text_field(OB_OBJECT* object, std::uint32_t field);
void set_text_field(OB_OBJECT* object, std::uint32_t field, std::u16string_view text);
// Reports an outcome to an object that may have no record. The object may be gone afterwards.
void report_to(OB_OBJECT* object, const shr::db::outcome& outcome, std::u16string_view sql = {});
// Notes that a script has assigned a field. Within the event dberror, the field then keeps that value.
void keep_assigned(OB_OBJECT* object, std::uint32_t field);

}  // namespace sql

// Writes the status fields as rtdb_set_sqlca does, but fires no event.
void rtdb_set_sqlca_quiet(OB_OBJECT* transaction, std::int32_t code, std::int32_t dbms_code,
                          std::int64_t rows, std::u16string_view text);
