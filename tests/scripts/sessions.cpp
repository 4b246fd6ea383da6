// What scripts can't see of sessions: their threads, memory and end, and the interfaces for other parts of
// the runtime.
#include <future>
#include <thread>

#include "../runtime/testrequest.h"
#include "compiler/commands.h"
#include "engine/pendingexception.h"
#include "engine/routineexec.h"
#include "objmgr/dispatch.h"
#include "objmgr/lifetimes.h"
#include "objmgr/objectrequests.h"
#include "objmgr/processmanager.h"
#include "objmgr/remoteobject.h"
#include "objmgr/sharedobjects.h"
#include "script.h"
#include "systemtypes/base.h"
#include "values/assign.h"

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using steady = std::chrono::steady_clock;

// Tests the condition at once and then about every millisecond, for up to 60 seconds. The
// condition can run many times, so it may do work of its own, such as serving a session, but must
// bear repetition.
template <typename Condition>
bool comes_true(Condition condition) {
    for (auto end = steady::now() + 60s; !condition(); std::this_thread::sleep_for(1ms))
        if (steady::now() > end) return false;
    return true;
}

std::ptrdiff_t thread_count() {
    // With its first thread, the thread sanitizer starts another one for itself.
    static std::once_flag once;
    std::call_once(once, [] { std::thread([] {}).join(); });
    // Linux keeps one entry per thread of the process in this folder, so the number of entries is
    // the number of threads.
    return std::distance(fs::directory_iterator("/proc/self/task"), {});
}

void serve(COB_THIS* session) { ob_run_dispatch_loop(session, 0, 1); }

// Collects garbage first, so that unreachable values still awaiting collection don't count. Must
// run on the session's own thread; the overload below takes care of that for other sessions.
std::size_t cells(COB_THIS* session) {
    ob_run_garbage_collection(session, 1);
    return shr_subpool_stats(session->heap, session->value_subpool).live_blocks;
}

// Counts the values of another session on its thread, after all earlier requests.
std::size_t cells(OB_ILOCAL_SESSION* session) {
    // The promise is shared because the other thread may still be inside `set_value` when this
    // function has its answer and returns. The copy in the lambda keeps it alive until then.
    auto answer = std::make_shared<std::promise<std::size_t>>();
    auto question = make_request(request_kind::remote_async, [answer](COB_THIS* there) {
        answer->set_value(cells(there));
        return status::ok;
    });
    EXPECT_EQ(session->addRequest(question.get()), status::ok);
    return answer->get_future().get();
}

// Holds the proxy of a shared object.
class shared_object {
  public:
    // The reference taken here is given back in the destructor through the same session, so
    // declare this object after the `script_run` to have it destroyed first. `get` lends the proxy
    // without a reference of its own.
    shared_object(COB_THIS* session, const char16_t* name) : session_(session) {
        EXPECT_EQ(objmgr::find_shared_object(session, name, &object_), status::ok);
        ob_insert_instance_ref(session, object_, &object_);
    }
    ~shared_object() { ob_clear_instance_ref(session_, &object_); }
    OB_OBJECT_REMOTE* get() const { return as_proxy(object_); }

  private:
    COB_THIS* session_;
    OB_OBJECT* object_ = nullptr;
};

}  // namespace

// Takes a second, or as long as OV_STORM_SECONDS says.
TEST(SessionThreads, StormLeavesNoThreadAndNoCell) {
    const char* seconds = std::getenv("OV_STORM_SECONDS");
    script_program program("sessions/storm");
    // Counted before the run exists, so this is the level to which the process has to return once
    // the storm is over.
    std::ptrdiff_t threads = thread_count(), most = 0;
    script_run run(program);
    ASSERT_TRUE(run);
    // The baseline is taken in the cleared state, since the test also ends with `clear`. Otherwise
    // the two cell counts would not be comparable.
    run.call("clear");
    std::size_t before = cells(run.session());
    auto end = steady::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 1);
    int steps = 0;
    // Goes on until both limits are reached: at least 300 steps, however slow, and at least the
    // given time, however fast. The shortest run therefore samples the threads five times, at
    // steps 0, 64, 128, 192 and 256.
    for (; steps < 300 || steady::now() < end; ++steps) {
        ASSERT_EQ(run.call("step"), "");
        serve(run.session());
        if (steps % 64 == 0) most = std::max(most, thread_count() - threads);
    }
    RecordProperty("steps", steps);
    RecordProperty("most_sessions", static_cast<int>(most));
    // Proves that there was a storm at all. With few sessions alive at once, the checks for
    // leftovers below would show little.
    EXPECT_GT(most, 10);
    // These sessions end when nothing refers to them. Posted work may register more, so `clear` is repeated.
    EXPECT_TRUE(comes_true([&] {
        run.call("clear");
        serve(run.session());
        return thread_count() <= threads;
    }));
    serve(run.session());
    EXPECT_EQ(cells(run.session()), before);
}

// Compares the live blocks of the whole heap after repeated calls of `hand_over`, not just the
// value cells.
TEST(SessionThreads, LoopOfCallsLetsGoOfWhatItHasGiven) {
    script_program program("sessions/storm");
    script_run run(program);
    ASSERT_TRUE(run);
    auto blocks = [&] {
        EXPECT_EQ(run.call("hand_over"), "");
        return shr_heap_stats(run.session()->heap).live_blocks;
    };
    const std::size_t first = blocks();
    // On a busy machine the other session may release its objects late, but not in all three rounds.
    bool lets_go = false;
    // The limit grows with the rounds: from 1000 blocks at first, a count below 1500, 2000 or 2500
    // passes in round 1, 2 or 3. A loss of 500 or more blocks in each call fails all of them.
    for (std::size_t rounds = 1; rounds <= 3 && !lets_go; ++rounds) lets_go = blocks() < first + rounds * 500;
    EXPECT_TRUE(lets_go);
}

TEST(SessionThreads, CallsLeaveNoCellOnEitherSide) {
    script_program program("scripts/SessionThreads/calls");
    script_run run(program);
    ASSERT_TRUE(run);
    run.call("test_start");
    shared_object far(run.session(), u"far");
    auto round = [&] {
        for (const char* test :
             {"test_string", "test_blob", "test_decimal", "test_double", "test_datetime", "test_any",
              "test_arrays", "test_structures_are_copied", "test_items_of_fields",
              "test_error_reaches_the_caller", "test_array_replaced_under_its_item"})
            EXPECT_EQ(run.call(test), "") << test;
        // The far side is counted first. Its answer comes after all earlier requests there, and
        // serving this session next handles what they have sent back before its own cells are
        // counted.
        std::size_t there = cells(far.get()->home().get());
        serve(run.session());
        return std::pair(cells(run.session()), there);
    };
    // The first round may create things that stay for good, so its counts are dropped. The second
    // sets the baseline, and the third has to match it on both sides.
    round();
    auto settled = round();
    EXPECT_EQ(round(), settled);
}

TEST(SessionThreads, RunEndsWhileScriptsWait) {
    script_program program("sessions/storm");
    std::ptrdiff_t threads = thread_count();
    // The inner block ends the run while its script is still at work; only then are the threads
    // counted. Inside it, the first registration with the process succeeds and a second one for
    // the same session is refused.
    for (const char* start : {"start_asking", "start_stubborn", "start_storm"}) {
        {
            script_run run(program);
            ASSERT_TRUE(run);
            ASSERT_TRUE(ob_register_session_with_process(run.session()));
            EXPECT_FALSE(ob_register_session_with_process(run.session()));
            EXPECT_EQ(run.call(start), "");
            if (start == std::string_view("start_asking")) {
                // Waits until the request queue is in use, so that the run doesn't end before the
                // asking has begun.
                EXPECT_TRUE(comes_true([&] { return run.session()->request_queue->isBusy(); }));
            }
        }
        EXPECT_TRUE(comes_true([&] { return thread_count() <= threads; })) << start;
    }
}

TEST(Sessions, ProcessEndsBesideAnEndlessScript) {
    script_program program("sessions/endless");
    // Only the start and the end of the output are fixed; whatever the process writes in between
    // is accepted.
    const std::string text = output_of(launcher() + " " + program.library().string());
    EXPECT_TRUE(text.starts_with("job\n10000\n") && text.ends_with("exit code 7\n")) << text;
}

TEST(SessionThreads, ExportsAndConnectionsAreMadeOnce) {
    script_program program("sessions/storm");
    script_run run(program);
    ASSERT_TRUE(run);
    OB_ILOCAL_SESSION *own = ob_get_local_session(run.session()), *made;
    ASSERT_EQ(ob_create_local_session_like(own, &made), status::ok);
    slots::counted<OB_ILOCAL_SESSION> other(made);
    // Making a second session on this thread must leave the first one current.
    EXPECT_EQ(rt_get_current_this(), run.session());

    OB_IREMOTE_SESSION* connections[2];
    OB_IREMOTE_REFERENCE* references[3];
    // Asking twice must give the same pointers. Each request still counts as a reference, which is
    // why both entries are released below.
    for (int i : {0, 1}) {
        ASSERT_EQ(own->connect(made, &connections[i]), status::ok);
        ASSERT_EQ(own->exportObject(run.object(), &references[i]), status::ok);
    }
    EXPECT_EQ(connections[0], connections[1]);
    EXPECT_EQ(references[0], references[1]);
    // Read now, because the references must not be touched after their release.
    std::uint32_t id = references[0]->getId();
    for (int i : {0, 1}) {
        connections[i]->Release();
        // Released on a foreign thread, as another session would do it. Joining at once keeps the
        // releases in order, and the session then serves its queue before the export is looked up.
        std::thread([&] { references[i]->Release(); }).join();
    }
    serve(run.session());
    EXPECT_EQ(own->getExportedReference(id, &references[2]), status::no_exported_object);

    // A session without a thread of its own ends on the thread that closes it.
    other->close();
    EXPECT_EQ(other->getObThis(), nullptr);
    EXPECT_EQ(rt_get_current_this(), run.session());
    // The function of this request can stay empty, because a closed session refuses the request
    // and doesn't run it.
    EXPECT_EQ(other->addRequest(make_request(request_kind::remote_async, {}).get()), status::fail);
}

// A proxy may know only an ancestor of its object's class. Then the object's own session looks up the names.
TEST(SessionThreads, ProxyOfAnUnknownClassCallsByName) {
    script_program program("scripts/SessionThreads/calls");
    script_run run(program);
    ASSERT_TRUE(run);
    run.call("test_start");
    COB_THIS* session = run.session();
    // No variable of a script holds the proxy below, so a collection would destroy it.
    session->lifetimes->collection_interval = UINT32_MAX;
    shared_object far(session, u"far");
    OB_IREMOTE_REFERENCE* counted;
    ASSERT_EQ(far.get()->home()->getExportedReference(far.get()->getRemoteObjectId(), &counted), status::ok);
    OB_OBJECT* proxy;
    // A second proxy for the same remote object, but under a class name of its own and with
    // `nonvisualobject` as ancestor. What is called through `proxy` can therefore be checked by
    // reading the field through `far`.
    ASSERT_EQ(
        OB_OBJECT_REMOTE::create(session->local_session, far.get()->getRemoteSession(), counted->getId(),
                                 shr_strdup(u"elsewhere"), shr_strdup(u"nonvisualobject"), 1, &proxy),
        status::ok);
    value_record amount{4, value_word::inline32, type_long}, result;
    EXPECT_EQ(proxy->invokeDynamic(nullptr, 1, u"poked", 1, &amount, &result), status::ok);
    EXPECT_EQ(proxy->invokeDynamic(nullptr, 0, u"add", 1, &amount, &result), status::ok);
    auto count = [&] {
        return ob_get_long_field(session, far.get(), ob_get_first_user_field(session, far.get()));
    };
    // With an amount of 4, the field stands at 8 after `poked` and `add`. The posted `add` below
    // brings it to 12, and the direct call by slot to 16.
    EXPECT_EQ(count(), 8);
    EXPECT_EQ(proxy->invokeDynamic(nullptr, 0, u"classname", 0, nullptr, &result), status::ok);
    EXPECT_EQ(std::u16string_view(result.pointer<char16_t>()), u"worker");
    // The class name belongs to `result`, so it is freed only after the comparison.
    ot_free_out_node(session, &result);

    // A posted call can't change a variable of its caller: by name it gets the value, by slot it is refused.
    value_record reference{0, value_flag::reference_packet, type_long};
    reference.set_pointer(ot_build_simple_refpak(session, &amount, no_index));
    EXPECT_EQ(proxy->invokeDynamicAsync(nullptr, 0, u"add", 1, &reference), status::ok);
    EXPECT_LT(far.get()->invokeStaticAsync(nullptr, 0, 1, &reference), 0);
    // Must hold before the next line, which reads the error number through this pointer. The
    // exception is then cleared so that it doesn't disturb the calls that follow.
    ASSERT_TRUE(session->pending_exception);
    EXPECT_EQ(
        ob_get_long_field(session, session->pending_exception, system_type::runtimeerror::field::number), 73);
    engine::set_pending_exception(session, nullptr);
    rtReferenceArgFree(session, &reference);
    // A posted call returns before it has run, so the new value has to be waited for, unlike after
    // the calls above.
    EXPECT_TRUE(comes_true([&] { return count() == 12; }));
    const rt_call_target target{0, far.get(), target_object, 0};
    std::uint16_t slot;
    ASSERT_TRUE(rtRoutineSearch(session, &target, u"add", &amount, 1, 0, &slot));
    EXPECT_EQ(rtRoutineExec(session, &target, &amount, 1, slot, 0, 0), routine_ran);
    EXPECT_EQ(count(), 16);
    EXPECT_EQ(proxy->destroy(1, 1), status::ok);
}

TEST(SessionThreads, MarshalerRefusesWhatIsNotDescribed) {
    script_program program("sessions/storm");
    script_run run(program);
    ASSERT_TRUE(run);
    OB_ILOCAL_SESSION* own = ob_get_local_session(run.session());
    void* answer;
    ASSERT_EQ(own->QueryInterface(IID_OB_IMARSHALING_FACTORY, &answer), status::ok);
    // `QueryInterface` has already counted a reference for the caller; `adopt` takes that one over
    // instead of adding another.
    auto factory =
        slots::counted<OB_IMARSHALING_FACTORY>::adopt(static_cast<OB_IMARSHALING_FACTORY*>(answer));
    // Setting a field takes exactly one value: one is written, two are refused. The other kinds
    // listed are refused whatever their field and count.
    const struct {
        std::uint32_t kind;
        std::uint16_t field, count;
        ob_status written;
    } cases[] = {{request_set_field, 1, 1, status::ok},        {request_set_field, 1, 2, status::fail},
                 {request_get_field, 1, 1, status::fail},      {request_get_field, no_index, 0, status::fail},
                 {request_destroy, no_index, 0, status::fail}, {9, no_index, 0, status::fail}};
    for (const auto& each : cases) {
        OB_IMARSHALING* marshaler;
        ASSERT_EQ(factory->createMarshaler(own, &marshaler), status::ok);
        // There are always two values, so that even the largest count in the table stays within
        // the array.
        value_record values[2] = {{1, value_word::inline32, type_long}, {2, value_word::inline32, type_long}};
        EXPECT_EQ(marshaler->setRequestKind(each.kind), status::ok);
        EXPECT_EQ(marshaler->setPropertyId(each.field), status::ok);
        EXPECT_EQ(marshaler->setArguments(each.count, values), status::ok);
        std::uint16_t field;
        // The setters accept every case, and only writing judges the combination. After a refusal
        // the property can't be read back either, and reading a reply fails even after the request
        // that was written.
        EXPECT_EQ(marshaler->writeRequest(), each.written) << each.kind;
        EXPECT_EQ(marshaler->getPropertyId(&field), each.written);
        EXPECT_EQ(marshaler->readReply(status::ok, nullptr), status::fail);
        marshaler->Release();
    }
}
