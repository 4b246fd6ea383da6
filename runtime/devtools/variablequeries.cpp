// Local, shared and global variables for the debugger. An argument passed by reference has the value of the
// caller's variable.
#include "objmgr/calls.h"
#include "objmgr/classes.h"
#include "objmgr/fields.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "objmgr/variables.h"
#include "shr/text.h"
#include "values/assign.h"
#include "values/convert.h"
#include "varinfo.h"

using devtools::give_array;
using devtools::give_record;

namespace {

// Bits in the attributes of an entry. The same field holds two access levels above them, which
// describe() unpacks.
constexpr std::uint16_t is_constant = 0x04, is_indirect = 0x02;

// The lists, the search for a local name and declares() leave out entries in this mode.
// group_variables::find() does not, so its callers must decide beforehand.
bool is_reference(const ob_lookup_entry& entry) {
    return entry.value.reference_mode() == objmgr::variable_of_other_group;
}

// An argument passed by reference holds a packet instead of a value. Follows it to the caller's
// variable; a null value, a null packet or a packet without a target gives null.
value_record* behind_packet(COB_THIS* session, value_record* value) {
    if (!value || !value->is_packet()) return value;
    const auto* packet = value->pointer<ot_refpak>();
    return packet ? objmgr::packet_target(session, *packet) : nullptr;
}

// Fills in what the table knows first and the value last. Without a value the record still has its
// name, type and access, while its place and watchpoint stay null.
OB_VARINFO describe(COB_THIS* session, ob_looksym& table, std::uint32_t index, std::uint16_t group_id,
                    value_record* value) {
    const ob_lookup_entry& entry = *table.entry(index);
    OB_VARINFO info{};
    info.index = static_cast<std::uint16_t>(index);
    info.name = table.name(entry);
    info.group_id = group_id;
    info.declared_type = entry.value.type;
    info.access[0] = entry.value.flags >> field_flag::access_shift;
    // The shift binds more tightly than the mask, so these are bits 4 to 5 and 6 to 7. Attributes
    // of 0x90 give 1 here and 2 on the next line.
    info.access[1] = entry.attributes >> 4 & 3;
    info.access[2] = entry.attributes >> 6 & 3;
    info.flags =
        field_can_be_read | (entry.attributes & is_constant ? field_is_constant : field_can_be_written);
    if (entry.attributes & is_indirect) info.flags |= field_is_indirect;
    if (entry.value.flags & field_flag::instance_variable) info.flags |= variable_flag::instance_variable;
    info.owner = &table;
    // For a reference this is the caller's variable, so the value and the watchpoint below are
    // those of the variable itself and not of the packet.
    info.place = behind_packet(session, value);
    if (!info.place) return info;
    // From here on there are two records: the copy for display, and the place, which still leads
    // to the live variable.
    info.value = *info.place;
    info.watchpoint = rt_find_watchpoint_by_address(session, info.place);
    ob_group* group = find_group(session, group_id);
    // Resolves the constant in the copy only, so that looking at a variable does not change it. It
    // comes before the item's name is sought, which needs the resolved value.
    if (info.value.kind() == storage_kind::constant && !info.value.is_array())
        ot_resolve_const_ptr(session, group, &info.value);
    info.item_name = devtools::name_of_item(session, group_id, info.declared_type, info.value);
    return info;
}

// Which variables of a group are wanted.
struct wanted_variables {
    bool shared, global;
};

// Reads the one table in which a group keeps its shared variables and the globals it declares.
// Without a group or a table, table_ is null, and the methods then act as if there were no
// variables.
class group_variables {
  public:
    group_variables(COB_THIS* session, std::uint16_t group_id)
        : session_(session), group_(find_group(session, group_id)) {
        // The id is used as an index only after find_group() has found a group for it.
        if (group_) table_ = session->group_table[group_id].shared_variables;
    }

    // Returns the wanted variables for which `fits` is true.
    template <typename Fits>
    std::vector<OB_VARINFO> list(wanted_variables wanted, Fits fits) {
        std::vector<OB_VARINFO> infos;
        for (std::uint32_t i = 0; table_ && table_->entry(i); ++i) {
            const ob_lookup_entry& entry = *table_->entry(i);
            const char16_t* name = table_->name(entry);
            // Leaves out references, names that no source has, and the variable that is named like
            // the group itself.
            if (is_reference(entry) || *name == devtools::internal_name ||
                shr_text_same_name(name, group_->name()))
                continue;
            // The entry does not tell shared from global, so the group's global declarations are
            // searched for the name.
            const bool is_global = ob_glbsym_decl_search(session_, group_, name, glbsym_variable);
            if ((is_global ? wanted.global : wanted.shared) && fits(entry, is_global))
                infos.push_back(tell(i));
        }
        return infos;
    }

    // Returns a new record that the caller frees, or null for an unknown name.
    OB_VARINFO* find(const char16_t* name) {
        const ob_index index = table_ ? ob_looksym_reference(session_, table_, name) : no_index;
        return index == no_index ? nullptr : give_record(session_, tell(index));
    }
    bool declares(const char16_t* name) {
        const ob_index index = table_ ? ob_looksym_reference(session_, table_, name) : no_index;
        return index != no_index && !is_reference(*table_->entry(index)) &&
               table_->entry(index)->is_declared();
    }
    ob_group* group() const { return group_; }

  private:
    // The value lies in the table entry itself, whereas a local variable has its value in the
    // routine instance.
    OB_VARINFO tell(std::uint32_t index) {
        return describe(session_, *table_, index, group_->id, &table_->entry(index)->value);
    }

    COB_THIS* session_;
    ob_group* group_;
    ob_looksym* table_ = nullptr;
};

// Describes the variable that the running line sees. `first` is the first one with its name.
OB_VARINFO describe_local(COB_THIS* session, ob_index first) {
    const ob_routine_instance* routine = session->current_routine_instance;
    ob_looksym& locals = routine->locals->locals;
    // Several variables of a routine can share a name, and the later ones carry a trailing mark in
    // the table. Value and type come from the one in sight, but the name from the first, which has
    // no mark.
    const ob_index index = rt_variable_in_sight(session, first);
    OB_VARINFO info = describe(session, locals, index, routine->group_id, routine->variable(index));
    info.name = locals.name(*locals.entry(first));
    return info;
}

}  // namespace

OB_VARINFO* ob_get_local_var_info(COB_THIS* session, std::uint32_t* count) {
    session->last_status = 0;
    const ob_routine_instance* routine = session->current_routine_instance;
    std::vector<OB_VARINFO> infos;
    for (ob_index i = 0; routine && routine->locals->locals.entry(i); ++i) {
        const ob_lookup_entry& entry = *routine->locals->locals.entry(i);
        const char16_t* name = routine->locals->locals.name(entry);
        // Lists each name once. With entries "i" and "i`" the second is passed over, and
        // describe_local() chooses between them for the first.
        const bool is_first = !std::u16string_view(name).ends_with(u'`');
        if (is_first && !is_reference(entry) && *name != devtools::internal_name)
            infos.push_back(describe_local(session, i));
    }
    return give_array(session, infos, count);
}

OB_VARINFO* ob_named_local_var_info(COB_THIS* session, const char16_t* name) {
    const ob_routine_instance* routine = session->current_routine_instance;
    if (!routine) return nullptr;
    const ob_index index = ob_looksym_reference(session, &routine->locals->locals, name);
    if (index == no_index || is_reference(*routine->locals->locals.entry(index))) return nullptr;
    return give_record(session, describe_local(session, index));
}

OB_VARINFO* ob_get_shared_var_info(COB_THIS* session, std::uint16_t group_id, std::uint32_t shared,
                                   std::uint32_t global, std::uint32_t* count) {
    session->last_status = 0;
    std::vector<OB_VARINFO> infos =
        group_variables(session, group_id)
            .list({shared != 0, global != 0}, [](const ob_lookup_entry& entry, bool is_global) {
                // Shared variables must be declared to be listed; globals are taken either way.
                return is_global || entry.is_declared();
            });
    // Replaces the levels that describe() unpacked, so all three read 1 in this list whatever the
    // table holds.
    for (OB_VARINFO& each : infos) std::fill(std::begin(each.access), std::end(each.access), 1);
    return give_array(session, infos, count);
}

OB_VARINFO* ob_get_shared_vars_of_class(COB_THIS* session, ob_class_hndl handle, std::uint32_t shared,
                                        std::uint32_t global, std::uint16_t type, std::uint32_t* count) {
    session->last_status = 0;
    group_variables variables(session, group_of(handle));
    // Numbers of system classes belong to the system group, the others to the group of the handle,
    // so the filter needs the group along with the number.
    ob_group* wanted_group = is_system_class(type) ? session->system_typedef_group : variables.group();
    const auto fits = [&](const ob_lookup_entry& entry, bool) {
        return ob_type_matches_filter(session, variables.group(), entry.value.type, wanted_group, type) != 0;
    };
    return give_array(session, variables.list({shared != 0, global != 0}, fits), count);
}

OB_VARINFO* ob_named_shared_var_info(COB_THIS* session, std::uint16_t group_id, const char16_t* name) {
    group_variables variables(session, group_id);
    // find() alone would also accept references and undeclared entries.
    return variables.declares(name) ? variables.find(name) : nullptr;
}

OB_VARINFO* ob_named_global_var_info(COB_THIS* session, const char16_t* name) {
    std::uint16_t group_id;
    // The search sets the group id, which is read only when the name was found.
    return ob_global_decl_search(session, name, &group_id) == no_index
               ? nullptr
               : group_variables(session, group_id).find(name);
}

// These two names are made up from the current object and have no table entry. Owner and place
// therefore stay null. Null is returned for another name, without a current object, or when
// "parent" is asked of an object that is not nested.
OB_VARINFO* ob_named_special_var_info(COB_THIS* session, const char16_t* name) {
    const bool is_parent = shr_text_same_name(name, u"parent");
    if (!is_parent && !shr_text_same_name(name, u"this")) return nullptr;
    OB_OBJECT* object = session->current_object;
    if (object && is_parent) object = ot_get_nested_obinst(session, object);
    if (!object) return nullptr;
    const ob_class_hndl handle = ob_get_obinst_class_hndl(session, object);
    OB_VARINFO info{};
    info.name = is_parent ? u"parent" : u"this";
    info.group_id = group_of(handle);
    info.declared_type = class_of(handle);
    // The value is a fresh record that refers to the object by its address.
    info.value = {reinterpret_cast<std::uint64_t>(object), value_word::heap, class_of(handle)};
    info.flags = field_can_be_written | field_can_be_read;
    return give_record(session, info);
}

rt_watchpoint* ob_get_info_watchpoint(COB_THIS*, const OB_VARINFO* variable) { return variable->watchpoint; }

value_record* ob_get_watchpoint_lvalue(COB_THIS*, const OB_VARINFO* variable) {
    // Only variables that come from a table have an owner, and only those offer a place to watch.
    return variable->owner ? variable->place : nullptr;
}

// A null reference does not count, since its bits are zero.
ob_flag ob_is_a_typedef(COB_THIS*, const value_record* value) {
    return value->kind() == storage_kind::heap && !value->is_array() && is_class_type(value->type) &&
           value->bits;
}

ob_flag ob_is_an_enum(COB_THIS* session, std::uint16_t group_id, const value_record* value) {
    if (!is_class_type(value->type)) return 0;
    // A system class is looked up in its own group, and the given group id is then not used.
    ob_group* group =
        is_system_class(value->type) ? session->system_typedef_group : find_group(session, group_id);
    return group && ob_is_type_enum(session, group, value->type);
}

char16_t* ob_get_array_bounds_string(COB_THIS* session, const void*, const value_record* value) {
    const auto* array = value->is_array() ? value->pointer<const ob_array>() : nullptr;
    return array ? ob_format_array_bounds(session, array->dimensions, array->bounds(), array->is_unbounded())
                 : nullptr;
}

// A field without an object has bounds, but no array.
char16_t* ob_get_array_bounds_string_from_field_info(COB_THIS* session, const OB_VARINFO* variable) {
    if (!variable->value.is_array()) return nullptr;
    // The owner tells what the value points to: an array for a variable from a table, otherwise
    // just the declaration of its bounds. Mixing them up would read one structure as the other.
    if (variable->owner) return ob_get_array_bounds_string(session, nullptr, &variable->value);
    return devtools::format_bounds(session, variable->value.pointer<const ob_arraydef>());
}
