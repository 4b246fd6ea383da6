// Variables that an entry shares among its instances, and global ones. Extensions name both by numbers.
//
// A global variable is also a shared variable of the entry that declares it. If that entry is the
// application, both have the same number. A global variable of any other entry gets a number here, which
// stands for its place in `globals_of_entries_`.
#include "objmgr/variables.h"

#include "located.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "shr/text.h"

using namespace extension;

namespace {

// The top bit of a 16-bit number sets the two kinds of global variables apart. Below it lie the
// application's own numbers; with it, the remaining bits are a place in the table.
constexpr OVId of_other_entry = 0x8000;

// Finds the record behind a shared variable. A null group or an unknown variable gives an empty
// result, which the callers below test or pass on.
located find(COV_Session& session, OVGroup group, OVId variable) {
    value_record* record = group ? ob_shared_lv(session.session, group, variable) : nullptr;
    // This step may replace the group as well as the record, so the group's id must be read after
    // it.
    if (record) record = objmgr::variable_behind(session.session, &group, record);
    return {session.session, record, group ? group->id : no_index};
}

// Null when the session has no default application. GetGlobalVarID then gives table numbers to all
// global variables it finds.
OVGroup application_of(COB_THIS* session) {
    return session->default_appl_file && session->default_appl_name
               ? ob_load_group_by_lib_entry(session, session->default_appl_file, session->default_appl_name,
                                            lock_none, 0)
               : nullptr;
}

}  // namespace

// Names are looked up in lower case. The type and the value are filled in by the search but not
// needed here.
OVId COV_Session::GetSharedVarID(OVGroup group, text name) {
    std::uint16_t type;
    value_record* value;
    return group && name ? ob_shared_var_reference(session, group, lower(name).c_str(), &type, &value)
                         : ov_no_id;
}

OVId COV_Session::GetGlobalVarID(text name) {
    std::uint16_t group_id = no_index;
    const OVId found = name ? ob_global_decl_search(session, lower(name).c_str(), &group_id) : ov_no_id;
    const ob_group* application = found == ov_no_id ? nullptr : application_of(session);
    // The application's variables keep their own numbers, so find_global can use them without the
    // table.
    if (found == ov_no_id || (application && application->id == group_id)) return found;
    const std::pair wanted(group_id, found);
    // A pair that is already known keeps its number, so asking twice for one name gives the same
    // answer. The table may only grow at its end: removing or reordering pairs would change what
    // the numbers already given out mean.
    const auto known = std::find(globals_of_entries_.begin(), globals_of_entries_.end(), wanted);
    // Reckoned before push_back, which may invalidate the iterators. If variable 2 of group 7 is
    // the first pair, its place is 0 and its number 0x8000; the next new pair gets 0x8001.
    const auto place = static_cast<OVId>(known - globals_of_entries_.begin());
    if (known == globals_of_entries_.end()) globals_of_entries_.push_back(wanted);
    return of_other_entry | place;
}

// Undoes GetGlobalVarID: 0x8001 leads to the second pair of the table, and 5 to variable 5 of the
// application.
std::pair<OVGroup, OVId> COV_Session::find_global(OVId variable) {
    if (!(variable & of_other_entry)) return {application_of(session), variable};
    const std::size_t place = variable - of_other_entry;
    // A number that was never given out yields a null group, for which find() gives an empty
    // result instead of reading past the table.
    if (place >= globals_of_entries_.size()) return {nullptr, ov_no_id};
    const auto [group_id, own] = globals_of_entries_[place];
    return {find_group(session, group_id), own};
}

// An unknown variable has the type ov_void; the array and object tests below answer false for it.
OVType COV_Session::GetSharedVarType(OVGroup group, OVId variable) {
    const located at = find(*this, group, variable);
    return at ? at.where().record().type : OVType{ov_void};
}
OVBool COV_Session::IsSharedVarNull(OVGroup group, OVId variable) {
    return find(*this, group, variable).is_null();
}
void COV_Session::SetSharedVarToNull(OVGroup group, OVId variable) { find(*this, group, variable).clear(); }
OVBool COV_Session::IsSharedVarArray(OVGroup group, OVId variable) {
    const located at = find(*this, group, variable);
    return at && at.where().record().is_array();
}
OVBool COV_Session::IsSharedVarObject(OVGroup group, OVId variable) {
    const located at = find(*this, group, variable);
    return at && holds_object(at.where().record());
}

// This and the other functions for global variables turn the number into a group and that group's
// own number, then go the way of the shared ones, so both kinds treat missing variables alike.
OVType COV_Session::GetGlobalVarType(OVId variable) {
    const auto [group, own] = find_global(variable);
    return GetSharedVarType(group, own);
}
OVBool COV_Session::IsGlobalVarNull(OVId variable) {
    const auto [group, own] = find_global(variable);
    return IsSharedVarNull(group, own);
}
void COV_Session::SetGlobalVarToNull(OVId variable) {
    const auto [group, own] = find_global(variable);
    SetSharedVarToNull(group, own);
}
OVBool COV_Session::IsGlobalVarArray(OVId variable) {
    const auto [group, own] = find_global(variable);
    return IsSharedVarArray(group, own);
}
OVBool COV_Session::IsGlobalVarObject(OVId variable) {
    const auto [group, own] = find_global(variable);
    return IsSharedVarObject(group, own);
}

// Makes two getters for a type listed in typedslots.def, one for shared and one for global
// variables. The type must have a getter of the same name in `value`, because the macro builds the
// member's name from it.
#define OV_GET(name, type)                                                                  \
    type COV_Session::Get##name##SharedVar(OVGroup group, OVId variable, OVBool* is_null) { \
        return find(*this, group, variable).read(&value::Get##name, is_null);               \
    }                                                                                       \
    type COV_Session::Get##name##GlobalVar(OVId variable, OVBool* is_null) {                \
        const auto [group, own] = find_global(variable);                                    \
        return Get##name##SharedVar(group, own, is_null);                                   \
    }
// The setters follow the same pattern and return the status of the write.
#define OV_SET(name, type)                                                                 \
    OVStatus COV_Session::Set##name##SharedVar(OVGroup group, OVId variable, type given) { \
        return find(*this, group, variable).write(&value::Set##name, given);               \
    }                                                                                      \
    OVStatus COV_Session::Set##name##GlobalVar(OVId variable, type given) {                \
        const auto [group, own] = find_global(variable);                                   \
        return Set##name##SharedVar(group, own, given);                                    \
    }
#define OV_ARRAYS
#include "typedslots.def"

IOV_Value* COV_Session::GetAnySharedVar(OVGroup group, OVId variable, OVBool* is_null) {
    return find(*this, group, variable).show(*this, is_null);
}
IOV_Value* COV_Session::GetAnyGlobalVar(OVId variable, OVBool* is_null) {
    const auto [group, own] = find_global(variable);
    return GetAnySharedVar(group, own, is_null);
}
