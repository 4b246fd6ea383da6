// Making and dropping objects, holding them, and the stacks of calls.
#include "objmgr/calls.h"
#include "objmgr/loader.h"
#include "objmgr/ownsession.h"
#include "values/assign.h"

#include <benchmark/benchmark.h>

namespace {

// A session with one class, whose fields are a reference and the given numbers of longs and texts.
class classes_session {
  public:
    // Builds the class by hand, with no library file behind it: group, class entry, image of the
    // fields, then the runtime class. Each step uses what the one before it made, so the order is
    // fixed.
    classes_session(std::uint32_t longs, std::uint32_t texts) {
        session->runtime_flag = 1;
        session->development_env = 0;
        group = ob_create_group_structure(session, u"w_main");
        // Stops in a release build too, where an assert would be gone.
        if (session->group_loader->registerGroup(session, group, {u"bench", u"w_main.win", lock_kept}) < 0)
            std::abort();
        std::uint32_t error = 0;
        class_id = ob_type_declare_class(session, group, {u"node", 2, kind_class}, &error);
        // The lookup takes the address of a group pointer, so it gets a copy and the member group
        // stays as it is.
        ob_group* of_class = group;
        ob_class_entry* record = ob_get_class_entry(session, &of_class, class_id);
        // The reference is always there, so with 4 longs and 2 texts there are 7 records: 0 is the
        // reference, 1 to 4 the longs, 5 and 6 the texts.
        std::uint32_t count = 1 + longs + texts;
        record->instance_image = static_cast<value_record*>(
            shr_heap_alloc(objmgr::group_heap(), count * sizeof(value_record), group->subpool));
        // The reference has to be the first field, because chain links its objects through
        // made->fields, which is record 0.
        record->instance_image[0] = {0, value_word::heap | value_flag::null, class_id};
        std::fill_n(record->instance_image + 1, longs, value_record{0, value_word::inline32, type_long});
        std::fill_n(record->instance_image + 1 + longs, texts,
                    value_record{0, value_word::heap, type_string});
        // The length has 16 bits, so the fields may number 65535 at most; the largest class here
        // has 17.
        record->ext->image_length = static_cast<std::uint16_t>(count);
        runtime_class = ob_get_runtime_class(session, group, class_id);
    }
    // Returns null when create reports a negative status.
    OB_OBJECT* make() {
        OB_OBJECT* object;
        return OB_OBJECT_LOCAL::create(session, runtime_class, nullptr, &object) < 0 ? nullptr : object;
    }

    // Declared first, so it exists before the constructor body fills the members below, all of
    // which come from it.
    const objmgr::own_session session;
    ob_group* group;
    ob_class_id class_id;
    OB_RUNTIME_CLASS* runtime_class;
};

void make_and_drop(benchmark::State& state) {
    classes_session objects(static_cast<std::uint32_t>(state.range(0)),
                            static_cast<std::uint32_t>(state.range(1)));
    value_record variable{0, value_word::heap | value_flag::null, objects.class_id};
    // Each round drops the object of the round before by assigning over it; the first finds a null
    // reference. One object is left at the end.
    for (auto _ : state) ot_assign_lvalue_obinst(objects.session, &variable, objects.make(), 0);
    constexpr std::uint64_t many = 1000;
    // Counts blocks outside the timed loop: the countdown starts at 1000, and what is left after
    // one more make and drop is taken off. With 997 left, the counter shows 3.
    shr_fail_allocation(many);
    ot_assign_lvalue_obinst(objects.session, &variable, objects.make(), 0);
    state.counters["blocks"] = static_cast<double>(many - shr_fail_allocation(0));
    ot_free_out_node(objects.session, &variable);
}

// Creates an object by the handle of its class, as a system function does.
void make_by_handle(benchmark::State& state) {
    classes_session objects(4, 0);
    for (auto _ : state)
        ob_create_obinst(objects.session, class_handle(objects.group->id, objects.class_id))->end_unheld(1);
}

// Makes a chain of objects, in which each holds the one before, and frees it by the last.
void chain(benchmark::State& state) {
    classes_session objects(1, 0);
    for (auto _ : state) {
        value_record head{0, value_word::heap | value_flag::null, objects.class_id};
        for (std::int64_t i = 0; i < state.range(0); ++i) {
            auto* made = static_cast<OB_OBJECT_LOCAL*>(objects.make());
            // Field 0 of the new object takes the old head before head moves on. The other way
            // round, the old head would lose its last reference and be freed. The last argument is
            // 1 for the first object, whose link stays null.
            ot_assign_lvalue_obinst(objects.session, made->fields, head.pointer<OB_OBJECT>(), head.bits == 0);
            ot_assign_lvalue_obinst(objects.session, &head, made, 0);
        }
        // Head holds the last object, and each object holds the one before it, so this one release
        // sets off the freeing of the whole chain.
        ot_free_out_node(objects.session, &head);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

// Adds and removes one reference to an object that has `range(0)` others.
void hold_and_release(benchmark::State& state) {
    classes_session objects(1, 0);
    OB_OBJECT* object = objects.make();
    // Place 0 is the one that changes and the others keep the object alive. With range(0) = 1
    // there are two places, so the release in the loop never drops the last reference.
    std::vector<value_record> places(static_cast<std::size_t>(state.range(0)) + 1,
                                     {0, value_word::heap | value_flag::null, objects.class_id});
    for (value_record& place : places) ot_assign_lvalue_obinst(objects.session, &place, object, 0);
    for (auto _ : state) {
        // The last argument marks null: 1 goes with a null pointer, 0 with an object.
        ot_assign_lvalue_obinst(objects.session, &places[0], nullptr, 1);
        ot_assign_lvalue_obinst(objects.session, &places[0], object, 0);
    }
    for (value_record& place : places) ot_free_out_node(objects.session, &place);
}

void collect(benchmark::State& state) {
    classes_session objects(4, 0);
    // Sized once and never grown, because the address of each place is handed out below and a
    // reallocation would move them.
    std::vector<value_record> places(static_cast<std::size_t>(state.range(0)),
                                     {0, value_word::heap | value_flag::null, objects.class_id});
    for (value_record& place : places) {
        OB_OBJECT* object = objects.make();
        ot_assign_lvalue_obinst(objects.session, &place, object, 0);
        ob_insert_instance_ref(objects.session, object, &place);
    }
    // Each object still has its variable, so a pass walks the same range(0) objects every time.
    for (auto _ : state) ob_run_garbage_collection(objects.session, 1);
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void push_and_pop(benchmark::State& state) {
    classes_session objects(1, 0);
    ob_group* group = objects.group;
    ob_class_entry* record = ob_get_class_entry(objects.session, &group, objects.class_id);
    std::uint16_t id = ob_add_routine(objects.session, record->routines, 0, 0, group->subpool);
    std::uint32_t unused;
    ob_routine* routine = ob_fetch_routine(record, id, &unused);
    // Three long locals, so that the routine pushed below has variables of its own.
    for (const char16_t* name : {u"a", u"b", u"c"})
        ob_var_declare(objects.session, &routine->locals, name, value_word::inline32, 0, type_long, &unused);
    for (auto _ : state) {
        // The calls nest: the return is set before the push and unset after the pop, so each round
        // leaves the stacks as it found them.
        ob_set_curr_rtinst_and_return(objects.session, nullptr);
        ob_push_routine(objects.session, routine, 0, group->id, objects.class_id, 0, 1, 0);
        ob_pop_routine(objects.session);
        ob_unset_curr_rtinst_and_return(objects.session);
    }
}

}  // namespace

// The pairs are longs and texts, in the order in which the constructor takes them.
BENCHMARK(make_and_drop)->Args({0, 0})->Args({4, 0})->Args({16, 0})->Args({4, 2});
BENCHMARK(make_by_handle);
BENCHMARK(chain)->Arg(1000)->Arg(100000);
BENCHMARK(hold_and_release)->Arg(1)->Arg(10)->Arg(100000);
BENCHMARK(collect)->Arg(100000);
BENCHMARK(push_and_pop);

BENCHMARK_MAIN();
