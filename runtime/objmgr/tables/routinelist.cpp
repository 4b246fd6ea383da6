#include "objmgr/routinelist.h"

#include "create.h"
#include "engine/engine.h"
#include "objmgr/calls.h"
#include "objmgr/tracecategories.h"
#include "section.h"

namespace {

constexpr std::uint16_t has_body = 1;
constexpr std::uint32_t largest_list = inherited_routine;
constexpr std::uint32_t pool_growth = 100, code_growth = 100, line_growth = 32;

ob_routlist* new_list(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool) {
    return objmgr::create<ob_routlist>(session, subpool, nullptr, nullptr, 0u, grow_by);
}

template <typename T>
bool resize(COB_THIS* session, T*& items, std::uint32_t count, shr_subpool subpool) {
    void* moved = shr_heap_realloc(session->heap, items, std::size_t{count} * sizeof(T), subpool);
    if (moved) items = static_cast<T*>(moved);
    return moved != nullptr;
}

bool reserve(COB_THIS* session, ob_routlist* list, std::uint32_t count, shr_subpool subpool) {
    if (count <= list->capacity) return true;
    std::uint32_t capacity = std::max(count, list->capacity + std::max(list->grow_by, list->capacity / 2));
    if (!resize(session, list->headers, capacity, subpool) ||
        !resize(session, list->routines, capacity, subpool))
        return false;
    list->capacity = capacity;
    for (std::uint32_t i = 0; i < list->count; ++i) list->routines[i].header = &list->headers[i];
    return true;
}

void append_empty(ob_routlist* list) {
    list->headers[list->count] = {};
    list->routines[list->count] = {};
    list->routines[list->count].header = &list->headers[list->count];
    ++list->count;
}

void delete_locals(COB_THIS* session, ob_routine* routine) { ob_del_looksym(session, &routine->locals); }

void delete_code(COB_THIS* session, ob_routine* routine) {
    engine::forget_code(session);
    ob_del_conpool(session, routine->pool);
    ob_del_pcode_blk(session, routine->pcode);
    routine->pool = nullptr;
    routine->pcode = nullptr;
}

// Makes new tables for the variables, and a pool and p-code unless the routine has them.
bool make_body(COB_THIS* session, ob_routine* routine, std::uint16_t key, shr_subpool subpool) {
    ob_init_looksym(session, &routine->locals, 8, 16, pool_growth, subpool);
    if (!routine->pool) routine->pool = ob_init_conpool(session, pool_growth, subpool);
    if (!routine->pcode) routine->pcode = ob_init_pcode_blk(session, code_growth, line_growth, subpool);
    *routine->header = {has_body, key};
    if (routine->locals.names && routine->pool && routine->pcode) return true;
    ob_del_routine(session, routine);
    return false;
}

bool read_body(COB_THIS* session, ob_routine* routine, shr_subpool subpool) {
    routine->pcode = ob_pcode_read(session, code_growth, line_growth, subpool);
    if (!routine->pcode || ob_looksym_read(session, &routine->locals, subpool, looksym_use::variables) != 0)
        return false;
    routine->pool = ob_const_read(session, pool_growth, subpool, true);
    return routine->pool != nullptr;
}

std::uint32_t write_body(COB_THIS* session, ob_routine& routine) {
    std::uint32_t failure = ob_pcode_write(session, routine.pcode);
    if (!failure) failure = ob_looksym_write(session, &routine.locals);
    return failure ? failure : ob_const_write(session, routine.pool);
}

}  // namespace

ob_routlist* ob_init_routlist(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::general, "ob_init_routlist");
    return new_list(session, grow_by, subpool);
}

std::uint32_t ob_reserve_routines(COB_THIS* session, ob_routlist* list, std::uint32_t count,
                                  shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::general, "ob_reserve_routines");
    std::uint32_t first = list->count;
    if (count > largest_list - first || !reserve(session, list, first + count, subpool)) return no_index;
    for (std::uint32_t i = 0; i < count; ++i) append_empty(list);
    return first;
}

std::uint16_t ob_add_routine(COB_THIS* session, ob_routlist* list, std::uint32_t flag, std::uint16_t key,
                             shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::general, "ob_add_routine");
    std::uint32_t index = ob_reserve_routines(session, list, 1, subpool);
    if (index == no_index || !make_body(session, &list->routines[index], key, subpool)) return no_index;
    return static_cast<std::uint16_t>(index | (flag ? inherited_routine : 0));
}

ob_flag ob_reuse_routine(COB_THIS* session, ob_routlist* list, std::uint16_t id, std::uint16_t key,
                         shr_subpool subpool, std::uint32_t with_code) {
    shr::trace_scope trace(session->trace, trace::general, "ob_reuse_routine");
    std::uint32_t index = id & ~inherited_routine;
    if (index >= list->count) return 0;
    ob_routine* routine = &list->routines[index];
    if (routine->header->state == has_body) {
        delete_locals(session, routine);
        if (with_code) delete_code(session, routine);
    }
    return make_body(session, routine, key, subpool);
}

void ob_del_routine(COB_THIS* session, ob_routine* routine) {
    shr::trace_scope trace(session->trace, trace::general, "ob_del_routine");
    if (routine->header->state == has_body) {
        routine->header->state = 0;
        delete_locals(session, routine);
        delete_code(session, routine);
    }
    if (routine->source) shr_heap_free(session->heap, routine->source);
    routine->source = nullptr;
    routine->source_length = 0;
}

void ob_del_routlist(COB_THIS* session, ob_routlist* list) {
    shr::trace_scope trace(session->trace, trace::general, "ob_del_routlist");
    if (!list) return;
    for (std::uint32_t i = 0; i < list->count; ++i) ob_del_routine(session, &list->routines[i]);
    if (list->routines) shr_heap_free(session->heap, list->routines);
    if (list->headers) shr_heap_free(session->heap, list->headers);
    shr_heap_free(session->heap, list);
}

ob_index ob_search_routlist(COB_THIS* session, const ob_routlist* list, std::uint16_t key) {
    shr::trace_scope trace(session->trace, trace::general, "ob_search_routlist");
    for (std::uint32_t i = 0; i < list->count; ++i)
        if (list->headers[i].key == key) return static_cast<ob_index>(i);
    return no_index;
}

std::uint32_t ob_routlist_write(COB_THIS* session, ob_routlist* list) {
    shr::trace_scope trace(session->trace, trace::io, "ob_routlist_write");
    std::uint32_t failure = objmgr::write_record(session, static_cast<std::uint16_t>(list->count));
    if (!failure) failure = objmgr::write_records(session, list->headers, list->count);
    for (std::uint32_t i = 0; i < list->count && !failure; ++i)
        if (list->headers[i].state == has_body) failure = write_body(session, list->routines[i]);
    return failure;
}

ob_routlist* ob_routlist_read(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::io, "ob_routlist_read");
    std::uint16_t count;
    objmgr::entry_reader reader(session);
    if (!reader.read(count) || count > largest_list) return nullptr;
    std::uint32_t header_bytes = count * sizeof(ob_routine_header);
    objmgr::count_section(session, io_routine, sizeof count + header_bytes);
    const std::byte* headers = reader.take(header_bytes);
    ob_routlist* list = headers ? new_list(session, 0, subpool) : nullptr;
    if (!list || count == 0) return list;
    bool whole = reserve(session, list, count, subpool);
    for (std::uint32_t i = 0; whole && i < count; ++i) {
        append_empty(list);
        std::memcpy(&list->headers[i], headers + i * sizeof(ob_routine_header), sizeof(ob_routine_header));
        if (list->headers[i].state == has_body) whole = read_body(session, &list->routines[i], subpool);
    }
    list->grow_by = grow_by;
    if (whole) return list;
    ob_del_routlist(session, list);
    return nullptr;
}

ob_flag ob_routlist_strip_pcode(COB_THIS* session, ob_routlist* list) {
    shr::trace_scope trace(session->trace, trace::general, "ob_routlist_strip_pcode");
    for (std::uint32_t i = 0; i < list->count; ++i) {
        ob_pcode_blk* block = list->routines[i].pcode;
        if (block && !ob_pcode_blk_empty(session, block)) return 0;
    }
    return 1;
}

ob_flag ob_strip_group_pcode(COB_THIS* session, ob_group* group) {
    shr::trace_scope trace(session->trace, trace::general, "ob_strip_group_pcode");
    const ob_type_descript& types = *group->types->descriptors;
    for (std::uint32_t slot = 0; slot < types.used; ++slot) {
        const ob_class_entry& record = *types.records[slot];
        if (!record.header->is_in_use() || record.header->kind() != kind_class || !record.routines) continue;
        if (!ob_routlist_strip_pcode(session, record.routines)) return 0;
    }
    return 1;
}

ob_pcode_blk* ob_get_curr_routine_frame(COB_THIS* session) {
    const ob_routine_instance* running = session->current_routine_instance;
    return running && running->locals ? running->locals->pcode : nullptr;
}

bool objmgr::constants_fit(const ob_routlist& list, const ob_conpool* group_pool) {
    return std::all_of(list.routines, list.routines + list.count, [&](const ob_routine& routine) {
        return constants_fit(routine.locals, group_pool, routine.pool);
    });
}
