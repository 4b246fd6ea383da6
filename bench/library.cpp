// A library of 1,000 entries and 20 MB: finding, reading, listing and replacing entries.
#include "shr/library.h"

#include <benchmark/benchmark.h>
#include <unistd.h>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

namespace {

// Times opening a library, finding, reading and listing its entries and replacing them, on a file
// that sample writes once and removes at the end of the program. The benchmarks share this file
// and reach its entries through name(), which scatters them. read_all() serves both the file and
// an image of it in memory, and read_all_bytes gives the time of plain reading to compare with.
constexpr int entry_count = 1000;
constexpr std::uint32_t entry_size = 20'000;

// 7919 has no factor in common with 1000, so the numbers 0 to 999 reach each entry once, but out
// of order: 1 gives 919 and 2 gives 838. From 1000 on the names repeat.
std::u16string name(int number) {
    std::string text = "w_window_" + std::to_string(number * 7919 % entry_count) + ".win";
    return {text.begin(), text.end()};
}

// Closing is checked like the other steps, so an entry counts as written only when all three
// succeed.
void write(shr_lib* lib, int number, char fill) {
    std::vector<char> bytes(entry_size, fill);
    if (shr_lib_entry_open(lib, name(number).c_str(), SHR_LIB_WRITE, nullptr) != SHR_LIB_OK ||
        shr_lib_entry_write(lib, bytes.data(), entry_size) != entry_size ||
        shr_lib_entry_close(lib) != SHR_LIB_OK)
        std::abort();
}

struct sample {
    std::filesystem::path path =
        std::filesystem::absolute("bench_library_" + std::to_string(getpid()) + ".ovl");
    // Initialized from path, which must therefore stay above it.
    std::u16string wide = path.u16string();

    sample() {
        if (shr_lib_create(nullptr, wide.c_str(), nullptr) != SHR_LIB_OK) std::abort();
        shr_lib* lib = open(SHR_LIB_WRITE);
        // Gathers the thousand writes into one commit.
        if (shr_lib_begin(lib) != SHR_LIB_OK) std::abort();
        for (int i = 0; i < entry_count; ++i) write(lib, i, 'a');
        if (shr_lib_commit(lib) != SHR_LIB_OK) std::abort();
        shr_lib_close(lib);
    }
    ~sample() { std::filesystem::remove(path); }
    // The caller has to close what this returns.
    shr_lib* open(int mode) const { return shr_lib_open(nullptr, wide.c_str(), mode); }
};

const sample& library() {
    static sample made;
    return made;
}

// Opens the library for writing, since libraries that were only read are kept open.
void open_and_find(benchmark::State& state) {
    int number = 0;
    for (auto _ : state) {
        shr_lib* lib = library().open(SHR_LIB_WRITE);
        shr_lib_entry_data data;
        // Another entry in each pass, so the result isn't that of a single place in the library.
        if (shr_lib_entry_info(lib, name(++number).c_str(), &data) != SHR_LIB_OK) std::abort();
        shr_lib_close(lib);
    }
}
BENCHMARK(open_and_find)->Unit(benchmark::kMicrosecond);

// Opens the library anew for each entry, as a program does.
void open_and_read_each(benchmark::State& state) {
    std::vector<char> buffer(entry_size);
    for (auto _ : state)
        for (int i = 0; i < entry_count; ++i) {
            shr_lib* lib = library().open(SHR_LIB_READ);
            if (shr_lib_entry_open(lib, name(i).c_str(), SHR_LIB_READ, nullptr) != SHR_LIB_OK ||
                shr_lib_entry_read(lib, buffer.data(), entry_size) != entry_size)
                std::abort();
            shr_lib_close(lib);
        }
}
BENCHMARK(open_and_read_each)->Unit(benchmark::kMillisecond);

// Takes over the library and closes it at the end, so each caller passes one it has just opened.
void read_all(benchmark::State& state, shr_lib* lib) {
    std::vector<char> buffer(entry_size);
    for (auto _ : state)
        for (int i = 0; i < entry_count; ++i) {
            if (shr_lib_entry_open(lib, name(i).c_str(), SHR_LIB_READ, nullptr) != SHR_LIB_OK ||
                shr_lib_entry_read(lib, buffer.data(), entry_size) != entry_size)
                std::abort();
            shr_lib_entry_close(lib);
        }
    shr_lib_close(lib);
}
void read_all_entries(benchmark::State& state) { read_all(state, library().open(SHR_LIB_READ)); }
BENCHMARK(read_all_entries)->Unit(benchmark::kMillisecond);

void read_all_entries_in_memory(benchmark::State& state) {
    std::ifstream file(library().path, std::ios::binary);
    // Stays alive until read_all() has closed the library that was opened on it.
    std::string image{std::istreambuf_iterator<char>(file), {}};
    read_all(state, shr_lib_open_image(nullptr, image.data(), image.size()));
}
BENCHMARK(read_all_entries_in_memory)->Unit(benchmark::kMillisecond);

// Reads the same amount without the library, for comparison.
void read_all_bytes(benchmark::State& state) {
    std::vector<char> buffer(entry_size);
    for (auto _ : state) {
        std::ifstream file(library().path, std::ios::binary);
        // Reads 1,000 blocks of 20,000 bytes from the start of the file, one after another and
        // without regard to where entries begin.
        for (int i = 0; i < entry_count; ++i) file.read(buffer.data(), entry_size);
    }
}
BENCHMARK(read_all_bytes)->Unit(benchmark::kMillisecond);

void list_entries(benchmark::State& state) {
    shr_lib* lib = library().open(SHR_LIB_READ);
    for (auto _ : state) {
        int count = 0;
        // The function has no captures, so it gets the counter through the pointer passed after
        // it.
        shr_lib_enum_entries(
            lib, u".+\\.win$", [](const shr_lib_entry*, void* counted) { ++*static_cast<int*>(counted); },
            &count);
        // All names end in .win, and replacing an entry adds none, so the count must stay at
        // 1,000.
        if (count != entry_count) std::abort();
    }
    shr_lib_close(lib);
}
BENCHMARK(list_entries)->Unit(benchmark::kMicrosecond);

void replace_durably(benchmark::State& state) {
    shr_lib* lib = library().open(SHR_LIB_WRITE);
    int number = 0;
    // No begin and commit surround these writes, unlike those in sample, so each replacement
    // stands by itself. The new content has the same size as the old.
    for (auto _ : state) write(lib, ++number, 'b');
    shr_lib_close(lib);
}
BENCHMARK(replace_durably)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
