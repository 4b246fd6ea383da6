// What an entry has from others, each as some numbers. Those that are stored stay as they are: what is new
// gets a number of its own.
//
// Those of a class take in what has a number: the functions and events in the order of their slots, and the
// fields, as the ancestors below the system classes declare them.
#pragma once

#include "types/routineplace.h"

namespace objmgr {

inline bool is_of_system(const class_place& place) { return is_system_class(place.id); }
inline bool has_tables(const class_place& place) { return place.record() && place.record()->ext; }
inline bool is_enumeration(const class_place& place) {
    return place.record() && place.record()->header->kind() == kind_enumeration;
}

// A class and its ancestors below the system classes.
struct ancestry {
    ancestry(COB_THIS* session, const class_place& place);
    std::size_t field_count() const;

    std::vector<class_place> line;
    std::uint32_t first_slot;
    ob_class_id system_class;
};
// The nearest one of another entry; none when that is a system class.
class_place foreign_ancestor(COB_THIS* session, const class_place& place);
// Those of the class itself that have a number.
std::size_t count_fields(const class_place& place);

struct digests {
    // 0 when there is nothing. Of a global function its arguments and result, of a variable its type.
    std::uint64_t members = 0;
    // Of a class: which kind it is of, its system class, whether variables hold its objects themselves, and
    // the places of its decimals; or all items of an enumeration, also those with numbers of their own.
    std::uint64_t kind = 0;
    // Of arrays; never 0.
    std::uint32_t bounds = 0;
};

inline constexpr std::size_t all_fields = SIZE_MAX;
// With the first slots and fields alone.
digests digests_of(COB_THIS* session, const ancestry& ancestry, std::uint32_t slots,
                   std::size_t fields = all_fields);
// Of the first items: others have come later.
digests digests_of_items(const class_place& enumeration, std::uint16_t count);
digests digests_of_symbol(COB_THIS* session, const ob_glbsym_entry& found, const char16_t* name);
// Parts may have no members of their own, so it counts which kind of control they are.
std::uint64_t digest_of_type(const ancestry& type, std::uint64_t members);

}  // namespace objmgr
