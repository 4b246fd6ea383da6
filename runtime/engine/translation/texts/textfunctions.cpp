// The functions on texts that are steps (textsteps.h): lengths, parts, searches, letters.
#include "shr/pattern.h"
#include "shr/sametext.h"
#include "sysfunc/textcuts.h"
#include "texts.h"

namespace engine {

using namespace texts;

namespace {

// Gives the null flag itself rather than a truth value, so that callers can or it into the type
// word of their result. A constant has no slot to look at and is never null.
inline std::uint16_t null_of(const rt_instruction* source, frame* at) {
    return source->b == text_constant ? 0 : slot(at, source->a).value.flags & value_flag::null;
}

// Returns a text that needn't be freed afterwards. It has no `units` when the operand owns it.
inline text lent_text(const rt_instruction* ip, frame* at) {
    // The result also lacks `units` when known_text() can't tell the length at once, as for a null
    // text or a block whose length is unknown. Callers must therefore read a missing text as "take
    // the slower way", not as null.
    return is_owned(ip, at) ? text{} : known_text(ip, at);
}

// Goes on at ip + 2, because the instruction behind this one only names the text.
inline position put_length(COB_THIS* session, const rt_instruction* ip, frame* at, std::int32_t length,
                           std::uint16_t null) {
    expr_stack_slot& to = slot(at, ip->c);
    put_complete<type_long>(to, length, null);
    to.flags = 0;
    NEXT(ip + 2, at);
}
// Writes a letter's code as an int or a char.
inline void put_code(expr_stack_slot& to, std::uint64_t type, char16_t code, std::uint16_t null = 0) {
    to.value.bits = code;
    put_type(to, static_cast<std::uint16_t>(type), value_word::inline16 | null);
    // Without this a stale owns_value flag could make release() free the number as if it were a
    // pointer.
    to.flags = 0;
}

// Takes the length of null, and of texts in rare forms.
[[gnu::noinline]] position take_other_length(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // The null flag has to be read before release(), which clears the operand's slot.
    const std::uint16_t null = null_of(ip + 1, at);
    // A nonzero a means that a null text isn't answered here. Otherwise the length of null is -1,
    // with the null flag set as well.
    if (ip->a && null) return bail_out(session, ip, at);
    const text from = text_at(session, ip + 1, at);
    // The length is already held in `from`, so the block may go. Releasing after put_length()
    // would wipe the result if c is the operand's own slot.
    release(session, ip + 1, 1, at);
    return put_length(session, ip, at, from.units ? static_cast<std::int32_t>(from.length) : -1, null);
}
[[gnu::noinline]] position take_other_code(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const std::uint16_t null = null_of(ip + 1, at);
    if (ip->a && null) return bail_out(session, ip, at);
    const char16_t* units = units_at(session, ip + 1, at);
    // Null gives 0xFFFF as an int and 0 as any other type. The unit is copied here because
    // release() may free the block it lies in.
    const char16_t of_null = ip->b == type_int ? 0xFFFF : 0, code = null ? of_null : units ? *units : 0;
    release(session, ip + 1, 1, at);
    put_code(slot(at, ip->c), static_cast<std::uint64_t>(ip->b), code, null);
    NEXT(ip + 2, at);
}

}  // namespace

position take_text_length(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const text from = lent_text(ip + 1, at);
    // This covers owned texts too: they have to be freed, which only the slower function does.
    if (!from.units) return take_other_length(session, ip, at);
    return put_length(session, ip, at, static_cast<std::int32_t>(from.length), 0);
}
position take_code(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const text from = lent_text(ip + 1, at);
    if (!from.units) return take_other_code(session, ip, at);
    // Needs no test for an empty text: the 0 that ends it is read as its code.
    put_code(slot(at, ip->c), static_cast<std::uint64_t>(ip->b), *from.units);
    NEXT(ip + 2, at);
}

namespace {

// Whether the numbers that a function takes are not null. Nulls are left to the system function.
template <std::size_t count>
inline bool has_numbers(const rt_instruction* ip, frame* at) {
    // With a count of 1 only the slot at a is looked at, with 0 neither, so instructions may leave
    // unused operands unset.
    return (count < 1 || !is_null(slot(at, ip->a))) && (count < 2 || !is_null(slot(at, ip->b)));
}

// Searches a text. `position` may take a limit, where the search begins or ends.
template <auto* position, bool has_limit, std::int32_t usual_limit>
[[gnu::noinline]] bool finds(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Both texts are read before anything is released or written. Returning false thus leaves the
    // operands as they were for bail_out().
    text whole = text_at(session, ip + 1, at), sought = text_at(session, ip + 2, at);
    if (!whole.units || !sought.units || !has_numbers<has_limit>(ip, at)) return false;
    // Without a limit the slot at a isn't touched, and `usual_limit` stands in for it.
    std::int32_t found = position({whole.units, whole.length}, {sought.units, sought.length},
                                  has_limit ? slot(at, ip->a).value.as_long() : usual_limit);
    release(session, ip + 1, 2, at);
    put_complete<type_long>(slot(at, ip->c), found, 0);
    return true;
}

// An empty text matches nothing.
[[gnu::noinline]] bool matches(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const text whole = text_at(session, ip + 1, at);
    if (!whole.units) return false;
    const bool found =
        whole.length && shr_pattern_match(whole.units, static_cast<const char16_t*>(ip->data)) > 0;
    // The pattern comes from the instruction's data, not from an operand, so just one text is
    // released.
    release(session, ip + 1, 1, at);
    put_truth(slot(at, ip->c), found);
    slot(at, ip->c).flags = 0;
    return true;
}

// Whether the text may be changed in place, which a lasting one must not.
inline bool has_room(const value_record& text) {
    // A block without a measured length gives no `number`, and a size of 0 leaves nothing to write
    // to. The size isn't compared with the new length, since a part is never longer than the text
    // it comes from.
    const shr_block_measure block = shr_heap_measure(text.pointer<void>());
    return block.number && block.size;
}
// Cuts the operand's own text down to a part of it.
inline void cut_in_place(const rt_instruction* ip, frame* at, std::u16string_view part) {
    expr_stack_slot& from = slot(at, ip[1].a);
    auto* cell = from.value.pointer<char16_t>();
    // The part lies inside the same block, so the pieces may overlap and memcpy() won't do. Taking
    // "cde" out of "abcdef" moves three units to the front, ends them at index 3 and sets the
    // length to 3.
    std::memmove(cell, part.data(), part.size() * sizeof(char16_t));
    cell[part.size()] = 0;
    *shr_heap_measure(cell).number = static_cast<std::uint32_t>(part.size());
    // The operand gives up the block before c gets it, otherwise two slots would own it and it
    // would be freed twice. This must precede put_text(), as c may be the same slot.
    from.value.bits = 0;
    from.flags = 0;
    put_text(slot(at, ip->c), cell);
}

// Lets functions that change every letter go through takes_part() like those that cut.
std::u16string_view whole_text(std::u16string_view text) { return text; }
std::u16string_view left_trimmed(std::u16string_view text) { return shr::trim_left(text); }
std::u16string_view right_trimmed(std::u16string_view text) { return shr::trim_right(text); }
std::u16string_view trimmed(std::u16string_view text) { return right_trimmed(left_trimmed(text)); }
std::u16string_view rest_of(std::u16string_view text, std::int32_t position) {
    return text_cuts::middle_part(text, position, INT32_MAX);
}

// Counts the numbers that a function takes besides the text: the one at a, or those at a and b.
template <typename... Numbers>
constexpr std::size_t count_numbers(std::u16string_view (*)(std::u16string_view, Numbers...)) {
    return sizeof...(Numbers);
}
template <auto* part>
inline std::u16string_view cut(const text& whole, const rt_instruction* ip, frame* at) {
    const std::u16string_view units(whole.units, whole.length);
    // The branches must be chosen by `if constexpr`, because a call with the wrong number of
    // arguments wouldn't compile.
    if constexpr (count_numbers(part) == 0)
        return part(units);
    else if constexpr (count_numbers(part) == 1)
        return part(units, slot(at, ip->a).value.as_long());
    else
        return part(units, slot(at, ip->a).value.as_long(), slot(at, ip->b).value.as_long());
}

// Copies a part of a text; `change` then changes the copy.
template <auto* part, auto change>
[[gnu::noinline]] bool takes_part(COB_THIS* session, const rt_instruction* ip, frame* at) {
    constexpr std::size_t numbers = count_numbers(part);
    const text whole = text_at(session, ip + 1, at);
    if (!whole.units || !has_numbers<numbers>(ip, at)) return false;
    // This is a view into the source and holds only until the source is moved or released.
    const std::u16string_view units = cut<part>(whole, ip, at);
    // An operand's own text is reused without a new block. There is nothing to release afterwards,
    // since cut_in_place() hands the block on to c.
    if (is_owned(ip + 1, at) && has_room(slot(at, ip[1].a).value)) {
        cut_in_place(ip, at, units);
        // The units now start at the front of the block at c. Of the old view only the size is
        // still right.
        change({slot(at, ip->c).value.pointer<char16_t>(), units.size()});
        return true;
    }
    // make_text() calls this twice for a text of at most one unit that turns out not to be a
    // lasting one, so it must start from the source each time. The lasting letter is looked up
    // after `change`, and so fits the changed unit.
    const auto write = [&](char16_t* to) {
        copy_units(to, units.data(), static_cast<std::uint32_t>(units.size()));
        change({to, units.size()});
    };
    // The source is released only after the copy is written, and not at all when there is no
    // memory. Spare room is asked for only by functions that take numbers, as `bits` isn't
    // consulted for the others.
    return make_text(session, ip, 1, at, units.size(), write, numbers && ip->bits);
}
constexpr auto nothing = [](std::span<char16_t>) {};
template <auto* part, auto change = nothing>
position take_part(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return attempt<takes_part<part, change>, 1>(session, ip, at);
}

template <auto* part>
position lend_part(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Nothing is copied or released here. The result points into this text and is valid only while
    // the text stays in place and unchanged.
    const text whole = text_at(session, ip + 1, at);
    if (!whole.units || !has_numbers<count_numbers(part)>(ip, at)) [[unlikely]]
        return bail_out(session, ip, at);
    put_part(slot(at, ip->c), cut<part>(whole, ip, at));
    NEXT(ip + 2, at);
}

// Repeats a text, or a blank, up to a length.
template <std::int32_t texts>
[[gnu::noinline]] bool fills(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // `texts` is 1 or 0 and also tells make_text() how many operands to release. The blank is a
    // literal and belongs to none.
    const text repeated = texts ? text_at(session, ip + 1, at) : text{u" ", 1};
    if (!repeated.units || !has_numbers<1>(ip, at)) return false;
    // Repeating an empty text would never fill anything, so the result is empty then. Lengths
    // above the longest text are refused by make_text().
    const std::size_t length =
        repeated.length ? text_cuts::clamp_length(slot(at, ip->a).value.as_long(), INT32_MAX) : 0;
    return make_text(session, ip, texts, at, length, [&](char16_t* to) {
        text_cuts::repeat(to, length, {repeated.units, repeated.length});
    });
}

[[gnu::noinline]] bool replaces(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const text whole = text_at(session, ip + 1, at), middle = text_at(session, ip + 2, at);
    if (!whole.units || !middle.units || !has_numbers<2>(ip, at)) return false;
    // `start` and `end` are indexes from 0 that enclose the units to drop; the count is limited to
    // what is left behind `start`, so `end` stays within the text.
    const auto start = static_cast<std::uint32_t>(
                   text_cuts::index_of(slot(at, ip->a).value.as_long(), whole.length)),
               end = start + static_cast<std::uint32_t>(text_cuts::clamp_length(
                                 slot(at, ip->b).value.as_long(), whole.length - start));
    // Summed in 64 bits, so that two long texts can't wrap around before make_text() checks the
    // limit. For "abcdef" with start 1, end 3 and "XYZ" this is 6 - 2 + 3 = 7, which gives
    // "aXYZdef".
    const std::uint64_t length = std::uint64_t{whole.length} - (end - start) + middle.length;
    return make_text(session, ip, 2, at, length, [&](char16_t* to) {
        copy_units(to, whole.units, start);
        copy_units(to + start, middle.units, middle.length);
        copy_units(to + start + middle.length, whole.units + end, whole.length - end);
    });
}

}  // namespace

#define FIND(name, ...)                                                            \
    position find_##name(COB_THIS* session, const rt_instruction* ip, frame* at) { \
        return attempt<finds<__VA_ARGS__>, 2>(session, ip, at);                    \
    }
// The arguments are the search, whether a holds a limit, and the limit used if not: forward
// searches begin at position 1, backward ones at the largest position. With a limit in a the last
// argument is ignored.
FIND(text, text_cuts::position_in, false, 1)
FIND(text_from, text_cuts::position_in, true, 1)
FIND(last_text, text_cuts::last_position_in, false, INT32_MAX)
FIND(last_text_until, text_cuts::last_position_in, true, INT32_MAX)
#undef FIND

position match_text(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return attempt<matches, 1>(session, ip, at);
}

position fill_text(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return attempt<fills<1>, 1>(session, ip, at);
}
position make_spaces(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // No text instruction follows this one, so the next step is directly behind it.
    return attempt<fills<0>, 0>(session, ip, at);
}
position replace_part(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return attempt<replaces, 2>(session, ip, at);
}

position take_left(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return take_part<text_cuts::left_part>(session, ip, at);
}
position take_right(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return take_part<text_cuts::right_part>(session, ip, at);
}
position take_rest(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return take_part<rest_of>(session, ip, at);
}
position take_middle(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return take_part<text_cuts::middle_part>(session, ip, at);
}
position take_trimmed(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return take_part<trimmed>(session, ip, at);
}
position take_left_trimmed(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return take_part<left_trimmed>(session, ip, at);
}
position take_right_trimmed(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return take_part<right_trimmed>(session, ip, at);
}
position take_reversed(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return take_part<whole_text, text_cuts::reverse>(session, ip, at);
}

// The steps are told apart by their addresses. Any other step, such as the trimming ones, gives
// null, and a new lender has to be entered here.
step* lender_of_part(step* taker) {
    if (taker == take_left) return lend_part<text_cuts::left_part>;
    if (taker == take_right) return lend_part<text_cuts::right_part>;
    if (taker == take_rest) return lend_part<rest_of>;
    return taker == take_middle ? lend_part<text_cuts::middle_part> : nullptr;
}

namespace {

// Returns the lasting text of a letter. Null if there is none, or none yet.
inline char16_t* known_letter(const rt_instruction* ip, char16_t letter) {
    // The instruction's data is a table with one pointer per letter, and the range check keeps the
    // read inside it. The texts found may be put into slots as owned, because is_owned() excludes
    // lasting ones.
    return letter < ob_lasting_texts::letter_count ? static_cast<char16_t**>(ip->data)[letter] : nullptr;
}

// Returns the letter at the position at a, or 0 outside of the text.
inline char16_t letter_inside(const text& whole, const rt_instruction* ip, frame* at) {
    const std::u16string_view part =
        text_cuts::middle_part({whole.units, whole.length}, slot(at, ip->a).value.as_long(), 1);
    return part.empty() ? u'\0' : part.front();
}

[[gnu::noinline]] bool takes_other_letter(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const text whole = text_at(session, ip + 1, at);
    if (!whole.units) return false;
    const char16_t letter = letter_inside(whole, ip, at);
    // A length of 0 or 1 comes from the comparison: outside of the text the letter is 0 and the
    // result is the empty text. The letter is captured by value, since its source is released in
    // make_text().
    return make_text(session, ip, 1, at, letter != 0, [=](char16_t* to) { *to = letter; });
}
position take_other_letter(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return attempt<takes_other_letter, 1>(session, ip, at);
}

}  // namespace

// Most letters have a lasting text, which takes no call.
position take_letter(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const text whole = lent_text(ip + 1, at);
    const expr_stack_slot& place = slot(at, ip->a);
    // A nonzero b asks for this test. The slower function doesn't repeat it, so it has to come
    // first.
    if (ip->b && is_null(place)) return bail_out(session, ip, at);
    // Positions count from 1. Position 0 wraps to 4294967295 and negative ones to similarly large
    // values, so the one comparison with the length below rejects them as well as positions past
    // the end.
    const std::uint32_t index = place.value.as_ulong() - 1;
    char16_t* const letter =
        whole.units && index < whole.length ? known_letter(ip, whole.units[index]) : nullptr;
    // Reached for owned texts, unknown lengths, positions outside and letters without an entry in
    // the table. Nothing has been written yet, so the slower function can start afresh.
    if (!letter) return take_other_letter(session, ip, at);
    put_text(slot(at, ip->c), letter);
    NEXT(ip + 2, at);
}

namespace {

[[gnu::noinline]] bool takes_code_inside(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const text whole = text_at(session, ip + 1, at);
    if (!whole.units) return false;
    const char16_t code = letter_inside(whole, ip, at);
    release(session, ip + 1, 1, at);
    // The type of the result is in `bits` here, as b already tells whether to test for null.
    put_code(slot(at, ip->c), ip->bits, code);
    return true;
}
[[gnu::noinline]] position take_other_code_inside(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return attempt<takes_code_inside, 1>(session, ip, at);
}

template <null_form null>
position take_code_inside(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const text whole = lent_text(ip + 1, at);
    const expr_stack_slot& place = slot(at, ip->a);
    if (ip->b && is_null(place)) return bail_out(session, ip, at);
    // Wraps for positions below 1, as in take_letter(). It is computed before the result is
    // written, because c may be the slot that holds the position.
    const std::uint32_t index = place.value.as_ulong() - 1;
    if (!whole.units || index >= whole.length) return take_other_code_inside(session, ip, at);
    expr_stack_slot& to = slot(at, ip->c);
    to.value.bits = whole.units[index];
    to.flags = 0;
    // In the plain form this way leaves the slot's type as it was, while the slower way writes it
    // in both forms.
    if (null != plain) put_type(to, static_cast<std::uint16_t>(ip->bits), value_word::inline16);
    NEXT(ip + 2, at);
}

}  // namespace

step* code_inside(null_form null) {
    // The form is fixed when the step is chosen, so the step itself doesn't test it while running.
    return null == plain ? take_code_inside<plain> : take_code_inside<marked>;
}

namespace {

[[gnu::noinline]] position make_other_letter(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const expr_stack_slot& from = slot(at, ip->a);
    const char16_t letter = from.value.as_uint();
    // Null is tested first, so make_text() never writes c for it. Code 0 gives the empty text, and
    // no operand is released because the source is a number.
    if (is_null(from) || !make_text(session, ip, 0, at, letter != 0, [=](char16_t* to) { *to = letter; }))
        return bail_out(session, ip, at);
    NEXT(ip + 1, at);
}

}  // namespace

position make_letter(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const expr_stack_slot& from = slot(at, ip->a);
    // The lookup may precede the null test, since known_letter() checks the range of whatever a
    // null slot holds and the next line discards the result.
    char16_t* const letter = known_letter(ip, from.value.as_uint());
    if (!letter || is_null(from)) return make_other_letter(session, ip, at);
    put_text(slot(at, ip->c), letter);
    NEXT(ip + 1, at);
}

namespace {

template <char16_t first_changed, step long_text>
position change_case(COB_THIS* session, const rt_instruction* ip, frame* at) {
    constexpr unsigned alphabet = 26, other_case = 0x20;
    const text whole = lent_text(ip + 1, at);
    // Only a single ASCII letter is handled here. Owned texts have no `units` and go to
    // `long_text`, which can change them in place.
    if (!whole.units || whole.length != 1 || *whole.units >= shr::ascii_end)
        return long_text(session, ip, at);
    // One unsigned comparison checks both ends: from u'a', "z" gives 25 and changes, "{" gives 26
    // and doesn't, and "Z" wraps to a huge number.
    const bool changes = *whole.units - unsigned{first_changed} < alphabet;
    // The two cases differ in one bit: 0x61 ^ 0x20 is 0x41, so "a" becomes "A". Units that don't
    // change map to their own lasting text.
    char16_t* const letter = known_letter(ip, changes ? *whole.units ^ other_case : *whole.units);
    if (!letter) return long_text(session, ip, at);
    put_text(slot(at, ip->c), letter);
    NEXT(ip + 2, at);
}

}  // namespace

position take_upper(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // The first letter given is that of the case to be replaced, so it must be the opposite of
    // what the function behind it makes.
    return change_case<u'a', take_part<whole_text, shr::make_upper>>(session, ip, at);
}
position take_lower(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return change_case<u'A', take_part<whole_text, shr::make_lower>>(session, ip, at);
}

}  // namespace engine
