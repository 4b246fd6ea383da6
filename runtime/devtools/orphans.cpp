// Orphans: items of an inherited menu whose item in the ancestor is gone.
#include "devtools/sources.h"
#include "objmgr/classes.h"
#include "objmgr/editing.h"
#include "objmgr/globalsymbols.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "varinfo.h"

namespace {

constexpr ob_class_id menu_class = 16564;

// Finds the orphans of a menu in a library; other entries have none. Its group is restored in the end.
class inherited_menu {
  public:
    inherited_menu(COB_THIS* session, const char16_t* library, const char16_t* entry) : session_(session) {
        std::u16string_view name = entry;
        std::u16string_view extension = name.substr(std::min(name.rfind(u'.'), name.size()));
        if (extension.size() < 2 || (extension[1] != u'm' && extension[1] != u'M')) return;
        handle_ = ob_global_reference_in_lib_search(session, library, entry);
        if (handle_ == no_class_handle || ob_get_system_class(session, handle_) != menu_class ||
            !ob_is_class_inherited(session, handle_))
            return;
        std::uint32_t count = 0;
        shr::heap_owner found(session->heap, ob_get_orphaned_classes(session, group_of(handle_), &count));
        orphans.assign(found.get(), found.get() + count);
    }
    ~inherited_menu() {
        if (handle_ != no_class_handle) ob_restore_group(session_, group_of(handle_));
    }
    inherited_menu(const inherited_menu&) = delete;

    std::uint16_t group_id() const { return group_of(handle_); }
    // The entry of the menu that it inherits from; empty when that is a system class.
    std::u16string parent_entry() const {
        if (handle_ == no_class_handle || !ob_is_class_inherited(session_, handle_)) return {};
        ob_class_hndl parent = ob_classhndl_indirect(session_, ob_get_parent_class(session_, handle_));
        if (is_system_class(class_of(parent))) return {};
        const ob_group* group = find_group(session_, group_of(parent));
        return group ? std::u16string(group->name()) + u".men" : std::u16string();
    }

    std::vector<ob_class_hndl> orphans;

  private:
    COB_THIS* session_;
    ob_class_hndl handle_ = no_class_handle;
};

}  // namespace

ob_class_hndl* ob_get_orphaned_classes(COB_THIS* session, std::uint16_t group_id, std::uint32_t* count) {
    *count = 0;
    ob_group* group = find_group(session, group_id);
    if (!group) return nullptr;
    ob_class_hndl main_class = ob_class_reference(session, group_id, group->name());
    std::uint32_t problems;
    shr::heap_owner found(session->heap, ob_validate_class(session, main_class, &problems));
    std::vector<ob_class_hndl> orphans;
    for (std::uint32_t i = 0; found && i < problems; ++i) {
        const ob_class_problem& problem = found.get()[i];
        if (problem.kind == missing_ancestor && shr_text_same_name(problem.group, group->name()) &&
            !shr_text_same_name(problem.class_name, group->name()))
            orphans.push_back(ob_class_reference(session, group_id, problem.class_name));
    }
    return devtools::give_array(session, orphans, count);
}

std::uint32_t ob_find_orphan_class(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                   std::uint32_t looks_at_parent) {
    std::u16string parent;
    {
        inherited_menu menu(session, library, entry);
        if (menu.orphans.empty()) return 0;
        if (looks_at_parent) parent = menu.parent_entry();
    }
    const char16_t* parent_library = parent.empty() ? nullptr : ob_grp_srch_in_appl(session, parent.c_str());
    return parent_library && ob_find_orphan_class(session, parent_library, parent.c_str(), 0) ? 2 : 1;
}

ob_flag ob_nuke_orphan_class(COB_THIS* session, const char16_t* library, const char16_t* entry) {
    inherited_menu menu(session, library, entry);
    if (menu.orphans.empty() || !ob_recompile_group_scripts(session, menu.group_id())) return 0;
    for (ob_class_hndl each : menu.orphans) ob_class_delete_and_withinclass(session, each, menu_class);
    return ob_group_save(session, menu.group_id(), library, u"");
}
