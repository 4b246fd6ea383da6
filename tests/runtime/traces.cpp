// Traces that end too early, since they are full or damaged.
#include "../../runtime/tracing/writer.h"
#include "../folders.h"
#include "damagedtrace.h"

namespace {

class Traces : public testing::Test {
  protected:
    // Records two nested calls, a statement and a text.
    void record() {
        // Both routines are entered and never left, while the statement has its exit. The trace
        // thus ends with two open calls.
        ob_enable_event_trace(session, 201);
        ob_begin_trace(session, u"section");
        tell_activity(session, activity::routine, moment::entry, 0x40210000u, 20u, 1u);
        tell_activity(session, activity::routine, moment::entry, 0x40210000u, 21u, 2u);
        tell_activity(session, activity::sql, moment::entry, 16u);
        tell_activity(session, activity::user, moment::point, 5u, u"text");
        tell_activity(session, activity::sql, moment::exit, 16u);
    }
    std::string written() const { return read_file(folder.path() / "trace"); }

    traced_session session;
    temporary_folder folder;
    // Built from the folder, which must be declared before it.
    const std::u16string path = (folder.path() / "trace").u16string();
};

TEST_F(Traces, AreReadAsFarAsTheyAreSound) {
    ASSERT_EQ(ob_open_trace(session, path.c_str(), 2), 1u);
    record();
    ASSERT_EQ(ob_close_trace(session), 1u);
    const std::string whole = written();
    const std::uint32_t count = use_trace(session, whole);
    EXPECT_EQ(count, 7u);
    // Every shorter prefix, the empty one included, must be readable without yielding more than
    // the whole trace.
    for (std::size_t size = 0; size < whole.size(); ++size)
        EXPECT_LE(use_trace(session, std::string_view(whole).substr(0, size)), count);
    // Flips the lowest, a middle and the highest bit of each byte in turn. No result is expected,
    // only that reading comes to an end.
    for (std::size_t i = 0; i < whole.size(); ++i)
        for (const int bit : {0, 3, 7}) {
            std::string damaged = whole;
            damaged[i] = static_cast<char>(damaged[i] ^ 1 << bit);
            use_trace(session, damaged);
        }
}

TEST_F(Traces, AreCompletedWhenTheyAreFull) {
    ASSERT_EQ(ob_open_trace(session, path.c_str(), 1), 1u);
    // Set after opening, as the trace does not exist before. So little room is used up after a few
    // events.
    tracing::trace_of(session)->room = 400;
    record();
    std::uint32_t answer = 1;
    // Stops at the first answer other than 1; the limit of 100 keeps the loop from running on if
    // the trace never fills.
    for (int i = 0; i < 100 && answer == 1; ++i)
        answer = _ob_trace_event(session, activity::user, moment::point, 1u, u"more");
    EXPECT_EQ(answer, 7u);
    // Once full, the session tells no activities at all.
    EXPECT_EQ(session->told_activities, 0u);
    // Closing a full trace answers 8, where a complete one gives 1, but the file can still be
    // opened below.
    EXPECT_EQ(ob_close_trace(session), 8u);
    tracing::trace_reader trace;
    ASSERT_EQ(trace.open(path), 1u);
    int open = 0;
    // Adds 1 for each entry and takes 1 away for each exit. The two routines that record() leaves
    // open must have got their exits when the trace filled up, or the sum would be 2.
    while (const tracing::told_activity* each = trace.next())
        open += each->when == moment::entry ? 1 : each->when == moment::exit ? -1 : 0;
    EXPECT_EQ(open, 0);
}

}  // namespace
