// Finding the routine of a call by its name and arguments, in a class with 300 functions.
#include "objmgr/loader.h"
#include "objmgr/ownsession.h"
#include "objmgr/prototypes.h"
#include "shr/format.h"

#include <benchmark/benchmark.h>

namespace {

class big_class {
  public:
    big_class() {
        session->runtime_flag = 1;
        session->development_env = 0;
        session->run_mode = mode_run;
        group = ob_create_group_structure(session, u"w_main");
        if (session->group_loader->registerGroup(session, group, {u"bench", u"w_main.win", lock_kept}) < 0)
            std::abort();
        std::uint32_t error = 0;
        // Declared before node, which needs its id as the ancestor.
        ancestor = ob_type_declare_class(session, group, {u"ancestor", 2, kind_class}, &error);
        class_id = ob_type_declare_class(session, group, {u"node", 2, kind_class, ancestor}, &error);
        // The names run from of_function_0 to of_function_298, all with the same arguments, so the
        // name alone tells them apart.
        for (int i = 0; i < 299; ++i)
            declare(shr::format("of_function_%d", i).c_str(), {type_long, type_string});
        declare(u"of_overloaded", {type_date, type_long, type_long});
        declare(u"of_overloaded", {type_long, type_string, type_long});
        declare(u"of_overloaded", {type_long, type_long, type_long});
        // Takes the ancestor, while the search below gives an object of node, so a match has to go
        // by inheritance.
        declare(u"of_object", {ancestor});
        // Comes after the last declare, so that it sees all prototypes of the class.
        ob_type_process_protos(session, group, class_id);
    }
    // The declaration only points to the arguments, so the vector has to live until the call below
    // has returned.
    void declare(const char16_t* name, std::initializer_list<std::uint16_t> types) {
        std::vector<ob_prototype_argument> arguments;
        for (std::uint16_t type : types) arguments.push_back({no_offset, 0, type, 0});
        ob_prototype_declaration declaration{name};
        declaration.arguments = arguments.data();
        declaration.argument_count = static_cast<std::uint32_t>(arguments.size());
        std::uint32_t status;
        ob_type_proto_decl(session, group, class_id, &declaration, &status);
    }

    const objmgr::own_session session;
    ob_group* group;
    ob_class_id ancestor, class_id;
};

// A type of 0 stands for an object of the big class itself and is replaced by its id and group,
// which are not known until the class is made.
void find(benchmark::State& state, const char16_t* name, std::vector<std::uint16_t> types) {
    big_class big;
    std::vector<ob_given_argument> arguments;
    std::vector<const ob_given_argument*> pointers;
    for (std::uint16_t type : types)
        arguments.push_back(
            {type == 0 ? big.class_id : type, type == 0 ? big.group->id : no_index, 0, 0, nullptr});
    // A loop of its own, because push_back in the one above may move the arguments and leave
    // earlier pointers dangling.
    for (const ob_given_argument& each : arguments) pointers.push_back(&each);
    for (auto _ : state) {
        // The search gets the addresses of both, so each round starts from fresh copies and a
        // change made by one search cannot reach the next.
        ob_group* group = big.group;
        ob_class_id class_id = big.class_id;
        std::uint32_t status;
        std::uint16_t prototype, slot;
        if (!ob_type_proto_search(big.session, &group, &class_id, name, proto_functions, 0, pointers.data(),
                                  static_cast<std::uint32_t>(pointers.size()), &status, &prototype, &slot, 1))
            state.SkipWithError("not found");
    }
}
BENCHMARK_CAPTURE(find, exact, u"of_function_250", std::vector<std::uint16_t>{type_long, type_string});
// No overload takes an int, so the search has to convert. The first overload wants a date and the
// second a string, which leaves the third, with three longs.
BENCHMARK_CAPTURE(find, third_overload, u"of_overloaded",
                  std::vector<std::uint16_t>{type_int, type_int, type_int});
BENCHMARK_CAPTURE(find, object, u"of_object", std::vector<std::uint16_t>{0});

void build_table(benchmark::State& state) {
    big_class big;
    ob_group* group = big.group;
    ob_class_entry* record = ob_get_class_entry(big.session, &group, big.class_id);
    // Builds the table for the same class entry each round, with all its prototypes already
    // declared.
    for (auto _ : state) ob_build_proto_vtable(big.session, group, record);
}
BENCHMARK(build_table);

}  // namespace

BENCHMARK_MAIN();
