// Editing of whole groups, for the development tools: copying, moving, renaming, saving and deleting them
// with everything that belongs to them.
//
// A library holds up to four entries for each object: the compiled group, its source, its resources and its
// properties. What belongs together is written in one transaction, and an old entry goes only when the new
// one takes its place. Operations on groups in memory change no library until the group is saved; those that
// take an entry's name change libraries alone. Nobody else may use a group while it is edited.
#pragma once

#include "objmgr/group.h"

// A group of the new name in memory. 65535 when there can be none.
OV_EXPORT ob_index ob_copy_group(COB_THIS* session, std::uint16_t group_id, const char16_t* new_name,
                                 const char16_t* library);
OV_EXPORT ob_flag ob_move_group(COB_THIS* session, std::uint16_t group_id, const char16_t* library);
// 0 with a status when the name can't be had: a group must not take the place of its own ancestor.
OV_EXPORT ob_flag ob_rename_group(COB_THIS* session, std::uint16_t group_id, const char16_t* new_name);
// The slot's group makes room for another, which no loader holds yet. 0: the new group stays the caller's.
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
// 1 when everything that the source library holds of it is in the target, at least group and source.
OV_EXPORT ob_flag ob_copy_lib_entry_with_companions(COB_THIS* session, const char16_t* entry,
                                                    const char16_t* from, const char16_t* to);

// The working group: edits that are put aside while the session uses the group as it is stored.
OV_EXPORT void ob_save_working_group(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT void ob_delete_working_group(COB_THIS* session);
OV_EXPORT void ob_restore_working_group(COB_THIS* session, std::uint16_t group_id);

// Source texts come into a group when they are first wanted.
OV_EXPORT ob_flag ob_load_group_source(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT ob_flag ob_recompile_group_scripts(COB_THIS* session, std::uint16_t group_id);
// Gives the result to keep in the slot; the status is 0 for success.
std::uint32_t ob_compile_entry_ok(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                  ob_group* group, std::uint32_t* status);

// The name of the group's entry as it is in a namespace, null for none. The caller frees it in the session's
// heap.
OV_EXPORT char16_t* ob_get_qualified_name_with_namespace(COB_THIS* session, ob_group* group,
                                                         const char16_t* space);

namespace objmgr {

// From now on the group is that of another entry.
void rename_entry(COB_THIS* session, ob_group* group, const char16_t* entry);
// Unloads the entry's group, and all that know something of it, directly or through others: what they know is
// out of date when it changes. Locked groups stay; with an application, whose variables are global, all
// others go.
void clear_users_of(COB_THIS* session, const char16_t* entry);
// Answers the former state.
bool set_compiling(COB_THIS* session, bool is_compiling);
// For the time in which nobody but this session adds entries to its libraries.
void keep_entry_names(COB_THIS* session, bool keeps);
// An entry has been written: what is kept of the library's names is right again.
void add_entry_name(COB_THIS* session, const char16_t* library, const char16_t* entry);

}  // namespace objmgr
