// A debugger evaluates expressions in a compiled program, whose results must not change.
#include "devtools/queries.h"
#include "engine/debugger.h"
#include "objmgr/classes.h"
#include "objmgr/compilercontext.h"
#include "objmgr/objects.h"
#include "objmgr/variables.h"
#include "script.h"
#include "win/utf8.h"

namespace {

// Runs the object of debugged.sru with a debugger attached. A test sets breakpoints with `stop_at`
// and puts its reaction into `look`, which must be done before `run.call`, as calling an empty
// `look` throws. At each stop `look` notes what it finds in `seen` and returns how to go on; after
// the call the test compares both the script's result and `seen`.
class Debugging : public testing::Test {
  protected:
    Debugging() {
        const rt_debug_callbacks callbacks{stopped, watch_ends};
        rt_start_debug(session, &callbacks, this);
    }
    // The body runs before the members are destroyed, so debugging ends while the run and its
    // session still exist, and no callback can reach a fixture that is gone.
    ~Debugging() { rt_stop_debug(session); }

    // Lines count through the whole script, not from the start of the routine: `sum` is stopped at
    // 10, `twice` at 16. Stopping again at the same line replaces the earlier breakpoint with its
    // condition and count. A failed assertion here leaves only this method, and the test goes on.
    void stop_at(const char16_t* routine, std::uint32_t line, std::uint32_t hit_count = 0,
                 const char16_t* condition = nullptr) {
        const OB_RUNTIME_CLASS* its_class = ob_get_obinst_record(run.object());
        ASSERT_TRUE(rt_breakpoint(session, 1, class_handle(its_class->group->id, its_class->class_id),
                                  ob_looksym_reference(session, &its_class->record->prototype_names, routine),
                                  line, hit_count, condition, 0));
    }
    // Gives "?" for whatever can't be evaluated. Other results are read as a long, so expressions
    // should have a whole number as their value.
    std::string value_of(const char16_t* expression) {
        value_record value{};
        return ob_cm_evaluate_expression(session, expression, &value) == 1 ? std::to_string(value.as_long())
                                                                           : "?";
    }

    // The order of these members matters: the run needs the program, and the session is taken from
    // the run.
    script_program program{"debugged.sru"};
    script_run run{program};
    COB_THIS* session = run.session();
    std::function<std::int32_t(const rt_debug_event& event)> look;
    std::string seen;

  private:
    static std::int32_t stopped(rt_debug_event* event, void* self) {
        return static_cast<Debugging*>(self)->look(*event);
    }
    static void watch_ends(rt_watchpoint*, void* self, rt_watchpoint*) {
        static_cast<Debugging*>(self)->seen += "gone";
    }
};

// `sum` adds 2, 4, 6 and 8 in four rounds, and must return 20 whatever the conditions do. A hit
// count counts only the hits where the condition holds, and stops at that one alone: `i > 1` holds
// for 2, 3 and 4, so the second hit is 3. The condition that calls `sum()` runs over its own
// breakpoint, which must not stop there.
TEST_F(Debugging, StopsWhereAConditionHolds) {
    const struct {
        const char16_t* condition;
        std::uint32_t hit_count;
        const char* rounds;
    } cases[] = {{nullptr, 0, "1234"},
                 {u"i > 2", 0, "34"},
                 {u"i > 1", 2, "3"},
                 {u"twice(i) = 4", 0, "2"},
                 {u"calls > 0 and sum() = 20 and i = 3", 0, "3"},
                 // A condition that can't be evaluated counts as true.
                 {u"nobody = 1", 0, "1234"},
                 {u"String(i)", 0, "1234"},
                 {u"i / zero > 1", 0, "1234"}};
    look = [&](const rt_debug_event&) { return seen += value_of(u"i"), debug_go_on; };
    for (const auto& each : cases) {
        SCOPED_TRACE(&each - cases);
        seen.clear();
        stop_at(u"sum", 10, each.hit_count, each.condition);
        EXPECT_EQ(run.call("sum"), "long 20");
        EXPECT_EQ(seen, each.rounds);
    }
}

TEST_F(Debugging, StepsThroughTheLinesThatRun) {
    stop_at(u"steps", 43);
    look = [&](const rt_debug_event& event) {
        seen += std::to_string(event.line) + " ";
        return debug_step_into;
    };
    EXPECT_EQ(run.call("steps"), "long 2");
    EXPECT_EQ(seen, "43 44 43 44 43 46 47 48 50 46 47 48 50 46 52 53 56 57 58 59 0 ");
}

// The division fails while the script is stopped, and the script must still finish with its usual
// result.
TEST_F(Debugging, LeavesNoErrorOfItsOwnBehind) {
    stop_at(u"sum", 12);
    look = [&](const rt_debug_event&) { return seen += value_of(u"total / zero"), debug_go_on; };
    EXPECT_EQ(run.call("sum"), "long 20");
    EXPECT_EQ(seen, "?");
}

TEST_F(Debugging, GoesOnWhereItWasToldBeforeItEvaluated) {
    stop_at(u"sum", 10, 3);
    look = [&](const rt_debug_event&) {
        rt_set_pcode_to_line(session, 12);
        return seen += value_of(u"total"), debug_go_on;
    };
    EXPECT_EQ(run.call("sum"), "long 6");
    EXPECT_EQ(seen, "6");
}

// `seen` has a single 1, so no later round of `sum` gets as far as `twice`.
TEST_F(Debugging, EndsTheRoutineOnDemand) {
    stop_at(u"twice", 16);
    look = [&](const rt_debug_event&) { return seen += value_of(u"n"), debug_end_routine; };
    EXPECT_NE(run.call("sum"), "long 20");
    EXPECT_EQ(seen, "1");
}

TEST_F(Debugging, WatchesAFieldUntilItsObjectEnds) {
    stop_at(u"change_other", 22);
    look = [&](const rt_debug_event& event) {
        seen += std::to_string(event.line) + " ";
        if (event.watchpoint) return debug_go_on;
        // Fields are counted from the end: the last field of the object refers to the other one,
        // and that one's last but one is watched. Fields added to the script must keep these
        // places.
        auto* self = static_cast<OB_OBJECT_WITH_FIELDS*>(run.object());
        auto* other = self->fields[self->field_count - 1].pointer<OB_OBJECT_WITH_FIELDS>();
        OB_VARINFO variable{};
        variable.flags = variable_flag::of_object;
        variable.owner = other;
        variable.place = &other->fields[other->field_count - 2];
        EXPECT_TRUE(rt_create_watchpoint(session, &variable, watch_object, 0, 0));
        return debug_go_on;
    };
    EXPECT_EQ(run.call("change_other"), "long 1");
    // 22 is the breakpoint, 23 and 24 are changes of the field, and "gone" is told by
    // `watch_ends`.
    EXPECT_EQ(seen, "22 23 24 gone");
}

TEST_F(Debugging, WatchesAnItemThatALoopMoves) {
    stop_at(u"steps", 43);
    look = [&](const rt_debug_event& event) {
        seen += std::to_string(event.line) + (event.watchpoint ? " changed " : " ");
        // The watchpoint is created at the first stop only; this looks for the same id, 7, that it
        // is given below.
        if (rt_find_watchpoint_for_watchid(session, 7)) return debug_go_on;
        const shr::heap_owner kept(session->heap, ob_named_local_var_info(session, u"kept"));
        // Narrows the watch from the whole array to one of its items.
        kept->is_array_item = true;
        kept->array_item = 1;
        EXPECT_TRUE(rt_create_watchpoint(session, kept.get(), watch_local, 0, 7));
        return debug_go_on;
    };
    EXPECT_EQ(run.call("steps"), "long 2");
    EXPECT_EQ(seen, "43 43 43 changed gone");
}

// Walks up and down the callers while stopped in `inner`, then lets the script go on. The result
// has to be the same 15 as without any of this.
TEST_F(Debugging, ShowsTheCallersAndGoesOnAsBefore) {
    const auto line = [&] {
        OB_STACKLOCATION* location = ob_get_current_stack_location(session);
        std::string told = location ? std::to_string(location->line) : "none";
        ob_free_memory(session, location);
        return told;
    };
    stop_at(u"inner", 38);
    look = [&](const rt_debug_event&) {
        // Values are written without a space: "60" is `d` = 6 and `calls` = 0. This assigns
        // instead of appending, so a second stop, as from the calls of `inner` below, would wipe
        // what was noted.
        seen = line() + " " + value_of(u"d") + value_of(u"calls");
        EXPECT_EQ(ob_dbg_pop_call_stack_ntimes(session, 1), 1u);
        // `d` belongs to `inner`, so from its caller it is "?", while `c` can now be reached.
        seen += ", " + line() + " " + value_of(u"inner(c) + c") + value_of(u"d");
        EXPECT_EQ(rt_set_pcode_to_line(session, 34), 0u);
        EXPECT_EQ(ob_dbg_pop_call_stack_ntimes(session, 1), 1u);
        seen += ", " + line() + " " + value_of(u"a") + value_of(u"b[2]") + value_of(u"middle(inner(a)) + a");
        EXPECT_EQ(ob_dbg_push_call_stack_ntimes(session, 1), 1u);
        seen += ", " + line() + " " + value_of(u"c");
        EXPECT_EQ(ob_dbg_pop_call_stack_ntimes(session, 9), 0u);
        seen += ", " + line();
        EXPECT_EQ(ob_dbg_push_call_stack_ntimes(session, 2), 1u);
        seen += ", " + line();
        return debug_go_on;
    };
    EXPECT_EQ(run.call("outer"), "long 15");
    EXPECT_EQ(seen, "38 60, 34 7?, 30 2212, 34 3, none, 34");
}

TEST_F(Debugging, KnowsWhichBlockAVariableIsOf) {
    stop_at(u"blocks", 66);
    stop_at(u"blocks", 70);
    look = [&](const rt_debug_event& event) {
        std::uint32_t count;
        const shr::heap_owner locals(session->heap, ob_get_local_var_info(session, &count));
        for (std::uint32_t i = 0; i < count; ++i) seen += win::to_utf8(locals.get()[i].name) + " ";
        seen += value_of(event.line == 66 ? u"n" : u"UpperBound(n)") + " ";
        return debug_go_on;
    };
    EXPECT_EQ(run.call("blocks"), "long 2");
    EXPECT_EQ(seen, "i n 1 i n 2 i n 1 ");
}

TEST_F(Debugging, ListsTheVariablesInSight) {
    stop_at(u"outer", 30);
    look = [&](const rt_debug_event&) {
        std::uint32_t count;
        const shr::heap_owner locals(session->heap, ob_get_local_var_info(session, &count));
        for (std::uint32_t i = 0; i < count; ++i) {
            const OB_VARINFO& each = locals.get()[i];
            const shr::heap_owner bounds(session->heap,
                                         ob_get_array_bounds_string(session, nullptr, &each.value));
            // Only arrays have a bounds string, so `b` is listed by name alone and `a` with its
            // value.
            seen +=
                win::to_utf8(each.name) + (bounds ? "" : "=" + std::to_string(each.value.as_long())) + " ";
        }
        const shr::heap_owner self(session->heap, ob_named_special_var_info(session, u"THIS"));
        EXPECT_EQ(self->value.pointer<OB_OBJECT>(), run.object());
        // Names are found whatever their case: "Calls" finds the field that is told as `calls`.
        const shr::heap_owner field(session->heap, ob_named_field_info(session, run.object(), u"Calls"));
        seen += win::to_utf8(field->name) + "=" + std::to_string(field->value.as_long());
        EXPECT_EQ(ob_get_watchpoint_lvalue(session, field.get()), field->place);
        EXPECT_EQ(ob_named_local_var_info(session, u"nobody"), nullptr);
        return debug_go_on;
    };
    EXPECT_EQ(run.call("outer"), "long 15");
    EXPECT_EQ(seen, "a=2 b calls=0");
}

}  // namespace
