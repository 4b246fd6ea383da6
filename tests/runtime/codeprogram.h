// A program whose functions are written in p-code.
//
//     code_program program("  function fib -(long n) long\n");
//     program.define("fib", "long n", "push_local_var n / ... / call fib / ...");
//     program.run("fib", {30}).as_long();
#pragma once

#include "assembler.h"
#include "classbuilder.h"

class code_program {
  public:
    // Declares a class w_main with these functions, which run without an object. The text may go on with
    // further classes. All of them use the real system classes.
    explicit code_program(const std::string& functions) {
        const char16_t* names[] = {library_.path()};
        EXPECT_EQ(ob_set_liblist(session(), names, 1, 0), 1);
        EXPECT_TRUE(ob_open_typedef_group(session(), runtime_library_name, typedef_entry_name, 0));
        group = ob_load_group_by_lib_entry(session(), library_.path(), u"w_main.win", lock_kept, 1);
        class_builder(session(), group, ("class w_main < nonvisualobject\n" + functions).c_str()).declare();
        class_id = ob_type_reference(session(), group, u"w_main");
        session()->runtime_flag = 1;
        session()->development_env = 0;
    }

    COB_THIS* session() const { return session_; }
    told_error take_error() { return session_.take_error(); }

    // Stores the group as the application, where global variables are looked up.
    void store_as_application() {
        group->built = static_cast<std::uint64_t>(std::time(nullptr));
        EXPECT_TRUE(classes::store(session(), group, library_.path(), u"program.apl"));
        ob_set_default_appl(session(), library_.path(), u"program");
    }
    bool raised(std::uint32_t message) { return session_.raised(message); }

    // Declares classes in another group.
    ob_group* add(const char16_t* entry, const char* text) {
        ob_group* added = ob_load_group_by_lib_entry(session(), library_.path(), entry, lock_kept, 1);
        class_builder(session(), added, text).declare();
        EXPECT_TRUE(classes::store(session(), added, library_.path(), entry));
        return added;
    }

    // Gives the function its variables and code, and returns the opcodes.
    std::vector<std::uint16_t> define(const std::string& name, const std::string& variables,
                                      const std::string& code) {
        assembler assembly(session(), group, class_of(name), routine(name));
        assembly.variables(variables);
        assembly.code(code);
        return assembly.opcodes();
    }
    // Gives the function other code, which uses the same variables.
    void redefine(const std::string& name, const std::string& code) {
        assembler assembly(session(), group, class_of(name), routine(name));
        assembly.use_variables();
        assembly.code(code);
    }

    ob_pcode_blk* code_of(const std::string& name) { return routine(name)->pcode; }

    value_record run(const std::string& name, std::initializer_list<std::int32_t> arguments = {}) {
        ob_class_entry* owner = record();
        ob_group* outer = std::exchange(session()->current_group, group);
        ob_set_curr_rtinst_and_return(session(), nullptr);
        ob_routine* called = routine(name);
        ob_push_routine(session(), called, 0, group->id, class_id, module(name), 1,
                        static_cast<std::uint32_t>(arguments.size()));
        std::uint32_t index = 0;
        for (std::int32_t argument : arguments)
            session()->current_routine_instance->variable(index++)->bits =
                static_cast<std::uint32_t>(argument);
        status = rt_execute_pcode(session(), owner, called->pcode);
        ob_pop_routine(session());
        ob_unset_curr_rtinst_and_return(session());
        session()->current_group = outer;
        return session()->last_return_record ? session()->last_return_record->value : value_record{};
    }

    // Returns the index of the name in the class's table of routines.
    ob_index module(const std::string& name) {
        std::u16string wide(name.begin(), name.end());
        return ob_looksym_reference(session(), &record()->prototype_names, wide.c_str());
    }

    ob_group* group;
    ob_class_id class_id;
    ob_status status = status::ok;

  private:
    ob_class_entry* record(const std::string& name = "w_main") {
        ob_group* holder = group;
        std::u16string wide(name.begin(), name.end());
        return ob_get_class_entry(session(), &holder, ob_type_reference(session(), group, wide.c_str()));
    }
    // Finds a routine by NAME or CLASS.NAME.
    ob_routine* routine(const std::string& name) {
        std::size_t dot = name.find('.');
        ob_class_entry* owner = record(dot == name.npos ? "w_main" : name.substr(0, dot));
        std::u16string wide(name.begin() + static_cast<std::ptrdiff_t>(dot + 1), name.end());
        ob_index index = ob_looksym_reference(session(), &owner->prototype_names, wide.c_str());
        EXPECT_NE(index, no_index) << name;
        std::uint16_t prototype = owner->prototype_names.entry(index)->value.as_uint();
        std::uint32_t inherited;
        return ob_fetch_routine(owner, owner->prototypes[prototype].routine_id, &inherited);
    }
    ob_class_id class_of(const std::string& name) {
        std::size_t dot = name.find('.');
        return dot == name.npos ? class_id : record(name.substr(0, dot))->header->class_id;
    }

    test_library library_{"program"};
    test_session session_;
};
