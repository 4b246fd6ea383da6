// Items of arrays that a loop moves (objmgr/objects/itemmoves.cpp).
#pragma once

#include "objmgr/arrays.h"
#include "objmgr/objects.h"

namespace values {

// Rounds of a loop that each assign an item to an item, further up every time or further down. One round may
// pass an item by; the target stays where it is then.
struct item_rounds {
    ob_array* to;
    ob_array* from;
    std::uint32_t first_to, first_from;
    std::uint32_t count;
    bool go_down;
    std::uint32_t passed_by = UINT32_MAX;
};
// Knows who else looks at the items.
class item_watcher {
  public:
    // Whether what the item holds may go, or be written to.
    virtual bool may_end(const value_record& item) const = 0;

  protected:
    ~item_watcher() = default;
};

// Does the first of them, as long as that runs no script, raises no error and converts nothing. Gives their
// number. No round passes an item by.
std::uint32_t assign_items(COB_THIS* session, const item_watcher& watcher, const item_rounds& rounds);
// The same where each round has several such assignments.
std::uint32_t assign_together(COB_THIS* session, const item_watcher& watcher, std::span<item_rounds> all);
// Does all rounds, and then the assignment of the whole target to the array that the items are from. The
// target is not needed any more, and the other array shares nothing, so the items move and are not copied.
// False when that can't be: nothing has happened then.
bool pass_items_through(COB_THIS* session, const item_rounds& rounds);

// The object lies there instead. There is room for the new place, since the old one goes.
inline void hold_elsewhere(OB_OBJECT& object, const value_record* from, const value_record* to) {
    object.holders.remove(from);
    (void)object.holders.add(to, false);
}

}  // namespace values
