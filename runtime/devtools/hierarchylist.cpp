#include <map>

#include "ancestors.h"
#include "compilelists.h"
#include "objmgr/elements.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/names.h"
#include "systemtypes/windows.h"
#include "varinfo.h"

namespace {

constexpr std::uint32_t no_ancestor = 65535;

class hierarchy {
  public:
    hierarchy(COB_THIS* session, std::uint16_t system_type)
        : session_(session), system_type_(system_type), mode_(ob_set_mode(session, mode_import)) {}
    ~hierarchy() {
        ob_clear_unlocked_groups(session_);
        ob_set_mode(session_, mode_);
    }
    hierarchy(const hierarchy&) = delete;
    hierarchy& operator=(const hierarchy&) = delete;

    std::vector<ob_hierarchy_record> run() {
        for (const ob_liblist_entry* each : objmgr::elements<ob_liblist_entry>(session_->liblist)) {
            if (each->kind != library_listed) continue;
            const libraries::open_library opened = libraries::open(each->name, SHR_LIB_READ);
            for (const std::u16string& entry : libraries::entries_of(opened.get(), nullptr))
                if (objmgr::system_type_of(entry) == system_type_)
                    if (ob_group* group =
                            ob_load_group_by_lib_entry(session_, each->name, entry.c_str(), lock_none, 0))
                        visit(group);
        }
        return std::move(records_);
    }

  private:
    // Adds the class of the group behind its ancestor, and returns its index.
    std::uint32_t visit(ob_group* group) {
        const std::uint16_t id = group->id;
        if (const auto known = places_.find(id); known != places_.end()) return known->second;
        places_[id] = no_ancestor;  // ends the search when classes descend from each other
        std::uint32_t ancestor = no_ancestor;
        const ob_class_id main_class = ob_type_reference(session_, group, group->name());
        ob_group* holder = group;
        const ob_class_entry* record =
            main_class == no_class ? nullptr : ob_get_class_entry(session_, &holder, main_class);
        if (const char16_t* parent = record ? devtools::foreign_ancestor(group, *record) : nullptr)
            ancestor = visit_ancestor(parent);
        const std::u16string name(objmgr::name_part(group->entry_name));
        places_[id] = static_cast<std::uint32_t>(records_.size());
        records_.push_back({shr_heap_strdup(session_->heap, name.c_str(), session_->record_subpool), id,
                            main_class, ancestor});
        return places_[id];
    }

    std::uint32_t visit_ancestor(const char16_t* name) {
        std::uint16_t group_id;
        ob_global_class_search(session_, name, &group_id);
        ob_group* group =
            group_id == no_index || group_id == typedef_group_id ? nullptr : find_group(session_, group_id);
        return group ? visit(group) : no_ancestor;
    }

    COB_THIS* session_;
    std::uint16_t system_type_;
    std::uint32_t mode_;
    std::map<std::uint16_t, std::uint32_t> places_;  // by group
    std::vector<ob_hierarchy_record> records_;
};

}  // namespace

ob_hierarchy_record* ob_build_hierarchy_list(COB_THIS* session, std::uint32_t* count,
                                             std::uint16_t system_type) {
    *count = 0;
    const bool has_hierarchy = system_type == system_type::userobject::id ||
                               system_type == system_type::application::id ||
                               system_type == system_type::window::id || system_type == system_type::menu::id;
    return has_hierarchy ? devtools::give_array(session, hierarchy(session, system_type).run(), count)
                         : nullptr;
}

void ob_free_hierarchy_list(COB_THIS* session, ob_hierarchy_record* list, std::uint32_t count) {
    for (std::uint32_t i = 0; list && i < count; ++i) shr_heap_free(session->heap, list[i].name);
    shr_heap_free(session->heap, list);
}
