// A program whose functions are written in p-code.
//
//     code_program program("  function fib -(long n) long\n");
//     program.define("fib", "long n", "push_local_var n / ... / call fib / ...");
//     program.run("fib", {30}).as_long();
#pragma once

#include "assembler.h"
#include "classbuilder.h"

class code_program : public class_program {
  public:
    // The functions are those of one class, without an object.
    explicit code_program(const std::string& functions) {
        std::string text = "class w_main < nonvisualobject\n" + functions;
        group = ob_load_group_by_lib_entry(session(), library.path(), u"w_main.win", lock_kept, 1);
        class_builder(session(), group, text.c_str()).declare();
        class_id = ob_type_reference(session(), group, u"w_main");
        session()->runtime_flag = 1;
        session()->development_env = 0;
    }

    // Gives the opcodes.
    std::vector<std::uint16_t> define(const std::string& name, const std::string& variables,
                                      const std::string& code) {
        assembler assembly(session(), group, class_id, routine(name));
        assembly.variables(variables);
        assembly.code(code);
        return assembly.opcodes();
    }
    // Other code for the same variables.
    void redefine(const std::string& name, const std::string& code) {
        assembler assembly(session(), group, class_id, routine(name));
        assembly.use_variables();
        assembly.code(code);
    }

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

    ob_group* group;
    ob_class_id class_id;
    ob_status status = status::ok;

  private:
    ob_class_entry* record() {
        ob_group* holder = group;
        return ob_get_class_entry(session(), &holder, class_id);
    }
    ob_index module(const std::string& name) {
        std::u16string wide(name.begin(), name.end());
        return ob_looksym_reference(session(), &record()->prototype_names, wide.c_str());
    }
    ob_routine* routine(const std::string& name) {
        ob_index index = module(name);
        EXPECT_NE(index, no_index) << name;
        std::uint32_t inherited;
        const ob_class_entry* owner = record();
        return ob_fetch_routine(
            record(), owner->prototypes[owner->prototype_names.entry(index)->value.as_uint()].routine_id,
            &inherited);
    }
};
