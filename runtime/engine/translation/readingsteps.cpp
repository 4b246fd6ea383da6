// Numbers that texts name, and questions about texts.
#include "moments.h"
#include "numberoperands.h"
#include "shr/number.h"
#include "textnumbers.h"
#include "texts.h"

namespace engine {

namespace {

// False for null, and for an array of texts.
template <std::uint16_t type>
[[gnu::noinline]] bool reads(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // The text is named by the instruction behind this one. So the step takes up two, and
    // read_number goes on at ip + 2.
    const rt_instruction* from = ip + 1;
    // A constant has no slot to ask. Each refusal comes before anything is released or put, so
    // bail_out begins with the operands as they were.
    if (from->b != text_constant && slot(at, from->a).value.is_array()) return false;
    const texts::text given = texts::text_at(session, from, at);
    if (!given.units) return false;
    const numbers::number<type> number = text_numbers::read<type>(given.units, given.length);
    // The text must be read before it is released, as its units may be gone afterwards. The number
    // is put last, which also holds when it goes to the slot the text came from.
    texts::release(session, from, 1, at);
    put_complete<type>(slot(at, ip->c), number, 0);
    return true;
}
template <std::uint16_t type>
position read_number(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!reads<type>(session, ip, at)) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 2, at);
}

// Gives the check the form that `test` needs, a function of the text alone.
bool is_date(const char16_t* text) { return moments::is_text_of(text, shr_kind_date); }
bool is_time(const char16_t* text) { return moments::is_text_of(text, shr_kind_time); }

template <auto* test>
[[gnu::noinline]] bool answers(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const char16_t* units = texts::units_at(session, ip + 1, at);
    if (!units) return false;
    // The answer is worked out while the text is still held, and put only after the release, as in
    // reads().
    const bool holds = test(units);
    texts::release(session, ip + 1, 1, at);
    put_truth(slot(at, ip->c), holds);
    return true;
}
template <auto* test>
position test_text(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!answers<test>(session, ip, at)) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 2, at);
}

}  // namespace

step* find_text_test(std::uint16_t opcode) {
    return opcode == op_isnumber ? test_text<shr_is_number>
           : opcode == op_isdate ? test_text<is_date>
           : opcode == op_istime ? test_text<is_time>
                                 : nullptr;
}

// Null for types that no text can be read as here; the caller has to check for it.
step* find_reading(std::uint16_t type) {
    switch (type) {
        case type_int: return read_number<type_int>;
        case type_long: return read_number<type_long>;
        case type_longlong: return read_number<type_longlong>;
        case type_double: return read_number<type_double>;
        case type_decimal: return read_number<type_decimal>;
        default: return nullptr;
    }
}

}  // namespace engine
