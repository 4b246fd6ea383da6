// A group with something in every section, made in memory, and its outline as text.
#pragma once

#include <cstring>
#include <iomanip>
#include <sstream>
#include <string>

#include "objmgr/fields.h"
#include "objmgr/prototypes.h"

// Builds a group by hand in memory and writes a group as text, so that the content of groups can
// be compared. The builder does its work in the constructor: it declares the types first, because
// the later steps look up their records, and then fills shared variables, classes, an enumeration
// and references with fixed values. Strings go into constant pools and are kept as offsets, while
// arrays of records come from the session's heap. The outline goes through the same sections and
// prints the records byte by byte, relying on the counts that the builder stores beside each
// array.
class group_builder {
  public:
    explicit group_builder(COB_THIS* session)
        : session_(session), group_(ob_create_group_structure(session, u"w_main.win")) {
        group_->system_type = 16522;
        // Constants in place of the current time, so that each run makes the same group.
        group_->modified = 1'700'000'000;
        group_->built = 1'700'000'001;
        ob_class_id window = declare(u"w_main", no_class, no_class);
        // Declared between the other two and deleted after both exist, so the group has an unused
        // type in the middle and not just at its end.
        declare(u"w_gone", window, no_class);
        ob_class_id button = declare(u"cb_close", window, window);
        ob_type_delete(session_, group_, ob_type_reference(session_, group_, u"w_gone"));
        fill_shared_variables();
        // The number is that of the prototypes: the window gets only the event, the button the
        // event and two functions.
        fill_class(record(window), 1);
        fill_class(record(button), 3);
        add_enumeration();
        add_references(window);
    }

    ob_group* group() const { return group_; }
    ob_class_entry* record(ob_class_id class_id) const {
        // The type entry holds an index into the descriptors, not the record itself, so a class id
        // takes two steps to resolve.
        return group_->types->descriptors->records[group_->type_entry(class_id)->value.as_uint()];
    }
    ob_class_entry* record(const char16_t* name) const {
        return record(ob_type_reference(session_, group_, name));
    }
    ob_class_entry* window() const { return record(u"w_main"); }
    ob_class_entry* button() const { return record(u"cb_close"); }

  private:
    ob_class_id declare(const char16_t* name, ob_class_id ancestor, ob_class_id outer,
                        type_kind kind = kind_class) {
        std::uint32_t error = 0;
        return ob_type_declare_class(session_, group_, {name, 2, kind, ancestor, outer}, &error);
    }

    std::uint32_t text(ob_conpool* pool, const char16_t* text) {
        // The size is in bytes and includes the final zero: "LL" takes (2 + 1) * 2 = 6 bytes.
        auto size = static_cast<std::uint32_t>((std::char_traits<char16_t>::length(text) + 1) * 2);
        return ob_add_const_data(session_, pool, text, conpool_text, 1, size);
    }

    // Declares the variable and then writes its 64 bits directly. Nothing is converted, so the
    // caller must pass bits that fit the type and flags.
    void variable(ob_looksym* table, const char16_t* name, std::uint16_t type, std::uint16_t flags,
                  std::uint64_t bits) {
        std::uint32_t error = 0;
        ob_index index = ob_var_declare(session_, table, name, flags, 0, type, &error);
        table->entry(index)->value.bits = bits;
    }

    void fill_shared_variables() {
        // The value of a string is its offset in the group's pool, marked by the
        // group_pool_reference bit, and not a pointer.
        std::uint64_t greeting = text(group_->pool, u"good morning") | group_pool_reference;
        ob_looksym* table = &group_->shared_variables;
        variable(table, u"gi_count", type_int, value_word::inline16, 42);
        variable(table, u"gs_greeting", type_string, 0x1100, greeting);
        // The two pointers cover both ends: -5 has all its upper bits set, and 0x123456789AB needs
        // 41 bits, so cutting either to 32 bits would show.
        variable(table, u"gp_near", type_longptr, value_word::inline64, std::uint64_t(-5));
        variable(table, u"gp_far", type_longptr, value_word::inline64, 0x123456789AB);
        ob_add_glbsym_var(session_, group_, u"gi_count", 1, type_int, 0);
        ob_add_glbsym_func(session_, group_, u"f_run", 1, 0x8000, 0);
    }

    template <typename T>
    T* block(std::uint32_t count) {
        void* memory = shr_heap_alloc(session_->heap, count * sizeof(T), group_->subpool);
        // Zeroed so that fields that are never set, and padding between fields, have the same
        // bytes in each run; the outline prints them all. No constructor runs, so T must be a
        // plain record.
        std::memset(memory, 0, count * sizeof(T));
        return static_cast<T*>(memory);
    }

    void fill_class(ob_class_entry* record, std::uint16_t prototypes) {
        // The value is -1 as a 32-bit number; the upper half of the 64 bits stays zero.
        variable(&record->fields, u"ii_width", type_long, value_word::inline32, 0xFFFFFFFF);
        variable(&record->fields, u"is_title", type_string, value_word::heap, 0);
        // The length must match the size of the block, as readers of the image go by it. The same
        // holds for the other counts in this method.
        record->ext->image_length = 3;
        record->instance_image = block<value_record>(3);
        record->instance_image[0] = {0xFFFFFFFF, 0x1C00, type_long};
        record->instance_image[1] = {0x7654321000, 0x1800, type_longptr};
        record->instance_image[2] = {std::uint64_t(-7), 0x1800, type_longptr};

        record->ext->prototype_count = prototypes;
        record->prototypes = block<ob_prototype>(prototypes);
        record->prototype_slots = block<ob_prototype_slot>(prototypes);
        // add_prototype writes into both arrays at its index, so they must exist in full before
        // this loop.
        for (std::uint16_t i = 0; i < prototypes; ++i) add_prototype(record, i);
        record->ext->vtable_count = prototypes;
        record->ext->override_count = 1;
        record->vtable_overrides = block<ob_vtable_override>(1);
        record->vtable_overrides[0] = {0, 0, record->header->class_id};
        record->ext->event_table_count = 1;
        record->event_table = block<ob_event_item>(1);
        // 17 is the token that add_prototype gives to the event at index 0.
        record->event_table[0] = {17, 0};
    }

    // Index 0 becomes the event "+clicked" and each later index a function "of_size", so a class
    // with three prototypes has two functions of the same name. The name, the routine and the
    // prototype are linked by indexes, which is why the name and the routine are added before the
    // prototype is filled.
    void add_prototype(ob_class_entry* record, std::uint16_t index) {
        const char16_t* name = index ? u"of_size" : u"+clicked";
        std::uint32_t status = 0;
        ob_index module = ob_looksym_declare_routine(session_, &record->prototype_names, name, &status);
        record->prototype_names.entry(module)->value = {index, 0x1500, no_class};
        // The argument's name goes into the name pool first, since the record stored in the
        // prototype pool contains its offset.
        ob_prototype_argument argument{text(group_->types->name_pool, u"al_width"), 0, type_long, 0};
        std::uint32_t arguments = ob_add_const_data(session_, group_->types->prototype_pool, &argument,
                                                    conpool_argument, 1, sizeof(argument));
        std::uint16_t routine = ob_add_routine(session_, record->routines, 0, index, group_->subpool);
        ob_routine& body = record->routines->routines[routine];
        variable(&body.locals, u"ll_sum", type_long, value_word::inline32, 0);
        body.pcode->code = block<std::uint16_t>(4);
        // The first word tells the routines apart: index 2 gives 0x0102. The other three stay
        // zero, and the length counts bytes, so four words make 8.
        body.pcode->code[0] = static_cast<std::uint16_t>(0x0100 + index);
        body.pcode->code_bytes = 8;

        ob_prototype& prototype = record->prototypes[index];
        prototype.name = text(group_->types->name_pool, name);
        prototype.signature = text(group_->types->prototype_pool, u"LL");
        prototype.arguments = arguments;
        // Must be set, because the zeroed block would otherwise hold offset 0 and not the mark for
        // no alias.
        prototype.alias = no_offset;
        prototype.slot = index;
        prototype.module_index = module;
        prototype.routine_id = routine;
        prototype.return_type = type_long;
        // The event gets 0x101 and each function 1.
        prototype.shape = static_cast<std::uint16_t>(1 | (index ? 0 : 0x100));
        prototype.token = index ? no_index : 17;
        prototype.flags = ob_prototype::declared;
        // The slot points into the prototypes array, so that array must not be moved or replaced
        // later.
        record->prototype_slots[index].prototype = &prototype;
        // Raises one of two counters: three prototypes end with one event and two functions.
        ++(index ? record->ext->function_count : record->ext->event_count);
        record->ext->declared_event_count = 1;
    }

    void add_enumeration() {
        ob_class_entry* colours = record(declare(u"colour", no_class, no_class, kind_enumeration));
        colours->header->item_count = 2;
        colours->enum_items = block<ob_enum_item>(2);
        ob_looksym* names = &group_->types->enum_item_names;
        // Makes blue with value 0 and red with value 1. The names go into a table shared by the
        // enumerations of the group, and an item keeps only the offset of its name.
        for (std::int16_t i = 0; i < 2; ++i) {
            std::uint32_t status = 0;
            ob_index index = ob_looksym_declare(session_, names, i ? u"red" : u"blue", &status);
            colours->enum_items[i] = {names->entry(index)->name_offset, i, 0};
        }
    }

    void add_references(ob_class_id window) {
        std::uint32_t error = 0;
        // The symbol has to come first, as the indirect type is declared with its index.
        ob_index other =
            ob_add_glbsym_class(session_, group_, u"u_other", 0, 0, no_index, no_class, no_class);
        ob_indirect_type_declare(session_, group_, u"u_other", other, &error);
        ob_inherited_type_declare(session_, group_, u"w_main`inner", 2, 0x8003, window, &error);
    }

    // Neither pointer is owned: the builder has no destructor, so the session must outlive it and
    // the group is not freed with it.
    COB_THIS* session_;
    ob_group* group_;
};

// Lists every record of the group, a line for each, without addresses.
class group_outline {
  public:
    explicit group_outline(const ob_group* group) {
        // The cast limits the output to the base record; the pointers that ob_group adds to it
        // would differ from run to run.
        add("group", static_cast<const ob_group_record&>(*group));
        text_ << group->version << ' ' << group->system_type << '\n';
        add_items("symbol", group->symbols->entries, group->symbols->count);
        add_pool(group->pool);
        add_table("shared", group->shared_variables);
        const ob_typedef* types = group->types;
        add_pool(types->name_pool);
        add_pool(types->prototype_pool);
        add_table("type", types->type_names);
        add_table("item", types->enum_item_names);
        for (std::uint32_t i = 0; i < types->descriptors->used; ++i) add_type(types->descriptors->records[i]);
    }
    std::string text() const { return text_.str(); }

  private:
    template <typename T>
    void add_items(const char* name, const T* items, std::uint32_t count) {
        for (std::uint32_t i = 0; i < count; ++i) add(name, items[i]);
    }
    // Prints the bytes in memory order in blocks of four, so 01 02 03 04 05 becomes " 01020304
    // 05". The width holds for one output only and is set for each byte; the switch back to
    // decimal is needed for the numbers printed elsewhere.
    template <typename T>
    void add(const char* name, const T& record) {
        text_ << name;
        auto* bytes = reinterpret_cast<const unsigned char*>(&record);
        for (std::size_t i = 0; i < sizeof(T); ++i)
            text_ << (i % 4 ? "" : " ") << std::hex << std::setw(2) << std::setfill('0') << int{bytes[i]};
        text_ << std::dec << '\n';
    }
    void add_pool(const ob_conpool* pool) {
        text_ << "pool " << std::string_view(reinterpret_cast<const char*>(pool->data), pool->used) << '\n';
        // mapping_used counts bytes, so it is divided by the record size to get the number of
        // mappings.
        add_items("mapping", pool->mapping, pool->mapping_used / sizeof(ob_conpool_mapping));
    }
    void add_table(const char* name, const ob_looksym& table) {
        // Ends at the first index for which the table has no entry, so no count is needed.
        for (std::uint32_t i = 0; const ob_lookup_entry* entry = table.entry(i); ++i) {
            std::u16string_view wide = table.name(*entry);
            text_ << std::string(wide.begin(), wide.end()) << ' ';
            add(name, entry->value);
        }
    }
    void add_type(const ob_class_entry* record) {
        add("header", *record->header);
        // A deleted type still has a header, which is listed, but nothing behind it is read.
        if (!record->header->is_in_use()) return;
        if (record->header->kind() == kind_enumeration)
            add_items("colour", record->enum_items, record->header->item_count);
        // Types without this part end here; what follows reads its counts. The prototype slots are
        // left out below because they hold pointers.
        if (!record->ext) return;
        const ob_class_ext& ext = *record->ext;
        add("class", ext);
        add_table("field", record->fields);
        add_table("name", record->prototype_names);
        add_items("prototype", record->prototypes, ext.prototype_count);
        add_items("override", record->vtable_overrides, ext.override_count);
        add_items("event", record->event_table, ext.event_table_count);
        add_items("image", record->instance_image, ext.image_length);
        for (std::uint32_t i = 0; i < record->routines->count; ++i) {
            const ob_routine& routine = record->routines->routines[i];
            add("routine", *routine.header);
            add_table("local", routine.locals);
            add_pool(routine.pool);
            add_items("code", routine.pcode->code, routine.pcode->code_bytes / 2);
        }
    }

    std::ostringstream text_;
};
