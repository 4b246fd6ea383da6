/*
 * Checks how a native call keeps objects and values alive, by references counted in `call.local`
 * and by nested frames that release what they hold or own. The number of objects left in the
 * session shows after each step whether something was released too early or too late.
 */
#include "../../runtime/extension/frames.h"
#include "values/arrays.h"

#include "testobjects.h"

namespace {

class ExtensionFrames : public testing::Test {
  protected:
    object_session session;
    extension::native_call call{session};
};

TEST_F(ExtensionFrames, ReferencesAreCounted) {
    OB_OBJECT* object = session.make();
    call.local.add(object);
    call.local.add(object);
    call.local.remove(object);
    // Two adds and one remove leave one reference, which must be enough to survive the collection.
    ob_run_garbage_collection(session, 1);
    EXPECT_EQ(session.objects(), 1u);
    call.local.remove(object);
    EXPECT_EQ(session.objects(), 0u);
    // The object is already gone, so this remove must do nothing.
    call.local.remove(object);

    // Another object may lie at the address of a destroyed one.
    object = session.make();
    call.local.add(object);
    // Destroyed while still counted in `local`. That old count must not pass to the next object.
    ob_destroy_obinst(session, object);
    OB_OBJECT* next = session.make();
    call.local.add(next);
    call.local.remove(next);
    EXPECT_EQ(session.objects(), 0u);
}

TEST_F(ExtensionFrames, OwnWhatIsMadeInThem) {
    // Held by the outer frame, so it survives the first pop and goes with `renew_frame`.
    call.innermost()->hold(session.make());
    std::int32_t depth = session->nesting_depth;
    call.push_frame();
    EXPECT_EQ(session->nesting_depth, depth + 1);
    call.innermost()->hold(session.make());

    // Only this array refers to its object, and the frame owns the array.
    ob_array* array = ot_array_create_unbounded(session, class_handle(session.group->id, session.node), 0);
    ot_assign_lvalue_obinst(session, array_item(array, 0), session.make(), 0);
    value_record* kept =
        call.innermost()->own({reinterpret_cast<std::uint64_t>(array), value_word::array, session.node});
    EXPECT_EQ(kept->pointer<ob_array>(), array);
    EXPECT_EQ(session.objects(), 3u);

    call.pop_frame();
    EXPECT_EQ(session->nesting_depth, depth);
    EXPECT_EQ(session.objects(), 1u);
    call.renew_frame();
    EXPECT_EQ(session.objects(), 0u);
    // Renewing empties the frame but leaves one in place.
    ASSERT_TRUE(call.innermost());
    call.pop_frame();
    // One pop more than there are frames.
    call.pop_frame();
    EXPECT_FALSE(call.innermost());
}

TEST_F(ExtensionFrames, EndWithTheCall) {
    {
        extension::native_call inner(session);
        inner.local.add(session.make());
        inner.innermost()->hold(session.make());
        inner.innermost()->own({reinterpret_cast<std::uint64_t>(ob_dup_string(session, u"text")),
                                value_word::heap, type_string});
        EXPECT_EQ(session.objects(), 2u);
    }
    EXPECT_EQ(session.objects(), 0u);
}

}  // namespace
