#include "anysteps.h"

#include "any.h"
#include "callsteps.h"
#include "classes.h"
#include "lastingtexts.h"
#include "momentsteps.h"
#include "objectsteps.h"
#include "shr/datetime.h"
#include "texts.h"
#include "translations.h"
#include "variablesteps.h"

namespace engine {

using namespace texts;

namespace {

inline bool is_text(const value_record& value) { return value.type == type_string && !value.is_array(); }
inline bool is_text(const rt_instruction* ip, frame* at) {
    return ip->b == text_constant || is_text(slot(at, ip->a).value);
}

// An int or a long, the most frequent numbers.
inline bool is_whole_number(const value_record& value) {
    constexpr std::uint32_t types = 1u << type_int | 1u << type_long;
    return value.type < 32 && types >> value.type & 1 &&
           !(value.flags & (value_flag::null | value_flag::array));
}
inline std::int32_t whole_number(const value_record& value) {
    return value.type == type_int ? value.as_int() : value.as_long();
}

inline bool counts_object(const rt_instruction* ip, frame* at) {
    return ip->b == text_operand && holds_object(slot(at, ip->a).value);
}

}  // namespace

// ---- what an any holds, as an operand

position make_held_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Copying an array may run script.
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

// The exact loop does the first one: finding the class may load groups. Structures it copies each time.
[[gnu::noinline]] position link_expected(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    ob_group* group = session->current_group;
    auto class_id = static_cast<ob_class_id>(ip->b);
    const bool is_found = ob_class_indirect(session, &group, &class_id) == 1;
    OB_RUNTIME_CLASS* wanted = is_found ? ob_get_runtime_class(session, group, class_id) : nullptr;
    if (wanted && !wanted->record->header->is_autoinstantiated())
        const_cast<rt_instruction*>(ip)->data = wanted;
    return leave(at);
}

inline std::uint64_t type_of(const value_record& value) {
    return holds_object(value) && value.bits
               ? reinterpret_cast<std::uint64_t>(value.pointer<OB_OBJECT>()->runtime_class)
               : value.type;
}

// Null for what the function itself must name.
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

position expect_object(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& value = slot(at, ip->a).value;
    if (!holds_object(value)) [[unlikely]]
        return bail_out(session, ip, at);
    const auto* object = value.pointer<OB_OBJECT>();
    if (!ip->data) [[unlikely]]
        return link_expected(session, ip, at);
    const OB_RUNTIME_CLASS* its_class = object ? object->runtime_class : nullptr;
    while (its_class && its_class != ip->data) its_class = its_class->ancestor;
    if (object && !its_class && !value.is_null()) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 1, at);
}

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
    return (Relation::of(0, 1) ? values::below : 0u) | (Relation::of(0, 0) ? values::same : 0u) |
           (Relation::of(1, 0) ? values::above : 0u) |
           (std::is_same_v<Relation, unequal> ? values::apart : 0u);
}

enum class answer { value, when_false, when_true };

// To c, or a jump.
template <answer wanted>
inline position put_answer(COB_THIS* session, const rt_instruction* ip, frame* at, bool holds) {
    if constexpr (wanted == answer::value) {
        expr_stack_slot& to = slot(at, ip->c);
        to.value.bits = holds;
        put_type(to, type_boolean, value_word::inline16);
        to.flags = 0;
    } else if (holds == (wanted == answer::when_true)) {
        NEXT(jump_target(ip), at);
    }
    NEXT(ip + 3, at);
}

template <typename Relation, answer wanted>
[[gnu::noinline]] position compare_others(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (is_text(ip + 1, at) && is_text(ip + 2, at)) return reinterpret_cast<step*>(ip->bits)(session, ip, at);
    const bool is_known = ip[1].b != text_constant && ip[2].b != text_constant &&
                          !counts_object(ip + 1, at) && !counts_object(ip + 2, at);
    const std::optional<bool> holds =
        is_known ? values::compare_quietly(session, slot(at, ip[1].a).value, slot(at, ip[2].a).value,
                                           orders_of<Relation>())
                 : std::nullopt;
    if (!holds) return bail_out(session, ip, at);
    release(session, ip + 1, 2, at);
    return put_answer<wanted>(session, ip, at, *holds);
}

template <typename Relation, answer wanted>
position compare(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record &a = slot(at, ip[1].a).value, &b = slot(at, ip[2].a).value;
    if (ip[2].b == text_constant || !is_whole_number(a) || !is_whole_number(b))
        return compare_others<Relation, wanted>(session, ip, at);
    return put_answer<wanted>(session, ip, at, Relation::of(whole_number(a), whole_number(b)));
}

template <typename Relation>
constexpr text_comparison comparison{
    compare<Relation, answer::value>,
    {compare<Relation, answer::when_false>, compare<Relation, answer::when_true>}};

}  // namespace

const text_comparison* find_any_comparison(std::uint16_t opcode) {
    switch (opcode) {
        case op_eq_any: return &comparison<equal>;
        case op_ne_any: return &comparison<unequal>;
        case op_gt_any: return &comparison<greater>;
        case op_lt_any: return &comparison<less>;
        case op_ge_any: return &comparison<greater_or_equal>;
        case op_le_any: return &comparison<less_or_equal>;
        default: return nullptr;
    }
}

namespace {

struct sum_of {
    static constexpr auto* quietly = values::add_quietly;
    static std::int32_t of(std::int32_t a, std::int32_t b) { return numbers::add(a, b).value; }
};
struct difference_of {
    static constexpr auto* quietly = values::subtract_quietly;
    static std::int32_t of(std::int32_t a, std::int32_t b) { return numbers::subtract(a, b).value; }
};
struct product_of {
    static constexpr auto* quietly = values::multiply_quietly;
    static std::int32_t of(std::int32_t a, std::int32_t b) { return numbers::multiply(a, b).value; }
};
struct quotient_of {
    static constexpr auto* quietly = values::divide_quietly;
};
template <typename Operation>
constexpr bool gives_double = std::is_same_v<Operation, quotient_of>;

template <typename Operation>
[[gnu::noinline]] position compute_others(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const bool is_constant = ip[1].b == text_constant || ip[2].b == text_constant;
    expr_stack_slot& to = slot(at, ip->c);
    if (std::is_same_v<Operation, sum_of> && is_text(ip + 1, at) && is_text(ip + 2, at)) {
        if (!join(session, ip + 1, 2, at, to)) return bail_out(session, ip, at);
    } else if (is_constant ||
               !Operation::quietly(session, &to, slot(at, ip[1].a).value, slot(at, ip[2].a).value)) {
        return bail_out(session, ip, at);
    } else {
        to.flags = 0;
    }
    NEXT(ip + 3, at);
}

template <typename Operation>
position compute(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if constexpr (!gives_double<Operation>) {
        const value_record &a = slot(at, ip[1].a).value, &b = slot(at, ip[2].a).value;
        if (ip[1].b != text_constant && ip[2].b != text_constant && is_whole_number(a) &&
            is_whole_number(b)) {
            expr_stack_slot& to = slot(at, ip->c);
            put_complete<type_long>(to, Operation::of(whole_number(a), whole_number(b)), 0);
            to.flags = 0;
            NEXT(ip + 3, at);
        }
    }
    return compute_others<Operation>(session, ip, at);
}

}  // namespace

step* find_any_operation(std::uint16_t opcode) {
    switch (opcode) {
        case op_add_any: return compute<sum_of>;
        case op_sub_any: return compute<difference_of>;
        case op_mult_any: return compute<product_of>;
        case op_div_any: return compute<quotient_of>;
        default: return nullptr;
    }
}

position count_any(COB_THIS* session, const rt_instruction* ip, frame* at) {
    value_record& counted = slot(at, ip->a).value;
    if (!is_whole_number(counted)) [[unlikely]]
        return bail_out(session, ip, at);
    if (counted.type == type_long)
        numbers::put_inline<type_long>(counted, numbers::add(counted.as_long(), ip->b).value);
    else
        numbers::put_inline<type_int>(counted,
                                      numbers::add(counted.as_int(), static_cast<std::int16_t>(ip->b)).value);
    NEXT(ip + 1, at);
}

// ---- storing

position pass(COB_THIS* session, const rt_instruction* ip, frame* at) { NEXT(ip + 1, at); }

namespace {

// A variable of the routine itself, whose data no other routine can share.
bool is_own_variable(const rt_instruction* ip, frame* at, const value_record& record) {
    return &record == &slot(at, ip->a).value;
}

// The record is about to get another value. False when this one can't go quietly; then nothing has happened.
bool empty(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    const bool is_held = record.bits && (record.kind() == storage_kind::heap || record.is_array());
    if (is_held && (record.is_array() || record.reference_mode() || is_class_type(record.type))) return false;
    const bool is_in_block = is_held && record.pointer<value_record>() != &record + 1;
    if (is_in_block && !is_own_variable(ip, at, record) && !may_replace_data(session, at, record))
        return false;
    if (is_in_block) shr_heap_free(session->heap, record.pointer<void>());
    record.bits = 0;
    return true;
}

std::size_t cell_size(const value_record& value) {
    return is_moment(value.type)        ? sizeof(shr_datetime)
           : value.type == type_decimal ? sizeof(shr_dec)
                                        : sizeof(double);
}
// On the stack only numbers lie behind their records.
void* new_cell(COB_THIS* session, value_record& record, const value_record& value) {
    if (!is_moment(value.type) && is_on_stack(session, record)) return &record + 1;
    return shr_heap_alloc(session->heap, cell_size(value), session->value_subpool);
}

// A number or moment that lies behind its record. False when nothing has happened.
bool put_cell(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record,
              const value_record& value) {
    const bool has_cell = record.type == value.type && record.bits && record.kind() == storage_kind::heap &&
                          !record.is_array() && !record.reference_mode() &&
                          (!is_moment(value.type) || is_own_variable(ip, at, record));
    if (!has_cell && !empty(session, ip, at, record)) return false;
    void* cell = has_cell ? record.pointer<void>() : new_cell(session, record, value);
    if (!cell) return false;
    if (value.type == type_decimal)
        copy_decimal(cell, value.pointer<void>());
    else
        std::memmove(cell, value.pointer<void>(), cell_size(value));
    record.set_pointer(cell);
    return true;
}

// A number, a moment, or what lies in its record. False when nothing has happened.
bool put_number(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record,
                const value_record& value) {
    const bool has_cell = lies_in_cell(value.type) || is_moment(value.type);
    const bool is_there =
        has_cell ? !value.is_array() && !value.is_null() && value.bits && value.kind() == storage_kind::heap
                 : lies_in_record(value) && !is_class_type(value.type);
    if (!is_there) return false;
    if (&record == &value) return true;
    if (has_cell ? !put_cell(session, ip, at, record, value) : !empty(session, ip, at, record)) return false;
    if (!has_cell) record.bits = value.is_null() ? 0 : value.bits;
    const std::uint32_t word =
        word_in_any(record, value) | (value.type == type_decimal ? value_flag::detail : 0);
    std::memcpy(&record.flags, &word, sizeof word);
    return true;
}

// So that texts can be put there.
bool become_text(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    if (record.type == type_string && record.kind() == storage_kind::heap && !record.is_array()) return true;
    if (!empty(session, ip, at, record)) return false;
    record.set_pointer(values::empty_text(session));
    put_type(record, type_string,
             (record.flags & values::kept_flags) | value_flag::takes_any | value_word::heap);
    return true;
}

// The record has room for an object, or has one already.
bool become_object(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record,
                   const value_record& value) {
    if (!value.bits || value.is_null() || !(holds_object(record) || empty(session, ip, at, record)))
        return false;
    const std::uint32_t word = word_in_any(record, value);
    std::memcpy(&record.flags, &word, sizeof word);
    return true;
}

}  // namespace

position put_number_in_any(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    if (!put_number(session, ip, at, record, slot(at, ip->c).value)) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 1, at);
}

position put_any(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    const rt_instruction* source = ip + 1;
    if (ip->c > 1 || is_text(source, at)) {
        if (!become_text(session, ip, at, record)) return bail_out(session, ip, at);
        return is_own_variable(ip, at, record) ? put_texts(session, ip, at, record)
                                               : put_public_texts(session, ip, at, record);
    }
    const value_record& value = slot(at, source->a).value;
    if (holds_object(value)) {
        if (!become_object(session, ip, at, record, value)) return bail_out(session, ip, at);
        return put_object(session, source, at, record, source->b == text_operand);
    }
    if (!put_number(session, ip, at, record, value)) return bail_out(session, ip, at);
    release(session, source, 1, at);
    NEXT(ip + 2, at);
}

}  // namespace engine
