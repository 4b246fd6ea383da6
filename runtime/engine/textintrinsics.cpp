// Functions on texts, blobs and values of any type that the compiler writes as opcodes. The first operand
// word says whether the argument is freed.
#include <algorithm>

#include "conversion.h"
#include "objmgr/objects.h"
#include "shr/text.h"
#include "values/assign.h"
#include "values/lastingtexts.h"
#include "values/moments.h"
#include "values/textnumbers.h"

namespace {

using namespace engine;

// Returns the operand's text; a null pointer for a null text.
const char16_t* text_in(COB_THIS* session, const expr_stack_slot& slot) {
    // Null stands for a null value only. A value that isn't null but has no data becomes an empty
    // text, so callers can tell the two apart by the pointer.
    if (slot.value.is_null()) return nullptr;
    auto* text = static_cast<const char16_t*>(ot_get_valptr(session, &slot.value));
    return text ? text : u"";
}

// Puts a number in the place of the argument, which passes on its null flag. The flag is read
// before the slot is emptied. The caller has worked out the number already, so it no longer
// depends on the argument's data.
template <std::uint16_t type>
std::int32_t answer(COB_THIS* session, const std::uint16_t* ip, numbers::number<type> value) {
    expr_stack_slot& slot = operand(session, 1);
    bool null = slot.value.is_null();
    empty(session, slot, ip[1]);
    numbers::put<type>(slot, value, null);
    return go_on;
}

template <typename Test>
std::int32_t test_text(COB_THIS* session, const std::uint16_t* ip, Test test) {
    expr_stack_slot& slot = operand(session, 1);
    const char16_t* text = text_in(session, slot);
    // The test has to run before the slot is emptied, since the text may belong to the operand. A
    // null text isn't tested; the result is then false and marked null.
    bool result = text && test(text);
    empty(session, slot, ip[1]);
    put_boolean(slot, result, !text);
    return go_on;
}

// Changes a text in place if only this operand has it, else a copy.
std::int32_t change_case(COB_THIS* session, const std::uint16_t* ip, char16_t* (*change)(char16_t*)) {
    expr_stack_slot& slot = operand(session, 1);
    const char16_t* text = text_in(session, slot);
    // The text may be changed in place if the instruction says that the argument is freed, or if
    // the slot owns its value. It must also be an own text of the record and not a lasting one, or
    // others would see the change.
    bool is_ours = ip[1] || slot.flags & expr_stack_slot::owns_value;
    if (is_ours && text && values::owns_text(slot.value) &&
        !values::is_lasting(slot.value.pointer<char16_t>())) {
        change(slot.value.pointer<char16_t>());
        own(slot);
        return go_on;
    }
    // The copy is made before the slot is emptied, as that may free the source. Afterwards the old
    // pointer is only compared with null.
    char16_t* changed = text ? ob_dup_string(session, text) : nullptr;
    if (changed) change(changed);
    empty(session, slot, ip[1]);
    return put_data(session, slot, changed, type_string, !text);
}

// An array is taken byte by byte as it is, so the encoding matters for texts only. An array
// without data gives a blob of length 0, not null.
ob_blob* make_blob(COB_THIS* session, const expr_stack_slot& slot, std::uint32_t encoding) {
    if (slot.value.is_array()) {
        auto* array = slot.value.pointer<ob_array>();
        return array ? ot_bytearray_to_binary(session, array) : ob_alloc_blob(session, 0);
    }
    return ot_string_to_binary(session, text_in(session, slot), encoding, 0);
}

}  // namespace

OPCODE(asc) {
    const char16_t* text = text_in(session, operand(session, 1));
    // An empty text gives 0, its terminator. Units from 0x8000 up become negative: 0xFFFD gives
    // -3. For a null text the number is -1, and answer() marks it null.
    return answer<type_int>(session, ip, static_cast<std::int16_t>(text ? *text : -1));
}

OPCODE(len_string) {
    const expr_stack_slot& text = operand(session, 1);
    // A value without data has the length -1 here even if it isn't null, whereas text_in would
    // make it an empty text.
    bool has_data = !text.value.is_null() && ot_get_valptr(session, &text.value);
    return answer<type_long>(session, ip,
                             has_data ? static_cast<std::int32_t>(values::text_length(session, text)) : -1);
}

OPCODE(len_binary) {
    const value_record& value = operand(session, 1).value;
    // Without a blob the length is -1, whether the value is null or merely has no data.
    auto* blob = value.is_null() ? nullptr : static_cast<const ob_blob*>(ot_get_valptr(session, &value));
    // A length that doesn't fit a long becomes the largest long.
    return answer<type_long>(
        session, ip, blob ? static_cast<std::int32_t>(std::min<std::uint32_t>(blob->length, INT32_MAX)) : -1);
}

OPCODE(isdate) {
    return test_text(session, ip,
                     [](const char16_t* text) { return moments::is_text_of(text, shr_kind_date); });
}
OPCODE(istime) {
    return test_text(session, ip,
                     [](const char16_t* text) { return moments::is_text_of(text, shr_kind_time); });
}
OPCODE(isnumber) { return test_text(session, ip, text_numbers::is_number); }

OPCODE(lower) { return change_case(session, ip, shr_text_lower); }
OPCODE(upper) { return change_case(session, ip, shr_text_upper); }

// The second word says whether the topmost operand is the encoding. Otherwise it is UTF-16.
OPCODE(blob) {
    constexpr std::uint16_t with_encoding = 2;
    constexpr std::uint32_t utf16 = 1;
    std::uint32_t encoding = utf16;
    bool null = false;
    if (ip[2] == with_encoding) {
        // Flag and number are read before the encoding is dropped. After that, operand 1 is the
        // argument itself.
        null = operand(session, 1).value.is_null();
        encoding = static_cast<std::uint32_t>(operand(session, 1).value.as_int());
        drop_numbers(session);
    }
    expr_stack_slot& slot = operand(session, 1);
    // Either a null encoding or a null argument makes the result null, and no blob is made then.
    null |= slot.value.is_null();
    // Made while the argument still has its data; the slot is emptied only afterwards.
    ob_blob* blob = null ? nullptr : make_blob(session, slot, encoding);
    empty(session, slot, ip[1]);
    return put_data(session, slot, blob, type_blob, null);
}

OPCODE(isnull) {
    expr_stack_slot& slot = operand(session, 1);
    bool null = slot.value.is_null();
    empty(session, slot, ip[1]);
    // The flag becomes the answer itself, after the slot that held it has been emptied.
    put_boolean(slot, null);
    return go_on;
}

OPCODE(isvalid) {
    expr_stack_slot& slot = operand(session, 1);
    // An object reference that is not null but has no bits set is invalid, as is a value that
    // holds no object. A null value gives null instead of false.
    bool null = slot.value.is_null(), valid = !null && holds_object(slot.value) && slot.value.bits;
    empty(session, slot);
    put_boolean(slot, valid, null);
    return go_on;
}
