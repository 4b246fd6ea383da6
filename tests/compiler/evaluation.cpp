// Expressions that a debugger asks for while a routine runs.
#include "entryprogram.h"
#include "objmgr/calls.h"

namespace {

class Evaluation : public entry_program {
  protected:
    std::string value_of(const char16_t* expression) {
        value_record result{};
        if (ob_cm_evaluate_expression(session, expression, &result) != 1) return "none";
        value_texts texts(session);
        std::string text = texts.text(result);
        ot_free_out_node(session, &result);
        return text;
    }
};

TEST_F(Evaluation, SeesTheVariablesOfTheRoutine) {
    ob_group* group =
        program.add(u"n_eval.udo",
                    "global type n_eval from nonvisualobject\n  long field = 5\nend type\n"
                    "public function long f (long a, ref string s)\n  long b\n  return 1\nend function\n");
    ASSERT_TRUE(group);
    program.start();
    ob_class_id class_id = ob_type_reference(session, group, u"n_eval");
    ob_group* holder = group;
    ob_class_entry* record = ob_get_class_entry(session, &holder, class_id);
    std::uint32_t inherited;
    ob_routine* routine = ob_fetch_routine(record, record->prototypes[0].routine_id, &inherited);
    ob_set_curr_rtinst_and_return(session, nullptr);
    ASSERT_TRUE(ob_push_routine(session, routine, 0, group->id, class_id, 0, 1, 0));
    session->running_class_handle = class_handle(group->id, class_id);
    session->current_routine_instance->variable(0)->bits = 7;
    EXPECT_EQ(value_of(u"a > 6"), "boolean true");
    EXPECT_EQ(value_of(u"(a + b) * 2"), "long 14");
    EXPECT_EQ(value_of(u"\"x\" + 'y'"), "string xy");
    EXPECT_EQ(value_of(u"nothing = 5"), "none");
    EXPECT_EQ(value_of(u"a +"), "none");
    ob_pop_routine(session);
    ob_unset_curr_rtinst_and_return(session);
}

}  // namespace
