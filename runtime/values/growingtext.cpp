#include "convert.h"
#include "engine.h"
#include "shr/text.h"

namespace values {

static constexpr std::uint32_t size_exceeded = 20516;
static constexpr std::uint64_t smallest_room = 16;

std::uint32_t text_length(COB_THIS* session, const value_record& record) {
    if (owns_text(record)) {
        const std::uint32_t* length = shr_heap_measure(record.pointer<char16_t>()).number;
        if (length && *length != unknown_length) return *length;
    }
    return shr_text_length(static_cast<const char16_t*>(ot_get_valptr(session, &record)));
}

bool append_and_grow(COB_THIS* session, value_record* target, const char16_t* text, std::uint32_t length) {
    std::uint32_t old_length = text_length(session, *target);
    std::uint64_t end = std::uint64_t{old_length} + length;
    std::uint64_t room = std::min<std::uint64_t>(std::max(end + end / 2, smallest_room), longest_text) + 1;
    void* block = end > longest_text ? nullptr
                                     : shr_heap_alloc_measured(session->heap, room * sizeof(char16_t),
                                                               session->value_subpool);
    if (!block) {
        rt_error(session, size_exceeded);
        return false;
    }
    auto* grown = static_cast<char16_t*>(block);
    std::copy_n(static_cast<const char16_t*>(ot_get_valptr(session, target)), old_length, grown);
    std::copy_n(text, length, grown + old_length);
    grown[end] = 0;
    *shr_heap_measure(grown).number = static_cast<std::uint32_t>(end);
    if (owns_text(*target)) shr_heap_free(session->heap, target->pointer<void>());
    target->set_pointer(grown);
    target->flags = (target->flags & ~(value_flag::storage | value_flag::reference_mode)) | value_word::heap;
    return true;
}

}  // namespace values
