// Calls of system functions and of scripts from native code, by number and by name, and of a system function
// from a script. Those from native code report how many blocks of the heap a call allocates.
#include "../tests/runtime/assembler.h"
#include "../tests/runtime/classbuilder.h"
#include "engine/routineexec.h"
#include "values/arguments.h"

#include <benchmark/benchmark.h>

extern "C" {
// BenchAdd and BenchLength are named in the class text of bench_classes, so a new name has to be
// entered there as well.
OV_EXPORT std::uint32_t BenchAdd(COB_THIS* session, std::uint32_t) {
    std::uint32_t null;
    value_record sum{0, value_word::inline32, type_long};
    // The cast leaves the upper half of the 64 bits zero: a sum of -1 is stored as 4294967295. The
    // order in which the two arguments are fetched does not matter for a sum.
    sum.bits = static_cast<std::uint32_t>(ot_get_longarg(session, &null) + ot_get_longarg(session, &null));
    ot_set_return_val(session, &sum);
    return 1;
}
OV_EXPORT std::uint32_t BenchLength(COB_THIS* session, std::uint32_t) {
    std::uint32_t null;
    value_record length{0, value_word::inline32, type_long};
    length.bits = std::char_traits<char16_t>::length(values::next_text(session, &null));
    ot_set_return_val(session, &length);
    return 1;
}
}

namespace {

struct bench_classes {
    bench_classes() {
        session->runtime_flag = 1;
        session->development_env = 0;
        // The object's address is registered here and cleared by the destructor with the same
        // pointer. The destructor's body runs before the members go, so the session still exists
        // then.
        ob_insert_instance_ref(session, object, &object);
        write(u"script", "long a, long b",
              "push_local_var a / push_local_var b / add_long / store_return_val 1 / return");
        // The condition is tested before each round, so 0 or a negative number makes no call. With
        // a = 2, length is called twice, each result is dropped, and the script returns the 0 that
        // is left in a.
        write(u"loop", "long a",
              "next: push_local_var a / push_const_long 0 / gt_long / jumpfalse done "
              "      push_const_string \"ten units.\" / call length / pop "
              "      push_local_var_lv a / decr_long 0 0 / jump next "
              "done: push_local_var a / store_return_val 1 / return");
    }
    ~bench_classes() { ob_clear_instance_ref(session, &object); }
    // Replaces the body of a function that the class text declares. The variables come before the
    // code, because the code refers to them by name.
    void write(const char16_t* name, const char* variables, const char* code) {
        std::uint32_t inherited;
        assembler assembly(session, group, class_of(handle),
                           ob_fetch_routine(runtime_class->record, prototype(name).routine_id, &inherited));
        assembly.variables(variables);
        assembly.code(code);
    }
    // Goes from the name to its entry in the symbol table, whose value is the index into the
    // prototypes. The name must be one that the class text declares.
    const ob_prototype& prototype(const char16_t* name) const {
        ob_class_entry* record = runtime_class->record;
        ob_index module = ob_looksym_reference(session, &record->prototype_names, name);
        return record->prototypes[record->prototype_names.entry(module)->value.as_uint()];
    }

    // The members are initialized in this order, and each one needs those above it: the group
    // needs the program, the handle needs the group, and the object needs the handle. Keep the
    // order when adding to them.
    class_program program;
    COB_THIS* session = program.session();
    ob_group* group = program.add(u"w_calls.win",
                                  "class w_calls < window\n"
                                  "  function add BenchAdd(long a, long b) long\n"
                                  "  function length BenchLength(string a) long\n"
                                  "  function loop -(long a) long\n"
                                  "  function script -(long a, long b) long\n");
    ob_class_hndl handle = program.handle(group);
    OB_RUNTIME_CLASS* runtime_class = ob_get_runtime_class(session, group, class_of(handle));
    OB_OBJECT* object = ob_create_obinst(session, handle);
};

// The first call gets one-time allocations out of the way. The second runs with a countdown of
// 1000, and what has gone from it is the number of blocks: 997 left means 3. A call must therefore
// need fewer than 1000.
template <typename Call>
void measure(benchmark::State& state, Call call) {
    call();
    constexpr std::uint64_t many = 1000;
    shr_fail_allocation(many);
    call();
    state.counters["blocks"] = static_cast<double>(many - shr_fail_allocation(0));
    for (auto _ : state) call();
}

constexpr value_record number{5, value_word::inline32, type_long};

// The slot is looked up once, outside the measured part. by_name hands over the name in every call
// instead, so its time includes the search.
void by_number(benchmark::State& state, const char16_t* name) {
    bench_classes classes;
    std::uint16_t slot = classes.prototype(name).slot;
    measure(state, [&] {
        value_record arguments[] = {number, number}, result;
        benchmark::DoNotOptimize(classes.object->invokeStatic(nullptr, slot, 2, arguments, &result));
        benchmark::DoNotOptimize(result);
    });
}
void by_name(benchmark::State& state, const char16_t* name) {
    bench_classes classes;
    measure(state, [&] {
        value_record arguments[] = {number, number}, result;
        benchmark::DoNotOptimize(classes.object->invokeDynamic(nullptr, 0, name, 2, arguments, &result));
        benchmark::DoNotOptimize(result);
    });
}
BENCHMARK_CAPTURE(by_number, system_function, u"add");
BENCHMARK_CAPTURE(by_number, script, u"script");
BENCHMARK_CAPTURE(by_name, system_function, u"add");
BENCHMARK_CAPTURE(by_name, script, u"script");

// Calls BenchLength as a script does that was translated into machine code: the routine is already found, and
// the text belongs to a variable, so it is not copied.
void direct(benchmark::State& state) {
    bench_classes classes;
    COB_THIS* session = classes.session;
    ob_called_routine routine =
        objmgr::find_routine(session, classes.runtime_class, classes.prototype(u"length").slot);
    objmgr::native_routine body = objmgr::native_body(session, routine);
    char16_t text[] = u"ten units.";
    // Room for one operand is made beforehand, as the measured part raises the top of the stack
    // without a check. One is enough, because every round takes its operand off again.
    objmgr::has_room(session, 1);
    measure(state, [&] {
        expr_stack_slot& operand = *session->expr_stack_top++;
        // The value is marked as heap, yet it points to the local array above, so nothing may free
        // it.
        operand.value = {reinterpret_cast<std::uint64_t>(text), value_word::heap, type_string};
        operand.flags = 0;
        objmgr::run_native(session, body, nullptr, 1);
        // Takes off the one value that is on the stack after the call, so that the next round
        // starts at the same place.
        --session->expr_stack_top;
    });
}
BENCHMARK(direct);

// Calls the native function from a script, and includes the loop around the call.
void from_script(benchmark::State& state) {
    bench_classes classes;
    std::uint16_t slot = classes.prototype(u"loop").slot;
    for (auto _ : state) {
        // This 1000 is the number of rounds in the script, and SetItemsProcessed below must use
        // the same one to give the rate of single calls.
        value_record arguments[] = {{1000, value_word::inline32, type_long}}, result;
        benchmark::DoNotOptimize(classes.object->invokeStatic(nullptr, slot, 1, arguments, &result));
    }
    state.SetItemsProcessed(state.iterations() * 1000);
}
BENCHMARK(from_script);

}  // namespace

BENCHMARK_MAIN();
