// Objects of a session that are being made, that wait for their end or to be used again, and that a
// collection looks at.
#pragma once

#include <cstdint>

struct COB_THIS;
struct ob_array;
struct ob_creation;
struct ob_ending_objects;
class OB_OBJECT;
class OB_OBJECT_LOCAL;
class OB_OBJECT_WITH_FIELDS;
class OB_RUNTIME_CLASS;
class OVSession;

// Of one class (objmgr/objects/spareobjects.h).
struct ob_spare_objects {
    const OB_RUNTIME_CLASS* its_class;  // null as long as none has been made
    OB_OBJECT_LOCAL* model;             // as new ones begin; null when none are kept
    OB_OBJECT_LOCAL* last;              // chained by next_ending
    std::uint32_t count;
    bool is_copied_by_fields;  // one that gets the values of another one never lies in that
};

struct ob_lifetimes {
    ob_creation* creations;  // the innermost
    std::uint32_t creation_depth;
    std::uint32_t checks_locked_menus;
    std::uint32_t menus_are_locked;        // as the outermost creation found it
    std::uint32_t initialising_variables;  // of groups, one in the middle of another
    ob_ending_objects* ending_objects;
    OB_OBJECT* released_instance;
    ob_array* last_array;

    OB_OBJECT_WITH_FIELDS* marked_objects;
    std::uint32_t is_marking;
    std::uint32_t collection_interval;  // in milliseconds
    std::uint32_t last_collection;      // by win::recent_tick_count
    std::uint32_t collect_always;       // for tests: before each object that is made
    // So many objects of one group make it likely that a long script leaves rings behind. Then is_crowded is
    // set, and collect_rings is called when the next one is made at a place where scripts can be seen whole.
    std::uint32_t crowd;
    std::uint32_t is_crowded;

    struct ob_waiting_array* waiting_arrays;  // the last one (objmgr/calls/sharedoperands.cpp)

    OVSession* reflection;  // answers for definitions; null until one is asked for

    ob_spare_objects spares[64];
};

namespace objmgr {

// Ends the objects that only each other lead to, in the middle of a script, when no script can notice.
void collect_rings(COB_THIS* session);

}  // namespace objmgr
