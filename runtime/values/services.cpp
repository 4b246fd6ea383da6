// Services that scripts call by name: collecting garbage, what memory is in use, random numbers.
#include <csignal>
#include <cstdio>
#include <cstdlib>

#include "engine/engine.h"
#include "engine/forgottencode.h"
#include "objmgr/calls.h"
#include "objmgr/lifetimes.h"
#include "values/arguments.h"
#include "values/assign.h"

namespace {

std::uint32_t return_long(COB_THIS* session, std::uint32_t value, bool null = false) {
    value_record result{
        value, static_cast<std::uint16_t>(value_word::inline32 | (null ? value_flag::null : 0)), type_long};
    ot_set_return_val(session, &result);
    return 1;
}

}  // namespace

std::int32_t ot_rand(COB_THIS*, std::int32_t limit) {
    constexpr int largest = 0x7FFF;
    return limit < 1 ? 0 : (std::rand() & largest) % limit + 1;
}

void ot_randomize(COB_THIS*, std::uint32_t seed) { std::srand(seed); }

extern "C" {

OV_EXPORT std::uint32_t ot_GarbageCollect(COB_THIS* session, std::uint32_t) {
    engine::drop_forgotten_code(session);
    ob_run_garbage_collection(session, 1);
    ot_no_return_val(session);
    return 1;
}

OV_EXPORT std::uint32_t rt_garbage_collection_hack() {
    COB_THIS* session = rt_get_current_this();
    return session ? ob_run_garbage_collection(session, 1) : 0;
}

OV_EXPORT std::uint32_t ot_GarbageCollectGetTimeLimit(COB_THIS* session, std::uint32_t) {
    return return_long(session, session->lifetimes->collection_interval);
}

// A null argument leaves the limit as it is.
OV_EXPORT std::uint32_t ot_GarbageCollectSetTimeLimit(COB_THIS* session, std::uint32_t) {
    std::uint32_t null = 0, previous = session->lifetimes->collection_interval;
    std::uint32_t limit = ot_get_simple_longarg(session, &null);
    if (!null) session->lifetimes->collection_interval = limit;
    return return_long(session, previous, null);
}

// Assigns to three arguments: bytes in use, bytes taken from the system, and blocks in use.
OV_EXPORT std::uint32_t ot_system_memory(COB_THIS* session, std::uint32_t) {
    const shr_heap_statistics heap = shr_heap_stats(session->heap);
    for (std::size_t figure : {heap.live_bytes, heap.system_bytes, heap.live_blocks}) {
        std::uint16_t* group;
        if (value_record* argument = ot_get_next_lvalue_arg(session, &group))
            ot_assign_ref_longptr(session, argument->pointer<ot_refpak>(), static_cast<std::int64_t>(figure),
                                  0);
    }
    value_record result{heap.live_bytes, value_word::inline64, type_longptr};
    ot_set_return_val(session, &result);
    return 1;
}

// A generation is named by the number of blocks that are there when it begins.
OV_EXPORT std::uint32_t ot_mem_dbg_nextGeneration(COB_THIS* session, std::uint32_t) {
    return return_long(session, static_cast<std::uint32_t>(shr_heap_stats(session->heap).live_blocks));
}

OV_EXPORT std::uint32_t ot_mem_dbg_dumpLeaks(COB_THIS* session, std::uint32_t) {
    std::uint32_t null = 0, generation = ot_get_simple_longarg(session, &null);
    auto added = static_cast<std::int64_t>(shr_heap_stats(session->heap).live_blocks) - generation;
    std::fprintf(stderr, "%lld blocks more than at the start of the generation\n",
                 static_cast<long long>(added));
    return return_long(session, 0);
}

OV_EXPORT std::uint32_t ot_mem_dbg_dumpHeap(COB_THIS* session, std::uint32_t) {
    const shr_heap_statistics heap = shr_heap_stats(session->heap);
    std::fprintf(stderr, "%zu blocks, %zu bytes in use, %zu bytes from the system\n", heap.live_blocks,
                 heap.live_bytes, heap.system_bytes);
    return return_long(session, 0);
}

// Crashes the program, for tests of how that is handled.
OV_EXPORT std::uint32_t ot_cause_gpf(COB_THIS* session, std::uint32_t) {
    std::raise(SIGSEGV);
    return return_long(session, 0);
}

// Does nothing: there are no external event handlers here.
OV_EXPORT std::uint32_t ot_SetExternalEventHandler() { return 1; }
}
