// Reads numbers from texts, and tests what texts name.
#include "../steps/numberoperands.h"
#include "texts.h"
#include "values/moments.h"
#include "values/textnumbers.h"

namespace engine {

namespace {

// False for null, and for an array of texts.
template <std::uint16_t type>
[[gnu::noinline]] bool reads(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const rt_instruction* from = ip + 1;
    // The test for a constant comes first, because a constant's instruction names no slot to look
    // into.
    if (from->b != text_constant && slot(at, from->a).value.is_array()) return false;
    const texts::text given = texts::text_at(session, from, at);
    // Nothing has been released yet, so an operand that owns its text still has it after a
    // failure.
    if (!given.units) return false;
    const numbers::number<type> number = text_numbers::read<type>(given.units, given.length);
    // Has to come between reading and writing. The number is read from the block freed here, and
    // release() clears the operand's bits and flags, which would wipe the result if c is the same
    // slot.
    texts::release(session, from, 1, at);
    put_complete<type>(slot(at, ip->c), number, 0);
    return true;
}

bool is_date(const char16_t* text) { return moments::is_text_of(text, shr_kind_date); }
bool is_time(const char16_t* text) { return moments::is_text_of(text, shr_kind_time); }

template <auto* test>
[[gnu::noinline]] bool answers(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // The tests take no length, so they need the units up to the null, and a text without a known
    // length isn't measured.
    const char16_t* units = texts::units_at(session, ip + 1, at);
    if (!units) return false;
    const bool holds = test(units);
    texts::release(session, ip + 1, 1, at);
    put_truth(slot(at, ip->c), holds);
    return true;
}
template <auto* test>
constexpr step* test_text = texts::attempt<answers<test>, 1>;

}  // namespace

// Null for an opcode that tests nothing here.
step* find_text_test(std::uint16_t opcode) {
    return opcode == op_isnumber ? test_text<text_numbers::is_number>
           : opcode == op_isdate ? test_text<is_date>
           : opcode == op_istime ? test_text<is_time>
                                 : nullptr;
}

// Null for types without a reading, among them type_uint and type_ulong.
step* find_reading(std::uint16_t type) {
    switch (type) {
        case type_int: return texts::attempt<reads<type_int>, 1>;
        case type_long: return texts::attempt<reads<type_long>, 1>;
        case type_longlong: return texts::attempt<reads<type_longlong>, 1>;
        case type_double: return texts::attempt<reads<type_double>, 1>;
        case type_decimal: return texts::attempt<reads<type_decimal>, 1>;
        default: return nullptr;
    }
}

}  // namespace engine
