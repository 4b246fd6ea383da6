#include <thread>

#include "classbuilder.h"
#include "objmgr/fields.h"
#include "objmgr/objects.h"

namespace {

// Stands for the interface of a session. Only the function that returns its context can be called.
class session_interface {
  public:
    explicit session_interface(COB_THIS* session) : session_(session) {}
    OB_ILOCAL_SESSION* get() { return reinterpret_cast<OB_ILOCAL_SESSION*>(this); }

  private:
    static COB_THIS* context(session_interface* self) { return self->session_; }

    static constexpr int context_place = 13;
    struct operations {
        void* before[context_place];
        COB_THIS* (*context)(session_interface*);
    };
    static constexpr operations all{{}, context};

    [[maybe_unused]] const operations* operations_ = &all;
    COB_THIS* session_;
};

class RoutineSearch : public testing::Test {
  protected:
    COB_THIS* session() const { return program.session(); }

    // Reads the types of arguments, such as "long& int[] long[1:5]"; "&" marks a variable.
    struct call_arguments {
        call_arguments(COB_THIS* session, ob_group* group, std::string_view text) {
            while (!text.empty()) {
                std::string_view each = text.substr(0, text.find(' '));
                text.remove_prefix(std::min(each.size() + 1, text.size()));
                add(session, group, each);
            }
            for (std::size_t i = 0; i < given.size(); ++i) {
                if (given[i].dimensions) given[i].bounds = &bounds[i];
                pointers.push_back(&given[i]);
            }
        }
        void add(COB_THIS* session, ob_group* group, std::string_view text) {
            std::uint16_t flags = text.ends_with('&') ? 2 : 0;
            std::size_t bracket = text.find('[');
            ob_array_bound bound{};
            bool is_bounded = false;
            if (bracket != text.npos) {
                flags |= 1;
                is_bounded = std::sscanf(text.data() + bracket, "[%d:%d]", &bound.lower, &bound.upper) == 2;
            }
            std::string_view word = text.substr(0, std::min(bracket, text.find('&')));
            std::u16string name(word.begin(), word.end());
            std::uint16_t type = ot_type_srch(name.c_str());
            std::uint16_t of_group = no_index;
            std::uint32_t status;
            if (type == no_index) {
                type = ob_get_local_class(session, group, name.c_str(), 2, &status);
                of_group = group->id;
            }
            given.push_back({type, of_group, flags, is_bounded, nullptr});
            bounds.push_back(bound);
        }
        std::vector<ob_given_argument> given;
        std::vector<ob_array_bound> bounds;
        std::vector<const ob_given_argument*> pointers;
    };

    // Returns the signature of the routine that was found, or the status of the search.
    std::string find(ob_group* group, std::string_view types, const char16_t* name = u"f",
                     std::uint32_t situation = from_anywhere, const char16_t* in_class = u"") {
        call_arguments arguments(session(), group, types);
        ob_class_id class_id = class_of(program.handle(group, in_class));
        std::uint32_t status = 99;
        std::uint16_t prototype, slot;
        const ob_prototype_slot* found = ob_type_proto_search(
            session(), &group, &class_id, name, proto_functions, situation, arguments.pointers.data(),
            static_cast<std::uint32_t>(arguments.pointers.size()), &status, &prototype, &slot, 1);
        EXPECT_EQ(found == nullptr, status != proto_found);
        EXPECT_EQ(found == nullptr, slot == no_index);
        if (!found) return std::to_string(status);
        std::u16string_view signature = group->types->prototype_pool->text(found->prototype->signature);
        return {signature.begin(), signature.end()};
    }

    class_program program;
};

TEST_F(RoutineSearch, ChoosesTheOverloadThatFitsBest) {
    program.add(u"w_base.win", "class w_base < window\n");
    struct {
        const char *functions, *call, *found;
    } const cases[] = {
        // Exact types and converted ones.
        {"f(int) f(long)", "int", "QI"},
        {"f(int) f(long)", "long", "QL"},
        {"f(double) f(long)", "int", "QL"},
        {"f(int,string) f(long,string)", "uint string", "QLS"},
        {"f(long,int) f(int,long)", "int int", "QIL"},
        {"f(string) f(char)", "char", "QH"},
        {"f(string)", "char", "QS"},
        {"f(string)", "char[]", "QS"},
        {"f(char[])", "string", "QH[]"},
        {"f(date)", "date", "QY"},
        {"f(date)", "string", "3"},
        {"f(long[])", "long", "3"},
        {"f(string[])", "char[]", "3"},
        // Ambiguous calls: further candidates that fit worse don't change that, a better one does.
        {"f(longptr) f(longlong)", "int", "10"},
        {"f(longptr) f(longlong) f(string)", "int", "10"},
        {"f(longptr) f(longlong) f(byte)", "int", "10"},
        {"f(longptr) f(longlong) f(long)", "int", "QL"},
        {"f(longptr) f(longlong) f(long,long)", "int", "10"},
        // Functions with any number of arguments.
        {"f(string,any...)", "string int int", "QSV"},
        {"f(string,any...)", "string", "QSV"},
        {"f(string,any...) f(string,int,int)", "string int int", "QSII"},
        {"f(long,any...) f(long)", "int", "QL"},
        {"f(long) f(long,any...)", "int", "QL"},
        {"f(any...) f()", "", "Q"},
        {"f() f(any...)", "", "Q"},
        {"f(any...)", "", "QV"},
        // The type any.
        {"f(any) f(long)", "int", "QL"},
        {"f(any)", "date", "QA"},
        {"f(any)", "int[]", "QA"},
        {"f(any[])", "int", "3"},
        {"f(long) f(any)", "any", "QA"},
        {"f(long)", "any", "QL"},
        // Variables by reference: they must be of the same type.
        {"f(ref int)", "int&", "QRI"},
        {"f(ref int)", "int", "5"},
        {"f(ref int)", "long&", "7"},
        {"f(ref longlong)", "longptr&", "7"},
        {"f(longlong)", "longptr&", "QK"},
        {"f(ref string) f(ref int,int)", "int&", "2"},
        {"f(ref any)", "int&", "QRA"},
        {"f(ref long[])", "long[]&", "QRL[]"},
        {"f(ref long[])", "long[1:5]&", "3"},
        // Classes: the nearest ancestor wins. A descendant is accepted, since the object may be one.
        {"f(window) f(w_base)", "w_c", "QCw_base."},
        {"f(graphicobject) f(window)", "w_base", "QCwindow."},
        {"f(w_c)", "w_base", "QCw_c."},
        {"f(ref w_c)", "w_base&", "9"},
        {"f(ref w_base)", "w_c&", "QRCw_base."},
        {"f(w_base)", "commandbutton", "3"},
        {"f(w_base)", "int", "3"},
        // No function of that name, or none with that number of arguments.
        {"g(int)", "int", "1"},
        {"f(int)", "", "2"},
        {"f(int,int,int)", "int", "2"},
        {"f(int)", "int int", "2"},
    };
    int made = 0;
    for (const auto& each : cases) {
        std::string text = "class w_c < w_base\n";
        for (std::string_view rest = each.functions; !rest.empty();) {
            std::size_t end = rest.find(')') + 1;
            text += "  function " + std::string(rest.substr(0, 1)) + " -";
            text += std::string(rest.substr(1, end - 1)) + " void\n";
            rest.remove_prefix(std::min(end + 1, rest.size()));
        }
        std::string entry = "w_" + std::to_string(++made) + ".win";
        ob_group* group = program.add(std::u16string(entry.begin(), entry.end()).c_str(), text.c_str());
        EXPECT_EQ(find(group, each.call, u"F", from_anywhere, u"w_c"), each.found)
            << each.functions << " called with " << each.call;
    }
}

// Classes that aren't nested count as nested in the group's main class.
TEST_F(RoutineSearch, HidesWhatTheCallerMayNotUse) {
    ob_group* group = program.add(u"w_a.win",
                                  "class w_a < window\n"
                                  "class w_a`cb_a < commandbutton\n"
                                  "class w_target < w_a\n"
                                  "  function public -() int\n"
                                  "  function private -() int\n"
                                  "  function protected -() int\n"
                                  "  function system -() int\n"
                                  "class w_heir < w_target\n"
                                  "class w_alien < window\n");
    ob_group* other = program.add(u"w_b.win",
                                  "class w_b < w_a\n"
                                  "class w_b`cb_b < commandbutton\n");
    ob_group* holder = group;
    ob_class_entry* record =
        ob_get_class_entry(session(), &holder, class_of(program.handle(group, u"w_target")));
    for (std::uint16_t access = 0; access < 4; ++access)
        record->prototypes[access].shape |= static_cast<std::uint16_t>(access << 12);

    struct {
        ob_group* group;
        const char16_t *caller, *target;
        std::uint32_t situation;
    } const callers[] = {{group, u"w_a", u"w_a", from_class},
                         {group, u"cb_a", u"w_a", from_class},
                         {group, u"w_target", u"w_target", from_class},
                         {group, u"w_heir", u"w_target", from_descendant},
                         {group, u"w_alien", u"w_target", from_elsewhere},
                         {other, u"w_b", u"w_a", from_descendant},
                         {other, u"cb_b", u"w_a", from_descendant},
                         {other, u"w_b", u"w_target", from_elsewhere}};
    for (const auto& each : callers)
        EXPECT_EQ(
            ob_get_proto_access_type(session(), each.group, class_of(program.handle(each.group, each.caller)),
                                     group, class_of(program.handle(group, each.target))),
            each.situation);

    struct {
        std::uint32_t situation;
        const char *own, *inherited;  // whether public, private, protected, system are found
    } const rules[] = {{from_anywhere, "YYYY", "YYYY"},
                       {from_class, "YYYY", "Y-Y-"},
                       {from_descendant, "Y-Y-", "Y-Y-"},
                       {from_elsewhere, "Y---", "Y---"}};
    for (const auto& each : rules)
        for (const char16_t* in_class : {u"w_target", u"w_heir"}) {
            std::string found;
            for (const char16_t* name : {u"public", u"private", u"protected", u"system"})
                found += find(group, "", name, each.situation, in_class) == "I" ? 'Y' : '-';
            EXPECT_EQ(found, in_class == std::u16string_view(u"w_target") ? each.own : each.inherited);
        }
    EXPECT_EQ(find(group, "", u"private", from_elsewhere, u"w_target"), "4");
}

TEST_F(RoutineSearch, RefusesOverridesWithAnotherReturnType) {
    program.add(u"w_base.win",
                "class w_base < window\n  function f -(int) long\n  function g -(ref int) long\n");
    ob_group* group = program.add(u"w_c.win",
                                  "class w_c < w_base\n"
                                  "  function f -(int) string\n"
                                  "  function g -(int) long\n"
                                  "  function h -(int) long\n");
    struct {
        const char16_t* name;
        std::uint32_t status;
    } const cases[] = {{u"f", proto_conflict}, {u"g", proto_conflict}, {u"w_c::h", proto_found}};
    call_arguments arguments(session(), group, "int");
    for (const auto& each : cases) {
        ob_group* holder = group;
        ob_class_id class_id = class_of(program.handle(group));
        std::uint16_t return_type, prototype, slot;
        std::uint32_t kind, status;
        const char16_t* external;
        ob_index module_index = ob_type_proto_ref(session(), &holder, &class_id, each.name, proto_functions,
                                                  from_anywhere, arguments.pointers.data(), 1, &return_type,
                                                  &kind, &external, &prototype, &slot, &status, 1);
        EXPECT_EQ(status, each.status);
        EXPECT_EQ(module_index == no_index, status != proto_found);
    }
}

TEST_F(RoutineSearch, FindsByNameAlone) {
    program.add(u"w_base.win", "class w_base < window\n  function many -(long, any...) long\n");
    ob_group* group = program.add(u"w_c.win",
                                  "class w_c < w_base\n"
                                  "  function two -(int) long\n"
                                  "  function two -(ref string) long\n");
    OB_OBJECT* object = ob_create_obinst(session(), program.handle(group));
    ASSERT_TRUE(object);
    std::uint16_t slot, *types;
    std::uint32_t matches, is_event, count, has_list;
    EXPECT_EQ(ob_lookup_routine_by_name(session(), object, u"MANY", &slot, &matches, &is_event, &count,
                                        &types, &has_list),
              status::ok);
    EXPECT_EQ(slot, 3);
    EXPECT_EQ(matches, 1u);
    EXPECT_EQ(count, 1u);
    EXPECT_EQ(types[0], type_long);
    EXPECT_TRUE(has_list);
    shr_delete(types);
    EXPECT_EQ(ob_lookup_routine_by_name(session(), object, u"+clicked", &slot, &matches, &is_event, &count,
                                        &types, &has_list),
              status::ok);
    EXPECT_TRUE(is_event);
    shr_delete(types);

    ob_group* holder;
    ob_prototype_slot* found;
    session_interface local{session()};
    struct {
        const char16_t* name;
        ob_status status;
    } const cases[] = {
        {u"many", status::ok}, {u"two", status::code(0x80040C44)}, {u"clicked", status::routine_not_found}};
    for (const auto& each : cases) {
        EXPECT_EQ(ob_find_object_routine_by_name(local.get(), object, each.name, &holder, &found, 1),
                  each.status);
        EXPECT_EQ(found != nullptr, each.status == status::ok);
    }
    struct {
        const char16_t* signature;
        std::uint32_t status;
        std::uint16_t slot;
    } const signatures[] = {{u"", proto_found, 4}, {u"LRS", proto_found, 5}, {u"LS", proto_argument_type, 0}};
    for (const auto& each : signatures) {
        std::uint32_t status;
        ob_group* of_group = group;
        ob_class_id class_id = class_of(program.handle(group));
        bool ok = ob_find_class_routine_by_signature(session(), &of_group, &class_id, u"two", each.signature,
                                                     &slot, &holder, &found, &status, 0) == status::ok;
        EXPECT_EQ(ok, each.status == proto_found);
        EXPECT_EQ(status, each.status);
        if (ok) {
            EXPECT_EQ(slot, each.slot);
        }
    }
    object->end_unheld(1);
}

TEST_F(RoutineSearch, OfFunctionsGoesFromTheApplicationToTheSystem) {
    ob_group* global =
        program.add(u"f_double.fun", "class f_double < nonvisualobject\n  function f_double -(long) long\n");
    ob_add_glbsym_func(session(), global, u"f_double", 1, class_of(program.handle(global)), 0);
    program.store(global);
    ob_group* application = program.add(u"demo.apl",
                                        "class demo < nonvisualobject\n"
                                        "  function f_double -(long) string\n"
                                        "  function beep Beep(long) int\n");
    ob_group* holder = application;
    ob_class_entry* record = ob_get_class_entry(session(), &holder, class_of(program.handle(application)));
    record->prototypes[1].shape = static_cast<std::uint16_t>((record->prototypes[1].shape & ~0xE00) | 0x400);
    program.store(application);
    ob_set_default_appl(session(), program.library.path(), u"demo");
    struct {
        const char16_t* name;
        std::uint16_t type;
        std::uint32_t status, scope;
        std::uint16_t returns;
    } const cases[] = {{u"beep", type_long, proto_found, application_function, type_int},
                       {u"f_double", type_long, proto_found, global_function, type_long},
                       {u"f_double", type_date, proto_argument_type, 0, 0},
                       {u"abs", type_long, proto_found, system_function, type_long},
                       {u"abs", type_date, proto_argument_type, 0, 0},
                       {u"f_none", type_long, proto_no_name, 0, 0}};
    for (const auto& each : cases) {
        std::uint32_t status;
        std::uint16_t returns;
        ob_funccall_info* call = ob_func_search(session(), each.name, &each.type, 1, &status, &returns);
        EXPECT_EQ(status, each.status) << std::string(each.name, each.name + 3) << each.type;
        ASSERT_EQ(call != nullptr, status == proto_found);
        if (!call) continue;
        EXPECT_EQ(call->scope, each.scope);
        EXPECT_EQ(call->return_type, each.returns);
        EXPECT_EQ(call->external_name != nullptr, each.scope == application_function);
        ob_del_funccall_info(session(), call);
    }
}

TEST_F(RoutineSearch, TellsWhatASymbolIs) {
    program.add(u"w_base.win", "class w_base < window\n  field hidden long\n  field count long\n");
    ob_group* group = program.add(u"w_main.win",
                                  "class w_main < w_base\n"
                                  "  field outer long\n"
                                  "class w_main`cb_ok < commandbutton\n"
                                  "  field own long\n");
    std::uint32_t error;
    ob_global_var_declare(session(), group, u"count", type_long, value_word::inline32, 0, &error);
    ob_group* application = program.add(u"demo.apl", "class demo < nonvisualobject\n");
    ob_index variable =
        ob_global_var_declare(session(), application, u"gl_all", type_long, value_word::inline32, 0, &error);
    ob_add_glbsym_var(session(), application, u"gl_all", 1, type_long, variable);
    program.store(application);
    ob_set_default_appl(session(), program.library.path(), u"demo");
    struct {
        const char16_t* name;
        std::uint32_t skip_variables, from_ancestor, kind;  // kind 0: not found
    } const cases[] = {{u"gl_all", 0, 0, symbol_global_variable},
                       {u"gl_all", 1, 0, 0},
                       {u"count", 0, 0, symbol_shared_variable},
                       {u"count", 1, 0, symbol_outer_field},
                       {u"own", 0, 0, symbol_field},
                       {u"own", 0, 1, 0},
                       {u"visible", 0, 1, symbol_field},
                       {u"outer", 0, 0, symbol_outer_field},
                       {u"none", 0, 0, 0}};
    for (const auto& each : cases) {
        std::uint32_t kind = 0, is_constant;
        bool found = ob_symbol_search(session(), program.handle(group, u"cb_ok"), 0, each.name,
                                      each.skip_variables, each.from_ancestor, &kind, &is_constant);
        EXPECT_EQ(found ? kind : 0, each.kind)
            << std::string(each.name, each.name + 3) << each.skip_variables;
    }
}

// The first call by name in a class makes an index, which all sessions use.
TEST(RoutineSearchThreads, ShareTheIndexOfAClass) {
    class_program program;
    program.add(u"w_main.win", "class w_main < window\n  function f -() void\n  function g -() void\n");
    std::vector<std::thread> threads;
    std::atomic<int> found{0};
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&program, &found] {
            test_session session(program.system.path());
            program.set_libraries(session);
            std::uint16_t group_id = ob_group_reference(session, nullptr, u"w_main", 16522);
            for (const char16_t* name : {u"g", u"f", u"g"}) {
                ob_group* group = find_group(session, group_id);
                ob_class_id class_id = class_of(ob_class_reference(session, group_id, u"w_main"));
                std::uint32_t status;
                std::uint16_t prototype, slot;
                found += ob_type_proto_search(session, &group, &class_id, name, proto_functions, 0, nullptr,
                                              0, &status, &prototype, &slot, 1) != nullptr;
            }
        });
    for (std::thread& each : threads) each.join();
    EXPECT_EQ(found, 12);
}

}  // namespace
