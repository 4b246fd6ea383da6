#include "frames.h"

#include "calls.h"
#include "engine.h"
#include "objects.h"

namespace extension {

namespace {

void hold_at(COB_THIS* session, OB_OBJECT*& place, OB_OBJECT* object) {
    place = object;
    ob_insert_inst_ref_dbg(session, object, &place, "extension", __LINE__);
}

}  // namespace

// The end of an object may run scripts, so each list is left whole before.
references::~references() {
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

frame::~frame() {
    for (OB_OBJECT*& each : objects_) ob_clear_instance_ref(session_, &each);
    for (value_record& each : values_) ot_free_out_node(session_, &each);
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
    std::list<frame> ended;
    if (!frames_.empty()) ended.splice(ended.end(), frames_, std::prev(frames_.end()));
}

void native_call::pop_frame() {
    end_innermost();
    if (session_->nesting_depth > 0) objmgr::leave_level(session_);
}

void native_call::renew_frame() {
    end_innermost();
    frames_.emplace_back(session_);
}

void native_call::mark() {
    for (frame& each : frames_) each.mark();
}

}  // namespace extension
