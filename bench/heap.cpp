// The session heap against malloc: batches of blocks that are freed in the order of a stack, of a queue, or
// any order.
#include "shr/heap.h"

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <numeric>
#include <random>
#include <vector>

namespace {

// Runs the same patterns of allocation on two types with equal take() and give(), one over
// shr_heap and one over malloc. The orders and sizes are worked out before the loops, so only the
// heaps are measured. Each benchmark thread makes its own Heap: eight threads have eight session
// heaps, but process_heap shares the one of the process.
constexpr std::size_t batch = 1000;

// Owns the heap, so a copy would destroy it twice.
struct session_heap {
    shr_heap* heap = shr_heap_create(0);
    ~session_heap() { shr_heap_destroy(heap); }
    void* take(std::size_t bytes) { return shr_heap_alloc(heap, bytes, 0); }
    void give(void* block) { shr_heap_free(heap, block); }
};

struct process_heap {
    void* take(std::size_t bytes) { return std::malloc(bytes); }
    void give(void* block) { std::free(block); }
};

enum order { stack, queue, any_order };

// A stack frees places 999 down to 0, a queue 0 up to 999. The shuffle has a fixed seed and so
// gives each heap the same order.
std::vector<std::size_t> places(order order) {
    std::vector<std::size_t> places(batch);
    std::iota(places.begin(), places.end(), 0);
    if (order == stack) std::reverse(places.begin(), places.end());
    if (order == any_order) std::shuffle(places.begin(), places.end(), std::mt19937(1));
    return places;
}

template <typename Heap>
void batches(benchmark::State& state) {
    Heap heap;
    auto bytes = static_cast<std::size_t>(state.range(0));
    std::vector<std::size_t> freed = places(static_cast<order>(state.range(1)));
    std::vector<void*> blocks(batch);
    for (auto _ : state) {
        // The volatile write touches the block and keeps the compiler from removing the pair of
        // malloc and free.
        for (void*& block : blocks) *static_cast<volatile char*>(block = heap.take(bytes)) = 1;
        for (std::size_t place : freed) heap.give(blocks[place]);
    }
    state.SetItemsProcessed(state.iterations() * static_cast<std::int64_t>(batch));
}

// Blocks of 8 to 64 bytes that come and go in any order, many of them alive.
template <typename Heap>
void mixed(benchmark::State& state) {
    Heap heap;
    std::mt19937 random(2);
    std::vector<std::pair<std::uint32_t, std::uint32_t>> steps(1 << 16);
    // The remainder is 0 to 56, which gives sizes from 8 to 64 bytes.
    for (auto& [place, bytes] : steps) place = random() % 20000, bytes = 8 + random() % 57;
    std::vector<void*> blocks(20000);
    for (auto _ : state) {
        for (auto [place, bytes] : steps) {
            // A place in use is freed before it is filled again. Blocks stay alive from one pass
            // to the next, so the heap soon remains well filled.
            if (blocks[place]) heap.give(blocks[place]);
            *static_cast<volatile char*>(blocks[place] = heap.take(bytes)) = 1;
        }
    }
    // Needed for process_heap, which has no destructor to free what is left.
    for (void* block : blocks)
        if (block) heap.give(block);
    state.SetItemsProcessed(state.iterations() * static_cast<std::int64_t>(steps.size()));
}

// A small heap that lives shortly, as that of a child session.
template <typename Heap>
void short_life(benchmark::State& state) {
    for (auto _ : state) {
        Heap heap;
        void* blocks[50];
        for (std::size_t i = 0; i < 50; ++i) *static_cast<volatile char*>(blocks[i] = heap.take(i * 8)) = 1;
        for (void* block : blocks) heap.give(block);
    }
}

}  // namespace

// Four sizes and three orders make twelve runs for each heap.
BENCHMARK_TEMPLATE(batches, session_heap)->ArgsProduct({{8, 16, 32, 64}, {stack, queue, any_order}});
BENCHMARK_TEMPLATE(batches, process_heap)->ArgsProduct({{8, 16, 32, 64}, {stack, queue, any_order}});
BENCHMARK_TEMPLATE(batches, session_heap)->Args({32, any_order})->Threads(8)->UseRealTime();
BENCHMARK_TEMPLATE(batches, process_heap)->Args({32, any_order})->Threads(8)->UseRealTime();
BENCHMARK_TEMPLATE(mixed, session_heap);
BENCHMARK_TEMPLATE(mixed, process_heap);
BENCHMARK_TEMPLATE(mixed, session_heap)->Threads(8)->UseRealTime();
BENCHMARK_TEMPLATE(mixed, process_heap)->Threads(8)->UseRealTime();
BENCHMARK_TEMPLATE(short_life, session_heap);

BENCHMARK_MAIN();
