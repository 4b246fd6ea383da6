/*
 * Turns arguments of scripts into bytes for cryptography and coding, and results back into values
 * or errors. A blob is used where it lies, while a text is converted and kept in the object, so a
 * `given_bytes` must outlive the use of its bytes.
 */
#include "givenbytes.h"

#include "engine/errornumbers.h"
#include "shr/ansi.h"

namespace services {

given_bytes::given_bytes(COB_THIS* session, sysfunc::arguments& given) {
    const value_record* argument = given.value();
    // Leaves the bytes empty; callers learn of the null from the arguments.
    if (!argument || argument->is_null()) return;
    const void* data = ot_get_valptr(session, argument);
    if (!data) return;
    if (argument->type == type_blob) {
        const auto* blob = static_cast<const ob_blob*>(data);
        bytes_ = {blob->data, blob->length};
    } else if (argument->type == type_string) {
        std::optional<std::string> text =
            shr::to_ansi({static_cast<const char16_t*>(data), values::argument_length(session, *argument)});
        // A text that can't be converted leaves empty bytes, so callers must ask `is_whole` before
        // they use them.
        is_whole_ = text.has_value();
        if (text) text_.text.swap(*text);
        bytes_ = shr::crypt::bytes_of(text_.text);
    }
}

namespace {

std::uint32_t raise(COB_THIS* session, std::uint32_t message, std::uint16_t type) {
    // The answer of `rt_error` is kept and returned, since `give_null` only sets the value here.
    const std::uint32_t goes_on = rt_error(session, message);
    sysfunc::give_null(session, type);
    return goes_on;
}

}  // namespace

// The messages stand in the order of the failures.
std::uint32_t fail(COB_THIS* session, shr::crypt::failure failed, std::uint16_t type) {
    // A failure numbered 3 takes the third message after `not_in_code_page`. A new failure
    // therefore needs its message at the same place in the row.
    return raise(session, error::not_in_code_page + static_cast<std::uint32_t>(failed), type);
}

std::uint32_t fail_for_text(COB_THIS* session, std::uint16_t type) {
    return raise(session, error::not_in_code_page, type);
}

std::uint32_t give(COB_THIS* session, const shr::crypt::result& made) {
    return made.failed == shr::crypt::failure::none ? sysfunc::give_blob(session, made.data)
                                                    : fail(session, made.failed);
}

}  // namespace services
