#include "frames.h"

#include "engine/engine.h"
#include "library.h"
#include "objmgr/calls.h"
#include "objmgr/objects.h"

namespace extension {

namespace {

void hold_at(COB_THIS* session, OB_OBJECT*& place, OB_OBJECT* object) {
    place = object;
    ob_insert_inst_ref_dbg(session, object, &place, "extension", __LINE__);
}

// Takes each element out of its list first: its end may run scripts, which add new elements.
template <typename List, typename End>
void end_each(List& list, End end) {
    while (!list.empty()) {
        List ended;
        ended.splice(ended.end(), list, list.begin());
        end(ended.front());
    }
}

}  // namespace

void references::clear() {
    while (!kept_.empty()) {
        auto last = kept_.extract(kept_.begin());
        ob_clear_instance_ref(session_, &last.mapped().object);
    }
}

void references::add(OB_OBJECT* object) {
    if (!object) return;
    reference& kept = kept_[object];
    if (!kept.object) {
        kept.count = 0;
        hold_at(session_, kept.object, object);
    }
    ++kept.count;
}

void references::remove(OB_OBJECT* object) {
    auto found = kept_.find(object);
    if (found == kept_.end() || --found->second.count) return;
    auto removed = kept_.extract(found);
    ob_clear_instance_ref(session_, &removed.mapped().object);
}

void owned_value::clear() {
    if (!record.bits) return;
    ot_free_out_node(session_, &record);
    record.bits = 0;
}

void owned_value::mark() {
    if (record.bits) ob_mark_value_references(session_, &record);
}

void frame::clear() {
    end_each(objects_, [this](OB_OBJECT*& each) { ob_clear_instance_ref(session_, &each); });
    end_each(values_, [this](value_record& each) { ot_free_out_node(session_, &each); });
    shown_.clear();
}

void frame::hold(OB_OBJECT* object) { hold_at(session_, objects_.emplace_back(), object); }

void frame::mark() {
    for (value_record& each : values_) ob_mark_value_references(session_, &each);
}

void native_call::push_frame() {
    frames_.emplace_back(session_);
    ++session_->nesting_depth;
}

void native_call::end_innermost() {
    if (!frames_.empty()) {
        std::list<frame> ended;
        ended.splice(ended.end(), frames_, std::prev(frames_.end()));
    } else if (std::exchange(has_outermost_, false)) {
        outermost_.clear();
    }
}

void native_call::pop_frame() {
    end_innermost();
    if (session_->nesting_depth > 0) objmgr::leave_level(session_);
}

void native_call::renew_frame() {
    if (frame* renewed = innermost())
        renewed->clear();
    else
        has_outermost_ = true;
}

void native_call::clear() {
    while (innermost()) end_innermost();
    has_outermost_ = true;
    local.clear();
}

// Also marks the groups that a running method needs, even if no script needs them any more.
void native_call::mark() {
    if (group) ob_mark_group_referenced(session_, group);
    if (ended_as) ob_mark_group_referenced(session_, ended_as->group);
    if (result) result->mark();
    outermost_.mark();
    for (frame& each : frames_) each.mark();
}

}  // namespace extension
