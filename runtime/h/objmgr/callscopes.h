// Scopes for calls that native code makes.
#pragma once

#include "objmgr/calls.h"

namespace objmgr {

// Keeps an object alive while its routine runs. An object that lost its last holder meanwhile is destroyed at
// the end; one that had no holder before is not.
class object_in_use {
  public:
    object_in_use(COB_THIS* session, OB_OBJECT* object) : session_(session), object_(object) {
        if (!object) return;
        was_held_ = !object->is_unused();
        ob_add_reference_entry(object, &object_, 0);
    }
    ~object_in_use() {
        OB_OBJECT* object = object_;
        if (!object) return;
        ob_remove_reference_entry(object, &object_);
        if (was_held_ && object->is_unused()) destroy_unused(session_, object);
    }
    object_in_use(const object_in_use&) = delete;
    object_in_use& operator=(const object_in_use&) = delete;
    // Returns false when the object has been destroyed.
    bool exists() const { return object_; }
    operator OB_OBJECT*() const { return object_; }

  private:
    COB_THIS* session_;
    OB_OBJECT* object_;
    bool was_held_ = false;
};

// Does what run_routine does, for a call that native code starts. Only traces tell the two apart.
ob_status run_from_outside(COB_THIS* session, const ob_called_routine& routine, OB_OBJECT* object,
                           std::uint32_t count);

// Moves the last call's result into the record, which must happen before the next call. The record owns it,
// except for an object, which the session still owns.
void take_result(COB_THIS* session, value_record* result);

// Keeps the arguments of a call on the stack while it lives. With null `arguments` they are there already.
class call_arguments {
  public:
    call_arguments(COB_THIS* session, value_record* arguments, std::uint32_t count, std::uint16_t group_id)
        : session_(session), count_(count) {
        is_there_ = arguments ? push_arguments(session, arguments, count, group_id)
                              : session->expr_stack_top - session->expr_stack_base >= std::ptrdiff_t{count};
        is_given_ = arguments && is_there_;
        is_outermost_ = session->rtinst_top == session->rtinst_stack;
    }
    ~call_arguments() {
        // An error outside all calls makes its exception in an outermost call, which empties the stack.
        if (is_given_ && session_->expr_stack_top - session_->expr_stack_base >= std::ptrdiff_t{count_})
            cut_stack(session_, session_->expr_stack_top - count_);
        else if (is_outermost_ && session_->nesting_depth == 0)
            cut_stack(session_, session_->expr_stack_base);
    }
    call_arguments(const call_arguments&) = delete;
    call_arguments& operator=(const call_arguments&) = delete;
    explicit operator bool() const { return is_there_; }

  private:
    COB_THIS* session_;
    std::uint32_t count_;
    bool is_there_, is_given_, is_outermost_;
};

}  // namespace objmgr
