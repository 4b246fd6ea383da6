// The native part of an object, such as the document of a JSON parser.
//
//     OV_EXPORT std::uint32_t fnJsonParser_CreateObject(COB_THIS* session, std::uint32_t) {
//         return sysfunc::give_new_part<document>(session, self::interface);
//     }
//
// A private field of the object holds the part's number, never an address: objects of autoinstantiated
// classes are copied with their fields, and not every object's destructor runs. The session's thread owns the
// parts and ends those that are left with the session. A copy gets an empty part of its own when it is first
// asked.
#pragma once

#include <memory>
#include <unordered_map>

#include "objmgr/attachments.h"
#include "objmgr/objects.h"
#include "sysfunc/arguments.h"

namespace sysfunc {

// All parts of one kind in a session.
template <typename Part>
class native_parts {
  public:
    Part& make(COB_THIS* session, OB_OBJECT* owner, std::uint32_t field) {
        end(session, owner, field);
        ob_set_longptr_field(session, owner, field, ++last_);
        entry& made = all_[last_] = {owner, std::make_unique<Part>()};
        return *made.part;
    }
    // Returns null when the object has no part, or no longer.
    Part* find(COB_THIS* session, OB_OBJECT* owner, std::uint32_t field) {
        const std::int64_t number = ob_get_longptr_field(session, owner, field);
        if (!number) return nullptr;
        const auto found = all_.find(number);
        const bool is_own = found != all_.end() && found->second.owner == owner;
        return is_own ? found->second.part.get() : &make(session, owner, field);
    }
    void end(COB_THIS* session, OB_OBJECT* owner, std::uint32_t field) {
        const auto found = all_.find(ob_get_longptr_field(session, owner, field));
        ob_set_longptr_field(session, owner, field, 0);
        if (found != all_.end() && found->second.owner == owner) all_.erase(found);
    }

  private:
    struct entry {
        OB_OBJECT* owner;
        std::unique_ptr<Part> part;
    };
    std::unordered_map<std::int64_t, entry> all_;
    std::int64_t last_ = 0;
};

template <typename Part>
native_parts<Part>& parts_of(COB_THIS* session) {
    return session->attached->get<native_parts<Part>>();
}
// Returns null without an object.
template <typename Part>
Part* part_of(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    return object ? parts_of<Part>(session).find(session, object, field) : nullptr;
}

// The bodies of the events "create" and "destroy" of an object with a native part.
template <typename Part>
std::uint32_t give_new_part(COB_THIS* session, std::uint32_t field) {
    OB_OBJECT* const object = session->current_object;
    if (!object) return give_ulong(session, 0);
    parts_of<Part>(session).make(session, object, field);
    return give_ulong(session, 1);
}
template <typename Part>
std::uint32_t end_part(COB_THIS* session, std::uint32_t field) {
    if (OB_OBJECT* const object = session->current_object)
        parts_of<Part>(session).end(session, object, field);
    ot_no_return_val(session);
    return 1;
}

}  // namespace sysfunc
