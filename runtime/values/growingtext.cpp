/*
 * Measures texts and lets texts and blobs grow at their end. A measured heap block keeps the
 * text's length beside it, so a long text need not be counted again for each append; whatever
 * changes the text must update that number along with the closing zero. When a block is too small,
 * the content moves to one with half as much room again, and the old block is freed only after the
 * new part has been copied.
 */
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "shr/text.h"
#include "values/convert.h"
#include "values/growingblobs.h"

namespace values {

static constexpr std::uint64_t smallest_room = 16;

// Only a text that the record owns is asked for its measure. Without a measure, or while it is
// unknown_length, the characters are counted.
std::uint32_t text_length(COB_THIS* session, const value_record& record) {
    if (owns_text(record)) {
        const std::uint32_t* length = shr_heap_measure(record.pointer<char16_t>()).number;
        if (length && *length != unknown_length) return *length;
    }
    return shr_text_length(static_cast<const char16_t*>(ot_get_valptr(session, &record)));
}

std::uint32_t text_length(COB_THIS* session, const expr_stack_slot& operand) {
    constexpr std::uint16_t in_heap = expr_stack_slot::owns_value | expr_stack_slot::shares_value;
    value_record record = operand.value;
    // Changes only the local copy, so the operand keeps its read-only mark.
    if (record.reference_mode() == value_flag::read_only) record.flags &= ~value_flag::reference_mode;
    if (operand.flags & in_heap) return text_length(session, record);
    return shr_text_length(static_cast<const char16_t*>(ot_get_valptr(session, &record)));
}

std::uint32_t argument_length(COB_THIS* session, const value_record& argument) {
    // Arguments are full stack slots only if arg_size says so. With smaller records the cast below
    // would read flags beyond the record, so the text is counted instead.
    if (session->arg_size != sizeof(expr_stack_slot))
        return shr_text_length(static_cast<const char16_t*>(ot_get_valptr(session, &argument)));
    return text_length(session, reinterpret_cast<const expr_stack_slot&>(argument));
}

// Copies a text into a larger cell. The old one is not freed yet: the text to append may be a part of it.
static char16_t* grow(COB_THIS* session, const value_record& target, std::uint32_t length,
                      std::uint64_t end) {
    if (end > longest_text) return nullptr;
    // Adds half as much again, with at least 16 characters and one more for the closing zero. An
    // end of 4 gives room for 17 characters, and an end of 100 gives 151.
    std::uint64_t room = std::min<std::uint64_t>(std::max(end + end / 2, smallest_room), longest_text) + 1;
    auto* grown = static_cast<char16_t*>(
        shr_heap_alloc_measured(session->heap, room * sizeof(char16_t), session->value_subpool));
    if (!grown) return nullptr;
    std::copy_n(static_cast<const char16_t*>(ot_get_valptr(session, &target)), length, grown);
    grown[length] = 0;
    *shr_heap_measure(grown).number = length;
    return grown;
}

static void replace_text(COB_THIS* session, value_record* target, char16_t* text) {
    // The old cell must be freed before set_pointer overwrites the only pointer to it, and only if
    // the record owns it.
    if (owns_text(*target)) shr_heap_free(session->heap, target->pointer<void>());
    target->set_pointer(text);
    target->flags = (target->flags & ~(value_flag::storage | value_flag::reference_mode)) | value_word::heap;
}

bool append_and_grow(COB_THIS* session, value_record* target, const char16_t* text, std::uint32_t length) {
    std::uint32_t old_length = text_length(session, *target);
    std::uint64_t end = std::uint64_t{old_length} + length;
    char16_t* grown = grow(session, *target, old_length, end);
    // Too long a text and a lack of memory raise the same error. The target still has its old text
    // then.
    if (!grown) {
        rt_error(session, error::size_exceeded);
        return false;
    }
    std::copy_n(text, length, grown + old_length);
    grown[end] = 0;
    *shr_heap_measure(grown).number = static_cast<std::uint32_t>(end);
    replace_text(session, target, grown);
    return true;
}

// The removed part must lie within the text, and the new text must not lie in the target's cell,
// which may be freed or shifted before the new text is copied. Replacing 1 character at place 2 of
// "abcdef" by "XYZ" appends 2, moves "def" from 3 to 5, and gives "abXYZdef".
bool replace_part(COB_THIS* session, value_record* target, std::size_t place, std::size_t removed,
                  std::u16string_view text) {
    const std::size_t length = text_length(session, *target), end = length - removed + text.size();
    // This makes sure of a measured block with enough room. What it appends is overwritten below.
    const std::size_t more = std::max(end, length) - length;
    if (!append_text(session, target, text.data(), static_cast<std::uint32_t>(more))) return false;
    auto* const cell = target->pointer<char16_t>();
    std::memmove(cell + place + text.size(), cell + place + removed,
                 (length - place - removed) * sizeof(char16_t));
    std::ranges::copy(text, cell + place);
    cell[end] = 0;
    *shr_heap_measure(cell).number = static_cast<std::uint32_t>(end);
    return true;
}

// The heap tells how much room the blob's block has.
ob_blob* append_blob(COB_THIS* session, ob_blob* blob, const ob_blob* part) {
    constexpr std::size_t header = offsetof(ob_blob, data);
    const std::uint32_t length = blob->length, added = part->length;
    const std::uint64_t end = std::uint64_t{length} + added;
    // On null, here or for lack of memory, the old blob is untouched and still the caller's. On
    // success the caller must go on with the returned pointer, as the old block may be freed.
    if (end > longest_blob) return nullptr;
    ob_blob* grown = blob;
    if (shr_heap_measure(blob).size < header + end) {
        const auto room = static_cast<std::uint32_t>(std::min<std::uint64_t>(end + end / 2, longest_blob));
        grown = ob_alloc_blob(session, room);
        if (!grown) return nullptr;
        std::memcpy(grown->data, blob->data, length);
    }
    std::memcpy(grown->data + length, part->data, added);
    grown->length = static_cast<std::uint32_t>(end);
    // Freed last, so that the part may be the blob itself.
    if (grown != blob) shr_heap_free(session->heap, blob);
    return grown;
}

}  // namespace values
