// What a session knows of objects that are being made, destroyed, used again or collected.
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

// Ended objects of one class, which are used again (objmgr/objects/spareobjects.h).
struct ob_spare_objects {
    const OB_RUNTIME_CLASS* its_class;  // null until an object of it has been made
    OB_OBJECT_LOCAL* model;             // has the initial values; null when none are kept
    OB_OBJECT_LOCAL* last;              // chained by next_ending
    std::uint32_t count;
    bool is_copied_by_fields;  // fields can be copied one by one: the target never lies within the source
};

struct ob_lifetimes {
    ob_creation* creations;  // the innermost
    std::uint32_t creation_depth;
    std::uint32_t checks_locked_menus;
    std::uint32_t menus_are_locked;        // checks_locked_menus as it was when the outermost creation began
    std::uint32_t initialising_variables;  // how many groups are just getting their variables
    ob_ending_objects* ending_objects;

    OB_OBJECT_WITH_FIELDS* marked_objects;
    std::uint32_t is_marking;
    std::uint32_t collection_interval;  // in milliseconds
    std::uint32_t last_collection;      // by win::recent_tick_count
    std::uint32_t collect_always;       // for tests: a collection before each object that is made
    // When one group has this many objects, a long script has probably left cycles of objects behind. Then
    // is_crowded is set, and collect_rings is called at the next point where a new object is made and all
    // values of the running scripts can be seen.
    std::uint32_t crowd;
    std::uint32_t is_crowded;

    struct ob_waiting_array* waiting_arrays;  // the last one (objmgr/calls/sharedoperands.cpp)

    OVSession* reflection;  // for definitions of classes; null until one is asked for

    ob_spare_objects spares[64];
};

namespace objmgr {

// Destroys objects that only refer to each other, in the middle of a script, if no script can notice it.
void collect_rings(COB_THIS* session);

}  // namespace objmgr
