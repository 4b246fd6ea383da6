// The simple types: their keywords and what holds for each of them.
#include "objmgr/classes.h"
#include "objmgr/objects.h"
#include "shr/containers.h"
#include "values/value.h"

namespace {

// The table below is indexed by type number, so its rows must stay in the order of the type
// constants.
struct type_properties {
    const char16_t* name;
    // 0 for void, any and basictype; 1 for numbers; 2 for string, character and the date and time
    // types; 3 for boolean, blob, cursor and dbproc. ot_type_attr gives classes 3 as well.
    std::uint16_t category;
    // Cannot be derived from the kind: void is of the heap kind but owns nothing, while a cursor
    // is of the constant kind and owns data.
    bool owns_data;
    // The two kinds differ for blob alone, which is heap as a value but inline32 as a declared
    // variable.
    storage_kind value_kind;     // of a value's record
    storage_kind declared_kind;  // of a declared variable, before it has a cell
};

// Names that begin with a control character belong to types that no source text can name.
constexpr type_properties types[simple_type_count] = {
    {u"\1void", 0, false, storage_kind::heap, storage_kind::heap},
    {u"integer", 1, false, storage_kind::inline16, storage_kind::inline16},
    {u"long", 1, false, storage_kind::inline32, storage_kind::inline32},
    {u"real", 1, false, storage_kind::inline_real, storage_kind::inline_real},
    {u"double", 1, true, storage_kind::heap, storage_kind::heap},
    {u"decimal", 1, true, storage_kind::heap, storage_kind::heap},
    {u"string", 2, true, storage_kind::heap, storage_kind::heap},
    {u"boolean", 3, false, storage_kind::inline16, storage_kind::inline16},
    {u"any", 0, false, storage_kind::inline16, storage_kind::inline16},
    {u"unsignedinteger", 1, false, storage_kind::inline16, storage_kind::inline16},
    {u"unsignedlong", 1, false, storage_kind::inline32, storage_kind::inline32},
    {u"blob", 3, true, storage_kind::heap, storage_kind::inline32},
    {u"date", 2, true, storage_kind::heap, storage_kind::heap},
    {u"time", 2, true, storage_kind::heap, storage_kind::heap},
    {u"datetime", 2, true, storage_kind::heap, storage_kind::heap},
    {u"\1cursor", 3, true, storage_kind::constant, storage_kind::constant},
    {u"\1dbproc", 3, true, storage_kind::constant, storage_kind::constant},
    {u"\1basictype", 0, false, storage_kind::heap, storage_kind::heap},
    {u"character", 2, false, storage_kind::inline16, storage_kind::inline16},
    {u"longptr", 1, false, storage_kind::inline64, storage_kind::inline64},
    {u"longlong", 1, true, storage_kind::heap, storage_kind::heap},
    {u"byte", 1, false, storage_kind::inline16, storage_kind::inline16},
};

// Several keywords may lead to one type. The way back, in ot_get_class_name, gives the name in the
// table above, so "dec" comes back as "decimal".
struct type_keyword {
    const char16_t* name;
    std::uint32_t type;
};

// Sorted by code unit.
constexpr type_keyword keywords[] = {
    {u"\1basictype", type_basictype},
    {u"\1cursor", type_cursor},
    {u"\1dbproc", type_dbproc},
    {u"\1void", type_void},
    {u"any", type_any},
    {u"blob", type_blob},
    {u"boolean", type_boolean},
    {u"byte", type_byte},
    {u"char", type_char},
    {u"character", type_char},
    {u"date", type_date},
    {u"datetime", type_datetime},
    {u"dec", type_decimal},
    {u"decimal", type_decimal},
    {u"double", type_double},
    {u"int", type_int},
    {u"integer", type_int},
    {u"long", type_long},
    {u"longlong", type_longlong},
    {u"longptr", type_longptr},
    {u"objhandle", type_longptr},
    {u"real", type_real},
    {u"string", type_string},
    {u"time", type_time},
    {u"uint", type_uint},
    {u"ulong", type_ulong},
    {u"unsignedint", type_uint},
    {u"unsignedinteger", type_uint},
    {u"unsignedlong", type_ulong},
    {u"vartype", type_any},
};

// Returns the group that a class id belongs to.
ob_group* group_of_type(COB_THIS* session, ob_group* group, std::uint16_t type) {
    // System classes are described in the system group, whichever group uses them. Without one,
    // the given group is kept.
    return is_system_class(type) && session->system_typedef_group ? session->system_typedef_group : group;
}

// Enumerations fit in the record; everything else that is not simple is heap. The lookup is made
// only for ids of classes.
std::uint16_t class_kind(COB_THIS* session, ob_group* group, std::uint16_t type) {
    bool enumeration =
        is_class_type(type) && ob_is_type_enum(session, group_of_type(session, group, type), type);
    return static_cast<std::uint16_t>(enumeration ? storage_kind::inline16 : storage_kind::heap);
}

// Simple types are numbered from 0, so this test also guards each index into the table of types.
bool is_simple(std::uint16_t type) { return type < simple_type_count; }

// Whether variables of the class get an instance by themselves.
bool is_autoinstantiated(COB_THIS* session, std::uint16_t group_id, std::uint16_t type) {
    // Both group and class_id are passed by address, as ob_class_indirect may replace them; the
    // entry must be looked up with what it leaves there. A class that cannot be resolved counts as
    // not autoinstantiated.
    ob_group* group = group_id == no_index ? nullptr : ob_group_data_srch(session, group_id);
    ob_class_id class_id = type;
    if (!ob_class_indirect(session, &group, &class_id)) return false;
    ob_class_entry* record = ob_get_class_entry(session, &group, class_id);
    return record && record->ext && record->header->is_autoinstantiated();
}

// Puts the kind where a record's flags keep it, from bit 10 up: kind 1 becomes 0x400 and kind 2
// becomes 0x800.
constexpr std::uint16_t with_kind(storage_kind kind) { return static_cast<std::uint16_t>(kind) << 10; }

}  // namespace

// Knows only the keywords above; other names, such as those of classes, give no_index. The binary
// search depends on the order of that list.
std::uint16_t ot_type_srch(const char16_t* name) {
    int found = shr_bsearch_name(name, keywords, sizeof(type_keyword), std::size(keywords));
    return found < 0 ? no_index : static_cast<std::uint16_t>(keywords[found].type);
}

std::uint16_t ot_type_attr(std::uint16_t type) {
    if (is_simple(type)) return types[type].category;
    return is_system_class(type) || is_group_class(type) ? 3 : 0;
}

// Returns 1 when the value's data lies outside its record and 0 when the record holds it: 1 for a
// double, 0 for an integer. Enumerated values give 0 although their type is a class id.
std::uint16_t ot_type_loc(COB_THIS*, const value_record* record) {
    // Must come before the look at the type, which is that of the items: an array of integers
    // gives 1.
    if (record->is_array()) return 1;
    if (is_simple(record->type)) return types[record->type].owns_data;
    return (is_system_class(record->type) || is_group_class(record->type)) &&
           !(record->flags & value_flag::enumerated);
}

// The name belongs to the table or to the group, so the caller must not free it. Null means that
// the type is not simple and has no entry in its group. The control character that begins some
// names is not removed.
const char16_t* ot_get_class_name(COB_THIS* session, ob_group* group, std::uint16_t type) {
    if (is_simple(type)) return types[type].name;
    group = group_of_type(session, group, type);
    ob_lookup_entry* entry = group ? group->type_entry(type) : nullptr;
    return entry ? group->types->type_names.name(*entry) : nullptr;
}

// Returns the bare kind of a declared variable, not shifted into place as ot_flags_for_type does.
std::uint16_t ot_storage_kind_for_type(COB_THIS* session, ob_group* group, std::uint16_t type) {
    return is_simple(type) ? static_cast<std::uint16_t>(types[type].declared_kind)
                           : class_kind(session, group, type);
}

// Returns complete flags for a value's record. The type and its group both come from the handle,
// so the current group plays no part.
std::uint16_t ot_flags_for_type(COB_THIS* session, std::uint32_t type_handle) {
    std::uint16_t type = class_of(type_handle);
    // Decimals are taken out before the other simple types because they carry the detail flag too.
    if (type == type_decimal) return with_kind(storage_kind::heap) | value_flag::detail;
    if (is_simple(type)) return with_kind(types[type].value_kind);
    if (ob_is_class_enum(session, type_handle))
        return with_kind(storage_kind::inline16) | value_flag::enumerated;
    bool autoinstantiated = is_class_type(type) && is_autoinstantiated(session, group_of(type_handle), type);
    return with_kind(storage_kind::heap) | (autoinstantiated ? value_flag::autoinstantiated : 0);
}

// Prepares a record for a new value without freeing what it held, so owned data must be released
// first.
void ot_init_value_of_type(COB_THIS* session, value_record* record, std::uint16_t type) {
    record->type = type;
    if (type == type_byte) {
        // Only the low 8 bits are cleared: bits of 0x1234 become 0x1200.
        record->bits &= ~std::uint64_t{0xFF};
        record->flags = with_kind(storage_kind::inline16);
        return;
    }
    if (is_simple(type)) {
        // Records of these types keep what they hold.
        if (type == type_void || type == type_any || type == type_cursor || type == type_dbproc ||
            type == type_basictype) {
            // Neither the kind nor the null flag changes here, only the type set above and these
            // two flags.
            record->flags &= ~(value_flag::detail | value_flag::declared);
            return;
        }
        // The flags are replaced as a whole, which also drops an old null flag: a new integer is
        // 0, not null.
        record->bits = 0;
        record->flags = with_kind(types[type].value_kind) | (type == type_decimal ? value_flag::detail : 0);
        return;
    }
    record->bits = 0;
    // The search starts in the current group, so the type must be an id as that group knows it. An
    // id without an entry becomes heap and enumerated, an entry other than a class inline16 and
    // enumerated, and a class heap, with the autoinstantiated flag if its header asks for it.
    ob_group* group = session->current_group;
    ob_class_entry* entry = ob_get_class_entry(session, &group, type);
    if (!entry)
        record->flags = with_kind(storage_kind::heap) | value_flag::enumerated;
    else if (entry->header->kind() != kind_class)
        record->flags = with_kind(storage_kind::inline16) | value_flag::enumerated;
    else
        record->flags = with_kind(storage_kind::heap) |
                        (entry->header->is_autoinstantiated() ? value_flag::autoinstantiated : 0);
}
