#include <gtest/gtest.h>

#include <thread>

#include "app/app.h"
#include "objmgr/context.h"
#include "objmgr/dispatch.h"
#include "objmgr/requestqueue.h"
#include "testrequest.h"
#include "testsession.h"

namespace {

void crash() {
    volatile std::uintptr_t nowhere = 16;
    *reinterpret_cast<volatile int*>(nowhere) = 1;
}

void bind_to_this_thread(COB_THIS* session) { session->thread->owner = GetCurrentThreadId(); }

// Sends a synchronous request and waits for its reply.
ob_status call(COB_THIS* from, COB_THIS* to, test_request::action run) {
    std::uint32_t sequence = 0;
    auto request = make_request(request_kind::synchronous, [&, run](COB_THIS* session) {
        ob_status result = run(session);
        slots::counted<OB_REQUEST> reply(slots::make<OB_REPLY_REQUEST>());
        reply->setSequenceNo(sequence);
        EXPECT_EQ(ob_add_request(from, reply.get()), status::ok);
        return result;
    });
    sequence = request->getSequenceNo();
    OVIID call_id;
    ob_get_current_call_id(from, &call_id);
    request->setCallId(&call_id);
    ob_push_reply_frame(from, sequence);
    EXPECT_GE(ob_add_request(to, request.get()), 0);
    OB_REQUEST* reply = nullptr;
    ob_status result = ob_wait_for_reply(from, &reply);
    if (reply) reply->Release();
    return result;
}

}  // namespace

TEST(RequestThreads, RunInOrderOfKindWhoeverFilesThem) {
    enum filed_as { nested, synchronous, local_async, remote_async, kind_count };
    constexpr int threads = 4, rounds = 200;
    struct entry {
        int kind, thread, round;
    };
    std::vector<entry> run;
    test_session session;
    bind_to_this_thread(session);
    OVIID own_call_id;
    ob_get_current_call_id(session, &own_call_id);

    std::vector<std::thread> senders;
    for (int thread = 0; thread < threads; ++thread)
        senders.emplace_back([&, thread] {
            for (int round = 0; round < rounds; ++round)
                for (int kind = kind_count - 1; kind >= 0; --kind) {
                    auto request = make_request(kind <= synchronous   ? request_kind::synchronous
                                                : kind == local_async ? request_kind::local_async
                                                                      : request_kind::remote_async,
                                                [&run, kind, thread, round](COB_THIS*) {
                                                    run.push_back({kind, thread, round});
                                                    return status::fail;  // doesn't end the loop
                                                });
                    if (kind == nested) request->setCallId(&own_call_id);
                    EXPECT_EQ(ob_add_request(session, request.get()), status::ok);
                }
        });
    for (std::thread& sender : senders) sender.join();
    ob_run_dispatch_loop(session, 0, 1);

    ASSERT_EQ(run.size(), std::size_t{threads * rounds * kind_count});
    std::map<std::pair<int, int>, int> next_round;
    for (std::size_t i = 0; i < run.size(); ++i) {
        EXPECT_LE(run[i ? i - 1 : 0].kind, run[i].kind);
        EXPECT_EQ(run[i].round, (next_round[{run[i].kind, run[i].thread}]++));
    }
    EXPECT_EQ(test_request::live, 0);
}

TEST(RequestThreads, CrashedRequestIsAbortedAndTheNextRuns) {
    test_session session;
    bind_to_this_thread(session);
    int aborted = 0, ran = 0;
    auto add = [&](test_request::action run, test_request::action on_abort = {}) {
        const auto request = make_request(request_kind::local_async, std::move(run), std::move(on_abort));
        EXPECT_EQ(ob_add_request(session, request.get()), status::ok);
    };
    add(
        [](COB_THIS* in) {
            ob_enter_critical_section(in);
            ++in->nesting_depth;
            crash();
            return status::ok;
        },
        [&](COB_THIS*) {
            ++aborted;
            return status::ok;
        });
    add([](COB_THIS*) -> ob_status { throw std::runtime_error("request"); },
        [](COB_THIS*) {
            crash();
            return status::ok;
        });
    add([&](COB_THIS*) {
        ++ran;
        return status::ok;
    });
    ob_run_dispatch_loop(session, 0, 1);
    EXPECT_EQ(aborted, 1);
    EXPECT_EQ(ran, 1);
    EXPECT_EQ(session->nesting_depth, 0);
    EXPECT_EQ(test_request::live, 0);
    // The lock that the crashed request held is free again.
    std::thread([&] { objmgr::session_lock lock(session); }).join();
}

TEST(RequestThreads, DeadSessionThreadDoesNotBlockTheShutdown) {
    for (bool crash_before_shutdown : {true, false}) {
        test_session session;
        ASSERT_EQ(ob_activate_session(session), status::ok);
        EXPECT_EQ(ob_activate_session(session), status::fail);
        // The crash must come outside a request: in the handling of a message.
        HANDLE crashing = CreateEventW(false, false);
        static std::atomic<HANDLE> about_to_crash;
        about_to_crash = crashing;
        auto request = make_request(request_kind::remote_async, [](COB_THIS*) {
            SetTimer(nullptr, 0, 1, [](HWND, std::uint32_t, std::uintptr_t, std::uint32_t) {
                SetEvent(about_to_crash);
                crash();
            });
            return status::ok;
        });
        EXPECT_EQ(ob_add_request(session, request.get()), status::ok);
        if (crash_before_shutdown) WaitForSingleObject(crashing, INFINITE);
        EXPECT_EQ(ob_deactivate_session(session, 0), status::ok);
        EXPECT_EQ(session->thread->owner, no_thread);
        EXPECT_EQ(ob_add_request(session, request.get()), status::fail);
        CloseHandle(crashing);
    }
}

TEST(RequestThreads, NestedRequestsRunDuringAReplyWait) {
    test_session client, server;
    bind_to_this_thread(client);
    rt_set_current_this(client);
    ASSERT_EQ(ob_activate_session(server), status::ok);
    int called_back = 0, waited = 0;
    for (int round = 0; round < 300; ++round) {
        ob_status result = call(client, server, [&](COB_THIS* serving) {
            OVIID call_id;
            ob_get_current_call_id(serving, &call_id);
            // This call waits for a reply, too, and may take the signal that was meant for the outer reply.
            auto call_back = make_request(request_kind::synchronous, [&, serving](COB_THIS* session) {
                ++called_back;
                return call(session, serving, [](COB_THIS*) { return status::ok; });
            });
            call_back->setCallId(&call_id);
            EXPECT_EQ(ob_add_request(client, call_back.get()), status::ok);
            // This request doesn't belong to the call, so it has to wait for its end.
            auto other = make_request(request_kind::remote_async, [&waited](COB_THIS*) {
                ++waited;
                return status::ok;
            });
            return ob_add_request(client, other.get());
        });
        ASSERT_EQ(result, status::ok);
    }
    EXPECT_EQ(waited, 0);
    ob_run_dispatch_loop(client, 0, 1);
    EXPECT_EQ(called_back, 300);
    EXPECT_EQ(waited, 300);
    EXPECT_EQ(ob_deactivate_session(server, 0), status::ok);
    EXPECT_EQ(test_request::live, 0);
}

// The caller's next request may arrive before the session has left the call that it has answered.
TEST(RequestThreads, WhatIsNestedChangesWithTheCall) {
    test_session session;
    bind_to_this_thread(session);
    OB_REQUEST_QUEUE* queue = session->request_queue;
    OVIID own, served;
    queue->getCurrentCallId(&own);
    ASSERT_EQ(OVUtil_NewOVIID(&served), 0);
    const auto request = make_request(request_kind::synchronous, [](COB_THIS*) { return status::ok; });
    request->setCallId(&served);
    queue->setCurrentCallId(&served);
    std::thread([&] { EXPECT_EQ(ob_add_request(session, request.get()), status::ok); }).join();
    for (const bool serves : {true, false, true}) {
        queue->setCurrentCallId(serves ? &served : &own);
        EXPECT_EQ(queue->hasRequests(queue_nested), serves);
        EXPECT_TRUE(queue->hasRequests(queue_all));
    }
}

TEST(RequestThreads, ReplyWithoutFrameIsRefusedAndAbortEndsTheWait) {
    test_session session;
    bind_to_this_thread(session);
    slots::counted<OB_REQUEST> reply(slots::make<OB_REPLY_REQUEST>());
    EXPECT_EQ(ob_add_request(session, reply.get()), status::unexpected_reply);
    ob_push_reply_frame(session, reply->getSequenceNo());
    std::thread aborter([&] { ob_abort_reply_waits(session); });
    OB_REQUEST* answer;
    EXPECT_EQ(ob_wait_for_reply(session, &answer), status::no_reply);
    EXPECT_EQ(answer, nullptr);
    aborter.join();
    EXPECT_EQ(ob_add_request(session, reply.get()), status::unexpected_reply);
}

TEST(RequestThreads, OnlyTheOwnerDispatches) {
    test_session session;
    bind_to_this_thread(session);
    EXPECT_EQ(ob_run_dispatch_loop(session, 0, 1), status::nothing_done);
    int run_at = 0, step = 0;
    auto request =
        make_request(request_kind::synchronous, [&](COB_THIS*) { return status::code(run_at = ++step); });
    EXPECT_EQ(ob_add_request(session, request.get()), 1);
    ++step;
    EXPECT_EQ(run_at, 1);
    std::thread([&] {
        OB_REQUEST* reply;
        EXPECT_EQ(ob_run_dispatch_loop(session, 0, 1), status::fail);
        EXPECT_EQ(ob_wait_for_reply(session, &reply), status::fail);
    }).join();
}

// A host that has a message loop of its own learns of requests by messages alone.
TEST(RequestThreads, HostLoopIsToldOfRequests) {
    test_session session;
    bind_to_this_thread(session);
    ob_set_external_message_loop(session, 1);
    constexpr int count = 2000;
    int ran = 0;
    std::thread sender([&] {
        for (int i = 0; i < count; ++i) {
            auto request = make_request(request_kind::remote_async, [&](COB_THIS*) {
                ++ran;
                return status::ok;
            });
            EXPECT_EQ(ob_add_request(session, request.get()), status::ok);
        }
    });
    MSG message;
    while (ran < count && GetMessageW(&message, nullptr, 0, 0) > 0) DispatchMessageW(&message);
    sender.join();
    EXPECT_EQ(ran, count);
}

TEST(RequestThreads, SessionThreadDestroysTheRuntime) {
    // The runtime releases it when the session no longer uses its heap.
    struct host_context final : OB_ICONTEXT {
        HANDLE released = CreateEventW(false, false);
        ~host_context() { CloseHandle(released); }
        OVRESULT QueryInterface(const OVIID&, void**) override { return status::no_interface; }
        std::uint32_t AddRef() override { return 1; }
        std::uint32_t Release() override { return SetEvent(released); }
        ob_status getService(COB_THIS*, const char16_t*, OB_OBJECT*, OB_OBJECT**) override {
            return status::fail;
        }
    } context;
    test_session parent;
    COB_THIS* child;
    ASSERT_EQ(ob_runtime_create(parent, &child), status::ok);
    rt_set_current_this(parent);
    shr_heap* heap = child->heap;
    child->context_info = &context;
    ASSERT_EQ(ob_activate_session(child), status::ok);
    EXPECT_EQ(ob_deactivate_session(child, 1), status::ok);
    EXPECT_EQ(WaitForSingleObject(context.released, 10000), WAIT_OBJECT_0);
    shr_heap_destroy(heap);
}
