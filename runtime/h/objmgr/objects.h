// Object instances.
//
// Every place that stores a pointer to an object counts as one of its holders, so that the object can clear
// it when it goes. Places in the heap and in native code are listed by address; places on the session's
// stacks (calls.h) are counted. An object lives while it has holders and while a call uses it: operands,
// results and current objects are uses. When the last of them goes, the object is destroyed at once. Cycles
// are left to the collection.
//
// Code that copies a record that names an object into another place registers that place; moving it within
// the stacks, from operand to operand, needs nothing.
//
// Operations are called by position: their order never changes.
#pragma once

#include <span>

#include "objmgr/group.h"

class object_backing;
using backing_function = const object_backing& (*)();

// How a call names its routine: by slot, or by name and arguments, which are then converted.
struct ob_call_name {
    std::uint16_t slot = no_index;
    const char16_t* name = nullptr;
    std::uint32_t mode = 0;  // 1 an event; not 0: a missing routine is no failure
};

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
    std::atomic<struct ob_native_class*> native_class;  // of an extension, once one of its routines ran
    ob_class_entry* record;
    bool is_menu;
    // For the events of the first two slots, which run when an object begins and ends: 0 not known yet, 1
    // nothing to run, 2 something to run.
    std::uint8_t lifetime_events[2];
    // What the fields hold. `numbers`: only numbers, whose cells are never shared; `cells`: also texts, dates
    // and arrays of simple values.
    enum class contents : std::uint8_t { anything, cells, numbers };
    contents holds;
    std::span<const backing_function> backings;  // of the class and its ancestors (backing.h)

    void set_image(value_record* image, std::uint32_t count);
    bool descends_from(std::uint16_t system_class) const {
        const OB_RUNTIME_CLASS* each = this;
        while (each && each->class_id != system_class) each = each->ancestor;
        return each;
    }

    // Calls a routine. The arguments are given or lie on the expression stack. Without a result record the
    // result stays in the session's last return record.
    ob_status invoke(COB_THIS* session, OB_OBJECT* object, const struct ob_call_name& call,
                     std::uint32_t count, value_record* arguments, value_record* result) const;
    // Has the session call the routine later.
    ob_status invokeAsync(COB_THIS* session, OB_OBJECT* object, const ob_call_name& call, std::uint32_t count,
                          value_record* arguments) const;
};

// The addresses of the listed places that hold one object. The first few lie in this list; more are found
// through a hash table. A place that is listed twice must be removed twice.
class ob_holder_list {
  public:
    ob_holder_list() = default;
    ob_holder_list(const ob_holder_list&) = delete;
    ob_holder_list& operator=(const ob_holder_list&) = delete;
    ~ob_holder_list() { clear(); }

    // False when memory runs out.
    [[nodiscard]] bool add(const void* place, bool external) {
        if (capacity_ || count_ == inline_count) return add_to_table(tagged(place, external));
        first_[count_++] = tagged(place, external);
        external_ += external;
        return true;
    }
    // False when the place is not listed.
    bool remove(const void* place);
    std::uint32_t size() const { return count_; }
    // Places that a collection can't reach by itself.
    std::uint32_t external_count() const { return external_; }
    void clear();

    template <typename Call>
    void for_each(Call&& call) const {
        const std::uintptr_t* entries = capacity_ ? table_ : first_;
        for (std::uint32_t i = 0; i < (capacity_ ? capacity_ : count_); ++i)
            if (entries[i])
                call(reinterpret_cast<void*>(entries[i] & ~std::uintptr_t{1}), (entries[i] & 1) != 0);
    }

  private:
    static constexpr std::uint32_t inline_count = 3;

    // Places lie at even addresses.
    static std::uintptr_t tagged(const void* place, bool external) {
        return reinterpret_cast<std::uintptr_t>(place) | external;
    }
    bool add_to_table(std::uintptr_t entry);
    void remove_from_table(std::uint32_t index);
    bool rebuild(std::uint32_t capacity);
    std::uint32_t home_of(std::uintptr_t entry) const;
    std::uint32_t find(const void* place) const;
    void insert(std::uintptr_t entry);

    std::uint32_t count_ = 0;
    std::uint32_t external_ = 0;
    std::uint32_t capacity_ = 0;  // of the table, a power of two; 0 while `first_` has room
    union {
        std::uintptr_t first_[inline_count] = {};
        std::uintptr_t* table_;
    };
};

// How many places on the session's stacks name an object.
struct ob_stack_places {
    std::uint32_t variables = 0;
    std::uint32_t operands = 0;
    std::uint32_t frames = 0;  // current objects and results of calls
};

class OV_INTERFACE OB_OBJECT : public OVIUnknown {
  public:
    // References are not counted: an object lives as long as it has holders or is in use.
    OVRESULT QueryInterface(const OVIID& id, void** object) override;
    std::uint32_t AddRef() override { return 1; }
    std::uint32_t Release() override { return 1; }

    // Calls the destructor, and frees the memory when bit 0 is set.
    virtual void deleteObject(std::uint32_t flags) = 0;
    // `argument` is 1 when the object ends for lack of holders. An object that was to be destroyed on request
    // stays allocated when its destructor fails, unless `force` is set.
    virtual ob_status destroy(std::uint32_t argument, std::uint32_t force);
    // When one of these fails, its result is null or stays as it was.
    virtual ob_minor_status getInstanceRecord(OB_RUNTIME_CLASS** record);
    virtual ob_minor_status getClassName(const char16_t** name);
    virtual ob_minor_status getParent(OB_OBJECT** parent);
    virtual ob_minor_status getFieldCount(std::uint32_t* count);
    virtual ob_minor_status getFirstUserField(std::uint32_t* field);
    virtual ob_status getField(std::uint32_t field, value_record* value);
    virtual ob_status getFieldZero(std::uint32_t field, value_record* value);
    virtual ob_minor_status getFieldAddress(std::uint32_t field, value_record** value);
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

    // Destroys an object that has no holders, even if its destructor fails.
    void end_unheld(std::uint32_t force) { (void)destroy(1, force); }

    std::uint32_t holder_count() const { return holders.size() + on_stack.variables; }
    bool is_held_once() const { return holder_count() == 1 && !(on_stack.operands | on_stack.frames); }
    // Whether nothing holds or uses the object. Pending exceptions are not looked at.
    bool is_unused() const { return !(holder_count() | on_stack.operands | on_stack.frames); }
    // Clears every place that names the object.
    void forget_places();

    COB_THIS* session;
    ob_holder_list holders;
    ob_stack_places on_stack;
    void* underlying = nullptr;
    // Null for objects of other sessions and processes.
    OB_RUNTIME_CLASS* runtime_class = nullptr;
    value_record* fields = nullptr;

  protected:
    explicit OB_OBJECT(COB_THIS* owner) : session(owner) {}
    ~OB_OBJECT() = default;
};

class OV_INTERFACE OB_OBJECT_SYSTEM : public OB_OBJECT {
  public:
    virtual std::uint32_t isMarkedUsed() { return used; }
    virtual void markUsed();
    virtual void clearMark();
    virtual void markIfExternallyReferenced();
    virtual ob_status reserved25();
    // Fails for classes whose objects can't be copied.
    virtual ob_status clone(OB_OBJECT** copy);
    virtual void transferReferences(OB_OBJECT* target);
    // Returns null when the field has no address here.
    virtual value_record* getFieldLvalue(std::uint32_t field);
    virtual ob_status reserved29();

    std::uint32_t used = 0;

  protected:
    using OB_OBJECT::OB_OBJECT;
};

// An object that has its fields in this session. Marking it marks what the fields refer to.
class OV_INTERFACE OB_OBJECT_WITH_FIELDS : public OB_OBJECT_SYSTEM {
  public:
    ob_minor_status getInstanceRecord(OB_RUNTIME_CLASS** record) override;
    ob_minor_status getClassName(const char16_t** name) override;
    ob_minor_status getParent(OB_OBJECT** parent) override;
    ob_minor_status getFieldCount(std::uint32_t* count) override;
    ob_minor_status getFirstUserField(std::uint32_t* field) override;
    ob_status getField(std::uint32_t field, value_record* value) override;
    ob_minor_status getFieldAddress(std::uint32_t field, value_record** value) override;
    void markUsed() override;
    value_record* getFieldLvalue(std::uint32_t field) override;

    OB_OBJECT* parent = nullptr;  // the object that this one is nested in
    std::uint32_t field_count = 0;
    std::uint32_t list_slot = 0xFFFFFFFF;  // in its group's instance list
    OB_OBJECT_WITH_FIELDS* next_marked = nullptr;

  protected:
    OB_OBJECT_WITH_FIELDS(COB_THIS* owner, OB_RUNTIME_CLASS* its_class) : OB_OBJECT_SYSTEM(owner) {
        runtime_class = its_class;
    }
};

// An object and its fields in one block of the session's heap.
class OV_INTERFACE OB_OBJECT_LOCAL final : public OB_OBJECT_WITH_FIELDS {
  public:
    // Null and a failure when the object can't be made; a runtime error is then raised.
    static ob_status create(COB_THIS* session, ob_group* group, ob_class_id class_id, OB_OBJECT* parent,
                            OB_OBJECT** object);
    static ob_status create(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class, OB_OBJECT* parent,
                            OB_OBJECT** object);
    // Objects of a plain class are made without running a script or raising an error; null without memory.
    // Fields may be structures of such classes.
    static bool is_plain(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class);
    // Whether the class is plain except for its create event.
    static bool has_plain_fields(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class);
    static OB_OBJECT* create_plain(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class);
    // Whether making an object has no other effect, such as a trace of it or a collection before it.
    static bool makes_unseen(COB_THIS* session);
    // Copies a plain object. Null without memory, or for fields with blobs or objects that are no structures.
    OB_OBJECT* clone_plain() const;
    OB_OBJECT* clone_fields() const;  // for objects that clone_plain() can copy
    // Copies another object's fields into this one, which saves replacing it by a copy. Returns false when a
    // script might notice, or a field refers to other objects.
    bool take_values(const OB_OBJECT_LOCAL& from);
    // Destroys an unused object if no script can run or notice. Otherwise returns false and does nothing.
    static bool end_quietly(COB_THIS* session, OB_OBJECT* object);
    // Whether discard() of an object can also end the structure in this place, nested `depth` levels deep.
    static bool ends_with(const value_record& place, int depth);
    // Frees an object that nothing refers to, with its cells, arrays and structures.
    void discard();

    void deleteObject(std::uint32_t flags) override;
    ob_status destroy(std::uint32_t argument, std::uint32_t force) override;
    ob_status getField(std::uint32_t field, value_record* value) override;
    ob_status getFieldZero(std::uint32_t field, value_record* value) override;
    ob_status setField(std::uint32_t field, value_record* value) override;
    ob_status invokeDynamic(OB_RUNTIME_CLASS* runtime_class, std::uint32_t mode, const char16_t* name,
                            std::uint32_t count, value_record* arguments, value_record* result) override;
    ob_status invokeStatic(OB_RUNTIME_CLASS* runtime_class, std::uint16_t routine_id, std::uint32_t count,
                           value_record* arguments, value_record* result) override;
    ob_status invokeDynamicAsync(OB_RUNTIME_CLASS* runtime_class, std::uint32_t mode, const char16_t* name,
                                 std::uint32_t count, value_record* arguments) override;
    ob_status invokeStaticAsync(OB_RUNTIME_CLASS* runtime_class, std::uint16_t routine_id,
                                std::uint32_t count, value_record* arguments) override;
    ob_status clone(OB_OBJECT** copy) override;

    enum class life : std::uint8_t { alive, waiting_for_end, ending, ended };

    life phase = life::alive;
    bool no_destructor_event = false;
    std::uint32_t released_fields = 0;
    OB_OBJECT_LOCAL* next_ending = nullptr;

  private:
    OB_OBJECT_LOCAL(COB_THIS* owner, OB_RUNTIME_CLASS* its_class) : OB_OBJECT_WITH_FIELDS(owner, its_class) {}
    ~OB_OBJECT_LOCAL() = default;

    // Enters the new object in its group's list. Its fields are empty. Returns null when memory runs out.
    static OB_OBJECT_LOCAL* allocate(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class,
                                     std::uint32_t field_count, OB_OBJECT* parent);
    OB_OBJECT_LOCAL* allocate_twin() const;
    bool take_cells(const OB_OBJECT_LOCAL& from);
    bool initialise();
    ob_status construct();
};

// Whether the value field holds an object's address.
inline bool holds_object(const value_record& value) {
    constexpr std::uint16_t shape = value_flag::storage | value_flag::array;
    return is_class_type(value.type) && (value.flags & shape) == (value_word::heap & shape) &&
           !value.is_packet();
}

// Whether the value holds the address of a structure, which belongs to this place alone.
inline bool holds_structure(const value_record& value) {
    return value.flags & value_flag::autoinstantiated && holds_object(value);
}
// Structures that are nested deeper are made, copied and destroyed one by one.
inline constexpr int deepest_plain_structure = 8;

OV_EXPORT OB_OBJECT* ob_create_obinst(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT std::uint32_t ob_create_object(COB_THIS* session, value_record* result, ob_group* group,
                                         ob_class_id class_id);
OV_EXPORT ob_status ob_create_object_using(COB_THIS* session, value_record* result, OB_OBJECT* context,
                                           const char16_t* class_name);
OV_EXPORT ob_flag ob_instantiate_child_object(COB_THIS* session, OB_OBJECT* parent, ob_class_id class_id,
                                              std::uint32_t field, OB_OBJECT** object);
namespace objmgr {
// Gives the usual global variables of an application their objects.
void make_global_objects(COB_THIS* session, ob_group* group);
}  // namespace objmgr
OV_EXPORT ob_flag ob_instantiate_system_object(COB_THIS* session, ob_class_id class_id, OB_OBJECT** object);
ob_status ob_runtime_class_create_instance(OB_RUNTIME_CLASS* runtime_class, OB_ILOCAL_SESSION* session,
                                           OB_OBJECT** object);
OV_EXPORT OB_OBJECT* ob_copy_rtinst(COB_THIS* session, OB_OBJECT* object);
void ob_init_group_objects(COB_THIS* session, ob_group* group);
OV_EXPORT ob_flag ob_destroy_obinst(COB_THIS* session, OB_OBJECT* object);
OV_EXPORT ob_flag ob_destroy_rtinst(COB_THIS* session, OB_OBJECT* object);

OV_EXPORT std::uint32_t ob_object_reference_count(COB_THIS* session, OB_OBJECT* object);
OV_EXPORT OB_OBJECT* ob_get_primary_rtinst(COB_THIS* session, OB_OBJECT* object);
OV_EXPORT OB_RUNTIME_CLASS* ob_get_obinst_record(OB_OBJECT* object);
// Returns the class id in the low half, the number of its ancestors in the high half.
OV_EXPORT std::uint32_t ob_get_obinst_class_id(COB_THIS* session, OB_OBJECT* object, ob_group** group);
OV_EXPORT ob_flag ob_is_rtinst_autoinstantiate(COB_THIS* session, OB_OBJECT* object);
OV_EXPORT ob_flag ob_object_compare(COB_THIS* session, OB_OBJECT* a, OB_OBJECT* b);
OV_EXPORT ob_flag obIsClassAutoinstantiate(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT ob_flag ob_is_class_enum(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT ob_flag ob_validate_type_name(COB_THIS* session, std::uint16_t group_id, const char16_t* name);

// Add and remove holders. External ones are those that a collection can't reach by itself.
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
OV_EXPORT ob_flag ob_is_instance_held(COB_THIS* session, OB_OBJECT* object);
void ob_add_reference_entry(OB_OBJECT* object, void* holder, std::uint32_t internal);
// False when the place was not listed.
bool ob_remove_reference_entry(OB_OBJECT* object, void* holder);
namespace objmgr {
// Makes an empty record refer to the object. A record on the stacks is counted here; any other must still be
// added as a holder.
void put_object(value_record* record, OB_OBJECT* object, std::uint16_t type);
// Ends the object when nothing holds or uses it.
void destroy_unused(COB_THIS* session, OB_OBJECT* object);
}  // namespace objmgr

// Get and set fields by number. Setting fails only when there is no such field; those of system classes
// exist.
OV_EXPORT value_record* ob_get_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                     value_record* value);
OV_EXPORT ob_minor_status ob_set_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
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
OV_EXPORT ob_minor_status ob_set_int_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                           std::int16_t value);
OV_EXPORT ob_minor_status ob_set_uint_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                            std::uint16_t value);
OV_EXPORT ob_minor_status ob_set_long_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                            std::int32_t value);
OV_EXPORT ob_minor_status ob_set_ulong_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                             std::uint32_t value);
OV_EXPORT ob_minor_status ob_set_float_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                             float value);
OV_EXPORT ob_minor_status ob_set_longptr_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                               std::int64_t value);
OV_EXPORT ob_minor_status ob_set_ptr_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                           void* value);
OV_EXPORT ob_minor_status ob_set_array_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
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

OV_EXPORT std::uint32_t ob_run_garbage_collection(COB_THIS* session, std::uint32_t forced);
OV_EXPORT void ob_mark_value_references(COB_THIS* session, value_record* value);
void ob_mark_object_references_in_stacks(COB_THIS* session);
void ob_mark_group_referenced(COB_THIS* session, ob_group* group);
void ob_mark_extension_session_references(COB_THIS* session);
// Ends what the session keeps for extensions, when its objects have ended.
void ob_free_extension_sessions(COB_THIS* session);
