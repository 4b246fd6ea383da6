// Writes numbers, dates and times as texts, in their usual form or through a mask.
#include <bit>
#include <charconv>

#include "../steps/digits.h"
#include "shr/mask.h"
#include "shr/number.h"
#include "shr/plainmask.h"
#include "texts.h"
#include "values/moments.h"

namespace engine {

using namespace texts;

namespace {

// Returns the length. Copying the whole buffer takes fewer instructions than copying only the digits.
template <typename T>
inline std::uint32_t write_whole(char16_t* digits, T number) {
    // The zeros end the text, as to_chars writes no null itself. The longest 64-bit number,
    // -9223372036854775808, takes 20 units, which leaves four.
    char written[24] = {};
    const char* end = std::to_chars(written, std::end(written), number).ptr;
    // Writes 24 units however short the number is, so `digits` needs room for them. For -123 the
    // length returned is still 4.
    std::copy(written, std::end(written), digits);
    return static_cast<std::uint32_t>(end - written);
}

// Writes a number in its usual form, or through a mask.
template <std::uint16_t type>
inline std::uint32_t write_formatted(std::span<char16_t> to, const char16_t* mask,
                                     const numbers::number<type>& number) {
    const auto size = static_cast<std::uint32_t>(to.size());
    // Decimals and doubles pass a null mask on to their formatter; whole numbers without a mask
    // take the shorter way through write_whole().
    if constexpr (type == type_decimal)
        return shr_format_decimal(to.data(), size, mask, &number, shr_format_value);
    else if constexpr (type == type_double)
        return shr_format_double(to.data(), size, mask, number, shr_format_value);
    else
        return mask ? shr_format_longlong(to.data(), size, mask, number, shr_format_value)
                    : write_whole(to.data(), number);
}

template <std::uint16_t type, bool has_mask>
[[gnu::noinline]] bool writes_number(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const expr_stack_slot& from = slot(at, ip->a);
    // Gives up before anything is written, so the operand and the target are as they were.
    if (is_null(from)) return false;
    // Sized for the longest text of either form. Without a mask, `compiled` is one unused unit,
    // because an array can't be empty.
    char16_t written[has_mask ? shr_mask_size : std::max(shr_number_text_size, shr_dec_text_size) + 1];
    char16_t compiled[has_mask ? shr_mask_size : 1];
    // The mask stands in the instruction after ip. It is compiled on each run, with the country
    // that applies then.
    if (has_mask)
        shr_format_compile_number(compiled, static_cast<const char16_t*>(ip[1].data), shr_mask_size, 0,
                                  shr::user_country());
    const std::uint32_t length =
        write_formatted<type>(written, has_mask ? compiled : nullptr, number_at<type>(from));
    return make_text(session, ip, 0, at, {written, length});
}
template <std::uint16_t type>
[[gnu::noinline]] bool writes_short_number(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const expr_stack_slot& from = slot(at, ip->a);
    if (is_null(from)) return false;
    written_number written;
    return make_text(session, ip, 0, at, written.write(number_at<type>(from)));
}
template <std::uint16_t type, bool has_mask>
position write_number(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Only these three types take the short buffer of written_number; type_ulong and type_longlong
    // go the general way. The number given to attempt() matches the instructions read after ip:
    // one with a mask, none without.
    if constexpr (!has_mask && (type == type_int || type == type_uint || type == type_long))
        return attempt<writes_short_number<type>, 0>(session, ip, at);
    else
        return attempt<writes_number<type, has_mask>, has_mask>(session, ip, at);
}

// Whole numbers of all sizes are written as 64-bit ones.
template <std::uint16_t type>
using plain_type =
    std::conditional_t<std::is_integral_v<numbers::number<type>>, std::int64_t, const numbers::number<type>&>;
// A decimal with many digits is first rounded to the mask's places.
template <std::uint16_t type>
inline bool take_shown(shr::plain_number& taken, const expr_stack_slot& from, shr::plain_mask mask) {
    // The exact value is tried first, so a decimal is rounded only when it can't be taken as it
    // is.
    if (take_plain(taken, plain_type<type>(number_at<type>(from)))) return true;
    if constexpr (type == type_decimal) {
        shr_dec shown;
        // Rounds into a copy, so the operand keeps all its digits. With places = 2, a decimal
        // 1.23456 that wasn't taken is tried again as 1.23.
        shr_dec_round(&shown, &number_at<type_decimal>(from), mask.places);
        return take_plain(taken, shown);
    }
    return false;
}
// Writes a number through the plain mask (shr/plainmask.h) in b.
template <std::uint16_t type>
[[gnu::noinline]] bool writes_digits(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const expr_stack_slot& from = slot(at, ip->a);
    // b holds the mask itself, not a slot or an address. bit_cast compiles only while plain_mask
    // has the same size as b.
    const auto mask = std::bit_cast<shr::plain_mask>(ip->b);
    shr::plain_number number;
    if (is_null(from) || !take_shown<type>(number, from, mask)) return false;
    char16_t written[shr::plain_text_size];
    // Writes from the end of the buffer backwards and returns the first unit. A text of 5 units
    // thus starts 5 before the end, and the range from `first` to the end is its length; no null
    // follows it.
    const char16_t* first = write_plain(std::end(written), mask, number, shr::user_country());
    // Some numbers can't be written through this mask; nothing has been stored by then.
    if (!first) return false;
    return make_text(session, ip, 0, at, {first, std::end(written)});
}

// The steps are in the order of `writing`.
template <std::uint16_t type>
constexpr step* writers[] = {write_number<type, false>, write_number<type, true>,
                             attempt<writes_digits<type>, 0>};

template <std::uint16_t... types>
step* find_writer(std::uint16_t type, writing how) {
    // Stays null when the type isn't among `types`, so callers have to test the result.
    step* found = nullptr;
    ((type == types ? void(found = writers<types>[static_cast<int>(how)]) : void()), ...);
    return found;
}

}  // namespace

// A type that is added here also needs its branch in write_formatted() and has to work with
// take_plain().
step* find_number_writer(std::uint16_t type, writing how) {
    return find_writer<type_int, type_uint, type_long, type_ulong, type_longlong, type_double, type_decimal>(
        type, how);
}

namespace {

[[gnu::noinline]] bool writes_moment(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // units_at() finds the value's address wherever it is stored; char16_t is only the type it
    // returns, and the bytes are a shr_datetime.
    const auto* held = reinterpret_cast<const shr_datetime*>(units_at(session, ip + 1, at));
    if (!held) return false;
    const shr_datetime moment = moments::joined(*held, *held);
    const auto* mask = static_cast<const char16_t*>(ip[2].data);
    char16_t written[shr_mask_size];
    // Without a mask, ip->a chooses the usual form. It names no slot here, which is why the
    // operand stands in ip[1], and make_text() is given 1 instead of 0.
    const std::uint32_t length = mask ? shr_format_datetime(written, shr_mask_size, mask, &moment, 0)
                                      : shr_datetime_format(written, &moment, ip->a);
    return make_text(session, ip, 1, at, {written, length});
}

}  // namespace

position write_moment(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Two instructions follow ip: the operand and the mask.
    return attempt<writes_moment, 2>(session, ip, at);
}

}  // namespace engine
