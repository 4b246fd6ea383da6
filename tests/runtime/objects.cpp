#include "testobjects.h"

#include <random>
#include <set>

namespace {

TEST(Holders, AreFoundAmongFewAndMany) {
    ob_holder_list list;
    std::multiset<std::uintptr_t> model;
    std::mt19937 random(1);
    for (unsigned most : {3, 8, 200, 3000, 40, 2}) {
        for (unsigned step = 0; step < 6000; ++step) {
            std::uintptr_t place = (random() % 4000 + 1) * 4;
            auto* address = reinterpret_cast<void*>(place);
            if (model.size() < most && random() % 3) {
                ASSERT_TRUE(list.add(address, place % 8 == 0));
                model.insert(place);
            } else {
                auto found = model.find(place);
                if (found == model.end() && !model.empty()) {
                    found = model.begin();
                    address = reinterpret_cast<void*>(*found);
                }
                ASSERT_EQ(list.remove(address), found != model.end());
                if (found != model.end()) model.erase(found);
            }
        }
        std::multiset<std::uintptr_t> listed;
        std::uint32_t external = 0;
        list.for_each([&](void* place, bool is_external) {
            listed.insert(reinterpret_cast<std::uintptr_t>(place));
            external += is_external;
        });
        EXPECT_EQ(listed, model);
        EXPECT_EQ(list.size(), model.size());
        EXPECT_EQ(list.external_count(), external);
    }
}

TEST(Objects, LiveAsLongAsTheyAreHeld) {
    object_session session;
    session.warm_up();
    {
        object_variable a(session, session.make());
        EXPECT_EQ(session.objects(), 1u);
        session.link(a.get(), session.make());
        EXPECT_EQ(session.objects(), 2u);
        EXPECT_EQ(ob_object_reference_count(session, ob_get_inst_field(session, a.get(), field_next)), 1u);
        EXPECT_EQ(ob_get_long_field(session, a.get(), field_number), 7);
        EXPECT_EQ(a->destroy(0, 0), status::ok);
        EXPECT_EQ(a.get(), nullptr);
    }
    EXPECT_EQ(session.objects(), 0u);
    EXPECT_EQ(session.left_over(), 0u);
}

// Walks a list while only the variable refers to it: each step frees the object that it leaves.
TEST(Objects, AreWalkedWhileTheWayBehindGoes) {
    constexpr unsigned count = 100000;
    object_session session;
    session.warm_up();
    value_record walker{0, value_word::heap | value_flag::null, session.node};
    for (unsigned i = 0; i < count; ++i) {
        OB_OBJECT_LOCAL* made = session.make();
        session.link(made, walker.pointer<OB_OBJECT>());
        made->fields[field_number].bits = i;
        ot_assign_lvalue_obinst(session, &walker, made, 0);
    }
    EXPECT_EQ(session.objects(), count);
    for (unsigned i = count; i > count / 2; --i) {
        auto* current = walker.pointer<OB_OBJECT_LOCAL>();
        ASSERT_EQ(current->fields[field_number].bits, i - 1);
        OB_OBJECT* next = session.next(current).pointer<OB_OBJECT>();
        ot_assign_lvalue_obinst(session, &walker, next, next == nullptr);
        ASSERT_EQ(session.objects(), i - 1);
    }
    // Frees the other half of the list at once.
    ot_free_out_node(session, &walker);
    EXPECT_EQ(session.objects(), 0u);
    EXPECT_EQ(session.left_over(), 0u);
}

TEST(Objects, KeepHoldersWhenTheyAreReplaced) {
    object_session session;
    OB_OBJECT* first[20];
    OB_OBJECT_LOCAL* old = session.make();
    OB_OBJECT_LOCAL* target = session.make();
    for (OB_OBJECT*& place : first) ob_insert_instance_ref(session, place = old, &place);
    first[3] = target;
    old->transferReferences(target);
    EXPECT_EQ(old->holder_count(), 0u);
    EXPECT_EQ(target->holder_count(), 20u);
    for (OB_OBJECT* place : first) EXPECT_EQ(place, target);

    OB_OBJECT* moved = target;
    ob_update_back_reference(session, target, &first[0], &moved);
    EXPECT_FALSE(ob_remove_reference_entry(target, &first[0]));
    for (OB_OBJECT*& place : first)
        if (&place != first) ob_clear_instance_ref_no_del(session, &place);
    EXPECT_EQ(session.objects(), 2u);
    ob_clear_instance_ref(session, &moved);
    EXPECT_EQ(moved, nullptr);
    EXPECT_EQ(session.objects(), 1u);
}

// Whichever allocation fails, nothing is lost or freed twice.
TEST(Objects, SurviveWantOfMemory) {
    std::uint64_t left = 0;
    for (std::uint64_t nth = 1; left == 0; ++nth) {
        object_session session;
        shr_fail_allocation(nth);
        OB_OBJECT* places[20] = {};
        if (OB_OBJECT_LOCAL* shared = session.make()) {
            for (OB_OBJECT*& place : places) ob_insert_instance_ref(session, place = shared, &place);
            if (OB_OBJECT_LOCAL* other = session.make()) session.link(shared, other);
            object_variable copy(session, ob_copy_rtinst(session, shared));
            ob_set_curr_rtinst_and_return(session, shared);
            ob_unset_curr_rtinst_and_return(session);
        }
        left = shr_fail_allocation(0);
        // An object whose holder could not be recorded for lack of memory stays.
        OB_OBJECT* shared = places[0];
        for (OB_OBJECT*& place : places) ob_clear_instance_ref(session, &place);
        for (OB_OBJECT* place : places) EXPECT_EQ(place, nullptr) << nth;
        EXPECT_TRUE(session.objects() == 0 || shared->on_stack.frames) << nth;
        if (session.objects()) shared->end_unheld(0);
        EXPECT_EQ(session.objects(), 0u) << nth;
    }
}

}  // namespace
