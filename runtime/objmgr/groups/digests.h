// Digests of what an entry uses from others. Stored digests stay as they are, or existing libraries no longer
// load: what is new gets a digest of its own.
//
// The digest of a class covers its functions and events in the order of their slots, and its numbered fields,
// with those of its ancestors below the system classes.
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
// Returns the nearest ancestor that another entry declares; no_place when that is a system class.
class_place foreign_ancestor(COB_THIS* session, const class_place& place);
// Counts the numbered fields that the class itself declares.
std::size_t count_fields(const class_place& place);

struct digests {
    // Members of a class or enumeration; arguments and result of a function; type of a variable; 0 for none.
    std::uint64_t members = 0;
    // Of a class: its kind, its system class, whether variables hold its objects themselves, and the decimal
    // places of its fields. Of an enumeration: all items, also those with explicit values.
    std::uint64_t kind = 0;
    // The bounds of arrays; 0 only before the digests are computed.
    std::uint32_t bounds = 0;
};

inline constexpr std::size_t all_fields = SIZE_MAX;
// Returns the digests of a class as if it had only its first slots and fields.
digests digests_of(COB_THIS* session, const ancestry& ancestry, std::uint32_t slots,
                   std::size_t fields = all_fields);
// Returns the digests of an enumeration's first items, since a later version may have more.
digests digests_of_items(const class_place& enumeration, std::uint16_t count);
digests digests_of_symbol(COB_THIS* session, const ob_glbsym_entry& found, const char16_t* name);
// Returns the digest of a part or structure: its members and, as it may have none, its system class.
std::uint64_t digest_of_type(const ancestry& type, std::uint64_t members);

}  // namespace objmgr
