#include "objectsteps.h"

#include "../../exceptions.h"
#include "../../results.h"
#include "../calls/variablesteps.h"
#include "engine/runstate.h"
#include "errorsteps.h"
#include "objmgr/callscopes.h"
#include "objmgr/classes.h"
#include "objmgr/lifetimes.h"
#include "objmgr/plainvalues.h"
#include "places.h"
#include "systemtypes/base.h"
#include "transfersteps.h"
#include "values/assign.h"

namespace engine {

namespace {

// Puts a new object into an operand, which the object counts.
inline void put_made(expr_stack_slot& to, OB_OBJECT* made, const OB_RUNTIME_CLASS& its_class) {
    ++made->on_stack.operands;
    to.value.set_pointer(made);
    put_type(to, its_class.class_id, value_word::heap);
    to.group_id = its_class.group->id;
    to.flags = 0;
}

[[gnu::noinline]] void construct(COB_THIS* session, OB_RUNTIME_CLASS* its_class) {
    push_null(session, no_class, no_index);
    OB_OBJECT* made;
    const ob_status done = OB_OBJECT_LOCAL::create(session, its_class, nullptr, &made);
    if (done == status::out_of_memory) rt_error(session, error::out_of_memory);
    if (done >= 0)
        put_made(operand(session, 1), made, *its_class);
    else if (!session->pending_exception)
        session->routine_failed = 1;
}

// Whether the operand shares data of an object that may be freed with a ring: a text, or through a packet a
// field or item. What operands of calling routines share is noted (note_shared_operands in calls.h), and
// kept.
bool looks_into_object(const expr_stack_slot& operand) {
    return operand.flags & expr_stack_slot::shares_value || operand.value.is_packet();
}

// Collects rings of objects before an object is made. The step then begins anew.
[[gnu::noinline]] position clear_away(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    if (std::none_of(at->operands(), session->expr_stack_top, looks_into_object))
        objmgr::collect_rings(session);
    else
        session->lifetimes->is_crowded = 0;  // collecting is tried again at the next object
    return proceed(session, ip, at);
}

position create_object(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (session->lifetimes->is_crowded) [[unlikely]]
        return clear_away(session, ip, at);
    complete(session, ip, at);
    session->pcode_pc += 1 + opcode_table[op_create_ext_obj].words;
    construct(session, static_cast<OB_RUNTIME_CLASS*>(ip->data));
    return proceed(session, ip + 3, at);
}

// The next instruction is the call of the create event, if there is one.
template <bool has_event>
position create_plain_object(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (session->lifetimes->is_crowded) [[unlikely]]
        return clear_away(session, ip, at);
    auto* its_class = static_cast<OB_RUNTIME_CLASS*>(ip->data);
    OB_OBJECT* made = OB_OBJECT_LOCAL::create_plain(session, its_class);
    if (!made) [[unlikely]]
        return bail_out(session, ip, at);
    put_made(slot(at, ip->c), made, *its_class);
    NEXT(ip + (has_event ? 1 : 3), at);
}

// Makes a runtime error whose class has no create event of its own. The error notes where it was made.
position create_error(COB_THIS* session, const rt_instruction* ip, frame* at) {
    auto* its_class = static_cast<OB_RUNTIME_CLASS*>(ip->data);
    const rt_error_record* place = place_of_error(session, ip->b, at);
    OB_OBJECT* made = place ? OB_OBJECT_LOCAL::create_plain(session, its_class) : nullptr;
    if (!made) [[unlikely]]
        return bail_out(session, ip, at);
    place_new_error(made, *place);
    put_made(slot(at, ip->c), made, *its_class);
    NEXT(ip + 3, at);
}

// Whether an object of the class can be made without the exact loop: its fields need no script, and its
// create event can be called lightly (call_target::is_light).
bool begins_lightly(COB_THIS* session, OB_RUNTIME_CLASS* its_class, rt_instruction& call) {
    return OB_OBJECT_LOCAL::has_plain_fields(session, its_class) && link_beginning(session, its_class, call);
}

bool is_plain_error(COB_THIS* session, OB_RUNTIME_CLASS* its_class) {
    if (!its_class->descends_from(system_type::runtimeerror::id) ||
        !OB_OBJECT_LOCAL::has_plain_fields(session, its_class))
        return false;
    ob_called_routine create =
        objmgr::find_routine(session, its_class, system_type::kernobject::slot::create);
    return create && create.prototype().kind() == routine_system;
}

// Ends an unused object. Only complete frames count the objects whose methods run.
[[gnu::noinline]] position end_object(COB_THIS* session, const rt_instruction* behind, frame* at,
                                      OB_OBJECT* object) {
    complete(session, behind, at);
    objmgr::destroy_unused(session, object);
    return proceed(session, behind + 1, at);
}

// The object whose field or item was assigned to. The instruction behind the assignment says where it lies.
inline OB_OBJECT* owner_of_place(const rt_instruction* behind, frame* at) {
    return behind->a ? slot(at, behind->a).value.pointer<OB_OBJECT>() : nullptr;
}

// Ends the object that was replaced. Its scripts may do anything, so the owner of the place and the new
// object are kept until the assignment is done.
[[gnu::noinline]] void destroy_former(COB_THIS* session, OB_OBJECT* former, OB_OBJECT* owner,
                                      OB_OBJECT* given) {
    objmgr::object_in_use kept_owner(session, owner), kept(session, given);
    objmgr::destroy_unused(session, former);
}
// Ends the object that was replaced, since nothing counts it any more.
[[gnu::noinline]] position end_former(COB_THIS* session, const rt_instruction* ip, frame* at,
                                      OB_OBJECT* former) {
    if (end_quietly(session, at, former)) NEXT(ip + 2, at);
    auto *given = slot(at, ip->c).value.pointer<OB_OBJECT>(), *owner = owner_of_place(ip + 1, at);
    complete(session, ip + 1, at);
    destroy_former(session, former, owner, given);
    return proceed(session, ip + 2, at);
}

// Whether the variable can take the object as it is. A structure that has a holder may have to be copied.
inline bool takes_object(const value_record& record, const value_record& value) {
    const auto* given = value.pointer<OB_OBJECT>();
    return (!given || (!value.is_null() && holds_object(value))) &&
           (!(record.flags & value_flag::autoinstantiated) || (given && !given->holder_count()));
}

// Returns the former array when that is still to be freed.
[[gnu::noinline]] ob_array* replace_array(COB_THIS* session, const frame* at, value_record& record,
                                          ob_array* array) {
    auto* former = reinterpret_cast<ob_array*>(std::exchange(record.bits, 0));
    ot_assign_lvalue_array(session, &record, array, 0);
    return former && free_quietly(session, at, former) ? nullptr : former;
}

// Keeps the owner of the place meanwhile, since the array's items may run scripts when they end.
[[gnu::noinline]] void free_former(COB_THIS* session, ob_array* former, OB_OBJECT* owner) {
    objmgr::object_in_use kept(session, owner);
    ob_free_array(session, former);
}
[[gnu::noinline]] position end_array(COB_THIS* session, const rt_instruction* behind, frame* at,
                                     ob_array* former) {
    OB_OBJECT* owner = owner_of_place(behind, at);
    complete(session, behind, at);
    free_former(session, former, owner);
    return proceed(session, behind + 1, at);
}

[[gnu::noinline]] position release(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    ++session->pcode_pc;
    drop(session);
    return proceed(session, ip + 1, at);
}

}  // namespace

// Completing the frames notes which data operands of calling routines share.
bool may_replace_array(COB_THIS* session, frame* at, const value_record& record) {
    if (is_array_in_use(session, at, record)) complete_frames(session, at);
    return !record.bits || !session->shared_operands ||
           !objmgr::shares_array_with_operand(session, *record.pointer<ob_array>());
}

// Returns the class that the running routine names, or null. May load groups.
static OB_RUNTIME_CLASS* find_class(COB_THIS* session, std::int32_t class_id) {
    ob_group* group = session->current_group;
    auto id = static_cast<ob_class_id>(class_id);
    return ob_class_indirect(session, &group, &id) == 1 ? ob_get_runtime_class(session, group, id) : nullptr;
}

// The first object is left to the exact loop.
position link_class(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    if (OB_RUNTIME_CLASS* its_class = find_class(session, ip->a)) {
        auto* linked = const_cast<rt_instruction*>(ip);
        linked->b = line_of(*at->translated, *ip);
        linked->data = its_class;
        linked->run = OB_OBJECT_LOCAL::is_plain(session, its_class)   ? create_plain_object<false>
                      : is_plain_error(session, its_class)            ? create_error
                      : begins_lightly(session, its_class, linked[1]) ? create_plain_object<true>
                                                                      : create_object;
    }
    return leave(at);
}

position need_new_object(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!slot(at, ip->a).value.bits) [[unlikely]] {
        complete(session, ip, at);
        session->routine_failed = 1;
        return leave(at);
    }
    NEXT(ip + 1, at);
}

position hold_object(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& variable,
                     bool is_counted) {
    const value_record& value = slot(at, ip->c).value;
    auto *given = value.pointer<OB_OBJECT>(), *former = variable.pointer<OB_OBJECT>();
    if (!takes_object(variable, value)) [[unlikely]]
        return bail_out(session, ip, at);
    if (given) {
        ++given->on_stack.variables;
        given->on_stack.operands -= is_counted;
    }
    take_null(variable, value.flags);
    variable.set_pointer(given);
    if (former) {
        --former->on_stack.variables;
        if (former->is_unused()) return end_former(session, ip, at, former);
    }
    NEXT(ip + 2, at);
}

position put_object(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record,
                    bool is_counted) {
    if (is_on_stack(session, record)) return hold_object(session, ip, at, record, is_counted);
    const value_record& value = slot(at, ip->c).value;
    auto *given = value.pointer<OB_OBJECT>(), *former = record.pointer<OB_OBJECT>();
    if (!takes_object(record, value)) [[unlikely]]
        return bail_out(session, ip, at);
    if (given) {
        if (given != former && !given->holders.add(&record, false)) [[unlikely]]
            return bail_out(session, ip, at);
        given->on_stack.operands -= is_counted;
    }
    take_null(record, value.flags);
    record.set_pointer(given);
    if (former) {
        if (given != former) former->holders.remove(&record);
        if (former->is_unused()) return end_former(session, ip, at, former);
    }
    NEXT(ip + 2, at);
}

position put_array(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    expr_stack_slot& given = slot(at, ip->c);
    if (!given.value.is_array() || !given.value.bits || !(given.flags & expr_stack_slot::owns_value) ||
        is_null(given) || given.value.reference_mode() || record.reference_mode() ||
        record.kind() != storage_kind::heap) [[unlikely]]
        return bail_out(session, ip, at);
    given.flags = 0;
    ob_array* former =
        replace_array(session, at, record, reinterpret_cast<ob_array*>(std::exchange(given.value.bits, 0)));
    if (former) return end_array(session, ip + 1, at, former);
    NEXT(ip + 2, at);
}

position put_public_array(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    if (!may_replace_array(session, at, record)) [[unlikely]]
        return bail_out(session, ip, at);
    return put_array(session, ip, at, record);
}

static bool have_arrays(const value_record& record, const value_record& given) {
    constexpr std::uint16_t refused = value_flag::null | value_flag::reference_mode;
    return record.bits && given.bits && record.kind() == storage_kind::heap && given.is_array() &&
           !given.is_packet() && !(record.flags & refused) && !given.is_null();
}

static bool take_items(COB_THIS* session, frame* at, const value_record& record, const value_record& given,
                       bool is_public) {
    auto *to = record.pointer<ob_array>(), *from = given.pointer<ob_array>();
    if (!have_arrays(record, given)) return false;
    // A reference may lead to a field of a structure that would be replaced by its copy.
    if (to == from && holds_structure({0, to->item_flags, to->item_type})) return false;
    return (!is_public || may_replace_array(session, at, record)) &&
           (to == from || values::take_items(session, *to, *from));
}

bool take_values(COB_THIS* session, frame* at, const value_record& record, const value_record& given,
                 bool is_public) {
    if (record.is_array()) return take_items(session, at, record, given, is_public);
    auto *to = record.pointer<OB_OBJECT>(), *from = given.pointer<OB_OBJECT>();
    if (!to || !from || !(record.flags & value_flag::autoinstantiated) || record.is_null() ||
        given.is_null() || !to->runtime_class || to->runtime_class != from->runtime_class)
        return false;
    return !is_in_use(session, at, to) &&
           static_cast<OB_OBJECT_LOCAL*>(to)->take_values(*static_cast<OB_OBJECT_LOCAL*>(from));
}

bool take_array(COB_THIS* session, frame* at, value_record& record, value_record& given, bool is_public) {
    auto *to = record.pointer<ob_array>(), *from = given.pointer<ob_array>();
    if (!have_arrays(record, given) || to == from || given.reference_mode() || values::has_objects(*from) ||
        (is_public && !may_replace_array(session, at, record)) || !free_quietly(session, at, to))
        return take_values(session, at, record, given, is_public);
    record.bits = 0;
    ot_assign_lvalue_array(session, &record, from, 0);
    given.bits = 0;
    return true;
}

position copy_structure(COB_THIS* session, const rt_instruction* ip, frame* at) {
    value_record& value = slot(at, ip->c).value;
    auto* original = value.pointer<OB_OBJECT>();
    if (!original || original->holder_count() <= static_cast<std::uint32_t>(ip->a)) NEXT(ip + 1, at);
    OB_OBJECT* copy = typeid(*original) == typeid(OB_OBJECT_LOCAL)
                          ? static_cast<OB_OBJECT_LOCAL*>(original)->clone_plain()
                          : nullptr;
    if (!copy) return run_handler(session, ip, at);
    --original->on_stack.operands;
    ++copy->on_stack.operands;
    value.set_pointer(copy);
    NEXT(ip + 1, at);
}

void find_expected_class(COB_THIS* session, const rt_instruction* ip) {
    OB_RUNTIME_CLASS* wanted = find_class(session, ip->b);
    if (wanted && !wanted->record->header->is_autoinstantiated())
        const_cast<rt_instruction*>(ip)->data = wanted;
}

position expect_object(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& value = slot(at, ip->a).value;
    if (!holds_object(value)) [[unlikely]]
        return bail_out(session, ip, at);
    const auto* object = value.pointer<OB_OBJECT>();
    // Finding the class may load groups. The exact loop goes on, which also copies structures.
    if (!ip->data) [[unlikely]] {
        complete(session, ip, at);
        find_expected_class(session, ip);
        return leave(at);
    }
    if (object && !is_expected(ip, object) && !value.is_null()) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 1, at);
}

position need_object(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!places::field::find(ip, at)) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 1, at);
}

namespace {

// Returns null for a field that the opcodes themselves must read.
const value_record* simple_field(const expr_stack_slot& whole, std::int32_t distance) {
    constexpr std::uint16_t other = expr_stack_slot::holds_address | expr_stack_slot::owns_packet;
    if (whole.flags & other || is_null(whole) || !holds_object(whole.value)) return nullptr;
    const value_record* field =
        places::field_of(whole.value.pointer<OB_OBJECT>(), static_cast<std::uint32_t>(distance));
    const bool is_simple = field && !field->is_array() && !field->is_packet() && !field->is_any() &&
                           !(field->flags & value_flag::autoinstantiated);
    return is_simple ? field : nullptr;
}

void copy_field(COB_THIS* session, expr_stack_slot& to, const value_record& field, OB_OBJECT& object) {
    to.group_id = object.runtime_class->group->id;
    if (lies_in_cell(field.type)) {
        numbers::visit(field.type, [&](auto type) {
            numbers::put<type>(to, numbers::get<type>(session, field), field.is_null());
            return 0;
        });
        to.flags = 0;
    } else {
        share_record(to, field);
        if (objmgr::has_data(field) && ends_with_operand(&object)) make_owned(session, to);
    }
}

[[gnu::noinline]] position read_field_exactly(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    for (int opcodes = 2; opcodes; --opcodes) {
        call_handler(session, session->pcode_pc);
        if (session->pending_exception || session->routine_failed) return leave(at);
    }
    return proceed(session, ip + 2, at);
}

}  // namespace

position read_field_of_result(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const expr_stack_slot& whole = slot(at, ip->a);
    const value_record* field = simple_field(whole, ip->b);
    if (!field) [[unlikely]]
        return read_field_exactly(session, ip, at);
    copy_field(session, slot(at, ip->c), *field, *whole.value.pointer<OB_OBJECT>());
    NEXT(ip + 1, at);
}

position replace_object(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& place = slot(at, ip->a);
    auto* object = place.value.pointer<OB_OBJECT>();
    move_operand(place, slot(at, ip->c));
    if (!object || --object->on_stack.operands || !object->is_unused() || end_quietly(session, at, object))
        NEXT(ip + 1, at);
    return end_object(session, ip, at, object);
}

position release_packet(COB_THIS* session, const rt_instruction* ip, frame* at) {
    auto* packet = slot(at, ip->a).value.pointer<ot_refpak>();
    auto* object = static_cast<OB_OBJECT*>(packet->target);
    if (object) object->holders.remove(&packet->target);
    shr_heap_free(session->heap, packet);
    if (object && object->is_unused() && !end_quietly(session, at, object))
        return end_object(session, ip, at, object);
    NEXT(ip + 1, at);
}

position drop_operand(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const expr_stack_slot& dropped = slot(at, ip->a);
    constexpr std::uint16_t owns = expr_stack_slot::owns_value | expr_stack_slot::owns_packet;
    if (dropped.flags & owns || (dropped.value.bits && holds_object(dropped.value))) [[unlikely]]
        return release(session, ip, at);
    NEXT(ip + 1, at);
}

}  // namespace engine
