// Adds and finds constants by reference. While a routine is open or runs, new ones go to its own pool.
#include "objmgr/calls.h"
#include "objmgr/constantpool.h"
#include "objmgr/loader.h"
#include "objmgr/variables.h"

namespace {

ob_conpool* routine_pool(const COB_THIS* session) {
    const ob_routine_instance* routine = session->current_routine_instance;
    return routine && routine->locals ? routine->locals->pool : nullptr;
}

}  // namespace

std::uint32_t ob_set_const(COB_THIS* session, ob_group* group, const void* item, std::uint32_t size,
                           std::uint16_t kind, std::uint32_t) {
    ob_conpool* pool = routine_pool(session);
    std::uint32_t mark = pool ? 0 : group_pool_reference;
    if (!pool && group) pool = group->pool;
    std::uint32_t offset = pool ? ob_add_const_data(session, pool, item, kind, 1, size) : no_offset;
    return offset == no_offset ? no_offset : offset | mark;
}

void* ob_get_const(COB_THIS* session, ob_group* group, std::uint32_t reference) {
    ob_conpool* pool =
        reference & group_pool_reference ? (group ? group->pool : nullptr) : routine_pool(session);
    return pool ? pool->item(reference) : nullptr;
}

void* ob_get_group_const(COB_THIS* session, std::uint16_t group_id, std::uint32_t reference) {
    return ob_get_const(session, find_group(session, group_id), reference);
}
