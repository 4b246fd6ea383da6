// How the shared and global variables of a group get their first values in a session.
//
// Constructors may use any variable, so those that need no script come first, and then the other objects in
// the order of their variables. While an application starts, these objects wait until its group is known,
// which has the global variables, and until the usual global objects are made.
#include "groups/groups.h"
#include "objectparts.h"
#include "objmgr/arrays.h"
#include "objmgr/classes.h"
#include "objmgr/lifetimes.h"
#include "objmgr/loader.h"
#include "objmgr/rtdata.h"
#include "objmgr/variables.h"

namespace {

// The state of the session while a group's variables get their first values. Scripts that make objects for
// them may load other groups, whose variables are then initialised too.
class initialisation_scope {
  public:
    explicit initialisation_scope(COB_THIS* session)
        : session_(session),
          runtime_flag_(std::exchange(session->runtime_flag, 0)),
          routine_(std::exchange(session->current_routine_instance, nullptr)) {
        ++session_->lifetimes->initialising_variables;
    }
    ~initialisation_scope() {
        --session_->lifetimes->initialising_variables;
        session_->runtime_flag = runtime_flag_;
        session_->current_routine_instance = routine_;
    }
    initialisation_scope(const initialisation_scope&) = delete;
    initialisation_scope& operator=(const initialisation_scope&) = delete;

  private:
    COB_THIS* session_;
    std::uint32_t runtime_flag_;
    ob_routine_instance* routine_;
};

ob_looksym* variables_of(COB_THIS* session, const ob_group* group) {
    const ob_group_slot* slot = objmgr::slot_of(session, group->id);
    return slot ? slot->shared_variables : nullptr;
}

template <typename Wanted>
void init_those(COB_THIS* session, ob_looksym& table, ob_group* group, Wanted is_wanted) {
    for (std::uint32_t i = 0; ob_lookup_entry* entry = table.entry(i); ++i)
        if (entry->is_declared() && entry->reference_kind() == 0 && is_wanted(*entry))
            objmgr::init_variable(session, table, *entry, group, &entry->value);
}

bool has_own_objects(const value_record& value) {
    return is_class_type(value.type) && value.flags & value_flag::autoinstantiated;
}

// Whether the object that comes with the value has a constructor, or one that comes with its fields has.
bool is_constructed(COB_THIS* session, ob_group* group, const value_record& value,
                    std::vector<const OB_RUNTIME_CLASS*>& seen) {
    OB_RUNTIME_CLASS* made =
        has_own_objects(value) ? ob_get_runtime_class(session, group, value.type) : nullptr;
    if (!made || std::find(seen.begin(), seen.end(), made) != seen.end()) return false;
    seen.push_back(made);
    if (objmgr::runs_event(session, made, 0)) return true;
    return objmgr::provide_image(session, made) && made->instance_image &&
           std::any_of(
               made->instance_image, made->instance_image + made->field_count,
               [&](const value_record& field) { return is_constructed(session, made->group, field, seen); });
}

bool starts_without_items(COB_THIS* session, const ob_looksym& table, const ob_lookup_entry& entry) {
    return entry.value.is_array() && entry.data_offset != no_offset &&
           !ob_get_array_len(session,
                             reinterpret_cast<const ob_arraydef*>(table.pool->item(entry.data_offset)));
}

}  // namespace

void objmgr::init_variables(COB_THIS* session, ob_looksym* table, ob_group* group) {
    init_those(session, *table, group, [&](const ob_lookup_entry& entry) {
        std::vector<const OB_RUNTIME_CLASS*> seen;
        return starts_without_items(session, *table, entry) ||
               !is_constructed(session, group, entry.value, seen);
    });
    if (!session->rtdata || !session->rtdata->application_starts) ob_init_group_objects(session, group);
}

void ob_init_group_objects(COB_THIS* session, ob_group* group) {
    ob_looksym* table = variables_of(session, group);
    if (!table) return;
    initialisation_scope scope(session);
    init_those(session, *table, group, [](const ob_lookup_entry& entry) {
        return has_own_objects(entry.value) && !entry.value.bits;
    });
}

void ob_init_group_vars(COB_THIS* session, ob_group* group) {
    std::uint32_t mode = session->run_mode;
    if (mode == mode_import || mode == mode_build || mode == mode_symbols) return;
    if (session->runtime_flag != 1 && !session->lifetimes->initialising_variables) return;
    ob_looksym* table = variables_of(session, group);
    if (!table) return;
    initialisation_scope scope(session);
    objmgr::init_variables(session, table, group);
}
