// What the sources about groups share.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "objmgr/group.h"
#include "objmgr/openentry.h"

namespace objmgr {

// A session has one library and one entry open at a time. While this object lives the session can open
// others: groups are also loaded in the middle of writing one.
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

// Returns the class that has the group's name; no_class without a group.
inline ob_class_id main_class(COB_THIS* session, ob_group* group) {
    return group ? ob_type_reference(session, group, group->name()) : no_class;
}
// Whether the session may load groups that are for development only.
bool takes_development_groups(const COB_THIS* session);

// Releases one hold on the group; the last one frees it.
void let_go(COB_THIS* session, ob_group* group);

// Enters the name and library of an entry in a slot of the session's group table, which grows if need be. The
// library may be null. Returns null when memory runs out.
ob_group_slot* name_slot(COB_THIS* session, std::uint16_t group_id, const char16_t* entry,
                         const char16_t* library);
// Frees the session's own values of a group's shared variables.
void free_shared_variables(COB_THIS* session, ob_group_slot& slot);
// Destroys the objects of all unlocked groups, or of all groups, and the objects that their destructors make.
void destroy_instances(COB_THIS* session, bool of_locked_groups);
// Takes the group of a slot out of the session; the slot keeps its name and id.
void leave_group(COB_THIS* session, std::uint16_t group_id);

inline ob_group_slot* slot_of(COB_THIS* session, std::uint32_t group_id) {
    return group_id < session->group_table_size ? session->group_table + group_id : nullptr;
}

// Gives the session a new loader of its own for its present libraries. The caller releases one reference.
OB_GroupLoader* renew_loader(COB_THIS* session);

// Whether another library than the group's own has the entry that the name leads to. Loads nothing.
bool is_in_other_library(COB_THIS* session, const ob_group* group, const char16_t* name);

// Clears the cache of classes found by name. Needed when the libraries or the application change.
void forget_found_classes(COB_THIS* session);

// Copies the names into one block: the pointers, followed by the texts.
char16_t** pack_names(COB_THIS* session, const std::vector<std::u16string_view>& names, shr_subpool subpool);

// Removes another group that is loaded from this entry. Returns false when the given one descends from it.
[[nodiscard]] bool clear_place(COB_THIS* session, ob_group* group, const char16_t* library,
                               const char16_t* entry);
// Gives the group and its main class another name.
[[nodiscard]] bool name_group(COB_THIS* session, ob_group* group, const char16_t* new_name);
// Returns the new name with the extension of the entry.
inline std::u16string renamed_entry(std::u16string_view entry, std::u16string_view new_name) {
    return std::u16string(new_name).append(entry.substr(std::min(entry.rfind(u'.'), entry.size())));
}

// Returns the name of the entry with the source; the given name when there is no source.
std::u16string source_entry_name(std::u16string_view entry);

// Returns the extension of entries whose main object is of this kind.
std::u16string_view entry_extension(std::uint16_t system_type);

}  // namespace objmgr
