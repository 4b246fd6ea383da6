// The objects whose fields are being made, innermost first, with the groups that were current before.
#pragma once

#include "objmgr/lifetimes.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"

struct ob_creation {
    OB_OBJECT_LOCAL* object;
    ob_group* caller_group;
    std::uint16_t caller_group_id;
    ob_creation* outer;
};

// A value of COB_THIS::gc_running besides 0 and 1: objects that are made in this phase are not swept.
inline constexpr std::uint32_t collection_sweeps = 2;

namespace objmgr {

// Lists the object as being made, and makes the group of its class current.
class creation_scope {
  public:
    creation_scope(COB_THIS* session, OB_OBJECT_LOCAL* object) : session_(session) {
        ob_group* caller = session->current_group;
        creation_ = {object, caller, caller ? caller->id : no_index, session->lifetimes->creations};
        session->lifetimes->creations = &creation_;
        session->current_group = object->runtime_class->group;
    }
    ~creation_scope() {
        session_->lifetimes->creations = creation_.outer;
        // The caller's group may have been loaded anew, so it is found by its number.
        bool in_table = creation_.caller_group_id != no_index;
        session_->current_group =
            in_table ? find_group(session_, creation_.caller_group_id) : creation_.caller_group;
    }
    creation_scope(const creation_scope&) = delete;
    creation_scope& operator=(const creation_scope&) = delete;

  private:
    COB_THIS* session_;
    ob_creation creation_;
};

}  // namespace objmgr
