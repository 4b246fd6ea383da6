// Blocks of the session's heap, and the lines about them in the allocation trace.
#include "objmgr/session.h"
#include "objmgr/tracecategories.h"
#include "shr/datetime.h"
#include "shr/decimal.h"

namespace {

constexpr std::uint32_t trace_value_count = 6;
// A blob takes its four-byte length and one spare byte beside its data, which makes 5 bytes more:
// 100 bytes of data need a block of 105. The length field then holds 100, not 105.
constexpr std::size_t blob_overhead = sizeof(std::uint32_t) + 1;

// Blocks traced in value sub-pools; a diagnostic count over all sessions.
std::atomic<std::uint32_t> traced_values{0};

std::uint32_t shown(shr_subpool subpool) { return static_cast<std::uint32_t>(subpool); }

void trace_allocation(COB_THIS* session, const void* block, std::size_t bytes, shr_subpool subpool) {
    trace_line(session, trace::memory, "Allocation  : SP = %4ld, Addr = %#08lX, Len = %6ld\n", shown(subpool),
               trace_address(block), static_cast<std::uint32_t>(bytes));
    // The count is raised inside the argument list, so without the test of trace_active it would
    // grow even while no line is written.
    if (subpool == session->value_subpool && trace_active(session))
        trace_line(session, trace_value_count, "Lvalue subpool count = %ld\n", ++traced_values);
}

// Moves a block and traces the old and the new address in one entry. A failed move returns null
// and leaves no entry, and a move doesn't change the count of traced values.
void* reallocate(COB_THIS* session, void* block, std::size_t bytes, shr_subpool subpool) {
    // Read before the call, because the old block may be gone once the heap has moved it.
    std::uint32_t old_address = trace_address(block);
    void* moved = shr_heap_realloc(session->heap, block, bytes, subpool);
    if (moved)
        trace_line(
            session, trace::memory,
            "Reallocation:\n%IFree        :            Addr = %#08lX\n%IAllocation  : SP = %4ld, Addr = "
            "%#08lX, Len = %6ld\n",
            old_address, shown(subpool), trace_address(moved), static_cast<std::uint32_t>(bytes));
    return moved;
}

template <typename T>
T* allocate_cell(COB_THIS* session) {
    return static_cast<T*>(shr_heap_alloc(session->heap, sizeof(T), session->value_subpool));
}

// Copies the cell with memcpy, so T must be a plain type without pointers that need a copy of
// their own, and value must not be null. Null from the heap is passed on.
template <typename T>
T* duplicate_cell(COB_THIS* session, const T* value) {
    T* cell = allocate_cell<T>(session);
    if (cell) std::memcpy(cell, value, sizeof(T));
    return cell;
}

}  // namespace

// The caller counts the terminator in units, as nothing is added here: 5 units make a block of 10
// bytes, room for 4 units of text and the zero. This block isn't traced, while ob_realloc_string
// traces its move.
char16_t* ob_alloc_string(COB_THIS* session, std::uint32_t units) {
    return static_cast<char16_t*>(
        shr_heap_alloc(session->heap, std::size_t{units} * sizeof(char16_t), session->value_subpool));
}

ob_blob* ob_alloc_blob(COB_THIS* session, std::uint32_t bytes) {
    return ob_alloc_blob_in_subpool(session, bytes, session->value_subpool);
}

shr_dec* ob_alloc_dec(COB_THIS* session) { return allocate_cell<shr_dec>(session); }
double* ob_alloc_double(COB_THIS* session) { return allocate_cell<double>(session); }
std::int64_t* ob_alloc_longlong(COB_THIS* session) { return allocate_cell<std::int64_t>(session); }
shr_datetime* ob_alloc_time(COB_THIS* session) { return allocate_cell<shr_datetime>(session); }

char16_t* ob_realloc_string(COB_THIS* session, char16_t* text, std::uint32_t units) {
    return static_cast<char16_t*>(
        reallocate(session, text, std::size_t{units} * sizeof(char16_t), session->value_subpool));
}

ob_blob* ob_realloc_blob(COB_THIS* session, ob_blob* blob, std::uint32_t bytes) {
    return ob_realloc_blob_in_subpool(session, blob, bytes, session->value_subpool);
}

char16_t* ob_dup_string(COB_THIS* session, const char16_t* text) {
    return ob_dup_string_in_subpool(session, text, session->value_subpool);
}

ob_blob* ob_dup_blob(COB_THIS* session, const ob_blob* blob) {
    return ob_dup_blob_in_subpool(session, blob, session->value_subpool);
}

shr_dec* ob_dup_dec(COB_THIS* session, const shr_dec* number) { return duplicate_cell(session, number); }
double* ob_dup_double(COB_THIS* session, const double* number) { return duplicate_cell(session, number); }
std::int64_t* ob_dup_longlong(COB_THIS* session, const std::int64_t* number) {
    return duplicate_cell(session, number);
}
shr_datetime* ob_dup_time(COB_THIS* session, const shr_datetime* time) {
    return duplicate_cell(session, time);
}

// Gives the block back without a trace line; obFreeDebug writes such a line, but frees nothing.
void ob_free_value(COB_THIS* session, void* block) { shr_heap_free(session->heap, block); }
void ob_free_memory(COB_THIS* session, void* block) { shr_heap_free(session->heap, block); }

// The caller passes the size of the data alone; the overhead is added here, and the trace shows
// the length of the whole block. Neither the data nor the spare byte is filled in, which is left
// to callers such as ob_dup_blob_in_subpool.
ob_blob* ob_alloc_blob_in_subpool(COB_THIS* session, std::uint32_t bytes, shr_subpool subpool) {
    auto* blob = static_cast<ob_blob*>(shr_heap_alloc(session->heap, bytes + blob_overhead, subpool));
    if (!blob) return nullptr;
    blob->length = bytes;
    trace_allocation(session, blob, bytes + blob_overhead, subpool);
    return blob;
}

void* ob_realloc_in_subpool(COB_THIS* session, void* block, std::uint32_t bytes, shr_subpool subpool) {
    return reallocate(session, block, bytes, subpool);
}

ob_blob* ob_realloc_blob_in_subpool(COB_THIS* session, ob_blob* blob, std::uint32_t bytes,
                                    shr_subpool subpool) {
    auto* moved = static_cast<ob_blob*>(reallocate(session, blob, bytes + blob_overhead, subpool));
    // The length changes only when the move has succeeded; on failure null is returned and no
    // length is written.
    if (moved) moved->length = bytes;
    return moved;
}

char16_t* ob_dup_string_in_subpool(COB_THIS* session, const char16_t* text, shr_subpool subpool) {
    return text ? shr_heap_strdup(session->heap, text, subpool) : nullptr;
}

// Traces the size in bytes with the terminator: a copy of three units shows (3 + 1) * 2 = 8.
// Testing the trace first spares the walk along the text when it is off.
char16_t* ob_dup_string_traced(COB_THIS* session, const char16_t* text, shr_subpool subpool) {
    char16_t* copy = ob_dup_string_in_subpool(session, text, subpool);
    if (copy && trace_active(session))
        trace_allocation(session, copy, (std::char_traits<char16_t>::length(copy) + 1) * sizeof(char16_t),
                         subpool);
    return copy;
}

ob_blob* ob_dup_blob_in_subpool(COB_THIS* session, const ob_blob* blob, shr_subpool subpool) {
    if (!blob) return nullptr;
    ob_blob* copy = ob_alloc_blob_in_subpool(session, blob->length, subpool);
    // Only the data is copied, so the spare byte stays as the allocation left it.
    if (copy) std::memcpy(copy->data, blob->data, blob->length);
    return copy;
}

// The copy is made without a heap or sub-pool from the caller, so its life isn't tied to a
// sub-pool of the session.
char16_t* ob_dup_string_new(const char16_t* text) { return text ? shr_strdup(text) : nullptr; }

shr_subpool ob_get_subpool(COB_THIS* session) {
    shr_subpool subpool = shr_subpool_get(session->heap);
    trace_line(session, trace::memory, "GetSubPool  : SP = %4ld\n", shown(subpool));
    return subpool;
}

void ob_free_subpool(COB_THIS* session, shr_subpool subpool) {
    if (trace_active(session)) {
        trace_line(session, trace::memory, "Free Subpool: SP = %4ld\n", shown(subpool));
        // Starts the count again, so that the next value traced shows 1. It is reset under the
        // same test of the trace under which it is raised.
        if (subpool == session->value_subpool) traced_values = 0;
    }
    shr_subpool_free(session->heap, subpool);
}

// Allocates nothing. The block comes back as it was passed, so the call can be wrapped around an
// allocation.
void* obAllocDebug(COB_THIS* session, void* block, std::uint32_t bytes, shr_subpool subpool) {
    trace_allocation(session, block, bytes, subpool);
    return block;
}

void obFreeDebug(COB_THIS* session, void* block) {
    trace_line(session, trace::memory, "Free        :            Addr = %#08lX\n", trace_address(block));
}
