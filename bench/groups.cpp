// Loading groups, as entries of libraries are called in memory, against only reading their bytes; and looking
// classes up by name.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

#include "../tests/runtime/testgroup.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/openentry.h"
#include "objmgr/ownsession.h"
#include "shr/library.h"

namespace {

// Times opening and reading a thousand entries of a library, loading them as groups in one session
// or in eight threads, and finding a class by its name. The library is a temporary file that
// measured_library writes at first use; afterwards the benchmarks only read it. Each builds its
// own sessions, as loaded groups belong to a session. The malloc at the end replaces that of the
// process and counts its calls here, for find_class to compare before and after its loop. The
// counter is atomic because the threads allocate at the same time.
std::atomic<std::uint64_t> allocations;

constexpr int entry_count = 1000;

// The name of the library may be null, as it is while the library is still being written.
class measured_session : public objmgr::own_session {
  public:
    explicit measured_session(const char16_t* first_library) : own_session(first_library) {
        (*this)->development_env = 0;
    }
};

// A library with the system classes and entries of 20 KB.
class measured_library {
  public:
    // All entries are written between one begin and one commit, the system classes first. A result
    // other than zero means failure, and the program then stops rather than measure an incomplete
    // library.
    measured_library()
        : file_(std::filesystem::temp_directory_path() / ("groups" + std::to_string(getpid()) + ".ovl")),
          path_(file_.u16string()) {
        shr_lib_create(nullptr, path(), nullptr);
        measured_session session(nullptr);
        ob_open_lib_for_write(session, path());
        if (shr_lib_begin(session->entry->library)) std::abort();
        write(session, system_classes(session), typedef_entry_name);
        for (int i = 0; i < entry_count; ++i)
            write(session, object(session, name(i)), (name(i) + u".win").c_str());
        if (shr_lib_commit(session->entry->library)) std::abort();
        ob_close_lib(session);
    }
    ~measured_library() { std::filesystem::remove(file_); }

    const char16_t* path() const { return path_.c_str(); }
    static std::u16string name(int number) {
        std::string digits = std::to_string(number);
        return u"w_" + std::u16string(digits.begin(), digits.end());
    }

  private:
    // Enters the class both among the types of the group and, with the id this gave, among its
    // global symbols.
    static ob_class_id declare(COB_THIS* session, ob_group* group, const char16_t* name,
                               std::uint16_t kind_bits, ob_class_id ancestor) {
        std::uint32_t error;
        ob_class_id made =
            ob_type_declare_class(session, group, {name, kind_bits, kind_class, ancestor}, &error);
        ob_add_glbsym_class(session, group, name, 1, 0, no_index, made, ancestor);
        return made;
    }
    static ob_group* system_classes(COB_THIS* session) {
        ob_group* group = ob_create_group_structure(session, u"_typedef");
        declare(session, group, u"object", 1, no_class);
        return group;
    }
    // Returns a group that is still in use after its builder is gone; write() deletes it.
    static ob_group* object(COB_THIS* session, const std::u16string& name) {
        group_builder built(session);
        ob_group* group = built.group();
        built.window()->ext->ancestor = 0x4000;
        ob_type_rename(session, group, built.window()->header->class_id, name.c_str());
        // The length is in bytes and includes the closing zero: "w_700" has five characters, so (5
        // + 1) * 2 = 12.
        group->name_offset = ob_add_const_data(session, group->pool, name.c_str(), conpool_text, 1,
                                               static_cast<std::uint32_t>(name.size() + 1) * 2);
        ob_add_glbsym_class(session, group, name.c_str(), 1, 0, no_index, built.window()->header->class_id,
                            0x4000);
        // Scripts of 50 lines.
        for (int i = 0; i < 20; ++i) {
            // The id is also the place of the new routine in the table, from which its code block
            // is then taken.
            std::uint16_t id = ob_add_routine(session, built.window()->routines, 0, 0, group->subpool);
            ob_pcode_blk* code = built.window()->routines->routines[id].pcode;
            // Twenty scripts with 650 bytes of code and 200 bytes of line table make 17,000 bytes,
            // most of the size of an entry.
            code->code_bytes = 650;
            code->code = static_cast<std::uint16_t*>(shr_heap_alloc(session->heap, 650, group->subpool));
            // The content only has to be stored and loaded, as nothing here runs these scripts.
            std::memset(code->code, 1, 650);
            // Must agree with the 200 bytes allocated below, four for each of the 50 lines.
            code->table_count = 50;
            code->table = static_cast<ob_pcode_line*>(shr_heap_alloc(session->heap, 200, group->subpool));
            std::memset(code->table, 1, 200);
        }
        return group;
    }
    // Takes over the group and deletes it after writing, so the caller must not use it again and
    // the groups don't pile up in memory.
    static void write(COB_THIS* session, ob_group* group, const char16_t* entry) {
        if (ob_open_entry_for_write(session, entry, nullptr) || ob_group_write(session, group) ||
            ob_close_entry(session))
            std::abort();
        ob_del_group_structure(session, group);
    }

    // Must stay before path_, which is initialized from it.
    std::filesystem::path file_;
    std::u16string path_;
};

// Each benchmark asks for the path before its loop, which keeps the making of the library out of
// the measured time.
const measured_library& library() {
    static const measured_library made;
    return made;
}

void read_bytes(benchmark::State& state) {
    const char16_t* path = library().path();
    std::size_t bytes = 0;
    for (auto _ : state) {
        measured_session session(path);
        ob_open_lib_for_read(session, path);
        for (int i = 0; i < entry_count; ++i) {
            // The name is put together within the loop here as in load_groups, so both times
            // contain that cost.
            if (ob_open_entry_for_read(session, (measured_library::name(i) + u".win").c_str())) std::abort();
            bytes += session->entry->size;
            ob_close_entry(session);
        }
        ob_close_lib(session);
    }
    state.SetBytesProcessed(static_cast<std::int64_t>(bytes));
}

void load_groups(benchmark::State& state) {
    const char16_t* path = library().path();
    for (auto _ : state) {
        // A new session for each pass, since one that has the groups already would not load them
        // again. The pointer lets it be destroyed while the clock is stopped.
        auto session = std::make_unique<measured_session>(path);
        ob_set_liblist(*session, &path, 1, 0);
        for (int i = 0; i < entry_count; ++i)
            if (!ob_load_group_by_lib_entry(*session, path, (measured_library::name(i) + u".win").c_str(),
                                            lock_none, 0))
                std::abort();
        state.PauseTiming();
        session.reset();
        state.ResumeTiming();
    }
}

// Eight sessions load all groups of one library, each beginning with another group.
void load_groups_together(benchmark::State& state) {
    const char16_t* path = library().path();
    constexpr int sessions = 8;
    for (auto _ : state) {
        std::vector<std::thread> threads;
        for (int number = 0; number < sessions; ++number)
            threads.emplace_back([path, number] {
                measured_session session(path);
                ob_set_liblist(session, &path, 1, 0);
                for (int i = 0; i < entry_count; ++i) {
                    // Session 3 begins at 3 * 1000 / 8 = 375 and wraps to entry 0 when i is 625,
                    // so each session still loads all entries once.
                    int entry = (i + number * entry_count / sessions) % entry_count;
                    std::u16string name = measured_library::name(entry) + u".win";
                    if (!ob_load_group_by_lib_entry(session, path, name.c_str(), lock_none, 0)) std::abort();
                }
            });
        // A pass ends when the slowest session is done, and includes the destruction of the
        // sessions in their threads.
        for (std::thread& thread : threads) thread.join();
    }
}

void find_class(benchmark::State& state) {
    const char16_t* path = library().path();
    measured_session session(path);
    ob_set_liblist(session, &path, 1, 0);
    ob_set_runtime(session, 1);
    std::uint16_t group_id;
    // The group holds one class without an ancestor and is stored under typedef_entry_name.
    if (ob_global_class_search(session, u"w_700", &group_id) == no_class) std::abort();
    constexpr std::uint64_t plenty = std::uint64_t{1} << 60;
    // Starts a count from a number so large that no allocation comes to fail.
    shr_fail_allocation(plenty);
    std::uint64_t before = allocations;
    for (auto _ : state) benchmark::DoNotOptimize(ob_global_class_search(session, u"w_700", &group_id));
    // Adds the calls of malloc to those of the session heap. The second call is taken to return
    // what is left of plenty: if the heap was asked three times, plenty - (plenty - 3) adds 3.
    std::uint64_t made = allocations - before + plenty - shr_fail_allocation(0);
    state.counters["allocations"] = static_cast<double>(made);
}

BENCHMARK(read_bytes)->Unit(benchmark::kMillisecond);
BENCHMARK(load_groups)->Unit(benchmark::kMillisecond);
// The main thread mostly waits in join, so its processor time would say little.
BENCHMARK(load_groups_together)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(find_class);

}  // namespace

// The allocator of glibc under its other name; calling malloc within malloc would never end.
// Blocks still come from glibc, so its free fits them.
extern "C" void* __libc_malloc(std::size_t size);
extern "C" void* malloc(std::size_t size) noexcept {
    ++allocations;
    return __libc_malloc(size);
}

BENCHMARK_MAIN();
