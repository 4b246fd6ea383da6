// What an entry has from others, each as one number. Those that are stored stay as they are: what is new gets
// a record of its own.
//
// The digest of a class takes in what has a number: the functions and events in the order of their slots, and
// the fields, as the ancestors below the system classes declare them.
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
// Those of the class itself that have a number.
std::size_t count_fields(const class_place& place);

inline constexpr std::size_t all_fields = SIZE_MAX;
// With the first slots and fields alone.
std::uint64_t digest_of(COB_THIS* session, const ancestry& ancestry, std::uint32_t slots,
                        std::size_t fields = all_fields);
// Parts may have no members of their own, so it counts which kind of control they are.
std::uint64_t digest_of_type(const ancestry& type, std::uint64_t members);
// Code knows items by their values. Those from this one on have come later.
std::uint64_t digest_of_items(const class_place& enumeration, std::int32_t end);

// What these leave out: which system class a class descends from, whether variables hold its objects
// themselves, and the places of its decimals, or items of an enumeration with numbers of their own. All as
// far as the first fields or items go.
std::uint64_t digest_of_kind(COB_THIS* session, const class_place& place, std::size_t fields = all_fields);
// Arguments and result of a global function, or the type of a global variable. 0 when there is none.
std::uint64_t digest_of_symbol(COB_THIS* session, const ob_glbsym_entry& found, const char16_t* name);

}  // namespace objmgr
