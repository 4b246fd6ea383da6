// Properties of classes, fields, routines and arguments in memory, and how they are found.
#include "objmgr/properties.h"

#include <algorithm>

#include "objmgr/slots.h"
#include "types/classplace.h"

using namespace objmgr;

namespace {

// Searches from the front, since entries stand in the order they were added and not by id. Returns
// null if there is none.
template <typename Entry, typename Id>
Entry* find_entry(const ob_property_entries<Entry>& entries, Id id) {
    auto found =
        std::find_if(entries.begin(), entries.end(), [id](const auto& entry) { return entry->id == id; });
    return found == entries.end() ? nullptr : found->get();
}

// Entries are held by unique_ptr, so a pointer returned here stays valid when the list grows
// later. A new entry goes to the end and gets the pool for its texts.
template <typename Entry, typename Id>
Entry* find_or_make(ob_property_entries<Entry>& entries, Id id, ob_conpool* pool, std::uint32_t create) {
    Entry* found = find_entry(entries, id);
    return found || !create ? found : entries.emplace_back(std::make_unique<Entry>(id, pool)).get();
}

// Only a group that is known to have no properties gets a new list, or unreadable stored ones would be lost.
ob_group_properties* make_properties(COB_THIS* session, ob_group* group) {
    if (group->properties != no_property_list) return nullptr;
    // If no pool can be made, the group keeps no_property_list, and a later call can try again.
    ob_conpool* pool = ob_init_conpool(session, 10, group->subpool);
    if (!pool) return nullptr;
    return group->properties = new ob_group_properties{group, pool, {}};
}

// Finds the properties of a class, in the group that declares it.
ob_class_properties* find_class(COB_THIS* session, ob_class_hndl handle) {
    class_place place = place_of(session, handle);
    // Anything but 1 from resolve counts as not found, so the getters return null for a class that
    // can't be resolved.
    if (!place.group || resolve(session, place) != 1) return nullptr;
    return ob_find_class_property_entry(session, place.group, place.id, 0);
}

// Each returns a function that finds one of the lists in a class's properties, or null.
auto own_list() {
    // The list is a member of the entry, so unlike the finders below this one has no null result.
    return [](ob_class_properties& entry) -> const OB_PROPERTY_LIST* { return &entry.properties; };
}
auto field_list(std::uint32_t field) {
    // The id is captured by value, because the function runs after field_list has returned. The
    // same holds for the two finders below.
    return [field](ob_class_properties& entry) -> const OB_PROPERTY_LIST* {
        auto* found = find_entry(entry.fields, field);
        return found ? &found->properties : nullptr;
    };
}
auto routine_list(std::uint16_t routine) {
    return [routine](ob_class_properties& entry) -> const OB_PROPERTY_LIST* {
        auto* found = find_entry(entry.routines, routine);
        return found ? &found->properties : nullptr;
    };
}
auto argument_list(std::uint16_t routine, std::uint32_t argument) {
    return [routine, argument](ob_class_properties& entry) -> const OB_PROPERTY_LIST* {
        auto* within = find_entry(entry.routines, routine);
        // Arguments hang below their routine, so a routine without an entry gives null before its
        // arguments are searched.
        auto* found = within ? find_entry(within->arguments, argument) : nullptr;
        return found ? &found->properties : nullptr;
    };
}

// Looks in the class itself and not in its ancestors, unlike hand_over_all. The result points into
// the group's constant pool, so it must not be freed by the caller or used after the pool is gone.
template <typename Way>
const char16_t* find_value(COB_THIS* session, ob_class_hndl handle, const char16_t* name, Way way) {
    ob_class_properties* entry = find_class(session, handle);
    const OB_PROPERTY_LIST* list = entry ? way(*entry) : nullptr;
    return list ? list->find(name) : nullptr;
}

// Null when memory runs out.
slots::counted<OVIString> string_object(const char16_t* text) {
    OVIString* made;
    // made has no value until the call succeeds, so it is read only after the check; adopt then
    // takes over the reference.
    if (CreateOVIString(text, &made) < 0) return {};
    return slots::counted<OVIString>::adopt(made);
}

// Passes the pairs on in list order and stops at the first failure. Pairs sent before that stay
// with the sink. Both string objects are released at the end of each pass, so a sink that keeps
// one must take its own reference.
ob_status hand_over(const OB_PROPERTY_LIST& list, OB_PROPERTY_SINK* sink) {
    ob_property_iterator iterator{&list, 0};
    ob_property_pair pair;
    while (ob_property_iter_next(&iterator, &pair) == status::ok) {
        const auto name = string_object(pair.name), value = string_object(pair.value);
        // The sink gets no half pair: if either string couldn't be made, the call fails before
        // addProperty.
        if (!name || !value) return status::fail;
        if (ob_status result = sink->addProperty(name.get(), value.get()); result < 0) return result;
    }
    return status::ok;
}

// Hands over the lists of a class and its ancestors, the farthest ancestor first. With C derived
// from B and B from A, line holds C, B, A and is walked backwards, so the sink gets A, B, C. A
// sink that lets later values replace earlier ones thus ends with those of the class itself.
template <typename Way>
ob_status hand_over_all(COB_THIS* session, ob_class_hndl handle, OB_PROPERTY_SINK* sink, Way way) {
    if (!sink || class_of(handle) == no_class) return status::fail;
    std::vector<class_place> line;
    class_place place = place_of(session, handle);
    // A class that can't be found or resolved yields no pairs but still ok; a missing sink or a
    // handle without a class fails above.
    if (!place.group || resolve(session, place) != 1) return status::ok;
    // The limit ends the walk even if the chain of ancestors runs in a circle.
    for (; place && line.size() < deepest_ancestry; place = ancestor_of(session, place))
        line.push_back(place);
    for (auto each = line.rbegin(); each != line.rend(); ++each) {
        ob_class_properties* entry = ob_find_class_property_entry(session, each->group, each->id, 0);
        const OB_PROPERTY_LIST* list = entry ? way(*entry) : nullptr;
        // A class without such a list is passed over as ok, so gaps in the line don't end the
        // walk.
        if (ob_status result = list ? hand_over(*list, sink) : status::ok; result < 0) return result;
    }
    return status::ok;
}

}  // namespace

// Appends without looking for an equal name, so a name can occur twice; find then returns the
// earlier value, while the iterator yields both. The texts go into the pool of the list, and need
// a current session.
ob_status OB_PROPERTY_LIST::addProperty(const char16_t* name, const char16_t* value) {
    COB_THIS* session = rt_get_current_this();
    if (!session || !name || !value) return status::fail;
    item added{objmgr::add_text(session, pool, name), objmgr::add_text(session, pool, value)};
    // An item is added only when both texts have an offset, so that readers of the list can look
    // up either without a check.
    if (added.name == no_offset || added.value == no_offset) return status::fail;
    items.push_back(added);
    return status::ok;
}

// Compares whole texts unit by unit, so case matters. The name must not be null, as a string_view
// is made from it.
const char16_t* OB_PROPERTY_LIST::find(const char16_t* name) const {
    std::u16string_view wanted = name;
    for (const item& each : items)
        if (pool->text(each.name) == wanted) return pool->text(each.value);
    return nullptr;
}

// Fail means here that the list is at its end, and the pair is then empty. The iterator holds an
// index and not a pointer, so items may be appended between two calls; with 2 items the calls give
// index 0, index 1, then fail.
ob_status ob_property_iter_next(ob_property_iterator* iterator, ob_property_pair* pair) {
    *pair = {};
    if (iterator->next >= iterator->list->items.size()) return status::fail;
    const OB_PROPERTY_LIST::item& item = iterator->list->items[iterator->next++];
    *pair = {iterator->list->pool->text(item.name), iterator->list->pool->text(item.value)};
    return status::ok;
}

ob_class_properties* ob_find_class_property_entry(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                  std::uint32_t create) {
    if (!group) return nullptr;
    ob_group_properties* properties = objmgr::load_group_properties(session, group);
    // load_group_properties returns null both for a group without properties and for one whose
    // properties couldn't be read; make_properties tells the two apart and refuses the second.
    if (!properties && create) properties = make_properties(session, group);
    return properties ? find_or_make(properties->classes, class_id, properties->pool, create) : nullptr;
}

ob_field_properties* ob_find_field_property_set(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                std::uint32_t field, std::uint32_t create) {
    // With create set, a missing class entry is made on the way to the field. The field shares the
    // class's pool, because a group stores one pool for all its names and values.
    ob_class_properties* entry = ob_find_class_property_entry(session, group, class_id, create);
    return entry ? find_or_make(entry->fields, field, entry->properties.pool, create) : nullptr;
}

ob_routine_properties* ob_find_routine_property_set(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                    std::uint16_t routine, std::uint32_t create) {
    // The routine's entry takes its pool from the class entry, as a field does.
    ob_class_properties* entry = ob_find_class_property_entry(session, group, class_id, create);
    return entry ? find_or_make(entry->routines, routine, entry->properties.pool, create) : nullptr;
}

ob_argument_properties* ob_find_routine_arg_property_set(COB_THIS* session, ob_group* group,
                                                         ob_class_id class_id, std::uint16_t routine,
                                                         std::uint32_t argument, std::uint32_t create) {
    // Goes from class to routine to argument; create is passed down, so missing levels are made,
    // and without it the first missing one gives null.
    ob_routine_properties* entry = ob_find_routine_property_set(session, group, class_id, routine, create);
    return entry ? find_or_make(entry->arguments, argument, entry->properties.pool, create) : nullptr;
}

ob_class_properties* ob_create_class_properties(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    // Even with create this can be null: without a group, when stored properties can't be read, or
    // when no pool can be made.
    return ob_find_class_property_entry(session, group, class_id, 1);
}
ob_field_properties* ob_create_field_properties(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                std::uint32_t field) {
    return ob_find_field_property_set(session, group, class_id, field, 1);
}
ob_routine_properties* ob_create_routine_properties(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                    std::uint16_t routine) {
    return ob_find_routine_property_set(session, group, class_id, routine, 1);
}
ob_argument_properties* ob_create_routine_arg_properties(COB_THIS* session, ob_group* group,
                                                         ob_class_id class_id, std::uint16_t routine,
                                                         std::uint32_t argument) {
    return ob_find_routine_arg_property_set(session, group, class_id, routine, argument, 1);
}

const char16_t* ob_get_class_property(COB_THIS* session, ob_class_hndl handle, const char16_t* name) {
    // Null stands alike for an unknown class, a class without properties and a name that isn't in
    // its list.
    return find_value(session, handle, name, own_list());
}
const char16_t* ob_get_field_property(COB_THIS* session, ob_class_hndl handle, std::uint32_t field,
                                      const char16_t* name) {
    return find_value(session, handle, name, field_list(field));
}
const char16_t* ob_get_routine_property(COB_THIS* session, ob_class_hndl handle, std::uint16_t routine,
                                        const char16_t* name) {
    return find_value(session, handle, name, routine_list(routine));
}
const char16_t* ob_get_routine_arg_property(COB_THIS* session, ob_class_hndl handle, std::uint16_t routine,
                                            std::uint32_t argument, const char16_t* name) {
    return find_value(session, handle, name, argument_list(routine, argument));
}

ob_status ob_get_class_property_set(COB_THIS* session, ob_class_hndl handle, OB_PROPERTY_SINK* sink) {
    // Takes in the ancestors too, so it can yield pairs for which ob_get_class_property returns
    // null on the same class.
    return hand_over_all(session, handle, sink, own_list());
}
ob_status ob_get_field_property_set(COB_THIS* session, ob_class_hndl handle, std::uint32_t field,
                                    OB_PROPERTY_SINK* sink) {
    return hand_over_all(session, handle, sink, field_list(field));
}
ob_status ob_get_routine_property_set(COB_THIS* session, ob_class_hndl handle, std::uint16_t routine,
                                      OB_PROPERTY_SINK* sink) {
    return hand_over_all(session, handle, sink, routine_list(routine));
}
ob_status ob_get_routine_arg_property_set(COB_THIS* session, ob_class_hndl handle, std::uint16_t routine,
                                          std::uint32_t argument, OB_PROPERTY_SINK* sink) {
    return hand_over_all(session, handle, sink, argument_list(routine, argument));
}

void ob_free_group_property_list(ob_group_properties* properties) {
    ob_group_properties* own = properties;
    // Clears the group's pointer only if it still points to this list. A list that came second in
    // load_group_properties, or that failed to be read, was never set there, and the pointer of
    // the group must then stay. The exchange overwrites own on a mismatch, hence the copy.
    properties->group->properties.compare_exchange_strong(own, nullptr);
    // Without a session the pool is freed with the group.
    if (COB_THIS* session = rt_get_current_this()) ob_del_conpool(session, properties->pool);
    delete properties;
}
