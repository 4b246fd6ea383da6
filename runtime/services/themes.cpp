#include "sysfunc/arguments.h"

using namespace sysfunc;

// The name of a theme. Programs have one look, which has no name.
OV_EXPORT std::uint32_t fnGetTheme(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    if (given.has_more()) (void)given.int_number();
    return given.has_null() ? give_null(session, type_string) : give_text(session, u"");
}
