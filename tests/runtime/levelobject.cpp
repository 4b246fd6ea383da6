/*
 * Links native objects to script objects through QuillonLevelObject and follows the link from both
 * ends. It is made on the first request, moves when another native object is bound, and is dropped
 * when either end is destroyed. The one test keeps a single session and script object through most
 * of its steps, so each step starts from the binding the last one left.
 */
#include "reflect/levelobject.h"

#include "classbuilder.h"
#include "objmgr/objects.h"
#include "objmgr/slots.h"

namespace {

constexpr char classes_with_addresses[] =
    "class kernobject 16508\n"
    "  event create() void\n"
    "  event destroy() void\n"
    "class tracefile 16600 < kernobject\n"
    "  field address longptr\n";

class level_object final : public QuillonLevelObject {
  public:
    const char16_t* scriptClassName() override { return u"TraceFile"; }
    void* destroy(std::uint32_t flags) override { return slots::destroy(this, flags); }
    std::uint32_t AddRef() override { return ++count; }

    std::uint32_t count = 0;
};

TEST(LevelObjects, AndTheirScriptObjectsForgetEachOther) {
    class_program program(classes_with_addresses);
    COB_THIS* session = program.session();
    auto* first = slots::make<level_object>();
    OB_OBJECT* object = QuillonLevelObject::getInstanceForReturn(first, session);
    ASSERT_TRUE(object);
    EXPECT_EQ(QuillonLevelObject::getInstanceForReturn(first, session), object);
    // Two requests took one reference, because the second found the existing script object.
    EXPECT_EQ(first->count, 1u);
    EXPECT_EQ(QuillonLevelObject::fromInstance(session, object), first);

    // A second native object is bound to the script object, in place of the first one.
    value_record holder{0, value_word::heap, 16600};
    holder.set_pointer(object);
    // The reference in the holder keeps the script object alive after both native objects are
    // gone; it is the count of 1 checked below.
    ob_insert_instance_ref(session, object, &holder);
    auto* second = slots::make<level_object>();
    QuillonLevelObject::bindInstance(session, object, second);
    EXPECT_EQ(QuillonLevelObject::fromInstance(session, object), second);
    EXPECT_EQ(second->getScriptObject(session), object);
    // The first object is no longer bound, so its end must not cut the link to the second.
    first->destroy(slots::free_memory);
    EXPECT_EQ(QuillonLevelObject::fromInstance(session, object), second);
    second->destroy(slots::free_memory);
    EXPECT_EQ(QuillonLevelObject::fromInstance(session, object), nullptr);
    EXPECT_EQ(ob_object_reference_count(session, object), 1u);

    // A native object whose script object was destroyed makes a new one when it is asked.
    auto* third = slots::make<level_object>();
    QuillonLevelObject::bindInstance(session, object, third);
    ob_destroy_obinst(session, object);
    EXPECT_NE(third->getScriptObject(session), nullptr);
    third->destroy(slots::free_memory);
}

}  // namespace
