// What the status of a transaction object is written with, beside the services of transactions.h.
#pragma once

#include "transactions.h"

namespace sql {

namespace message {
// Runtime errors.
inline constexpr std::uint32_t null_object = 20502, unsupported_type = 20510, not_prepared = 20520,
                               out_of_memory = 20608, no_procedures = 25006, no_arrays = 25007,
                               damaged_code = 25010;
// Texts of the status.
inline constexpr std::uint32_t cursor_not_open = 25012, procedure_not_executed = 25013,
                               cursor_is_open = 25703, procedure_is_executed = 25704, other_columns = 25705,
                               several_rows = 25706, not_connected = 25708, already_connected = 25709,
                               no_current_of = 25712, other_markers = 25713, no_scrolling = 25714,
                               no_description = 25715, no_blob = 25716, null_blob = 25717,
                               pool_exhausted = 25718, stopped_by_preview = 25962;
}  // namespace message

// One of this session, whose fields can be reached directly.
bool is_transaction(const OB_OBJECT* object);
std::u16string message_text(COB_THIS* session, std::uint32_t number);
// Empty for null.
std::u16string_view text_field(OB_OBJECT* object, std::uint32_t field);
void set_text_field(OB_OBJECT* object, std::uint32_t field, std::u16string_view text);
// The outcome of the database for an object that may have no record. The object may be gone afterwards.
void report_to(OB_OBJECT* object, const shr::db::outcome& outcome, std::u16string_view sql = {});

}  // namespace sql

// rtdb_set_sqlca without the event.
void rtdb_set_sqlca_quiet(OB_OBJECT* transaction, std::int32_t code, std::int32_t dbms_code,
                          std::int64_t rows, std::u16string_view text);
