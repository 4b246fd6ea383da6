// An empty call of a shared object, which runs on a thread of its own, may take at most twice as long as a
// signal to another thread and back with condition variables. Run this on one processor and on two: the
// kernel's part differs.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <condition_variable>
#include <filesystem>
#include <fstream>
#include <thread>

#include "app/app.h"
#include "devtools/sources.h"
#include "engine/engine.h"
#include "engine/routineexec.h"
#include "objmgr/objects.h"

namespace {

namespace fs = std::filesystem;

// Times calls from a script into a shared object beside a plain signal between two threads.
// `program` writes the script to a temporary folder, compiles it to a library, opens a session on
// that and makes one object, whose routines `script` runs by name. The loops are in the script
// itself, 1000 passes to a call, and KeepRunningBatch counts the same 1000, so the reported time
// is that of one pass. Change this number and the loop bounds in the source together.
constexpr int batch = 1000;

// One class serves on both sides: its field `far` refers to a shared object of the same class. The
// two routines that call through `far` need prepare_far to have run before them.
constexpr char source[] = R"(
global type partner from nonvisualobject
    partner far
end type

public subroutine nothing ()
end subroutine

public function string echo (string text, ref long number)
    return text
end function

public subroutine prepare_far ()
    SharedObjectRegister("partner", "far")
    SharedObjectGet("far", far)
end subroutine

public subroutine empty_calls ()
    long i
    for i = 1 to 1000
        far.nothing()
    end for
end subroutine

public subroutine calls_with_values ()
    long i, number
    for i = 1 to 1000
        far.echo("a text of the usual length", number)
    end for
end subroutine

public subroutine sessions ()
    long i
    for i = 1 to 1000
        SharedObjectRegister("partner", "short-lived")
        SharedObjectUnregister("short-lived")
    end for
end subroutine
)";

class program {
  public:
    program() {
        fs::create_directories(folder_ / "partner");
        std::ofstream(folder_ / "partner" / "partner.sru") << source;
        std::u16string library = (folder_ / "partner.ovl").u16string();
        COB_THIS* compiling = ob_mgr_init(nullptr, heap_);
        if (!ob_compile_program(compiling, (folder_ / "partner").u16string().c_str(), library.c_str()))
            std::abort();
        ob_close_compiler(compiling);
        ob_mgr_terminate(compiling);
        const char16_t* names[] = {library.c_str()};
        std::uint32_t status;
        session_ = FN_RuntimeCreate(nullptr, nullptr, names, 1, heap_, 0, nullptr, &status);
        if (!session_ || !rt_create_obinst(session_, u"partner", &object_)) std::abort();
        ob_insert_instance_ref(session_, object_, &object_);
        // Getting the shared object is done here, once, and so stays out of the measured time.
        call(u"prepare_far");
    }
    ~program() {
        // The session was created on the heap, so it goes first.
        FN_RuntimeDestroy(session_);
        shr_heap_destroy(heap_);
        fs::remove_all(folder_);
    }

    void call(const char16_t* routine) {
        const rt_call_target target{0, object_, target_object, 0};
        // The flag is checked besides the result, so that a run which asked to stop gives no time.
        if (rtRoutineExecByName(session_, routine, &target, nullptr, 0, 0, 0) != routine_ran ||
            session_->stop_requested)
            std::abort();
    }

  private:
    fs::path folder_ = fs::temp_directory_path() / ("bench-sessions-" + std::to_string(getpid()));
    shr_heap* heap_ = shr_heap_create(0);
    COB_THIS* session_;
    OB_OBJECT* object_;
};

void script(benchmark::State& state, const char16_t* routine) {
    program running;
    while (state.KeepRunningBatch(batch)) running.call(routine);
}

void condition_variables(benchmark::State& state) {
    std::mutex lock;
    std::condition_variable asked, answered;
    // is_asked is question and answer in one: the caller sets it, and the other thread clears it.
    // If it is cleared before the caller waits, the wait ends at once.
    bool is_asked = false, is_over = false;
    std::thread other([&] {
        for (;;) {
            std::unique_lock guard(lock);
            asked.wait(guard, [&] { return is_asked || is_over; });
            if (is_over) return;
            is_asked = false;
            guard.unlock();
            answered.notify_one();
        }
    });
    auto signal = [&](bool& what) {
        std::unique_lock guard(lock);
        what = true;
        guard.unlock();
        asked.notify_one();
    };
    for (auto _ : state) {
        signal(is_asked);
        std::unique_lock guard(lock);
        answered.wait(guard, [&] { return !is_asked; });
    }
    // The thread uses locals of this function by reference, so it must end before they do.
    signal(is_over);
    other.join();
}

}  // namespace

// Two threads share the work, so the processor time of the calling thread alone would leave out
// the other half.
BENCHMARK(condition_variables)->UseRealTime()->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(script, empty_call, u"empty_calls")->UseRealTime()->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(script, call_with_values, u"calls_with_values")->UseRealTime()->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(script, start_and_end, u"sessions")->UseRealTime()->MeasureProcessCPUTime();
BENCHMARK_MAIN();
