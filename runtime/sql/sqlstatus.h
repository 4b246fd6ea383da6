// What the status of a transaction object is written with, beside the services of transactions.h.
#pragma once

#include "sql/transactions.h"

namespace sql {

// One of this session, whose fields can be reached directly.
bool is_transaction(const OB_OBJECT* object);
std::u16string message_text(COB_THIS* session, std::uint32_t number);
// Empty for null.
std::u16string_view text_field(OB_OBJECT* object, std::uint32_t field);
void set_text_field(OB_OBJECT* object, std::uint32_t field, std::u16string_view text);
// The outcome of the database for an object that may have no record. The object may be gone afterwards.
void report_to(OB_OBJECT* object, const shr::db::outcome& outcome, std::u16string_view sql = {});
// A script has assigned a field. In the event dberror it stays, whatever statements tell behind it.
void keep_assigned(OB_OBJECT* object, std::uint32_t field);

}  // namespace sql

// rtdb_set_sqlca without the event.
void rtdb_set_sqlca_quiet(OB_OBJECT* transaction, std::int32_t code, std::int32_t dbms_code,
                          std::int64_t rows, std::u16string_view text);
