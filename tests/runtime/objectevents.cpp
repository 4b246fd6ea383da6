// Constructor and destructor events in an application that was compiled to machine code.
#include "objmgr/lifetimes.h"
#include "testobjects.h"
#include "values/arrays.h"

namespace {

using native_event = std::uint32_t (*)(COB_THIS* session, std::uint32_t argument_count);

// Has the numbers of the objects whose events have run, and what each event does.
struct event_log {
    std::vector<std::uint64_t> numbers;
    std::function<std::uint32_t(OB_OBJECT_LOCAL*)> act = [](OB_OBJECT_LOCAL*) { return 1; };
};
event_log* current_log;

std::uint32_t log_event(COB_THIS* session, std::uint32_t) {
    auto* object = static_cast<OB_OBJECT_LOCAL*>(session->current_object);
    current_log->numbers.push_back(object->fields[field_number].bits);
    return current_log->act(object);
}

class ObjectEvents : public testing::Test {
  protected:
    ObjectEvents() {
        current_log = &log;
        session->native_code_app = 1;
        OB_RUNTIME_CLASS* runtime_class = ob_get_runtime_class(session, session.group, session.node);
        runtime_class->record->ext->vtable_count = 2;
        runtime_class->functions = functions;
        session.warm_up();
        log.numbers.clear();
    }
    void on_create() { functions[0] = reinterpret_cast<void*>(native_event{log_event}); }
    void on_destroy() { functions[1] = reinterpret_cast<void*>(native_event{log_event}); }
    OB_OBJECT_LOCAL* make(std::uint64_t number) {
        OB_OBJECT_LOCAL* made = session.make();
        made->fields[field_number].bits = number;
        return made;
    }
    void expect_balance() {
        EXPECT_EQ(session->rtinst_top, session->rtinst_stack);
        EXPECT_EQ(session->current_object, nullptr);
        EXPECT_EQ(session->nesting_depth, 0);
        EXPECT_EQ(session->lifetimes->creation_depth, 0u);
        EXPECT_EQ(session->lifetimes->creations, nullptr);
        EXPECT_EQ(session->current_group, caller_group);
        EXPECT_EQ(session.left_over(), 0u);
    }

    object_session session;
    event_log log;
    void* functions[2] = {};
    ob_group* caller_group = session->current_group;
};

// Destructors run depth first: those of a field's object and all objects below it, then the next field.
TEST_F(ObjectEvents, ComeInTheOrderOfTheFields) {
    on_destroy();
    OB_OBJECT_LOCAL* objects[7];
    for (unsigned i = 0; i < 7; ++i) objects[i] = make(i);
    for (unsigned i = 0; i < 3; ++i) {
        session.link(objects[i], objects[2 * i + 1]);
        value_record& second = objects[i]->fields[field_any];
        second = {0, value_word::heap | value_flag::null, session.node};
        ot_assign_lvalue_obinst(session, &second, objects[2 * i + 2], 0);
    }
    { object_variable root(session, objects[0]); }
    EXPECT_EQ(log.numbers, (std::vector<std::uint64_t>{0, 1, 3, 4, 2, 5, 6}));
    expect_balance();
}

TEST_F(ObjectEvents, MayLetOtherObjectsGo) {
    on_destroy();
    OB_OBJECT* other = make(50);
    ob_insert_instance_ref(session, other, &other);
    object_variable root(session, make(1));
    session.link(root.get(), make(2));
    log.act = [&](OB_OBJECT_LOCAL* object) {
        if (object->fields[field_number].bits == 2) {
            ob_clear_instance_ref(session, &other);
            EXPECT_EQ(log.numbers.back(), 50u);
        }
        return 1;
    };
    root.reset();
    EXPECT_EQ(log.numbers, (std::vector<std::uint64_t>{1, 2, 50}));
    expect_balance();
}

TEST_F(ObjectEvents, MayEndTheObjectWhoseFieldChanges) {
    on_destroy();
    object_variable root(session, make(1));
    session.link(root.get(), make(2));
    log.act = [&](OB_OBJECT_LOCAL* object) {
        if (object->fields[field_number].bits == 2) ob_destroy_obinst(session, root.get());
        return 1;
    };
    EXPECT_EQ(ob_set_ptr_field(session, root.get(), field_next, nullptr), status::ok);
    EXPECT_EQ(log.numbers, (std::vector<std::uint64_t>{2, 1}));
    EXPECT_EQ(root.get(), nullptr);
    expect_balance();
}

// An object whose destructor is due stays when another destructor stores a reference to it.
TEST_F(ObjectEvents, MaySaveObjectsThatWait) {
    on_destroy();
    ob_array_bound bounds{1, 2};
    OB_OBJECT_LOCAL* owner = make(1);
    value_record& items = owner->fields[field_any];
    auto* array = ob_narray_create_static(session, session->value_subpool, 2,
                                          class_handle(session.group->id, session.node), 12, 1, &bounds,
                                          value_word::heap, 0, 1, nullptr);
    ASSERT_TRUE(array);
    items = {0, value_word::array, session.node};
    items.set_pointer(array);
    OB_OBJECT_LOCAL* second = make(3);
    for (std::uint32_t i = 0; i < 2; ++i) {
        value_record* item = ot_array_index(session, array, i);
        *item = {0, value_word::heap | value_flag::null, session.node};
        ot_assign_lvalue_obinst(session, item, i ? second : make(2), 0);
    }
    OB_OBJECT* saved = nullptr;
    log.act = [&](OB_OBJECT_LOCAL* object) {
        if (object->fields[field_number].bits == 2) ob_insert_instance_ref(session, saved = second, &saved);
        return 1;
    };
    { object_variable root(session, owner); }
    EXPECT_EQ(log.numbers, (std::vector<std::uint64_t>{1, 2}));
    EXPECT_EQ(session.objects(), 1u);
    ob_clear_instance_ref(session, &saved);
    EXPECT_EQ(log.numbers.back(), 3u);
    expect_balance();
}

TEST_F(ObjectEvents, MayFail) {
    on_create();
    log.act = [](OB_OBJECT_LOCAL*) { return 0; };
    OB_OBJECT* object = session.make();
    EXPECT_EQ(object, nullptr);
    EXPECT_TRUE(session.session.raised(20521));
    expect_balance();

    functions[0] = nullptr;
    on_destroy();
    { object_variable dropped(session, make(1)); }
    EXPECT_EQ(session.objects(), 0u);
    EXPECT_TRUE(session.session.raised(20521));
    expect_balance();

    // The caller that has destroyed the object may still look at it.
    OB_OBJECT_LOCAL* asked = make(2);
    EXPECT_EQ(ob_destroy_obinst(session, asked), 0u);
    EXPECT_TRUE(session.session.raised(20521));
    EXPECT_EQ(session.objects(), 0u);
    value_record value;
    EXPECT_EQ(asked->getField(0, &value), status::fail);
    EXPECT_EQ(ob_destroy_obinst(session, asked), 1u);
    asked->deleteObject(1);
    expect_balance();
}

TEST_F(ObjectEvents, MayDestroyTheirObject) {
    on_create();
    on_destroy();
    log.act = [this](OB_OBJECT_LOCAL* object) {
        bool constructing = log.numbers.size() == 1;
        EXPECT_EQ(object->destroy(0, 0), status::ok);
        EXPECT_EQ(session->current_object, constructing ? nullptr : object);
        return 1;
    };
    EXPECT_EQ(session.make(), nullptr);
    EXPECT_EQ(log.numbers.size(), 2u);
    expect_balance();
}

TEST_F(ObjectEvents, SkipTheDestructorAfterAFailure) {
    on_create();
    on_destroy();
    object_variable error(session);
    log.act = [this](OB_OBJECT_LOCAL* object) {
        session->pending_exception = object;
        return 1;
    };
    OB_OBJECT* object = session.make();
    ASSERT_TRUE(object);
    ob_insert_instance_ref(session, object, &object);
    OB_OBJECT* same = object;
    ob_clear_instance_ref(session, &object);
    EXPECT_EQ(session.objects(), 1u);  // the pending exception keeps it
    session->pending_exception = nullptr;
    same->end_unheld(1);
    EXPECT_EQ(log.numbers.size(), 1u);
    expect_balance();
}

}  // namespace
