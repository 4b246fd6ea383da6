// Editing of whole groups, for the development tools: copying, moving, renaming, saving and deleting them
// with everything that belongs to them.
//
// A library holds up to four entries for each object: the compiled group, its source, its resources and its
// properties. What belongs together is written in one transaction, and an old entry goes only when the new
// one takes its place. Operations on groups in memory change no library until the group is saved; those that
// take an entry's name change libraries alone. Nobody else may use a group while it is edited.
#pragma once

#include "objmgr/group.h"

// Copies a group in memory. Returns the id of the copy, 65535 after a failure.
OV_EXPORT ob_index ob_copy_group(COB_THIS* session, std::uint16_t group_id, const char16_t* new_name,
                                 const char16_t* library);
OV_EXPORT ob_flag ob_move_group(COB_THIS* session, std::uint16_t group_id, const char16_t* library);
// Returns 0 and sets last_status when the name can't be had: a group must not replace its own ancestor.
OV_EXPORT ob_flag ob_rename_group(COB_THIS* session, std::uint16_t group_id, const char16_t* new_name);
// Replaces a group by another one, which no loader holds yet. When this returns 0, the new group is still the
// caller's.
OV_EXPORT ob_flag ob_replace_group(COB_THIS* session, std::uint16_t group_id, ob_group* group);

OV_EXPORT ob_flag ob_group_save(COB_THIS* session, std::uint16_t group_id, const char16_t* library,
                                const char16_t* comment);
OV_EXPORT ob_flag ob_group_save_win(COB_THIS* session, std::uint16_t group_id, const char16_t* library,
                                    const char16_t* comment, std::uint32_t window_flag);

OV_EXPORT ob_flag ob_copy_group_with_name(COB_THIS* session, const char16_t* entry, const char16_t* from,
                                          const char16_t* to);
OV_EXPORT ob_flag ob_move_group_with_name(COB_THIS* session, const char16_t* entry, const char16_t* from,
                                          const char16_t* to);
OV_EXPORT ob_flag ob_delete_group(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT ob_flag ob_delete_group_with_name(COB_THIS* session, const char16_t* library, const char16_t* name,
                                            std::uint16_t system_type);
// Returns 1 when the target has all that the source library holds of the entry, at least group and source.
OV_EXPORT ob_flag ob_copy_lib_entry_with_companions(COB_THIS* session, const char16_t* entry,
                                                    const char16_t* from, const char16_t* to);

// The working group: edits that are put aside while the session uses the group as it is stored.
OV_EXPORT void ob_save_working_group(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT void ob_delete_working_group(COB_THIS* session);
OV_EXPORT void ob_restore_working_group(COB_THIS* session, std::uint16_t group_id);

// Reads the group's source texts, unless it has them. Groups are loaded without them.
OV_EXPORT ob_flag ob_load_group_source(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT ob_flag ob_recompile_group_scripts(COB_THIS* session, std::uint16_t group_id);
// Gives the group its source texts. Returns the slot's new compile_result; the status is 0 for success.
std::uint32_t ob_compile_entry_ok(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                  ob_group* group, std::uint32_t* status);

// Returns the group's entry name with a namespace, null for none, in a block of the session's heap to free.
OV_EXPORT char16_t* ob_get_qualified_name_with_namespace(COB_THIS* session, ob_group* group,
                                                         const char16_t* space);

namespace objmgr {

// Assigns the group to another entry.
void rename_entry(COB_THIS* session, ob_group* group, const char16_t* entry);
// Unloads the entry's group and all groups that refer to it, directly or through others, since they are out
// of date when it changes. Locked groups stay. For an application, whose variables are global, all others go.
void clear_users_of(COB_THIS* session, const char16_t* entry);
// Returns the former state.
bool set_compiling(COB_THIS* session, bool is_compiling);
// Caches the names of library entries while `keeps` is set. No other session may add entries then.
void keep_entry_names(COB_THIS* session, bool keeps);
// Updates the cached names after an entry has been written.
void add_entry_name(COB_THIS* session, const char16_t* library, const char16_t* entry);

}  // namespace objmgr
