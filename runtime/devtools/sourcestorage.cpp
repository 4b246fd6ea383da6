// The texts of a group's source, except scripts. Those of the whole group lie in types that are declared for
// them. Before a text is stored, all others are loaded: they would be lost when the group is written back.
#include "devtools/sources.h"
#include "objmgr/editing.h"
#include "objmgr/loader.h"
#include "storedtext.h"

using namespace devtools;

namespace {

// Names the type in which a text of the whole group lies. Lookups go by the name alone; the kind
// matters only when make_holder() declares the type. The store functions create a missing holder,
// while the get functions just report that there is no text.
struct text_holder {
    const char16_t* name;
    type_kind kind;
};
// This holder serves two texts: the forward declarations in its source slot, and the namespace
// declaration in its slot for instance variables.
constexpr text_holder forward_declarations{u"_initsrc", kind_initialization_text},
    global_variables{u"_globsrc", kind_declaration_text},
    shared_variables{u"_sharsrc", kind_declaration_text};

// A null group gives null, so callers can pass on the result of find_group() unchecked.
ob_class_entry* find_holder(COB_THIS* session, ob_group* group, const text_holder& wanted) {
    ob_class_id found = group ? ob_type_reference(session, group, wanted.name) : no_class;
    return found == no_class ? nullptr : ob_get_class_entry(session, &group, found);
}
// Returns the existing holder, or declares one and looks it up again. The second lookup decides
// about success, so a declaration that failed shows as null and the error number is not read.
ob_class_entry* make_holder(COB_THIS* session, ob_group* group, const text_holder& wanted) {
    if (ob_class_entry* found = find_holder(session, group, wanted)) return found;
    constexpr std::uint16_t own_type = 2;
    std::uint32_t error;
    if (group)
        ob_type_declare(session, group, wanted.name, own_type, wanted.kind, no_class, no_class, 0, &error);
    return find_holder(session, group, wanted);
}

// A text that a class has, and the flag that says whether it is there.
struct class_text {
    // Pointers to members let the same store and get functions work on each of the text slots.
    // Text and length must belong to the same slot, since keep_text() changes them together.
    char16_t* ob_class_entry::*text;
    std::uint32_t ob_class_entry::*length;
    std::uint16_t flag;
};
constexpr class_text source{&ob_class_entry::source, &ob_class_entry::source_length,
                            ob_type_header::source_text},
    prototypes{&ob_class_entry::prototype_text, &ob_class_entry::prototype_text_length,
               ob_type_header::prototype_text},
    instance_variables{&ob_class_entry::instvar_text, &ob_class_entry::instvar_text_length,
                       ob_type_header::instvar_text},
    namespace_declaration{&ob_class_entry::instvar_text, &ob_class_entry::instvar_text_length, 0};

// Takes over the caller's text: the record gets a copy, and the original is freed at the end even
// when the class does not exist.
void store_in_class(COB_THIS* session, ob_class_hndl handle, const class_text& which, char16_t* text,
                    std::uint32_t length) {
    ob_load_group_source(session, group_of(handle));
    class_place place(session, handle);
    if (place.record) {
        keep_text(session, place.group, place.record->*which.text, place.record->*which.length, text, length);
        auto& flags = place.record->header->flags;
        // An empty text clears the flag of its slot, except for the source, whose flag is set even
        // at length 0. Storing prototypes of length 0 thus removes prototype_text and leaves the
        // other flags alone.
        flags = static_cast<std::uint16_t>(
            length || which.flag == ob_type_header::source_text ? flags | which.flag : flags & ~which.flag);
        ob_touch_group_time(session, place.group);
        place.group->unsaved = 1;
    }
    ob_free_memory(session, text);
}

// Unlike store_in_class(), makes the record if it is missing, and sets the flag whatever the
// length is. The caller's text is freed in both outcomes; 0 means that there is neither a holder
// nor a way to make one.
ob_flag store_in_group(COB_THIS* session, std::uint16_t group_id, const text_holder& where,
                       const class_text& which, char16_t* text, std::uint32_t length) {
    ob_load_group_source(session, group_id);
    ob_group* group = find_group(session, group_id);
    ob_class_entry* record = make_holder(session, group, where);
    if (record) {
        keep_text(session, group, record->*which.text, record->*which.length, text, length);
        record->header->flags |= which.flag;
        group->unsaved = 1;
    }
    ob_free_memory(session, text);
    return record != nullptr;
}

// The result is the record's own text and not a copy. The next store into the same slot frees it,
// so a caller must not keep it beyond that.
char16_t* text_of_group(COB_THIS* session, std::uint16_t group_id, const text_holder& where,
                        const class_text& which, std::uint32_t* length) {
    ob_load_group_source(session, group_id);
    const ob_class_entry* record = find_holder(session, find_group(session, group_id), where);
    *length = record && record->*which.text ? record->*which.length : 0;
    return record ? record->*which.text : nullptr;
}

char16_t* text_of_class(COB_THIS* session, ob_class_hndl handle, const class_text& which,
                        std::uint32_t* length) {
    ob_load_group_source(session, group_of(handle));
    class_place place(session, handle);
    *length = place.record ? place.record->*which.length : 0;
    return place.record ? place.record->*which.text : nullptr;
}

}  // namespace

void devtools::keep_text(COB_THIS* session, ob_group* group, char16_t*& slot, std::uint32_t& slot_length,
                         const char16_t* text, std::uint32_t length) {
    // The copy is made before the old text is freed, so the new text may be the very one that the
    // slot holds. The length does not limit the copy; it is only recorded.
    char16_t* copy = text && length ? ob_dup_string_in_subpool(session, text, group->subpool) : nullptr;
    ob_free_memory(session, std::exchange(slot, copy));
    // Null, an empty text and a failed copy end alike: a null slot with length 0.
    slot_length = copy ? length : 0;
}

// The length that the caller passes is ignored, as the frame changes it. A text "a\r\n" grows to 9
// + 3 + 13 = 25 units and is stored with length 26, because the terminator counts. The text must
// end with its own line end, or "end forward" would continue its last line.
ob_flag ob_init_source(COB_THIS* session, std::uint16_t group_id, char16_t* text, std::uint32_t) {
    std::u16string whole = u"forward\r\n" + std::u16string(text ? text : u"") + u"end forward\r\n";
    // The framed string already has the content, so the text can go before the first return.
    ob_free_memory(session, text);
    ob_load_group_source(session, group_id);
    ob_group* group = find_group(session, group_id);
    ob_class_entry* record = make_holder(session, group, forward_declarations);
    if (!record) return 0;
    keep_text(session, group, record->source, record->source_length, whole.c_str(),
              static_cast<std::uint32_t>(whole.size() + 1));
    record->header->flags |= ob_type_header::source_text;
    ob_touch_group_time(session, group);
    return 1;
}

ob_flag ob_store_global_src(COB_THIS* session, std::uint16_t group_id, char16_t* text, std::uint32_t length) {
    return store_in_group(session, group_id, global_variables, source, text, length);
}
ob_flag ob_store_shared_src(COB_THIS* session, std::uint16_t group_id, char16_t* text, std::uint32_t length) {
    return store_in_group(session, group_id, shared_variables, source, text, length);
}
// The namespace declaration has no flag: its flag value is 0, which leaves the header of the
// holder as it was.
ob_flag ob_store_namespace_decl_src(COB_THIS* session, std::uint16_t group_id, char16_t* text,
                                    std::uint32_t length) {
    return store_in_group(session, group_id, forward_declarations, namespace_declaration, text, length);
}

char16_t* ob_get_global_src(COB_THIS* session, std::uint16_t group_id, std::uint32_t* length) {
    return text_of_group(session, group_id, global_variables, source, length);
}
char16_t* ob_get_shared_src(COB_THIS* session, std::uint16_t group_id, std::uint32_t* length) {
    return text_of_group(session, group_id, shared_variables, source, length);
}
char16_t* ob_get_namespace_decl_src(COB_THIS* session, std::uint16_t group_id, std::uint32_t* length) {
    return text_of_group(session, group_id, forward_declarations, namespace_declaration, length);
}

void ob_store_source(COB_THIS* session, ob_class_hndl handle, char16_t* text, std::uint32_t length) {
    store_in_class(session, handle, source, text, length);
}
void ob_store_prototype_source(COB_THIS* session, ob_class_hndl handle, char16_t* text,
                               std::uint32_t length) {
    store_in_class(session, handle, prototypes, text, length);
}
void ob_store_instvar_source(COB_THIS* session, ob_class_hndl handle, char16_t* text, std::uint32_t length) {
    store_in_class(session, handle, instance_variables, text, length);
}
char16_t* ob_get_prototype_source(COB_THIS* session, ob_class_hndl handle, std::uint32_t* length) {
    return text_of_class(session, handle, prototypes, length);
}
char16_t* ob_get_instvar_source(COB_THIS* session, ob_class_hndl handle, std::uint32_t* length) {
    return text_of_class(session, handle, instance_variables, length);
}
