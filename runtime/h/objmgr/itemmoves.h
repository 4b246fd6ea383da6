// Moves array items as a loop of a script would (objmgr/objects/itemmoves.cpp).
#pragma once

#include "objmgr/arrays.h"
#include "objmgr/objects.h"

namespace values {

// Rounds of a loop, each of which assigns an item to an item; both indexes go up, or both down. The round
// `passed_by`, if any, skips its source item and leaves the target index as it is.
struct item_rounds {
    ob_array* to;
    ob_array* from;
    std::uint32_t first_to, first_from;
    std::uint32_t count;
    bool go_down;
    std::uint32_t passed_by = UINT32_MAX;
};
// Knows which items are also used outside of their array.
class item_watcher {
  public:
    // Whether the item's data may be freed or overwritten.
    virtual bool may_end(const value_record& item) const = 0;

  protected:
    ~item_watcher() = default;
};

// Does the first rounds, as long as they run no script, raise no error and convert nothing. Returns their
// number. `passed_by` must not be set.
std::uint32_t assign_items(COB_THIS* session, const item_watcher& watcher, const item_rounds& rounds);
// Does what assign_items does, for a loop with several such assignments in each round.
std::uint32_t assign_together(COB_THIS* session, const item_watcher& watcher, std::span<item_rounds> all);
// Does all rounds, and then assigns the whole target to the array that the items are from. The target must
// not be needed any more, and the other array must share nothing: the items are moved, not copied. Returns
// false when that is impossible; nothing has happened then.
bool pass_items_through(COB_THIS* session, const item_rounds& rounds);

// Replaces a holder of the object. Adding can't fail, since the old place has become free.
inline void hold_elsewhere(OB_OBJECT& object, const value_record* from, const value_record* to) {
    object.holders.remove(from);
    (void)object.holders.add(to, false);
}

}  // namespace values
