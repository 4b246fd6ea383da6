// Debugs a small program, whose results must be those of a run without a debugger.
#include "engine/debugger.h"

#include "codeprogram.h"

namespace {

// Writes down each stop, and answers it with the next step from a list.
class debugged_program : public code_program {
  public:
    debugged_program()
        : code_program(
              "  function twice -(long) long\n  function main -(long) long\n  function fails -() void\n") {
        define("twice", "long x", R"(
            20: push_local_var_lv x / push_local_var x / push_local_var x / add_long / assign_long 0
            21: push_local_var x / store_return_val 1 / return)");
        define("main", "long n, long sum", R"(
            10: push_local_var_lv sum / push_const_long 0 / assign_long 0
            11: push_local_var n / push_const_long 0 / gt_long / jumpfalse 14
            12: push_local_var_lv sum / push_local_var sum / push_local_var n / call twice / add_long / assign_long 0
            13: push_local_var_lv n / push_local_var n / push_const_long 1 / sub_long / assign_long 0 / jump 11
            14: push_local_var sum / store_return_val 1 / return)");
        define("fails", "", "30: push_const_long 1 / push_const_long 0 / mod_long / 31: pop / return");
        const rt_debug_callbacks callbacks{stopped, watch_ends};
        EXPECT_EQ(rt_start_debug(session(), &callbacks, this), 1u);
    }
    ~debugged_program() { rt_stop_debug(session()); }

    rt_debug_event* stop_at(const char* name, std::uint32_t line, std::uint32_t hit_count = 0,
                            const char16_t* condition = nullptr) {
        return rt_breakpoint(session(), 1, class_handle(group->id, class_id), module(name), line, hit_count,
                             condition, 0);
    }
    // Runs the function and returns its stops: line numbers and "end", with "error " or "changed " in front
    // of those with such a cause. " gone" stands for a watchpoint that has ended.
    std::string debug(const char* name, std::initializer_list<std::int32_t> arguments,
                      std::vector<std::int32_t> answers = {}) {
        stops.clear();
        answers_ = std::move(answers);
        std::ranges::reverse(answers_);
        result = run(name, arguments).as_long();
        return stops;
    }

    std::function<void(rt_debug_event& event)> look;
    std::string stops;
    std::int32_t result = 0;

  private:
    static std::int32_t stopped(rt_debug_event* event, void* context) {
        auto& self = *static_cast<debugged_program*>(context);
        if (!self.stops.empty()) self.stops += ' ';
        self.stops += event->id == debug_event_error ? "error " : event->watchpoint ? "changed " : "";
        self.stops += event->line ? std::to_string(event->line) : "end";
        if (self.look) self.look(*event);
        if (!event->line || self.answers_.empty()) return debug_go_on;
        std::int32_t answer = self.answers_.back();
        self.answers_.pop_back();
        return answer;
    }
    static void watch_ends(rt_watchpoint*, void* context, rt_watchpoint*) {
        static_cast<debugged_program*>(context)->stops += " gone";
    }

    std::vector<std::int32_t> answers_;
};

constexpr std::int32_t into = debug_step_into, over = debug_step_over, out = debug_step_out, go = debug_go_on,
                       to_line = debug_run_to_line;

TEST(Debugger, StopsAndSteps) {
    struct {
        const char* routine;
        std::uint32_t line, hit_count;
        std::vector<std::int32_t> answers;
        const char* stops;
    } const cases[] = {
        {"main", 13, 0, {}, "13 13 13"},
        {"main", 13, 3, {}, "13"},
        {"main", 13, 2, {}, "13"},
        {"main", 10, 0, {into, into, into, into, into, go}, "10 11 12 20 21 13"},
        {"main", 12, 3, {over, over, over, over}, "12 13 11 14 end"},
        {"twice", 20, 3, {out, over, go}, "20 13 11"},
        {"twice", 21, 3, {over, over, over, over}, "21 13 11 14 end"},
        {"main", 14, 0, {out}, "14 end"},
        {"twice", 20, 2, {over, over, over, go}, "20 21 13 11"},
    };
    debugged_program program;
    for (const auto& each : cases) {
        SCOPED_TRACE(each.stops);
        const rt_debug_event* breakpoint = program.stop_at(each.routine, each.line, each.hit_count);
        ASSERT_TRUE(breakpoint);
        EXPECT_EQ(program.debug("main", {3}, each.answers), each.stops);
        EXPECT_EQ(program.result, 12);
        rt_breakpoint(program.session(), 0, breakpoint->class_handle, breakpoint->routine, each.line, 0,
                      nullptr, 0);
        EXPECT_EQ(program.debug("main", {3}), "");
    }
}

TEST(Debugger, FindsLinesWithCode) {
    debugged_program program;
    EXPECT_EQ(program.stop_at("main", 99)->line, 14u);
    EXPECT_EQ(program.stop_at("main", 5)->line, 10u);
    EXPECT_FALSE(rt_breakpoint(program.session(), 1, class_handle(program.group->id, program.class_id), 99, 1,
                               0, nullptr, 0));
}

TEST(Debugger, MovesThePlaceWhereItGoesOn) {
    debugged_program program;
    program.stop_at("main", 12, 2);
    program.look = [&](rt_debug_event&) {
        EXPECT_EQ(rt_set_pcode_to_line(program.session(), 15), 0u);
        EXPECT_EQ(rt_set_pcode_to_line(program.session(), 14), 1u);
    };
    program.debug("main", {3});
    EXPECT_EQ(program.result, 6);
}

TEST(Debugger, RunsToALine) {
    debugged_program program;
    program.stop_at("main", 10);
    program.look = [](rt_debug_event& event) { event.line = event.line == 10 ? 13 : event.line; };
    EXPECT_EQ(program.debug("main", {3}, {to_line, go}), "10 13");
}

TEST(Debugger, WatchesVariablesUntilTheirRoutineEnds) {
    debugged_program program;
    program.stop_at("main", 11, 1);
    program.look = [&](rt_debug_event&) {
        if (rt_find_watchpoint_for_watchid(program.session(), 7)) return;
        OB_VARINFO variable{};
        variable.place = program.session()->current_routine_instance->variable(1);
        rt_watchpoint* watchpoint = rt_create_watchpoint(program.session(), &variable, watch_local, 0, 7);
        EXPECT_EQ(rt_find_watchpoint_by_address(program.session(), variable.place), watchpoint);
    };
    EXPECT_EQ(program.debug("main", {2}), "11 changed 13 11 changed 13 11 gone");
    EXPECT_EQ(program.result, 6);
    EXPECT_FALSE(rt_find_watchpoint_for_watchid(program.session(), 7));
}

TEST(Debugger, HearsOfErrorsAndMayLookAround) {
    debugged_program program;
    program.look = [&](rt_debug_event&) { EXPECT_FALSE(program.session()->pending_exception); };
    EXPECT_EQ(program.debug("fails", {}), "error 30");
    EXPECT_EQ(program.take_error().number, 1);
}

TEST(Debugger, EndsTheRunThatItLeaves) {
    debugged_program program;
    program.stop_at("main", 12);
    program.look = [&](rt_debug_event&) { EXPECT_EQ(rt_stop_debug(program.session()), 1u); };
    EXPECT_EQ(program.debug("main", {3}), "12");
    EXPECT_TRUE(program.session()->stop_requested);
    EXPECT_EQ(rt_stop_debug(program.session()), 0u);
    rt_start_run(program.session());
    EXPECT_EQ(program.debug("main", {3}), "");
    EXPECT_EQ(program.result, 12);
}

TEST(Debugger, WritesBreakpointsDown) {
    debugged_program program;
    program.store_as_application();
    const rt_debug_event* breakpoint = program.stop_at("main", 12);
    const char16_t *class_name, *entry;
    std::uint16_t routine;
    std::uint32_t line, id;
    EXPECT_GE(
        rt_translateBreakToString(program.session(), breakpoint, &class_name, &entry, &routine, &line, &id),
        0);
    EXPECT_EQ(std::u16string(entry), u"w_main.win");
    rt_debug_event read;
    EXPECT_EQ(
        rt_translateStringToBreak(program.session(), class_name, u"program.apl", routine, line, id, &read),
        status::ok);
    EXPECT_EQ(class_of(read.class_handle), class_of(breakpoint->class_handle));
    EXPECT_EQ(
        rt_translateStringToBreak(program.session(), u"nobody", u"program.apl", routine, line, id, &read),
        status::fail);
}

TEST(Debugger, SwitchesTheTrace) {
    EXPECT_EQ(rt_dbg_on(), 0u);
    std::vector<std::u16string> lines;
    shr_trace_context* trace = shr_trace_context_create_callback(
        [](const char16_t* text, void* all) { static_cast<decltype(lines)*>(all)->emplace_back(text); },
        &lines);
    {
        test_session session(nullptr, trace);
        EXPECT_EQ(rt_dbg_set(20), 1u);
        ob_unset_curr_rtinst_and_return(session);
        trace_line(session, 20, "one\n");
        EXPECT_EQ(rt_dbg_off(), 1u);
        trace_line(session, 20, "two\n");
        EXPECT_EQ(rt_dbg_on(), 1u);
        EXPECT_EQ(rt_dbg_del(20), 1u);
        trace_line(session, 20, "three\n");
    }
    shr_trace_context_destroy(trace);
    EXPECT_EQ(lines, std::vector<std::u16string>{u"one"});
}

}  // namespace
