// Arrays that grow item by item, reading and releasing their items, and texts that grow.
#include "objmgr/arrays.h"
#include "objmgr/ownsession.h"

#include <benchmark/benchmark.h>

#include "values/arrays.h"
#include "values/convert.h"

namespace {

// Starts with an unbounded array and asks for items 0, 1, 2 and so on, each one past the last, so
// the array has to grow along the way. The caller owns the array and gives it back with
// ob_free_array.
ob_array* array_of(COB_THIS* session, simple_type type, std::uint32_t count) {
    ob_array* array = ot_array_create_unbounded(session, class_handle(no_index, type), 0);
    for (std::uint32_t i = 0; i < count; ++i) array_item(array, i)->bits = 0;
    return array;
}

void append(benchmark::State& state) {
    const objmgr::own_session session;
    auto count = static_cast<std::uint32_t>(state.range());
    // A round covers the growth and the release together; release measures the latter by itself.
    for (auto _ : state) ob_free_array(session, array_of(session, type_long, count));
    state.SetItemsProcessed(state.iterations() * count);
}
BENCHMARK(append)->Arg(5)->Arg(1000)->Arg(1'000'000);

void release(benchmark::State& state) {
    const objmgr::own_session session;
    for (auto _ : state) {
        // The clock stands still while the million items are made, so that only ob_free_array is
        // timed.
        state.PauseTiming();
        ob_array* array = array_of(session, type_long, 1'000'000);
        state.ResumeTiming();
        ob_free_array(session, array);
    }
    state.SetItemsProcessed(state.iterations() * 1'000'000);
}
BENCHMARK(release);

void read(benchmark::State& state) {
    const objmgr::own_session session;
    // The bounds run from 1 to 1000, while array_item below is given places that count from 0.
    ob_array_bound bounds{1, 1000};
    ob_array* array = state.range() ? array_of(session, type_long, 1000)
                                    : ot_array_create_bounded(
                                          session, 1000, class_handle(no_index, type_long), 0, 1, &bounds);
    std::uint32_t index = 0;
    for (auto _ : state) {
        value_record* item = array_item(array, index);
        benchmark::DoNotOptimize(item->bits);
        // The mask keeps the index within 0 to 511, below the 1000 items of either array. As 7 is
        // odd, the steps reach all 512 places before they repeat: after 504 comes 511, then 518 &
        // 511 = 6.
        index = (index + 7) & 511;
    }
    ob_free_array(session, array);
}
BENCHMARK(read)->ArgName("unbounded")->Arg(0)->Arg(1);

void append_char(benchmark::State& state) {
    const objmgr::own_session session;
    for (auto _ : state) {
        value_record text{0, value_word::heap, type_string};
        text.set_pointer(ob_dup_string(session, u""));
        // The text starts empty and gets one character at a time, so Arg(1000) means a thousand
        // appends to the same value.
        for (std::int64_t i = 0; i < state.range(); ++i) values::append_text(session, &text, u"x", 1);
        ot_free_out_node(session, &text);
    }
    state.SetItemsProcessed(state.iterations() * state.range());
}
BENCHMARK(append_char)->Arg(20)->Arg(1000)->Arg(1'000'000);

void join(benchmark::State& state) {
    const objmgr::own_session session;
    std::u16string text(static_cast<std::size_t>(state.range()), u'x');
    for (auto _ : state) ob_free_value(session, ot_string_cat(session, text.c_str(), u"abc"));
}
BENCHMARK(join)->Arg(10)->Arg(1000);

}  // namespace

BENCHMARK_MAIN();
