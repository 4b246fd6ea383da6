#include "anysteps.h"

#include "../calls/callsteps.h"
#include "../calls/variablesteps.h"
#include "../texts/answers.h"
#include "../texts/texts.h"
#include "../translations.h"
#include "numberoperands.h"
#include "objmgr/classes.h"
#include "values/any.h"
#include "values/lastingtexts.h"

namespace engine {

using namespace texts;

namespace {

// Whether the value is an int or a long, the most frequent numbers.
inline bool is_whole_number(const value_record& value) {
    constexpr std::uint32_t types = 1u << type_int | 1u << type_long;
    return value.type < 32 && types >> value.type & 1 &&
           !(value.flags & (value_flag::null | value_flag::array));
}
inline std::int32_t whole_number(const value_record& value) {
    return value.type == type_int ? value.as_int() : value.as_long();
}

// Reads a decimal or a whole number as a decimal. False for other values.
using shr::small_decimal::parts;
inline bool take_decimal(const value_record& value, parts& taken) {
    if (is_whole_number(value)) {
        taken = {whole_number(value), 0};
        return true;
    }
    const auto* cell = value.pointer<shr_dec>();
    if (value.type != type_decimal || value.flags & (value_flag::null | value_flag::array) ||
        value.kind() != storage_kind::heap || !cell)
        return false;
    return take_apart(*cell, taken);
}
inline bool take_decimals(const rt_instruction* ip, frame* at, parts& left, parts& right) {
    return ip[1].b != text_constant && ip[2].b != text_constant &&
           take_decimal(slot(at, ip[1].a).value, left) && take_decimal(slot(at, ip[2].a).value, right);
}

inline bool counts_object(const rt_instruction* ip, frame* at) {
    return ip->b == text_operand && holds_object(slot(at, ip->a).value);
}

}  // namespace

// ---- what an any holds, as an operand

position make_held_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Copying an array may run a script, so the exact loop does it.
    if (slot(at, ip->a).value.is_array()) [[unlikely]]
        return bail_out(session, ip, at);
    expr_stack_slot& to = slot(at, ip->c);
    to.group_id = static_cast<std::uint16_t>(ip->b);
    copy_held(session, to, slot(at, ip->a));
    NEXT(ip + 1, at);
}

position give_held(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& value = slot(at, ip->a).value;
    if (!objmgr::has_data(value) || value.reference_mode()) return make_held_whole(session, ip, at);
    return give_variable(session, ip, at);
}

position expect_held(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& value = slot(at, ip->a).value;
    if (value.type != ip->b || value.is_array()) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 1, at);
}

namespace {

inline std::uint64_t type_of(const value_record& value) {
    return holds_object(value) && value.bits ? bits_of(value.pointer<OB_OBJECT>()->runtime_class)
                                             : value.type;
}

// Returns null for a value that the function ClassName must look at itself.
[[gnu::noinline]] const char16_t* find_name(COB_THIS* session, const value_record& value) {
    const char16_t* name = nullptr;
    if (!is_class_type(value.type))
        name = ot_get_class_name(session, nullptr, value.type);
    else if (holds_object(value) && value.bits && value.pointer<OB_OBJECT>()->runtime_class)
        name = value.pointer<OB_OBJECT>()->runtime_class->class_name;
    const char16_t* lasting = name ? values::lasting_text(session, name) : nullptr;
    if (lasting) session->translations->names.at(type_of(value)) = {type_of(value), lasting};
    return lasting;
}

}  // namespace

position name_type(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& value = slot(at, ip->a).value;
    if (value.is_null() || value.is_array() || value.is_packet()) [[unlikely]]
        return bail_out(session, ip, at);
    const known_names::entry& known = session->translations->names.at(type_of(value));
    const char16_t* name =
        known.name && known.type == type_of(value) ? known.name : find_name(session, value);
    if (!name) [[unlikely]]
        return bail_out(session, ip, at);
    expr_stack_slot& to = slot(at, ip->c);
    to.value.set_pointer(name);
    put_type(to, type_string, value_word::heap);
    to.group_id = no_index;
    to.flags = 0;
    NEXT(ip + 1, at);
}

namespace {

enum class reading_form { plain, complete, nullable };

template <std::uint16_t type, reading_form form>
inline void put_read(expr_stack_slot& to, const numbers::number<type>& number, std::uint16_t null) {
    if constexpr (form == reading_form::plain)
        put_bare<type>(to, number);
    else
        put_complete<type>(to, number, null);
}

template <std::uint16_t type, reading_form form>
[[gnu::noinline]] position read_other(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& held = slot(at, ip->a).value;
    const bool is_number = !held.is_array() && ot_type_attr(held.type) == 1;
    if (!is_number || (held.is_null() && form != reading_form::nullable)) return bail_out(session, ip, at);
    put_read<type, form>(slot(at, ip->c), numbers::read_as<type>(session, held),
                         held.flags & value_flag::null);
    NEXT(ip + 1, at);
}

template <std::uint16_t type, reading_form form>
position read_held(COB_THIS* session, const rt_instruction* ip, frame* at) {
    using number = numbers::number<type>;
    const value_record& held = slot(at, ip->a).value;
    if (held.type != type || held.flags & (value_flag::null | value_flag::array)) [[unlikely]]
        return read_other<type, form>(session, ip, at);
    if constexpr (numbers::storage_of<type>::in_cell) {
        const auto* cell = held.pointer<number>();
        if (held.kind() != storage_kind::heap || !cell) [[unlikely]]
            return read_other<type, form>(session, ip, at);
        put_read<type, form>(slot(at, ip->c), *cell, 0);
    } else {
        number value;
        std::memcpy(&value, &held.bits, sizeof value);
        put_read<type, form>(slot(at, ip->c), value, 0);
    }
    NEXT(ip + 1, at);
}

position read_boolean(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& held = slot(at, ip->a).value;
    if (held.type != type_boolean || held.is_array()) [[unlikely]]
        return bail_out(session, ip, at);
    expr_stack_slot& to = slot(at, ip->c);
    to.value.bits = held.as_uint();
    put_type(to, type_boolean, value_word::inline16 | (held.flags & value_flag::null));
    NEXT(ip + 1, at);
}

template <std::uint16_t type>
constexpr held_reading reading_of{read_held<type, reading_form::plain>,
                                  read_held<type, reading_form::complete>,
                                  read_held<type, reading_form::nullable>};

}  // namespace

const held_reading* find_held_reading(std::uint16_t type) {
    static constexpr held_reading booleans{nullptr, nullptr, read_boolean};
    if (type == type_boolean) return &booleans;
    return numbers::visit(type, [](auto number) -> const held_reading* { return &reading_of<number()>; });
}

// ---- comparing and computing

namespace {

template <typename Relation>
unsigned orders_of() {
    return (Relation()(0, 1) ? values::below : 0u) | (Relation()(0, 0) ? values::same : 0u) |
           (Relation()(1, 0) ? values::above : 0u) | (std::is_same_v<Relation, unequal> ? values::apart : 0u);
}

template <typename Relation, answer wanted>
[[gnu::noinline]] position compare_others(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (names_text(ip + 1, at) && names_text(ip + 2, at))
        return reinterpret_cast<step*>(ip->bits)(session, ip, at);
    const bool is_known = ip[1].b != text_constant && ip[2].b != text_constant &&
                          !counts_object(ip + 1, at) && !counts_object(ip + 2, at);
    const std::optional<bool> holds =
        is_known ? values::compare_quietly(session, slot(at, ip[1].a).value, slot(at, ip[2].a).value,
                                           orders_of<Relation>())
                 : std::nullopt;
    if (!holds) return bail_out(session, ip, at);
    release(session, ip + 1, 2, at);
    return give_answer<wanted>(session, ip, at, *holds);
}

template <typename Relation, answer wanted>
[[gnu::flatten]] position compare_decimals(COB_THIS* session, const rt_instruction* ip, frame* at) {
    parts left, right;
    if (!take_decimals(ip, at, left, right) || !align(left, right))
        return compare_others<Relation, wanted>(session, ip, at);
    return give_answer<wanted>(session, ip, at, Relation()(left.digits, right.digits));
}

template <typename Relation, answer wanted>
position compare(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record &a = slot(at, ip[1].a).value, &b = slot(at, ip[2].a).value;
    if (ip[2].b == text_constant || !is_whole_number(a) || !is_whole_number(b))
        return compare_decimals<Relation, wanted>(session, ip, at);
    return give_answer<wanted>(session, ip, at, Relation()(whole_number(a), whole_number(b)));
}

template <typename Relation>
constexpr pair_comparison comparison{
    compare<Relation, answer::value>,
    {compare<Relation, answer::when_false>, compare<Relation, answer::when_true>}};

}  // namespace

const pair_comparison* find_any_comparison(std::uint16_t opcode) {
    switch (opcode) {
        COMPARISONS_OF(any, comparison)
        default: return nullptr;
    }
}

namespace {

template <typename Operation>
[[gnu::noinline]] position compute_others(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const bool is_constant = ip[1].b == text_constant || ip[2].b == text_constant;
    expr_stack_slot& to = slot(at, ip->c);
    if (std::is_same_v<Operation, addition> && names_text(ip + 1, at) && names_text(ip + 2, at)) {
        if (!join(session, ip + 1, 2, at, to)) return bail_out(session, ip, at);
    } else if (is_constant || !values::compute_quietly<Operation>(session, &to, slot(at, ip[1].a).value,
                                                                  slot(at, ip[2].a).value)) {
        return bail_out(session, ip, at);
    } else {
        to.flags = 0;
    }
    NEXT(ip + 3, at);
}

template <typename Operation>
[[gnu::flatten]] position compute_decimals(COB_THIS* session, const rt_instruction* ip, frame* at) {
    parts left, right;
    expr_stack_slot& to = slot(at, ip->c);
    if (!take_decimals(ip, at, left, right) || !on_digits<Operation>(left, right) ||
        !put_together(decimal_in(to), left))
        return compute_others<Operation>(session, ip, at);
    mark_decimal(to);
    to.flags = 0;
    NEXT(ip + 3, at);
}

template <typename Operation>
position compute(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if constexpr (!std::is_same_v<Operation, division>) {
        const value_record &a = slot(at, ip[1].a).value, &b = slot(at, ip[2].a).value;
        if (ip[1].b != text_constant && ip[2].b != text_constant && is_whole_number(a) &&
            is_whole_number(b)) {
            expr_stack_slot& to = slot(at, ip->c);
            put_complete<type_long>(to, Operation()(whole_number(a), whole_number(b)).value, 0);
            to.flags = 0;
            NEXT(ip + 3, at);
        }
        return compute_decimals<Operation>(session, ip, at);
    } else {
        return compute_others<Operation>(session, ip, at);
    }
}

}  // namespace

// A function of its own, since a step that gives away the address of a local can't jump to the next one.
[[gnu::noinline]] static bool put_other_sum(COB_THIS* session, const rt_instruction* ip, frame* at,
                                            value_record& record) {
    const value_record &a = slot(at, ip[1].a).value, &b = slot(at, ip[2].a).value;
    parts left, right;
    expr_stack_slot sum{};
    if (!(is_whole_number(a) && is_whole_number(b)) && take_decimals(ip, at, left, right) &&
        on_digits<addition>(left, right) && put_together(decimal_in(sum), left))
        mark_decimal(sum);
    else if (!values::compute_quietly<addition>(session, &sum, a, b))
        return false;
    return put_number(session, ip, at, record, sum.value);
}

position put_sum(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    const value_record &a = slot(at, ip[1].a).value, &b = slot(at, ip[2].a).value;
    if (is_whole_number(a) && is_whole_number(b)) {
        const value_record sum{static_cast<std::uint32_t>(addition()(whole_number(a), whole_number(b)).value),
                               value_word::inline32, type_long};
        if (put_inline_in_any(record, sum)) NEXT(ip + 3, at);
    }
    if (names_text(ip + 1, at) && names_text(ip + 2, at)) return put_any(session, ip, at, record);
    if (!put_other_sum(session, ip, at, record)) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 3, at);
}

step* find_any_operation(std::uint16_t opcode) {
    switch (opcode) {
        case op_add_any: return compute<addition>;
        case op_sub_any: return compute<subtraction>;
        case op_mult_any: return compute<multiplication>;
        case op_div_any: return compute<division>;
        default: return nullptr;
    }
}

position count_any(COB_THIS* session, const rt_instruction* ip, frame* at) {
    value_record& counted = slot(at, ip->a).value;
    if (!is_whole_number(counted)) [[unlikely]]
        return bail_out(session, ip, at);
    const std::int32_t made = numbers::add(whole_number(counted), ip->b).value;
    if (counted.type == type_int && !std::in_range<std::int16_t>(made)) {
        counted.type = type_long;
        counted.set_kind(storage_kind::inline32);
    }
    counted.type == type_long ? numbers::put_inline<type_long>(counted, made)
                              : numbers::put_inline<type_int>(counted, static_cast<std::int16_t>(made));
    NEXT(ip + 1, at);
}

}  // namespace engine
