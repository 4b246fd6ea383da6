// Calls of scripts, from native code and from other scripts.
#include "assembler.h"
#include "classbuilder.h"
#include "requestqueue.h"
#include "routineexec.h"
#include "testvalues.h"

namespace {

class ScriptCalls : public testing::Test {
  protected:
    ScriptCalls() {
        session->runtime_flag = 1;
        session->development_env = 0;
        target = {0, object, target_object, 0};
        ob_insert_instance_ref(session, object, &object);
    }
    ~ScriptCalls() { ob_clear_instance_ref(session, &object); }

    const ob_prototype& prototype(const std::u16string& name) {
        ob_index module = ob_looksym_reference(session, &record->prototype_names, name.c_str());
        EXPECT_NE(module, no_index);
        return record->prototypes[record->prototype_names.entry(module)->value.as_uint()];
    }
    void write(const std::u16string& name, const std::string& variables, const std::string& code) {
        std::uint32_t inherited;
        assembler assembly(session, group, class_of(handle),
                           ob_fetch_routine(record, prototype(name).routine_id, &inherited));
        assembly.variables(variables);
        assembly.code(code);
    }
    // What a call of an object's routine names.
    std::string descriptor(const std::u16string& name) {
        std::uint32_t text = ob_add_const_data(session, group->pool, name.c_str(), conpool_text, 1,
                                               static_cast<std::uint32_t>(name.size() * 2 + 2));
        struct {
            std::uint16_t slot, class_id;
            std::uint32_t name;
        } call{prototype(name).slot, no_class, text | group_pool_reference};
        return "@" + std::to_string(group_pool_reference |
                                    ob_add_const_data(session, group->pool, &call, conpool_value64, 1, sizeof call));
    }

    std::string call(const std::u16string& name, std::vector<const char*> arguments, bool by_name) {
        std::vector<value_record> values;
        for (const char* each : arguments) values.push_back(texts.make(each));
        value_record result;
        auto count = static_cast<std::uint32_t>(values.size());
        ob_status done = by_name ? object->invokeDynamic(nullptr, 0, name.c_str(), count, values.data(), &result)
                                 : object->invokeStatic(nullptr, prototype(name).slot, count, values.data(), &result);
        if (done != status::ok) return std::to_string(static_cast<std::uint32_t>(done) & 0xFFFF);
        std::string text = texts.text(result);
        ot_free_out_node(session, &result);
        return text;
    }
    // Three times, of which the first makes what is kept.
    void expect(const std::u16string& name, std::vector<const char*> arguments, const char* result) {
        for (bool by_name : {false, true}) {
            call(name, arguments, by_name);
            std::size_t before = live();
            EXPECT_EQ(call(name, arguments, by_name), result) << value_texts::narrow(name) << by_name;
            expect_balance(before);
        }
    }
    std::size_t live() const { return shr_heap_stats(session->heap).live_blocks; }
    void expect_balance(std::size_t before) {
        EXPECT_EQ(session->expr_stack_top, session->expr_stack_base);
        EXPECT_EQ(session->rtinst_top, session->rtinst_stack);
        EXPECT_EQ(session->call_stack_list, nullptr);
        EXPECT_EQ(session->nesting_depth, 0);
        EXPECT_EQ(live(), before);
    }

    class_program program;
    COB_THIS* session = program.session();
    value_texts texts{session};
    ob_group* group = program.add(u"w_calls.win",
                                  "class w_calls < window\n"
                                  "  field text string = begin\n"
                                  "  function sum -(long a, long b) long\n"
                                  "  function same -(string a) string\n"
                                  "  function seen -(readonly string a) string\n"
                                  "  function number -(double a) double\n"
                                  "  function outer -(string a) string\n"
                                  "  function endless -(long a) long\n"
                                  "  function keep -(string a, ref long b, w_calls c) void\n");
    ob_class_hndl handle = program.handle(group);
    ob_class_entry* record = ob_get_runtime_class(session, group, class_of(handle))->record;
    OB_OBJECT* object = ob_create_obinst(session, handle);
    rt_call_target target;
};

TEST_F(ScriptCalls, TakeArgumentsAndGiveResults) {
    write(u"sum", "long a, long b, long c", "push_local_var a / push_local_var b / add_long / store_return_val 1 / return");
    write(u"same", "string a", "push_local_var a / store_return_val 1 / return");
    write(u"seen", "string a", "push_local_var a / store_return_val 1 / return");
    write(u"number", "double a", "push_local_var_double a / store_return_val 1 / return");
    expect(u"sum", {"long 5", "long 6"}, "long 11");
    expect(u"same", {"string some text"}, "string some text");
    expect(u"seen", {"string some text"}, "string some text");
    expect(u"number", {"double 2.5"}, "double 2.5");
    EXPECT_EQ(call(u"sum", {"integer 5", "character x"}, true), std::to_string(status::routine_not_found & 0xFFFF));
    EXPECT_EQ(call(u"sum", {"integer 5", "decimal 2.9"}, true), "long 7");
}

TEST_F(ScriptCalls, ReachOtherScripts) {
    write(u"same", "string a", "push_local_var a / store_return_val 1 / return");
    write(u"outer", "string a",
          "push_this / push_local_var a / dotfunccall " + descriptor(u"same") +
              " 1 0 / pop_n_times 2 / store_return_val 1 / return");
    expect(u"outer", {"string some text"}, "string some text");
}

TEST_F(ScriptCalls, EndWithAnErrorWhenTheyNeverEnd) {
    write(u"endless", "long a",
          "push_this / push_local_var a / dotfunccall " + descriptor(u"endless") +
              " 1 0 / pop_n_times 2 / store_return_val 1 / return");
    EXPECT_EQ(call(u"endless", {"long 1"}, false), std::to_string(status::unwound & 0xFFFF));
    EXPECT_TRUE(program.session_error(20608));
    expect_balance(live());
}

}  // namespace
