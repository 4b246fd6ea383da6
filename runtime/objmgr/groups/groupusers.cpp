/*
 * Indexes loaded groups by the names they bear or refer to, and finds from a name the unlocked
 * groups that depend on it, directly or through others. A changed group is only queued; the next
 * find() reads the queue into the index before it searches. A group that leaves isn't looked up in
 * the lists: its load number rises, and find() drops entries with an older number when it meets
 * them. Nothing is recorded before the first find().
 */
#include "groupusers.h"

#include <algorithm>

#include "groups.h"
#include "objmgr/attachments.h"
#include "objmgr/loader.h"

namespace objmgr {

group_users* users_kept_by(COB_THIS* session) {
    return session->attached ? session->attached->find<group_users>() : nullptr;
}

group_users::state& group_users::state_of(std::uint16_t id) {
    // When the list grows, say from 3 to 8 states for id 7, references from earlier calls become
    // invalid.
    if (id >= states_.size()) states_.resize(id + std::size_t{1});
    return states_[id];
}

void group_users::has_changed(std::uint16_t id) {
    // However often a group changes between two searches, it is queued once, until look_at()
    // clears the flag.
    if (!is_kept_ || std::exchange(state_of(id).has_changed, true)) return;
    changed_.push_back(id);
}

void group_users::has_left(std::uint16_t id) {
    if (!is_kept_) return;
    ++state_of(id).load;
    state_of(id).known_symbols = 0;
    state_of(id).known_classes.clear();
}

digests* group_users::digests_of(const ob_group* group, ob_class_id class_id) {
    if (!is_kept_ || group->id == no_index) return nullptr;
    auto& known = state_of(group->id).known_classes;
    for (auto& [id, its_digests] : known)
        if (id == class_id) return &its_digests;
    // Adding a class may move the group's other digests, so don't keep a pointer from an earlier
    // call across this one.
    return &known.emplace_back(class_id, digests()).second;
}

std::vector<group_users::user>& group_users::users_of(std::u16string_view name) {
    name = without_namespace(name);
    auto found = users_.find(name);
    if (found == users_.end()) found = users_.emplace(name, std::vector<user>()).first;
    return found->second;
}

void group_users::add(std::u16string_view name, std::uint16_t id) {
    users_of(name).push_back({id, states_[id].load});
}

void group_users::look_at(COB_THIS* session, std::uint16_t id) {
    state& known = state_of(id);
    known.has_changed = false;
    const ob_group_slot* slot = slot_of(session, id);
    const ob_group* group = slot && slot->reference ? slot->reference->group.load() : nullptr;
    if (!group) return;
    if (!known.known_symbols) add(name_part(slot->entry_name), id);
    // Goes on where the last look ended: with 10 symbols known and 12 present, it reads only 10
    // and 11.
    for (; known.known_symbols < group->symbols->count; ++known.known_symbols) {
        const ob_glbsym_entry& symbol = group->symbols->entries[known.known_symbols];
        if (!symbol.is_declaration()) add(group->pool->text(symbol.name_offset), id);
    }
}

std::vector<std::uint16_t> group_users::find(COB_THIS* session, std::u16string_view name) {
    // The flag must be set before the loop, since has_changed() ignores groups while no index is
    // kept.
    if (!std::exchange(is_kept_, true))
        for (std::uint32_t id = 0; id < session->group_table_size; ++id)
            if (session->group_table[id].reference) has_changed(static_cast<std::uint16_t>(id));
    for (std::uint16_t id : std::exchange(changed_, {})) look_at(session, id);

    std::vector<std::uint16_t> found;
    std::vector<bool> is_found(session->group_table_size);
    auto add_users = [&](std::u16string_view of) {
        std::vector<user>& all = users_of(of);
        std::erase_if(all, [this](const user& each) { return each.load != states_[each.id].load; });
        for (const user& each : all) {
            if (is_found[each.id] || session->group_table[each.id].lock_state != lock_none) continue;
            is_found[each.id] = true;
            found.push_back(each.id);
        }
    };
    add_users(name);
    // The list grows during the loop, hence the index instead of an iterator. If A refers to the
    // name and B to a class that A declares, A's turn appends B. Cycles end because is_found
    // admits each id once.
    for (std::size_t i = 0; i < found.size(); ++i) {
        const OB_GroupReference* reference = session->group_table[found[i]].reference;
        const ob_group* group = reference ? reference->group.load() : nullptr;
        std::uint32_t cursor = 0;
        while (const ob_glbsym_entry* declared =
                   group ? ob_next_glbsym_decl(session, group->symbols, glbsym_any, &cursor) : nullptr)
            add_users(group->pool->text(declared->name_offset));
    }
    std::ranges::sort(found);
    return found;
}

}  // namespace objmgr
