// Properties: pairs of texts that a compiled group carries on its classes, and on their fields, routines and
// arguments. They lie in a library entry of their own beside the group and are read when first asked for;
// then all sessions share them with the group. Lists keep their order, and names may stand in them more than
// once.
#pragma once

#include <memory>

#include "interopstring.h"
#include "objmgr/group.h"

class OV_INTERFACE OB_PROPERTY_LIST final {
  public:
    struct item {  // offsets in the pool
        std::uint32_t name;
        std::uint32_t value;
    };

    explicit OB_PROPERTY_LIST(ob_conpool* texts) : pool(texts) {}
    virtual ob_status addProperty(const char16_t* name, const char16_t* value);
    // The value of the first property of that name, with regard to case; null when there is none.
    const char16_t* find(const char16_t* name) const;

    ob_conpool* pool;
    std::vector<item> items;
};

// The properties of a class, field, routine or argument, with its id.
template <typename Id>
struct ob_property_entry {
    ob_property_entry(Id of, ob_conpool* pool) : id(of), properties(pool) {}

    Id id;
    OB_PROPERTY_LIST properties;
};
template <typename Entry>
using ob_property_entries = std::vector<std::unique_ptr<Entry>>;

using ob_field_properties = ob_property_entry<std::uint32_t>;
using ob_argument_properties = ob_property_entry<std::uint32_t>;
struct ob_routine_properties : ob_property_entry<std::uint16_t> {  // the id is its slot in the virtual table
    using ob_property_entry::ob_property_entry;
    ob_property_entries<ob_argument_properties> arguments;
};
struct ob_class_properties : ob_property_entry<std::uint16_t> {
    using ob_property_entry::ob_property_entry;
    ob_property_entries<ob_routine_properties> routines;
    ob_property_entries<ob_field_properties> fields;
};
struct ob_group_properties {
    ob_group* group;
    ob_conpool* pool;  // in the group's sub-pool
    ob_property_entries<ob_class_properties> classes;
};

// Values lie in the group's properties; null when anything on the way is missing.
OV_EXPORT const char16_t* ob_get_class_property(COB_THIS* session, ob_class_hndl handle,
                                                const char16_t* name);
OV_EXPORT const char16_t* ob_get_field_property(COB_THIS* session, ob_class_hndl handle, std::uint32_t field,
                                                const char16_t* name);
OV_EXPORT const char16_t* ob_get_routine_property(COB_THIS* session, ob_class_hndl handle,
                                                  std::uint16_t routine, const char16_t* name);
OV_EXPORT const char16_t* ob_get_routine_arg_property(COB_THIS* session, ob_class_hndl handle,
                                                      std::uint16_t routine, std::uint32_t argument,
                                                      const char16_t* name);

// Takes one property after the other. The texts are the caller's.
class OV_INTERFACE OB_PROPERTY_SINK : public OVIUnknown {
  public:
    virtual ob_status reserved() = 0;
    virtual ob_status addProperty(OVIString* name, OVIString* value) = 0;

  protected:
    ~OB_PROPERTY_SINK() = default;
};
// Pass all properties to the sink, those of the ancestors first.
OV_EXPORT ob_status ob_get_class_property_set(COB_THIS* session, ob_class_hndl handle,
                                              OB_PROPERTY_SINK* sink);
OV_EXPORT ob_status ob_get_field_property_set(COB_THIS* session, ob_class_hndl handle, std::uint32_t field,
                                              OB_PROPERTY_SINK* sink);
OV_EXPORT ob_status ob_get_routine_property_set(COB_THIS* session, ob_class_hndl handle,
                                                std::uint16_t routine, OB_PROPERTY_SINK* sink);
OV_EXPORT ob_status ob_get_routine_arg_property_set(COB_THIS* session, ob_class_hndl handle,
                                                    std::uint16_t routine, std::uint32_t argument,
                                                    OB_PROPERTY_SINK* sink);

// Return the properties, which are made when missing. Return null when the group's stored properties can't be
// read, or when memory runs out.
OV_EXPORT ob_class_properties* ob_create_class_properties(COB_THIS* session, ob_group* group,
                                                          ob_class_id class_id);
OV_EXPORT ob_field_properties* ob_create_field_properties(COB_THIS* session, ob_group* group,
                                                          ob_class_id class_id, std::uint32_t field);
OV_EXPORT ob_routine_properties* ob_create_routine_properties(COB_THIS* session, ob_group* group,
                                                              ob_class_id class_id, std::uint16_t routine);
OV_EXPORT ob_argument_properties* ob_create_routine_arg_properties(COB_THIS* session, ob_group* group,
                                                                   ob_class_id class_id,
                                                                   std::uint16_t routine,
                                                                   std::uint32_t argument);

ob_class_properties* ob_find_class_property_entry(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                  std::uint32_t create);
ob_field_properties* ob_find_field_property_set(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                std::uint32_t field, std::uint32_t create);
ob_routine_properties* ob_find_routine_property_set(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                    std::uint16_t routine, std::uint32_t create);
ob_argument_properties* ob_find_routine_arg_property_set(COB_THIS* session, ob_group* group,
                                                         ob_class_id class_id, std::uint16_t routine,
                                                         std::uint32_t argument, std::uint32_t create);

struct ob_property_iterator {
    const OB_PROPERTY_LIST* list;
    std::uint32_t next;
};
struct ob_property_pair {
    const char16_t* name;
    const char16_t* value;
};
// Both texts are null at the end.
ob_status ob_property_iter_next(ob_property_iterator* iterator, ob_property_pair* pair);

namespace objmgr {
// The group's own properties, read when they are first asked for; null when it has none.
ob_group_properties* load_group_properties(COB_THIS* session, ob_group* group);
// Reads the properties from the open entry, where ob_write_group_properties writes them. Null for damage.
ob_group_properties* read_group_properties(COB_THIS* session, ob_group* group);
}  // namespace objmgr
ob_status ob_write_group_properties(ob_group_properties* properties, COB_THIS* session);
