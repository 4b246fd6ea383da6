/*
 * Stores two switches and an application name in the pdf_settings attached to the session, and
 * returns 1 also when a call without arguments has left them as they were.
 */
#include "desktop/printers.h"
#include "objmgr/attachments.h"
#include "sysfunc/arguments.h"

using namespace sysfunc;

namespace {

constexpr std::size_t longest_name = 259;

// `setting` selects the member to change. A number other than 0 turns it on, so -1 does as well as
// 1.
std::uint32_t set_switch(COB_THIS* session, std::uint32_t count, bool pdf_settings::*setting) {
    if (!count) return give_int(session, 1);
    arguments given(session, count);
    const bool is_on = given.int_number() != 0;
    if (given.has_null()) return give_null(session, type_int);
    session->attached->get<pdf_settings>().*setting = is_on;
    return give_int(session, 1);
}

}  // namespace

OV_EXPORT std::uint32_t fnSetNativePdf(COB_THIS* session, std::uint32_t count) {
    return set_switch(session, count, &pdf_settings::is_on);
}

OV_EXPORT std::uint32_t fnSetNativePdfIncludeFont(COB_THIS* session, std::uint32_t count) {
    return set_switch(session, count, &pdf_settings::includes_fonts);
}

OV_EXPORT std::uint32_t fnSetNativePdfAppName(COB_THIS* session, std::uint32_t count) {
    if (!count) return give_int(session, 1);
    arguments given(session, count);
    const std::u16string_view name = given.text();
    if (given.has_null()) return give_null(session, type_int);
    // A longer name is cut, not refused: of 300 characters the first 259 remain.
    session->attached->get<pdf_settings>().application_name = name.substr(0, longest_name);
    return give_int(session, 1);
}
