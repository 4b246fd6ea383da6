// The types of a group: classes, structures and enumerations that it declares, and references to types of
// other groups. A class id is an index into `type_names`. The name there belongs to a type of this group, or
// leads to one of another group, which ob_class_indirect finds.
#pragma once

#include "objmgr/routinelist.h"

enum type_kind : std::uint16_t {
    kind_class = 0,
    kind_enumeration = 1,
    kind_initialization_text = 2,
    kind_declaration_text = 4,
    kind_inherited = 5
};

struct ob_type_header {
    std::uint16_t flags;
    std::uint16_t class_id;
    std::uint16_t item_count;         // inherited type: class id in the ancestor's group
    std::uint16_t inherited_through;  // inherited type: the ancestor, as this group knows it
    std::uint32_t spare[2];

    static constexpr std::uint16_t in_use = 0x0001;
    static constexpr std::uint16_t prototype_text = 0x0010;
    static constexpr std::uint16_t instvar_text = 0x0020;
    static constexpr std::uint16_t third_text = 0x0040;
    static constexpr std::uint16_t source_text = 0x0080;
    static constexpr std::uint16_t autoinstantiated = 0x0100;

    type_kind kind() const { return static_cast<type_kind>(flags >> 1 & 7); }
    bool is_in_use() const { return flags & in_use; }
    bool is_autoinstantiated() const { return flags & autoinstantiated; }
};
static_assert(sizeof(ob_type_header) == 16);

struct ob_class_ext {
    std::uint16_t ancestor;
    std::uint16_t outer_class;
    std::uint16_t prototype_count;
    std::uint16_t function_count;
    std::uint16_t event_count;
    std::uint16_t declared_event_count;
    std::uint16_t current_event;  // the slot that the development tools showed last
    std::uint16_t current_prototype;
    std::uint16_t vtable_count;
    std::uint16_t function_slots;
    std::uint16_t event_slots;
    std::uint16_t event_table_count;
    std::uint16_t override_count;
    std::uint16_t indattr_count;
    std::uint16_t image_length;
    std::uint16_t first_user_field;
};
static_assert(sizeof(ob_class_ext) == 32);

struct ob_vtable_entry {
    std::uint16_t routine_id;
    std::uint16_t prototype;
    std::uint16_t group_id;
    std::uint16_t class_id;

    bool is_empty() const { return prototype == no_index; }
};
struct ob_event_item {
    std::uint16_t token;
    std::uint16_t slot;
};
struct ob_vtable_override {
    std::uint16_t slot;
    std::uint16_t prototype;
    std::uint16_t class_id;
};
// A function that reads or writes an attribute for scripts (fields.h). `first` is its name in the name pool.
struct ob_indattr_item {
    std::uint32_t first;
    std::uint32_t second;
    std::uint16_t third;
    std::uint16_t fourth;
    std::uint32_t spare;
};
struct ob_enum_item {
    std::uint32_t name_offset;
    std::int16_t value;
    std::uint16_t spare;
};
static_assert(sizeof(ob_vtable_entry) == 8 && sizeof(ob_event_item) == 4 && sizeof(ob_vtable_override) == 6 &&
              sizeof(ob_indattr_item) == 16 && sizeof(ob_enum_item) == 8);

enum routine_kind : std::uint16_t {
    routine_script = 0,
    routine_global_reference = 1,
    routine_external = 2,
    routine_definition = 3,  // describes a system function, never called
    routine_rpc = 4,
    routine_system = 5,
    routine_extension = 6
};
enum member_access : std::uint16_t {
    access_public = 0,
    access_private = 1,
    access_protected = 2,
    access_system = 3
};
enum pass_mode : std::uint16_t { pass_value = 0, pass_reference = 1, pass_variable = 2, pass_readonly = 3 };

struct ob_prototype {
    std::uint32_t name;       // in the name pool; events begin with "+"
    std::uint32_t signature;  // in the prototype pool
    std::uint32_t arguments;  // in the prototype pool; 65535 none
    std::uint32_t alias;      // in the name pool; 65535 none
    std::uint32_t external_name;
    std::uint16_t slot;
    std::uint16_t module_index;
    std::uint16_t routine_id;
    std::uint16_t kind3_value;
    std::uint16_t return_type;
    std::uint16_t shape;
    std::uint16_t token;
    std::uint16_t flags;
    std::uint32_t spare[2];
    std::uint32_t throws;

    static constexpr std::uint16_t returns_array = 0x0001;
    static constexpr std::uint16_t declared = 0x0002;
    // A system function that does nothing but give a value, made of its arguments or of the time.
    static constexpr std::uint16_t computes = 0x0004;
    static constexpr std::uint16_t external_event = 0x0008;

    unsigned argument_count() const { return shape & 0xFF; }
    bool is_event() const { return shape & 0x100; }
    routine_kind kind() const { return static_cast<routine_kind>(shape >> 9 & 7); }
    member_access access() const { return static_cast<member_access>(shape >> 12 & 3); }
    unsigned declaration_kind() const { return shape >> 14; }
    bool is_declared() const { return flags & declared; }
    bool only_computes() const { return flags & computes; }
    unsigned throws_count() const { return flags >> 8; }
};
static_assert(sizeof(ob_prototype) == 48);

struct ob_prototype_argument {
    std::uint32_t name;
    std::uint32_t bounds;
    std::uint16_t type;
    std::uint16_t flags;

    bool is_array() const { return flags & 1; }
    pass_mode mode() const { return static_cast<pass_mode>(flags >> 1 & 3); }
};
static_assert(sizeof(ob_prototype_argument) == 12);

struct ob_prototype_slot {
    ob_prototype* prototype;
    void* entry_point;  // resolved on the first call; of an external function its ob_bound_entry
};

class OB_RUNTIME_CLASS;

struct ob_class_entry {
    char16_t* source;
    std::uint32_t source_length;
    ob_type_header* header;
    ob_class_ext* ext;  // only classes have it
    ob_looksym fields;
    ob_prototype* prototypes;
    ob_prototype_slot* prototype_slots;
    ob_looksym prototype_names;
    ob_routlist* routines;
    ob_vtable_entry* vtable;
    ob_event_item* event_table;
    ob_vtable_override* vtable_overrides;
    ob_indattr_item* indattr_funcs;
    value_record* instance_image;
    char16_t* instvar_text;
    std::uint32_t instvar_text_length;
    char16_t* prototype_text;
    std::uint32_t prototype_text_length;
    char16_t* third_text;
    std::uint32_t third_text_length;
    std::uint32_t field_base;  // number of inherited fields; 0xFFFFFFFF until counted
    struct {
        std::uint16_t key;
        std::uint32_t value;
    } proto_cache[3];
    ob_enum_item* enum_items;
    std::atomic<OB_RUNTIME_CLASS*> runtime_class;
    // The slots of the virtual table by name, made for the first call by name.
    std::atomic<struct ob_pool_index*> slot_names;
};

// A record, its header and its class extension never move; the table of their addresses does.
struct ob_type_descript {
    ob_class_entry** records;
    std::uint32_t capacity;
    std::uint32_t grow_by;
    std::uint32_t used;

    // A loop over the descriptors visits all records, also those that are added meanwhile.
    struct place {
        const ob_type_descript& types;
        std::uint32_t index = 0;
        ob_class_entry* operator*() const { return types.records[index]; }
        void operator++() { ++index; }
        bool operator==(std::default_sentinel_t) const { return index >= types.used; }
    };
    place begin() const { return {*this}; }
    std::default_sentinel_t end() const { return {}; }
};

// No class has more ancestors: a longer chain is a cycle through several groups.
inline constexpr std::uint32_t deepest_ancestry = 0x4000;

struct ob_typedef {
    ob_looksym type_names;
    ob_looksym enum_item_names;
    ob_conpool* name_pool;
    ob_type_descript* descriptors;
    ob_conpool* prototype_pool;
};

ob_typedef* ob_init_typedef(COB_THIS* session, std::uint32_t type_count, std::uint32_t item_count,
                            shr_subpool subpool);
std::uint32_t ob_add_type_descript(COB_THIS* session, ob_group* group, std::uint16_t kind,
                                   ob_class_id class_id);
void ob_del_type_descript(COB_THIS* session, ob_typedef* types, std::uint32_t slot);

OV_EXPORT ob_class_id ob_type_declare(COB_THIS* session, ob_group* group, const char16_t* name,
                                      std::uint16_t kind_bits, std::uint16_t kind, ob_class_id ancestor,
                                      ob_class_id outer, std::uint32_t autoinstantiate, std::uint32_t* error);
struct ob_class_declaration {
    const char16_t* name;
    std::uint16_t kind_bits;
    std::uint16_t kind;
    ob_class_id ancestor = no_class;
    ob_class_id outer = no_class;
    std::uint32_t autoinstantiate = 0;
};
// Declares a class as ob_type_declare does, but without a virtual table.
ob_class_id ob_type_declare_class(COB_THIS* session, ob_group* group, const ob_class_declaration& declared,
                                  std::uint32_t* error);
OV_EXPORT ob_class_id ob_inherited_type_declare(COB_THIS* session, ob_group* group, const char16_t* name,
                                                std::uint16_t kind_bits, ob_class_id class_in_ancestor,
                                                ob_class_id ancestor, std::uint32_t* error);
ob_class_id ob_indirect_type_declare(COB_THIS* session, ob_group* group, const char16_t* name,
                                     ob_index global_symbol, std::uint32_t* error);

// `group` becomes the group that holds the class.
OV_EXPORT ob_class_entry* ob_get_class_entry(COB_THIS* session, ob_group** group, ob_class_id class_id);
OV_EXPORT ob_class_id ob_type_reference(COB_THIS* session, ob_group* group, const char16_t* name);
ob_class_id ob_type_reference_in_ancestry(COB_THIS* session, ob_group** group, ob_class_id class_id,
                                          const char16_t* name);
ob_flag ob_is_class_indirect(COB_THIS* session, ob_group* group, ob_class_id class_id);
OV_EXPORT ob_class_id ob_get_nested_class(COB_THIS* session, ob_group* group, ob_class_id class_id);
OV_EXPORT ob_routine* ob_fetch_routine(ob_class_entry* record, std::uint16_t routine_id,
                                       std::uint32_t* inherited);
OV_EXPORT std::uint64_t ob_get_func_vtable_entry(OB_OBJECT* object, std::uint32_t index);
namespace objmgr {
// Makes a descriptor in the group's sub-pool, with which it is freed. It is not entered in the record.
OB_RUNTIME_CLASS* new_runtime_class(COB_THIS* session, ob_group* group, ob_class_entry* record);
}  // namespace objmgr
OV_EXPORT OB_RUNTIME_CLASS* ob_get_runtime_class(COB_THIS* session, ob_group* group, ob_class_id class_id);
struct ob_group_type {
    const char16_t* name;
    std::uint16_t group_id;
    std::uint16_t class_id;
};
ob_group_type* ob_list_group_types(COB_THIS* session, ob_group* group, std::uint32_t* count);

ob_flag ob_type_rename(COB_THIS* session, ob_group* group, ob_class_id class_id, const char16_t* new_name);
void ob_type_delete(COB_THIS* session, ob_group* group, ob_class_id class_id);
OV_EXPORT void ob_set_class_source(COB_THIS* session, ob_group* group, ob_class_id class_id, char16_t* text,
                                   std::uint32_t length);
OV_EXPORT char16_t* ob_get_class_source(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                        std::uint32_t* length);
OV_EXPORT void ob_type_decl_process(COB_THIS* session, ob_group* group, ob_class_id class_id);
OV_EXPORT void ob_type_init_process(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                    std::uint32_t reset);
// Sorts items by name. Their first word is a name offset.
void ob_sort_names(COB_THIS* session, const ob_conpool* names, void* items, std::uint32_t item_size,
                   std::uint32_t count);

ob_typedef* ob_typedef_read(COB_THIS* session, std::uint32_t grow_by, ob_group* group, shr_subpool subpool);
std::uint32_t ob_typedef_write(COB_THIS* session, ob_group* group);
ob_flag ob_class_body_read(COB_THIS* session, ob_group* group, ob_class_entry* record, shr_subpool subpool);
std::uint32_t ob_class_body_write(COB_THIS* session, ob_group* group, ob_class_entry* record);
ob_flag ob_enum_items_read(COB_THIS* session, ob_class_entry* record, shr_subpool subpool);
std::uint32_t ob_build_typedef_tables(COB_THIS* session, ob_group* group);
std::uint32_t ob_resolve_inherited_type(COB_THIS* session, ob_group* group, ob_class_entry* record);
