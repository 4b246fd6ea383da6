// What the sources about groups share.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "objmgr/group.h"
#include "objmgr/openentry.h"

namespace objmgr {

// A session has one library and one entry open at a time. While this lives it can open others: groups are
// also loaded in the middle of writing one.
class library_aside {
  public:
    explicit library_aside(COB_THIS* session)
        : session_(session), outer_(std::exchange(session->entry, &entry_)) {}
    ~library_aside() { session_->entry = outer_; }
    library_aside(const library_aside&) = delete;
    library_aside& operator=(const library_aside&) = delete;

  private:
    COB_THIS* session_;
    ob_open_entry entry_{};
    ob_open_entry* outer_;
};

// Whether the session may load groups that are for development only.
bool takes_development_groups(const COB_THIS* session);

// Drops one holder; the last one takes the group with it.
void let_go(COB_THIS* session, ob_group* group);

// Gives a slot of the session's table, which grows for it, the name and library of its entry; the library may
// be unknown. Null when memory runs out.
ob_group_slot* name_slot(COB_THIS* session, std::uint16_t group_id, const char16_t* entry,
                         const char16_t* library);
// Gives up the session's own values of a group's shared variables.
void free_shared_variables(COB_THIS* session, ob_group_slot& slot);
// Ends the objects of all unlocked groups, or of all, with those that their destructors make in any of them.
void destroy_instances(COB_THIS* session, bool of_locked_groups);
// Takes the group of a slot out of the session; the slot keeps its name and id.
void leave_group(COB_THIS* session, std::uint16_t group_id);

inline ob_group_slot* slot_of(COB_THIS* session, std::uint32_t group_id) {
    return group_id < session->group_table_size ? session->group_table + group_id : nullptr;
}

// A loader of its own for the session, with the libraries that it has; one reference is the caller's.
OB_GroupLoader* renew_loader(COB_THIS* session);

// Whether another library than the group's own has the entry that the name leads to. Loads nothing.
bool is_in_other_library(COB_THIS* session, const ob_group* group, const char16_t* name);

// Classes found by name are remembered while a program runs, until the libraries or the application change.
void forget_found_classes(COB_THIS* session);

// One block with the pointers followed by the texts that they point to.
char16_t** pack_names(COB_THIS* session, const std::vector<std::u16string_view>& names, shr_subpool subpool);

// A loaded group that has the place makes room for this one. False when this one descends from it.
[[nodiscard]] bool clear_place(COB_THIS* session, ob_group* group, const char16_t* library,
                               const char16_t* entry);
// Gives the group and its main class another name.
[[nodiscard]] bool name_group(COB_THIS* session, ob_group* group, const char16_t* new_name);
// With the extension that the entry has.
inline std::u16string renamed_entry(std::u16string_view entry, std::u16string_view new_name) {
    return std::u16string(new_name).append(entry.substr(std::min(entry.rfind(u'.'), entry.size())));
}

// The name itself for an entry that has no source.
std::u16string source_entry_name(std::u16string_view entry);

// The extension of entries whose main object is of this kind.
std::u16string_view entry_extension(std::uint16_t system_type);

}  // namespace objmgr
