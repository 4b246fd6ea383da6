// A session with a group in which tests declare classes.
#pragma once

#include <gtest/gtest.h>

#include "liveblocks.h"
#include "objmgr/calls.h"
#include "objmgr/lifetimes.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "testvalues.h"
#include "values/assign.h"
#include "values/convert.h"

// The fields of these classes: an object reference, a number, a text, a value of any type.
enum test_field : std::uint32_t { field_next, field_number, field_text, field_any, test_field_count };

// A test makes objects of the class node, links them by their fields, ends them, and then checks
// objects() for instances still alive and left_over() for memory still in use. The conversion to
// COB_THIS* lets the fixture itself be passed to runtime functions.
class object_session {
  public:
    object_session() {
        session->runtime_flag = 1;
        session->development_env = 0;
        // Collections run only when a test asks for one.
        session->lifetimes->collection_interval = UINT32_MAX;
        group = make_group(u"w_main.win", lock_kept);
        node = declare(group, u"node");
        // Taken last, so that whatever the set-up above made does not count as left over.
        before_ = live();
    }
    ~object_session() { session->lifetimes->collect_always = 0; }

    operator COB_THIS*() const { return session; }
    COB_THIS* operator->() const { return session.operator->(); }

    // The group gets only the name part of the entry, while the loader is told the whole entry.
    // Any status from ok upwards passes.
    ob_group* make_group(const char16_t* entry, std::uint32_t lock_state = lock_none) {
        std::u16string name(objmgr::name_part(entry));
        ob_group* made = ob_create_group_structure(session, name.c_str());
        EXPECT_GE(session->group_loader->registerGroup(session, made, {u"test", entry, lock_state}),
                  status::ok);
        return made;
    }

    // Success is judged by the id, since error is not looked at. Every class gets the same four
    // fields, so the test_field indexes fit objects of any class declared here.
    ob_class_id declare(ob_group* in, const char16_t* name, ob_class_id ancestor = no_class,
                        ob_class_id outer = no_class, bool autoinstantiated = false) {
        std::uint32_t error = 0;
        ob_class_id made = ob_type_declare_class(
            session, in, {name, 2, kind_class, ancestor, outer, autoinstantiated}, &error);
        EXPECT_NE(made, no_class);
        // The order must be that of test_field. The first field has the new class itself as its
        // type, so that objects of one class can form chains and rings. Number starts as 7; text
        // and any start without a value.
        const value_record fields[test_field_count] = {
            {0, 0x0D01, made},
            {7, value_word::inline32, type_long},
            {0, value_word::heap, type_string},
            {0, value_word::inline16 | value_flag::null, type_any}};
        set_image(in, made, fields, test_field_count);
        return made;
    }
    // The lookup gets the address of the parameter and may change it, so the image is allocated in
    // the subpool of the group that it names after the call. The count is stored in 16 bits and
    // must fit.
    void set_image(ob_group* in, ob_class_id class_id, const value_record* fields, std::uint32_t count) {
        ob_class_entry* record = ob_get_class_entry(session, &in, class_id);
        record->instance_image = static_cast<value_record*>(
            shr_heap_alloc(objmgr::group_heap(), count * sizeof(value_record), in->subpool));
        std::copy(fields, fields + count, record->instance_image);
        record->ext->image_length = static_cast<std::uint16_t>(count);
    }

    // Makes an object that nothing refers to.
    OB_OBJECT_LOCAL* make() { return make(node); }
    // A negative status gives nullptr, and a positive one still gives the object. The fixture's
    // own group is passed, so class_id must be an id that is valid there.
    OB_OBJECT_LOCAL* make(ob_class_id class_id, OB_OBJECT* parent = nullptr) {
        OB_OBJECT* object;
        const ob_status made = OB_OBJECT_LOCAL::create(session, group, class_id, parent, &object);
        return made < 0 ? nullptr : static_cast<OB_OBJECT_LOCAL*>(object);
    }
    value_record& next(OB_OBJECT_LOCAL* object) { return object->fields[field_next]; }
    // Goes through the runtime's assignment instead of writing the field directly. The last
    // argument says that the new value is null, so link(a, nullptr) cuts the link.
    void link(OB_OBJECT_LOCAL* from, OB_OBJECT* to) {
        ot_assign_lvalue_obinst(session, &next(from), to, to == nullptr);
    }

    // Spares are freed first, so that the count is read only once they are gone.
    std::uint32_t objects() const {
        objmgr::free_spares(session);
        return session->group_table[group->id].live_instances;
    }
    std::size_t live() const { return live_blocks(session); }
    // Counts the blocks that were made since the start, or since warm_up().
    std::size_t left_over() const { return live() - before_; }
    // Makes what a session makes only once and keeps, so that left_over() doesn't count it.
    void warm_up() {
        // Nothing refers to this object, so it is ended by hand at once.
        make()->end_unheld(1);
        // The two calls are a pair: the second undoes what the first one set.
        ob_set_curr_rtinst_and_return(session, nullptr);
        ob_unset_curr_rtinst_and_return(session);
        std::uint16_t group_id;
        ob_global_reference(session, u"nobody", &group_id);
        // The error is raised only for what raising it makes. It has to be taken at once, or it
        // would still be pending when the test begins.
        rt_error(session, 20503);
        session.take_error();
        // Must come last, because everything made above becomes part of the new starting count.
        before_ = live();
    }

    test_values session;
    ob_group* group;
    ob_class_id node;

  private:
    // Subtracted from an unsigned count: if fewer blocks are alive than at the start, left_over()
    // yields a huge number and not a negative one, so a comparison with 0 fails in both
    // directions.
    std::size_t before_;
};

// A variable of native code that holds an object.
class object_variable {
  public:
    // Registers the address of the member object_, not just the object. The variable must
    // therefore stay where it is, which is why copying is deleted. Without an object nothing is
    // registered.
    explicit object_variable(COB_THIS* session, OB_OBJECT* object = nullptr)
        : session_(session), object_(object) {
        if (object_) ob_insert_instance_ref(session_, object_, &object_);
    }
    ~object_variable() { reset(); }
    object_variable(const object_variable&) = delete;
    object_variable& operator=(const object_variable&) = delete;
    // The destructor calls this again after a test has done so, and also when no object was ever
    // held, so clearing has to accept an empty variable.
    void reset() { ob_clear_instance_ref(session_, &object_); }
    OB_OBJECT_LOCAL* get() const { return static_cast<OB_OBJECT_LOCAL*>(object_); }
    OB_OBJECT_LOCAL* operator->() const { return get(); }

  private:
    // Not owned. The session must outlive the variable, since the destructor still uses it.
    COB_THIS* session_;
    OB_OBJECT* object_;
};
