// Does rounds of loops that only shift items (itemloops.h).
#include "../steps/places.h"
#include "../texts/textsteps.h"
#include "itemloops.h"
#include "objmgr/itemmoves.h"

namespace engine {

namespace {

bool read(const loop_number& number, frame* at, std::int64_t& value) {
    if (number.is == loop_number::constant) return value = number.value, true;
    const expr_stack_slot& variable = slot(at, number.value);
    value = number.is == loop_number::as_int ? variable.value.as_int() : variable.value.as_long();
    return !is_null(variable);
}
void write(const loop_number& number, frame* at, std::int64_t value) {
    if (number.is == loop_number::as_int)
        put_bare<type_int>(slot(at, number.value), static_cast<std::int16_t>(value));
    else
        put_bare<type_long>(slot(at, number.value), static_cast<std::int32_t>(value));
}

const value_record* find_holder(loop_array& array, frame* at) {
    const rt_instruction* named = &array.named;
    switch (array.lies_in) {
        case array_source::slot: return places::variable::find(named, at);
        case array_source::referent: return places::referent<true>::find(named, at);
        case array_source::own_field: return places::own_field::find(named, at);
        default: {
            const OB_OBJECT* object = places::field::object(named, at);
            const bool is_known =
                object && (object->runtime_class == named->data || places::learn_class(named, object, false));
            return is_known ? places::field::find(named, at) : nullptr;
        }
    }
}
// Returns null when the array isn't found at once.
ob_array* find_array(loop_array& named, frame* at) {
    const value_record* record = find_holder(named, at);
    const bool is_there = record && record->is_array() && record->kind() == storage_kind::heap &&
                          !record->is_null() && !record->reference_mode();
    return is_there ? record->pointer<ob_array>() : nullptr;
}

// Whether a routine that is still running may be a function of a structure in the array. The frames are
// searched, since objects only count routines with complete frames.
bool may_run(const COB_THIS* session, const frame* at, const ob_array& array) {
    constexpr int most = 16;
    int looked_at = 0;
    if (!holds_structure({0, array.item_flags, array.item_type})) return false;
    for (const frame* each = at; each != session->call_stack_list; each = each->return_to)
        if (++looked_at > most || (each->object && each->object->runtime_class &&
                                   each->object->runtime_class->record->header->is_autoinstantiated()))
            return true;
    return false;
}
// Whether the item's value may be released: operands of calling routines may share texts and structures.
bool may_end(COB_THIS* session, frame* at, const value_record& item) {
    if (!item.bits || item.kind() != storage_kind::heap || values::refers_to_object(item)) return true;
    if (!holds_structure(item)) return may_replace_data(session, at, item);
    return !session->shared_operands && !is_in_use(session, at, item.pointer<OB_OBJECT>());
}

// Does the coming rounds. Returns how many were possible; none where too few are left to be worth it.
std::optional<std::int64_t> do_rounds(COB_THIS* session, item_loop& loop, frame* at, bool is_before_loop) {
    std::int64_t counter, limit;
    if (!read(loop.counter, at, counter) || !read(loop.limit, at, limit)) return {};
    ob_array* array = find_array(loop.array, at);
    if (!array || (loop.has_bound && !array->is_unbounded())) return {};
    if (loop.has_bound) limit += array->size();
    const std::int64_t direction = loop.go_down ? -1 : 1,
                       most = loop.counter.is == loop_number::as_int ? INT16_MAX : INT32_MAX;
    if (!is_before_loop) counter += direction;
    // The counter must not pass the end of its type.
    const std::int64_t left =
        std::min((limit - counter) * direction + !loop.ends_before_limit, most - counter * direction);
    constexpr std::int64_t few = 2;  // fewer rounds are quicker in the loop
    if (left <= few) return {};
    const std::int64_t first = counter + loop.distance - 1, size = array->size();
    const std::int64_t count = std::min(left, loop.go_down ? first : size - 1 - first);
    if (first < 0 || first >= size || count <= 0 || may_run(session, at, *array)) return 0;
    const auto index = static_cast<std::uint32_t>(first);
    const bool is_public = loop.array.lies_in != array_source::slot;
    if ((is_public && !may_end(session, at, array->run(index)[0])) ||
        !values::shift_items(session, *array, index, static_cast<std::uint32_t>(count), loop.go_down))
        return 0;
    write(loop.counter, at, counter + direction * (is_before_loop ? count : count - 1));
    return count;
}

// Switches the step off in a loop whose rounds are never simple.
[[gnu::noinline]] void move_rounds(COB_THIS* session, const rt_instruction* ip, frame* at) {
    constexpr int most = 8;
    auto& loop = *static_cast<item_loop*>(ip->data);
    const std::optional<std::int64_t> done = do_rounds(session, loop, at, ip->a);
    if (!done) return;
    loop.failures = *done ? 0 : loop.failures + 1;
    if (loop.failures >= most) const_cast<rt_instruction*>(ip)->run = pass_over_loop;
}

}  // namespace

position move_items(COB_THIS* session, const rt_instruction* ip, frame* at) {
    move_rounds(session, ip, at);
    NEXT(ip + 1, at);
}

position pass_over_loop(COB_THIS* session, const rt_instruction* ip, frame* at) { NEXT(ip + 1, at); }

}  // namespace engine
