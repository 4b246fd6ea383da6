// Measures how long it takes to find a name in a group's table of names: in one that was searched before, and
// in one that was just read, whose index the first search builds.
#include <benchmark/benchmark.h>

#include "objmgr/namedtable.h"

namespace {

constexpr int name_count = 1000;

class named_table {
  public:
    named_table() {
        session.heap = heap;
        ob_init_looksym(&session, &table, 11, 16, 50, 0);
        for (int i = 0; i < name_count; ++i) {
            names.push_back(u"of_get_value_" +
                            std::u16string{char16_t(u'a' + i % 26), char16_t(u'a' + i / 26)});
            std::uint32_t status;
            ob_looksym_declare(&session, &table, names.back().c_str(), &status);
        }
    }
    ~named_table() { shr_heap_destroy(heap); }

    shr_heap* heap = shr_heap_create(0);
    COB_THIS session{};
    ob_looksym table;
    std::vector<std::u16string> names;
};

void find_name(benchmark::State& state) {
    named_table named;
    std::size_t i = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(ob_looksym_reference(&named.session, &named.table, named.names[i].c_str()));
        i = i + 7 < named.names.size() ? i + 7 : i % 7;
    }
}
BENCHMARK(find_name);

void find_first_name(benchmark::State& state) {
    named_table named;
    for (auto _ : state) {
        ob_del_symtab(&named.session, named.table.pool->symbols.exchange(nullptr));
        benchmark::DoNotOptimize(ob_looksym_reference(&named.session, &named.table, u"of_get_value_zz"));
    }
}
BENCHMARK(find_first_name);

}  // namespace

BENCHMARK_MAIN();
