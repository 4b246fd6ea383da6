#include "objmgr/constantpool.h"

#include "create.h"
#include "objmgr/openentry.h"
#include "objmgr/tracecategories.h"
#include "poolindex.h"
#include "section.h"
#include "symtab.h"

namespace {

constexpr std::uint32_t largest_pool = group_pool_reference - 1;
// There are always `tail` zeros behind the last item. The smallest block has room for the largest item of
// fixed size, since variables without a value refer to offset 0.
constexpr std::uint32_t tail = 4, smallest_block = 64;

constexpr std::uint8_t kind_alignments[] = {
#define POOL_ITEM(name, alignment, size, told) alignment,
#include "objmgr/poolitems.def"
#undef POOL_ITEM
};

std::uint32_t hash_bytes(const void* data, std::uint32_t size) {
    auto* at = static_cast<const std::byte*>(data);
    std::uint64_t hash = size, word = 0;
    for (; size >= sizeof word; at += sizeof word, size -= sizeof word) {
        std::memcpy(&word, at, sizeof word);
        hash = objmgr::mix(hash, word);
    }
    word = 0;
    std::memcpy(&word, at, size);
    return objmgr::finish_hash(objmgr::mix(hash, word));
}

ob_conpool* new_pool(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool) {
    auto* pool = objmgr::create<ob_conpool>(session, subpool);
    if (!pool) return nullptr;
    pool->grow_by = grow_by;
    pool->subpool = subpool;
    return pool;
}

std::uint32_t grown(std::uint64_t capacity, std::uint64_t needed, std::uint32_t grow_by) {
    std::uint64_t wanted = std::max(needed, capacity + std::max<std::uint64_t>(grow_by, capacity / 2));
    return static_cast<std::uint32_t>(std::min<std::uint64_t>(wanted, largest_pool));
}

// A capacity of 0 means that the pool does not own the block: it is copied and stays where it is.
template <typename T>
T* move_block(COB_THIS* session, const ob_conpool* pool, T* block, std::uint32_t capacity, std::uint32_t used,
              std::uint32_t wanted) {
    if (capacity || !block)
        return static_cast<T*>(shr_heap_realloc(session->heap, block, wanted, pool->subpool));
    auto* copy = static_cast<T*>(shr_heap_alloc(session->heap, wanted, pool->subpool));
    if (copy) std::memcpy(copy, block, used);
    return copy;
}

bool reserve_data(COB_THIS* session, ob_conpool* pool, std::uint64_t size) {
    std::uint64_t needed = std::max<std::uint64_t>(size + tail, smallest_block);
    if (needed > largest_pool) return false;
    if (needed <= pool->capacity) return true;
    // Most pools are read from an entry and never grow.
    auto capacity =
        pool->data ? grown(pool->used, needed, pool->grow_by) : static_cast<std::uint32_t>(needed);
    std::byte* moved = move_block(session, pool, pool->data, pool->capacity, pool->used, capacity);
    if (!moved) return false;
    pool->data = moved;
    std::memset(pool->data + pool->used, 0, capacity - pool->used);
    pool->capacity = capacity;
    return true;
}

bool reserve_mapping(COB_THIS* session, ob_conpool* pool) {
    constexpr std::uint32_t step = 20 * sizeof(ob_conpool_mapping);
    if (pool->mapping_used < pool->mapping_capacity) return true;
    std::uint32_t capacity = (pool->mapping_used + std::max(step, pool->mapping_used / 2)) & ~7u;
    ob_conpool_mapping* moved =
        move_block(session, pool, pool->mapping, pool->mapping_capacity, pool->mapping_used, capacity);
    if (!moved) return false;
    pool->mapping = moved;
    pool->mapping_capacity = capacity;
    return true;
}

std::uint32_t find_shared(const ob_conpool* pool, const void* data, std::uint32_t size, std::uint32_t hash) {
    for (auto* node = pool->strings->find(hash); node; node = pool->strings->find_next(node))
        if (pool->holds(node->offset, size) && std::memcmp(pool->item(node->offset), data, size) == 0)
            return node->offset;
    return no_offset;
}

// `data` may lie in the pool itself. The unused rest of the block is always zero, and so are gaps.
std::uint32_t append(COB_THIS* session, ob_conpool* pool, const void* data, std::uint16_t kind,
                     std::uint32_t size) {
    std::uint32_t alignment = kind_alignments[kind];
    std::uint64_t offset = (std::uint64_t{pool->used} + alignment - 1) & ~std::uint64_t{alignment - 1};
    auto inside = reinterpret_cast<std::uintptr_t>(data) - reinterpret_cast<std::uintptr_t>(pool->data);
    bool own = inside < pool->used;
    if (!reserve_data(session, pool, offset + size)) return no_offset;
    std::memcpy(pool->data + offset, own ? pool->data + inside : data, size);
    pool->used = static_cast<std::uint32_t>(offset + size);
    return static_cast<std::uint32_t>(offset);
}

// Items need no conversion, so the mapping is only checked. An item of unknown kind is reported and kept.
bool check_mapping(COB_THIS* session, const ob_conpool* pool) {
    for (std::uint32_t i = 0; i < pool->mapping_used / sizeof(ob_conpool_mapping); ++i) {
        if (pool->mapping[i].offset > pool->used) return false;
        if (pool->mapping[i].kind < std::size(kind_alignments)) continue;
        trace_line(session, trace::always, "Internal Error: Invalid conpool mapping type");
        shr_internal_error("Invalid conpool mapping type", "obconst", 1198);
    }
    return true;
}

bool read_data(COB_THIS* session, ob_conpool* pool, std::uint32_t size) {
    if (size == 0) return true;
    objmgr::count_section(session, io_pool, size);
    if (session->entry->stays) {
        pool->data = objmgr::entry_reader(session).refer<std::byte>(size, pool->subpool);
        pool->used = pool->data ? size : 0;
        return pool->data;
    }
    const std::byte* bytes = objmgr::entry_reader(session).take(size);
    if (!bytes || !reserve_data(session, pool, size)) return false;
    std::memcpy(pool->data, bytes, size);
    pool->used = size;
    return true;
}

bool read_mapping(COB_THIS* session, ob_conpool* pool, std::uint32_t size) {
    if (size == 0) return true;
    if (size % sizeof(ob_conpool_mapping) != 0) return false;
    objmgr::count_section(session, io_pool, size);
    pool->mapping = objmgr::entry_reader(session).refer<ob_conpool_mapping>(size / sizeof(ob_conpool_mapping),
                                                                            pool->subpool);
    if (!pool->mapping) return false;
    pool->mapping_used = size;
    pool->mapping_capacity = session->entry->stays ? 0 : size;
    return true;
}

// Turns mapping entries of the older form (kind, offset, count) into ob_conpool_mapping.
void reorder_mapping(ob_conpool* pool) {
    for (std::uint32_t i = 0; i < pool->mapping_used / sizeof(ob_conpool_mapping); ++i) {
        std::uint16_t words[4];
        std::memcpy(words, &pool->mapping[i], sizeof words);
        pool->mapping[i] = {words[1] | std::uint32_t{words[2]} << 16, words[0], words[3]};
    }
}

enum class pool_form { data_alone, kind_first, current, current_unchecked };

ob_conpool* read_pool(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool, pool_form form) {
    ob_conpool* pool = new_pool(session, grow_by, subpool);
    if (!pool) return nullptr;
    std::uint32_t sizes[2] = {};
    objmgr::entry_reader reader(session);
    bool whole = form == pool_form::data_alone ? reader.read(sizes[0]) : reader.read(sizes);
    objmgr::count_section(session, io_pool, form == pool_form::data_alone ? sizeof sizes[0] : sizeof sizes);
    whole = whole && read_data(session, pool, sizes[0]) && read_mapping(session, pool, sizes[1]);
    if (whole && form == pool_form::kind_first) reorder_mapping(pool);
    if (whole && (form == pool_form::current_unchecked || check_mapping(session, pool))) return pool;
    ob_del_conpool(session, pool);
    return nullptr;
}

}  // namespace

std::uint32_t objmgr::add_text(COB_THIS* session, ob_conpool* pool, const char16_t* text) {
    const std::size_t size = (std::char_traits<char16_t>::length(text) + 1) * sizeof(char16_t);
    if (size >= group_pool_reference) return no_offset;
    return ob_add_const_data(session, pool, text, conpool_text, 1, static_cast<std::uint32_t>(size));
}

ob_conpool* ob_init_conpool(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::tables, "ob_init_conpool");
    ob_conpool* pool = new_pool(session, grow_by, subpool);
    if (!pool) return nullptr;
    pool->strings = objmgr::create<ob_pool_index>(session, subpool);
    // Offset 0 stands for "no text", so blanks take it.
    constexpr char16_t blanks[] = u"       ";
    if (pool->strings && ob_add_const_data(session, pool, blanks, conpool_text, 1, sizeof blanks) == 0)
        return pool;
    ob_del_conpool(session, pool);
    return nullptr;
}

std::uint32_t ob_add_const_data(COB_THIS* session, ob_conpool* pool, const void* data, std::uint16_t kind,
                                std::uint32_t count, std::uint32_t size) {
    shr::trace_scope trace(session->trace, trace::tables, "ob_add_const_data");
    if (kind >= std::size(kind_alignments) || count > 0xFFFF) return no_offset;
    if (kind != conpool_text) {
        if (!reserve_mapping(session, pool)) return no_offset;
        std::uint32_t offset = append(session, pool, data, kind, size);
        if (offset != no_offset) {
            pool->mapping[pool->mapping_used / sizeof(ob_conpool_mapping)] = {
                offset, kind, static_cast<std::uint16_t>(count)};
            pool->mapping_used += sizeof(ob_conpool_mapping);
        }
        return offset;
    }
    if (!pool->strings) return append(session, pool, data, kind, size);
    std::uint32_t hash = hash_bytes(data, size);
    if (std::uint32_t shared = find_shared(pool, data, size, hash); shared != no_offset) return shared;
    std::uint32_t offset = append(session, pool, data, kind, size);
    // When memory runs out for its node, the text is just not shared.
    if (offset != no_offset) (void)pool->strings->add(session->heap, pool->subpool, hash, offset, 0);
    return offset;
}

void ob_del_conpool(COB_THIS* session, ob_conpool* pool) {
    shr::trace_scope trace(session->trace, trace::tables, "ob_del_conpool");
    if (!pool) return;
    if (ob_symtab* symbols = pool->symbols) ob_del_symtab(session, symbols);
    if (pool->strings) {
        pool->strings->free(session->heap);
        shr_heap_free(session->heap, pool->strings);
    }
    if (pool->capacity) shr_heap_free(session->heap, pool->data);
    if (pool->mapping_capacity) shr_heap_free(session->heap, pool->mapping);
    shr_heap_free(session->heap, pool);
}

std::uint32_t ob_const_write(COB_THIS* session, ob_conpool* pool) {
    shr::trace_scope trace(session->trace, trace::io, "ob_const_write");
    const std::uint32_t sizes[2] = {pool->used, pool->mapping_used};
    std::uint32_t failure = objmgr::write_record(session, sizes);
    if (!failure) failure = objmgr::write_records(session, pool->data, pool->used);
    if (!failure)
        failure =
            objmgr::write_records(session, pool->mapping, pool->mapping_used / sizeof(ob_conpool_mapping));
    return failure;
}

ob_conpool* ob_const_read(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool, bool checks) {
    shr::trace_scope trace(session->trace, trace::io, "ob_const_read");
    return read_pool(session, grow_by, subpool, checks ? pool_form::current : pool_form::current_unchecked);
}

ob_conpool* ob_const_read_chg(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::io, "ob_const_read_chg");
    return read_pool(session, grow_by, subpool, pool_form::kind_first);
}

ob_conpool* ob_old_const_read(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::io, "ob_old_const_read");
    return read_pool(session, grow_by, subpool, pool_form::data_alone);
}
