#include <gtest/gtest.h>

#include "app/app.h"
#include "objmgr/requestqueue.h"
#include "testrequest.h"
#include "testsession.h"
#include "windows/messageloop.h"

namespace {

// A session whose message loop runs on this thread.
class MessageLoop : public testing::Test {
  protected:
    MessageLoop() {
        FN_Init(session, session->heap, nullptr, 1);
        session->thread->owner = GetCurrentThreadId();
    }
    ~MessageLoop() { FN_Uninit(session); }

    void later(test_request::action action) {
        EXPECT_EQ(ob_add_request(session, make_request(request_kind::local_async, std::move(action)).get()),
                  status::ok);
    }

    test_session session;
};

}  // namespace

TEST_F(MessageLoop, QuitEndsTheInnermostLoopAlone) {
    std::vector<std::uint32_t> depths;
    later([&](COB_THIS* in) {
        depths.push_back(in->rtdata->loop_depth);
        later([&](COB_THIS* inner) {
            depths.push_back(inner->rtdata->loop_depth);
            // Neither of these two messages ends the loop.
            PostThreadMessageW(GetCurrentThreadId(), 0x808, 0, 0);
            PostThreadMessageW(GetCurrentThreadId(), WM_USER, 0, 0);
            PostQuitMessage(0);
            return status::ok;
        });
        FN_RunMessageLoop(in);
        depths.push_back(in->rtdata->loop_depth);
        PostQuitMessage(0);
        return status::ok;
    });
    FN_RunMessageLoop(session);
    EXPECT_EQ(depths, (std::vector<std::uint32_t>{1, 2, 1}));
    EXPECT_EQ(session->rtdata->loop_depth, 0u);
    EXPECT_EQ(session->dispatch_handler, nullptr);
}
