// Components and those who call them, here in one process.
#include "appserver/server.h"
#include "memoryorb.h"
#include "objmgr/processmanager.h"
#include "script.h"

namespace {

// The program calls what it serves.
void run_served(const char* program, const script_program::replacements& replaced) {
    const script_program compiled(program, replaced);
    for (const which_loop loop : {which_loop::translated, which_loop::exact}) {
        memory_orb adapter;
        orb::use_adapter(&adapter);
        {
            script_run run(compiled, loop);
            ASSERT_TRUE(run);
            ASSERT_TRUE(ob_register_session_with_process(run.session()));
            auto served = appserver::serve(
                run.session(), {.application = "shop", .orb = {}, .properties = {{u"colour", u"green"}}});
            ASSERT_TRUE(served);
            run.run_tests();
            served = nullptr;
            EXPECT_TRUE(ob_leave_process(run.session()));
        }
        EXPECT_EQ(0u, adapter.handles());
        orb::use_adapter(nullptr);
        if (testing::Test::HasFailure()) return;
    }
}

TEST(AppServer, CallsDoWhatTheyDoInOneProgram) {
    run_served("appserver/calls", {{"@LOCATION@", "iiop://0:0"}});
}

}  // namespace
