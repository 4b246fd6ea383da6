// Calls scripts that post their work.
#pragma once

#include "engine/routineexec.h"
#include "objmgr/dispatch.h"
#include "script.h"
#include "win/utf8.h"

// Returns when the routine, and all that it has posted, has run.
inline void call(script_run& run, const char16_t* routine, const std::string& text = "") {
    value_record argument{0, value_word::heap, type_string};
    argument.set_pointer(ob_dup_string(run.session(), win::from_utf8(text).c_str()));
    const rt_call_target target{0, run.object(), target_object, 0};
    EXPECT_EQ(rtRoutineExecByName(run.session(), routine, &target, &argument, 1, 0, 0), routine_ran);
    rtReturnValFree(run.session());
    ob_run_dispatch_loop(run.session(), 1, 1);  // runs what was posted
}
