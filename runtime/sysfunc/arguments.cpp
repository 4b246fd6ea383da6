/*
 * Carries values between the runtime's functions and the session: it reads arguments and the
 * caller's variables, and gives results back. A result is copied into a cell of the session's
 * heap, wrapped in a `value_record` with its type and storage, and handed to `give` or assigned to
 * a variable. The allocating helpers raise the error themselves and return null, so that callers
 * only turn it into a null result or leave the variable as it was. Most setters of `variable` go
 * through `set`, which converts the value to the variable's type first.
 */
#include "sysfunc/arguments.h"

#include <algorithm>

#include "engine/errornumbers.h"
#include "engine/runstate.h"
#include "objmgr/objects.h"
#include "shr/text.h"
#include "values/arrays.h"
#include "values/moments.h"

namespace sysfunc {

namespace {

// The limit also covers the header of a blob, so the length that `copy_blob` stores in 32 bits
// can't be cut off.
void* make_cell(COB_THIS* session, std::size_t size) {
    void* cell = size <= 0xFFFFFFFF ? shr_heap_alloc(session->heap, size, session->value_subpool) : nullptr;
    if (!cell) rt_error(session, error::out_of_memory);
    return cell;
}

// Notes the length of the text in its block, so that it isn't counted again.
void note_length(char16_t* text) {
    // Only blocks that have a place for the length give a pointer here. The text must be complete,
    // with its closing zero, before this is called.
    if (std::uint32_t* length = shr_heap_measure(text).number) *length = shr_text_length(text);
}

}  // namespace

char16_t* copy_text(COB_THIS* session, std::u16string_view text) {
    char16_t* copy = make_text(session, text.size());
    if (!copy) return nullptr;
    std::ranges::copy(text, copy);
    note_length(copy);
    return copy;
}

ob_blob* copy_blob(COB_THIS* session, std::span<const std::byte> bytes) {
    auto* copy = static_cast<ob_blob*>(make_cell(session, sizeof(ob_blob) + bytes.size()));
    if (!copy) return nullptr;
    copy->length = static_cast<std::uint32_t>(bytes.size());
    // An empty span may have a null pointer, which `memcpy` must not get even for zero bytes.
    if (!bytes.empty()) std::memcpy(copy->data, bytes.data(), bytes.size());
    return copy;
}

// Gives the record in its place, not a copy. A plain field has no record to point to and gives
// null, so `look` reads it through `getField` instead.
const value_record* variable::value() const {
    const ot_refpak* at = packet();
    if (at->kind == refpak_variable) return static_cast<value_record*>(at->target);
    if (at->kind != refpak_field_item || !at->target) return nullptr;
    return ot_get_field_item_lv(session_, static_cast<OB_OBJECT*>(at->target), at->field_index,
                                at->item_index);
}

// The copied record still refers to the data of the variable, so it owns nothing and must not be
// freed. What can't be read counts as a null of type void.
value_record variable::look() const {
    if (const value_record* held = value()) return *held;
    const ot_refpak* at = packet();
    value_record field{};
    bool is_read = at->kind == refpak_field && at->target &&
                   static_cast<OB_OBJECT*>(at->target)->getField(at->field_index, &field) >= 0;
    return is_read ? field : value_record{0, value_flag::null, type_void};
}

std::u16string variable::text() const {
    value_record held = look();
    // An array of texts has the type string too, so the type alone wouldn't keep its cell from
    // being read as characters.
    if (held.is_null() || held.is_array() || held.type != type_string) return {};
    const auto* text = static_cast<const char16_t*>(ot_get_valptr(session_, &held));
    return text ? text : u"";
}

std::uint16_t variable::type() const { return packet()->type; }

void variable::set(value_record value) const {
    if (value.type != type() && type() != type_any && !(packet()->flags & value_flag::takes_any)) {
        // The conversion overwrites `value` in place, so the old record is kept to find its cell
        // afterwards.
        value_record source = value;
        ot_conversion convert = values::find_conversion(value.type, type());
        if (convert) convert(session_, &value);
        // The old cell is freed only if the conversion put something else in its place. With equal
        // bits the value still uses that cell, and freeing it would leave the variable with a
        // dangling pointer.
        if (!value.is_null() && source.kind() == storage_kind::heap && value.bits != source.bits)
            ot_free_out_node(session_, &source);
    }
    values::assign_value(session_, packet(), value);
}

void variable::set_text(std::u16string_view text) const {
    if (char16_t* copy = copy_text(session_, text))
        set({reinterpret_cast<std::uint64_t>(copy), value_word::heap, type_string});
}
void variable::set_blob(std::span<const std::byte> bytes) const {
    if (ob_blob* copy = copy_blob(session_, bytes))
        set({reinterpret_cast<std::uint64_t>(copy), value_word::heap, type_blob});
}
// The cast to unsigned keeps the upper half of the 64 bits zero: -1 is stored as
// 0x00000000FFFFFFFF.
void variable::set_long(std::int32_t number) const {
    set({static_cast<std::uint32_t>(number), value_word::inline32, type_long});
}

void variable::set_datetime(std::uint16_t type, const shr_datetime& value) const {
    if (shr_datetime* copy = ob_dup_time(session_, &value))
        set({reinterpret_cast<std::uint64_t>(copy), value_word::heap, type});
}

ob_array* array_of_texts(COB_THIS* session, std::span<const std::u16string> texts) {
    ob_array* array =
        ot_array_create_unbounded(session, class_handle(no_index, type_string), value_word::heap);
    for (std::uint32_t i = 0; array && i < texts.size(); ++i) {
        value_record* item = array_item(array, i);
        char16_t* copy = item ? copy_text(session, texts[i]) : nullptr;
        if (!copy) {
            // Wrapped as a value so that the array is freed together with the texts it has so far.
            // The caller gets either the full array, which it then owns, or null.
            value_record unfinished{reinterpret_cast<std::uint64_t>(array), value_word::array, type_string};
            ot_free_out_node(session, &unfinished);
            return nullptr;
        }
        *item = {reinterpret_cast<std::uint64_t>(copy), value_word::heap, type_string};
    }
    return array;
}

void variable::set_texts(std::span<const std::u16string> texts) const {
    if (ob_array* const array = array_of_texts(session_, texts))
        ot_assign_ref_array(session_, packet(), array, 0, type_string);
}

void variable::set_object(OB_OBJECT* object) const {
    ot_refpak* const target = packet();
    if (!object) return static_cast<void>(ot_assign_ref_obinst(session_, target, nullptr, 1, target->type));
    // Holds the object meanwhile, so that it ends at once if the variable can't take it.
    value_record held{0, value_word::heap, ob_get_obinst_record(object)->class_id};
    ot_assign_lvalue_obinst(session_, &held, object, 0);
    // A variable that isn't of a class, or that takes any type, gets the object as a value with
    // its own class. Otherwise the object is assigned as a reference to an instance.
    if (!is_class_type(target->type) || target->flags & value_flag::takes_any)
        ot_assign_ref_any(session_, target, &held, type_any);
    else
        ot_assign_ref_obinst(session_, target, object, 0, held.type);
    // Must follow the assignment: giving up the hold earlier could end the object before the
    // variable has it.
    ot_free_out_node(session_, &held);
}

// Goes past `set`, since a null needs no conversion to the variable's type.
void variable::set_null() const {
    values::assign_value(session_, packet(), {0, value_word::inline32 | value_flag::null, type_any});
}

// Without a value the result is zero, so a function can read all its arguments first and ask for
// nulls afterwards.
shr_dec arguments::decimal() {
    const value_record* argument = take();
    return argument ? numbers::get<type_decimal>(session_, *argument) : shr_dec_zero;
}

shr_datetime arguments::datetime() {
    const value_record* argument = take();
    const void* data = argument ? ot_get_valptr(session_, argument) : nullptr;
    return data ? *static_cast<const shr_datetime*>(data) : moments::first_day;
}

char16_t* make_text(COB_THIS* session, std::size_t length) {
    void* cell = nullptr;
    // A limit of 0 in the session means the general one. The length excludes the closing zero,
    // which is added for the allocation. A text over the limit ends in the same error as a failed
    // allocation.
    if (length <= (session->run->longest_text ? session->run->longest_text : values::longest_text))
        cell =
            shr_heap_alloc_measured(session->heap, (length + 1) * sizeof(char16_t), session->value_subpool);
    if (!cell) {
        rt_error(session, error::out_of_memory);
        return nullptr;
    }
    auto* text = static_cast<char16_t*>(cell);
    text[length] = 0;
    // The units aren't filled in yet, so no length may stand in the block. `copy_text` and
    // `give_cell` note it once the text is complete.
    values::forget_length(text);
    return text;
}

// Takes a null cell as well, so `give_blob` and `give_datetime` can pass on a failed allocation
// untested.
std::uint32_t give_cell(COB_THIS* session, std::uint16_t type, void* cell) {
    if (!cell) return give_null(session, type);
    if (type == type_string) note_length(static_cast<char16_t*>(cell));
    return give(session, {reinterpret_cast<std::uint64_t>(cell), value_word::heap, type});
}

std::uint32_t give_text(COB_THIS* session, std::u16string_view text) {
    char16_t* copy = copy_text(session, text);
    if (!copy) return give_null(session, type_string);
    return give(session, {reinterpret_cast<std::uint64_t>(copy), value_word::heap, type_string});
}

std::uint32_t give_blob(COB_THIS* session, std::span<const std::byte> bytes) {
    return give_cell(session, type_blob, copy_blob(session, bytes));
}

std::uint32_t give_datetime(COB_THIS* session, std::uint16_t type, const shr_datetime& value) {
    void* cell = make_cell(session, sizeof value);
    if (cell) std::memcpy(cell, &value, sizeof value);
    return give_cell(session, type, cell);
}

bool is_refused(COB_THIS* session, const char16_t* function, std::uint32_t bits) {
    // One common bit is enough: flags 0101 refuse for bits 0110, but not for 0010. After true the
    // error is already raised, so the caller only has to stop.
    if (!(session->service_flags & bits)) return false;
    rt_formatted_error(session, error::secured_session, function);
    return true;
}

}  // namespace sysfunc
