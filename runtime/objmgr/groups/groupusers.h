// An index of which loaded groups refer to which others. It is kept while a session compiles entries one by
// one, so that not all groups are searched for each.
//
// Groups refer to each other by names. Each name is listed with the number of times that its group has left
// the session; when the group leaves once more, the name doesn't count any longer.
#pragma once

#include "digests.h"
#include "objmgr/group.h"
#include "objmgr/names.h"

namespace objmgr {

class group_users {
  public:
    // Returns the unlocked groups that bear the name or refer to it, and all their users, by rising ids.
    std::vector<std::uint16_t> find(COB_THIS* session, std::u16string_view name);
    // Drops the index; the next find() builds it anew.
    void forget() { *this = {}; }

    // Call it when the group was loaded, or refers to something new.
    void has_changed(std::uint16_t id);
    void has_left(std::uint16_t id);

    // Returns the place for a class's digests, whose bounds are 0 until they are computed; null without an
    // index. They last as long as the group, which leaves when an ancestor's group does.
    digests* digests_of(const ob_group* group, ob_class_id class_id);

  private:
    struct user {
        std::uint16_t id;
        std::uint32_t load;
    };
    struct state {
        std::uint32_t load = 0, known_symbols = 0;
        bool has_changed = false;
        std::vector<std::pair<ob_class_id, digests>> known_classes;
    };
    state& state_of(std::uint16_t id);
    void look_at(COB_THIS* session, std::uint16_t id);
    void add(std::u16string_view name, std::uint16_t id);
    std::vector<user>& users_of(std::u16string_view name);

    bool is_kept_ = false;
    name_map<std::vector<user>> users_;  // by names without their namespace
    std::vector<state> states_;          // by id
    std::vector<std::uint16_t> changed_;
};

// Returns the session's index, or null when it keeps none.
group_users* users_kept_by(COB_THIS* session);

}  // namespace objmgr
