// Which loaded groups know something of which others: kept while a session compiles entries one by one, so
// that not all groups are searched for each.
//
// Groups refer to each other by names. One that leaves is not looked for: its load counts no more.
#pragma once

#include "digests.h"
#include "objmgr/group.h"
#include "objmgr/names.h"

namespace objmgr {

class group_users {
  public:
    // Unlocked groups that bear the name or refer to it, and their users, by rising ids.
    std::vector<std::uint16_t> find(COB_THIS* session, std::u16string_view name);
    // Until the next search.
    void forget() { *this = {}; }

    // The group was loaded, or refers to something new.
    void has_changed(std::uint16_t id);
    void has_left(std::uint16_t id);

    // What a class is like, as long as its group stays: its users go when an ancestor does. Without bounds
    // until it has been worked out; null while nothing is kept.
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

// Null while the session keeps none.
group_users* users_kept_by(COB_THIS* session);

}  // namespace objmgr
