// Object instances.
//
// Whoever stores a pointer to an object registers the place as its holder, so the object can clear that
// pointer when it goes. An object lives while it has holders, and while a call still uses it; then the last
// release destroys it or the next collection does. Operations are called by position: their order never
// changes.
#pragma once

#include "group.h"

struct expr_stack_slot;

class OB_RUNTIME_CLASS {
  public:
    ob_group* group;
    std::uint16_t class_id;
    std::uint16_t depth;
    void** functions;  // of a machine-code application, one for each slot
    OB_RUNTIME_CLASS* ancestor;
    const char16_t* class_name;
    std::uint32_t field_count;
    value_record* instance_image;
    std::int64_t image_time;
    void* extension_class;
    ob_class_entry* record;

    // Runs a routine, by slot or, with slot 65535, by name. The arguments are given or lie on the expression
    // stack.
    ob_status invoke(COB_THIS* session, OB_OBJECT* object, std::uint16_t routine_id, const char16_t* name,
                     std::uint32_t mode, std::uint32_t count, value_record* arguments, std::uint32_t convert,
                     std::uint32_t posting, value_record* result);
    ob_status invokeAsync(COB_THIS* session, OB_OBJECT* object, std::uint16_t routine_id,
                          const char16_t* name, std::uint32_t mode, std::uint32_t count,
                          value_record* arguments, std::uint32_t convert);
};

struct ob_holder {
    void** place;
    bool external;  // a collection can't reach it by itself
};

// The places that point to one object. Short lists are searched, long ones are indexed.
class ob_holder_list {
  public:
    ~ob_holder_list();
    void add(void** place, bool external);
    // False when the place is not registered.
    bool remove(void** place, bool* external);
    bool move(void** from, void** to);
    std::uint32_t size() const { return count_; }
    std::uint32_t external_count() const { return external_; }
    ob_holder* begin() { return entries(); }
    ob_holder* end() { return entries() + count_; }
    void clear();

  private:
    ob_holder* entries() { return more_ ? more_ : first_; }

    ob_holder first_[3] = {};
    ob_holder* more_ = nullptr;
    struct ob_holder_index* index_ = nullptr;
    std::uint32_t count_ = 0;
    std::uint32_t capacity_ = 3;
    std::uint32_t external_ = 0;
};

class OV_INTERFACE OB_OBJECT : public OVIUnknown {
  public:
    // Counted by holders alone.
    OVRESULT QueryInterface(const OVIID& id, void** object) override;
    std::uint32_t AddRef() override { return 1; }
    std::uint32_t Release() override { return 1; }

    virtual void deleteObject(std::uint32_t flags);
    virtual ob_status destroy(std::uint32_t argument, std::uint32_t force);
    virtual ob_status getInstanceRecord(OB_RUNTIME_CLASS** record);
    virtual ob_status getClassName(const char16_t** name);
    virtual ob_status getParent(OB_OBJECT** parent);
    virtual ob_status getFieldCount(std::uint32_t* count);
    virtual ob_status getFirstUserField(std::uint32_t* field);
    virtual ob_status getField(std::uint32_t field, value_record* value);
    virtual ob_status getFieldZero(std::uint32_t field, value_record* value);
    virtual ob_status getFieldAddress(std::uint32_t field, value_record** value);
    virtual ob_status reserved13();
    virtual ob_status setField(std::uint32_t field, value_record* value);
    virtual ob_status reserved15();
    virtual ob_status invokeDynamic(OB_RUNTIME_CLASS* runtime_class, std::uint32_t mode, const char16_t* name,
                                    std::uint32_t count, value_record* arguments, value_record* result);
    virtual ob_status invokeStatic(OB_RUNTIME_CLASS* runtime_class, std::uint16_t routine_id,
                                   std::uint32_t count, value_record* arguments, value_record* result);
    virtual ob_status invokeDynamicAsync(OB_RUNTIME_CLASS* runtime_class, std::uint32_t mode,
                                         const char16_t* name, std::uint32_t count, value_record* arguments);
    virtual ob_status invokeStaticAsync(OB_RUNTIME_CLASS* runtime_class, std::uint16_t routine_id,
                                        std::uint32_t count, value_record* arguments);
    virtual std::uint32_t isRemote();

    ob_holder_list holders;
    void* underlying = nullptr;

  protected:
    OB_OBJECT() = default;
    ~OB_OBJECT() = default;
};

class OV_INTERFACE OB_OBJECT_SYSTEM : public OB_OBJECT {
  public:
    void deleteObject(std::uint32_t flags) override;
    virtual std::uint32_t isMarkedUsed() { return used; }
    virtual ob_status markUsed();
    virtual ob_status clearMark();
    virtual ob_status markIfExternallyReferenced();
    virtual ob_status reserved25();
    virtual ob_status clone(OB_OBJECT** copy);
    virtual ob_status transferReferences(OB_OBJECT* target);
    virtual ob_status getFieldLvalue(std::uint32_t field, value_record** value);
    virtual ob_status reserved29();

    std::uint32_t used = 0;
};

class OV_INTERFACE OB_OBJECT_LOCAL final : public OB_OBJECT_SYSTEM {
  public:
    // Null and a failure when the object can't be made; a runtime error is then raised.
    static ob_status create(COB_THIS* session, ob_group* group, ob_class_id class_id, OB_OBJECT* parent,
                            OB_OBJECT** object);

    void deleteObject(std::uint32_t flags) override;
    ob_status destroy(std::uint32_t argument, std::uint32_t force) override;
    ob_status getInstanceRecord(OB_RUNTIME_CLASS** record) override;
    ob_status getClassName(const char16_t** name) override;
    ob_status getParent(OB_OBJECT** parent) override;
    ob_status getFieldCount(std::uint32_t* count) override;
    ob_status getFirstUserField(std::uint32_t* field) override;
    ob_status getField(std::uint32_t field, value_record* value) override;
    ob_status getFieldZero(std::uint32_t field, value_record* value) override;
    ob_status getFieldAddress(std::uint32_t field, value_record** value) override;
    ob_status setField(std::uint32_t field, value_record* value) override;
    ob_status invokeDynamic(OB_RUNTIME_CLASS* runtime_class, std::uint32_t mode, const char16_t* name,
                            std::uint32_t count, value_record* arguments, value_record* result) override;
    ob_status invokeStatic(OB_RUNTIME_CLASS* runtime_class, std::uint16_t routine_id, std::uint32_t count,
                           value_record* arguments, value_record* result) override;
    ob_status invokeDynamicAsync(OB_RUNTIME_CLASS* runtime_class, std::uint32_t mode, const char16_t* name,
                                 std::uint32_t count, value_record* arguments) override;
    ob_status invokeStaticAsync(OB_RUNTIME_CLASS* runtime_class, std::uint16_t routine_id,
                                std::uint32_t count, value_record* arguments) override;
    ob_status markUsed() override;
    ob_status clone(OB_OBJECT** copy) override;
    ob_status getFieldLvalue(std::uint32_t field, value_record** value) override;

    COB_THIS* session = nullptr;
    OB_RUNTIME_CLASS* runtime_class = nullptr;
    OB_OBJECT* parent = nullptr;
    value_record* fields = nullptr;
    std::uint32_t list_slot = 0;
    std::uint32_t no_destructor_event = 0;
};

// Creation and destruction.
OV_EXPORT OB_OBJECT* ob_create_obinst(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT std::uint32_t ob_create_object(COB_THIS* session, value_record* result, ob_group* group,
                                         ob_class_id class_id);
OV_EXPORT ob_status ob_create_object_using(COB_THIS* session, value_record* result, OB_OBJECT* context,
                                           const char16_t* class_name);
OV_EXPORT ob_flag ob_instantiate_child_object(COB_THIS* session, OB_OBJECT* parent, ob_class_id class_id,
                                              std::uint32_t field, OB_OBJECT** object);
OV_EXPORT ob_flag ob_instantiate_system_object(COB_THIS* session, ob_class_id class_id, OB_OBJECT** object);
ob_status ob_runtime_class_create_instance(OB_RUNTIME_CLASS* runtime_class, OB_ILOCAL_SESSION* session,
                                           OB_OBJECT** object);
OV_EXPORT OB_OBJECT* ob_copy_rtinst(COB_THIS* session, OB_OBJECT* object);
void ob_init_group_objects(COB_THIS* session, ob_group* group);
ob_flag ob_clear_group_objects(COB_THIS* session, ob_group* group);
OV_EXPORT ob_flag ob_destroy_obinst(COB_THIS* session, OB_OBJECT* object);
OV_EXPORT ob_flag ob_destroy_rtinst(COB_THIS* session, OB_OBJECT* object);

// Queries.
OV_EXPORT std::uint32_t ob_object_reference_count(COB_THIS* session, OB_OBJECT* object);
OV_EXPORT OB_OBJECT* ob_get_primary_rtinst(COB_THIS* session, OB_OBJECT* object);
OV_EXPORT OB_RUNTIME_CLASS* ob_get_obinst_record(OB_OBJECT* object);
// The class id in the low half, its depth in the high half.
OV_EXPORT std::uint32_t ob_get_obinst_class_id(COB_THIS* session, OB_OBJECT* object, ob_group** group);
OV_EXPORT ob_flag ob_is_rtinst_autoinstantiate(COB_THIS* session, OB_OBJECT* object);
OV_EXPORT ob_flag ob_object_compare(COB_THIS* session, OB_OBJECT* a, OB_OBJECT* b);
OV_EXPORT ob_flag obIsClassAutoinstantiate(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT ob_flag ob_is_class_enum(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT ob_flag ob_validate_type_name(COB_THIS* session, std::uint16_t group_id, const char16_t* name);

// Holders. External ones are those that a collection can't reach by itself.
OV_EXPORT void ob_insert_instance_ref(COB_THIS* session, OB_OBJECT* object, void* holder);
OV_EXPORT void ob_insert_inst_ref_dbg(COB_THIS* session, OB_OBJECT* object, void* holder, const char* source,
                                      std::uint32_t line);
OV_EXPORT void ob_insert_local_inst_ref_dbg(COB_THIS* session, OB_OBJECT* object, void* holder,
                                            const char* source, std::uint32_t line);
OV_EXPORT void ob_update_back_reference(COB_THIS* session, OB_OBJECT* object, void* old_holder,
                                        void* new_holder);
OV_EXPORT void ob_clear_instance_ref(COB_THIS* session, void* holder);
OV_EXPORT void ob_clear_instance_ref_no_del(COB_THIS* session, void* holder);
OV_EXPORT std::uint32_t ob_collect_released_instance(COB_THIS* session);
ob_flag ob_is_instance_held(COB_THIS* session, OB_OBJECT* object);
ob_status ob_add_reference_entry(OB_OBJECT* object, void* holder, std::uint32_t internal, const char* source,
                                 std::uint32_t line);
ob_status ob_remove_reference_entry(OB_OBJECT* object, void* holder);

// Fields by number.
OV_EXPORT value_record* ob_get_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                     value_record* value);
OV_EXPORT ob_status ob_set_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                 value_record* value);
OV_EXPORT value_record* ob_get_field_data(COB_THIS* session, OB_OBJECT* object, std::uint32_t field);
OV_EXPORT std::uint32_t ob_get_no_fields(COB_THIS* session, OB_OBJECT* object);
OV_EXPORT OB_OBJECT* ob_get_parent_obinst(COB_THIS* session, OB_OBJECT* object);
OV_EXPORT std::uint32_t ob_get_first_user_field(COB_THIS* session, OB_OBJECT* object);
OV_EXPORT std::uint16_t ob_get_field_type(COB_THIS* session, OB_OBJECT* object, std::uint32_t field);
OV_EXPORT std::int16_t ob_get_int_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field);
OV_EXPORT std::uint16_t ob_get_uint_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field);
OV_EXPORT std::uint8_t ob_get_byte_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field);
OV_EXPORT std::int32_t ob_get_long_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field);
OV_EXPORT std::uint32_t ob_get_ulong_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field);
OV_EXPORT std::int64_t ob_get_longptr_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field);
OV_EXPORT void* ob_get_ptr_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field);
OV_EXPORT OB_OBJECT* ob_get_inst_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field);
OV_EXPORT float* ob_get_float_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field, float* value);
OV_EXPORT ob_status ob_set_int_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                     std::int16_t value);
OV_EXPORT ob_status ob_set_uint_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                      std::uint16_t value);
OV_EXPORT ob_status ob_set_long_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                      std::int32_t value);
OV_EXPORT ob_status ob_set_ulong_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                       std::uint32_t value);
OV_EXPORT ob_status ob_set_float_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                       float value);
OV_EXPORT ob_status ob_set_longptr_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                         std::int64_t value);
OV_EXPORT ob_status ob_set_ptr_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field, void* value);
OV_EXPORT ob_status ob_set_array_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                       ob_array* value);
OV_EXPORT value_record* ob_set_obinst_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                            OB_OBJECT* value);
OV_EXPORT ob_array* ob_get_array_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                       std::uint32_t* count);
OV_EXPORT std::uint32_t ob_get_obinst_group_flag(COB_THIS* session, OB_OBJECT* object);
OV_EXPORT void ob_set_obinst_group_flag(COB_THIS* session, OB_OBJECT* object, std::uint32_t value);
OV_EXPORT void ob_set_underlying_object(COB_THIS* session, OB_OBJECT* object, void* native);
OV_EXPORT void* ob_get_underlying_object(COB_THIS* session, OB_OBJECT* object);
OV_EXPORT value_record* ob_instance_lv(COB_THIS* session, OB_OBJECT* object, std::uint32_t field);
OV_EXPORT struct ot_refpak* ob_instance_fldupdate_refpkt(COB_THIS* session, value_record* result,
                                                         OB_OBJECT* object, std::uint32_t field);
OV_EXPORT std::uint16_t ob_instance_flditemupdate_refpkt(COB_THIS* session, value_record* result,
                                                         OB_OBJECT* object, std::uint32_t field,
                                                         std::uint32_t item, value_record* item_value,
                                                         std::uint32_t extra);
OV_EXPORT std::uint16_t ob_instance_simple_refpkt(COB_THIS* session, value_record* result, OB_OBJECT* object,
                                                  std::uint32_t field);
OV_EXPORT value_record* ot_get_field_lv(COB_THIS* session, OB_OBJECT* object, std::uint32_t field);
OV_EXPORT value_record* ot_get_field_item_lv(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                             std::uint32_t item);
OV_EXPORT OB_OBJECT* ot_get_nested_obinst(COB_THIS* session, OB_OBJECT* object);

// Collection.
OV_EXPORT std::uint32_t ob_run_garbage_collection(COB_THIS* session, std::uint32_t forced);
OV_EXPORT void ob_mark_value_references(COB_THIS* session, value_record* value);
void ob_mark_object_references_in_stacks(COB_THIS* session);
void ob_mark_group_if_on_routine_stack(COB_THIS* session, ob_group* group);
void ob_mark_group_referenced(COB_THIS* session, ob_group* group);
