// Two items of an array that change places (exchanges.h).
#include "../calls/frames.h"
#include "../steps/objectsteps.h"
#include "../steps/places.h"
#include "exchanges.h"
#include "objmgr/itemmoves.h"

namespace engine {

namespace {

// Null when it is not there.
value_record* item_at(ob_array& list, const rt_instruction* subscript, frame* at) {
    std::uint32_t index = static_cast<std::uint32_t>(subscript->c) - 1;
    if (subscript->a) {
        const value_record& variable = slot(at, subscript->a).value;
        if (variable.is_null()) return nullptr;
        index += static_cast<std::uint32_t>(subscript->b ? variable.as_int() : variable.as_long());
    }
    return index < list.elements()->used ? list.elements()->at(index) : nullptr;
}

OB_OBJECT* structure_in(COB_THIS* session, frame* at, const value_record* item) {
    if (!item || !item->bits || item->is_null()) return nullptr;
    auto* structure = item->pointer<OB_OBJECT>();
    return is_in_use(session, at, structure) ? nullptr : structure;
}

bool exchange_structures(COB_THIS* session, const rt_instruction* kept, frame* at, const value_record* first,
                         const value_record* second) {
    OB_OBJECT *one = structure_in(session, at, first), *other = structure_in(session, at, second);
    return one && other && values::can_exchange_fields(*one, *other) &&
           (!kept->b || take_values(session, at, slot(at, kept->a).value, *first, false)) &&
           (values::exchange_fields(*one, *other), true);
}

// The variable lets go of an object that others hold.
bool exchange_objects(value_record& kept, value_record* first, value_record* second) {
    if (!first || !second || !first->bits || !second->bits || first->is_null() || second->is_null())
        return false;
    auto *one = first->pointer<OB_OBJECT>(), *other = second->pointer<OB_OBJECT>(),
         *former = kept.pointer<OB_OBJECT>();
    if (former && !former->holders.size()) return false;
    if (former) --former->on_stack.variables;
    ++one->on_stack.variables;
    kept.set_pointer(one);
    take_null(kept, 0);
    if (one == other) return true;
    values::hold_elsewhere(*one, first, second);
    values::hold_elsewhere(*other, second, first);
    std::swap(first->bits, second->bits);
    return true;
}

// Whoever shares a text finds it where it was.
bool exchange_texts(value_record* first, value_record* second) {
    if (!first || !second || first->is_null() || second->is_null()) return false;
    std::swap(first->bits, second->bits);
    return true;
}

[[gnu::noinline]] bool exchanges(COB_THIS* session, const rt_instruction* ip, frame* at, value_record* held) {
    if (!held || !held->bits || held->is_null() || held->reference_mode()) return false;
    ob_array& list = *held->pointer<ob_array>();
    if (!list.is_unbounded() || list.partner) return false;
    value_record *first = item_at(list, ip + 1, at), *second = item_at(list, ip + 2, at);
    if (list.structure) return exchange_structures(session, ip + 3, at, first, second);
    if (list.item_type == type_string) return !ip[3].b && exchange_texts(first, second);
    return values::refers_to_object({0, list.item_flags, list.item_type}) &&
           exchange_objects(slot(at, ip[3].a).value, first, second);
}

template <array_source source>
value_record* find_list(const rt_instruction* ip, frame* at) {
    if constexpr (source == array_source::referent) return places::referent<true>::find(ip, at);
    if constexpr (source == array_source::slot) return places::variable::find(ip, at);
    return places::own_field::find(ip, at);
}

template <array_source source>
position exchange(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!exchanges(session, ip, at, find_list<source>(ip, at))) NEXT(ip + 4, at);
    NEXT(jump_target(ip), at);
}

}  // namespace

step* find_exchange(array_source from) {
    return from == array_source::slot       ? exchange<array_source::slot>
           : from == array_source::referent ? exchange<array_source::referent>
                                            : exchange<array_source::own_field>;
}

}  // namespace engine
