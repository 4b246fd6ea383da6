// Reports which classes, functions and Gridlets an object refers to.
#include "builds/builds.h"
#include "objmgr/elements.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/names.h"
#include "resources.h"
#include "systemtypes/gridlet.h"

namespace {

using objmgr::elements;

constexpr std::uint16_t told_flag = 0x0800;

// Builds a tree of references with the session in the given mode. The destructor restores the mode
// and releases the loaded groups, so the tree must not point into them.
class report_maker {
  public:
    report_maker(COB_THIS* session, std::uint32_t mode)
        : session_(session), mode_(ob_set_mode(session, mode)) {}
    ~report_maker() {
        ob_set_mode(session_, mode_);
        ob_free_liblist_entry_lists(session_);
        ob_clear_unlocked_groups(session_);
    }
    report_maker(const report_maker&) = delete;
    report_maker& operator=(const report_maker&) = delete;

    // Returns null if no root can be made, for instance for a system name.
    OB_REPORT_NODE* run(ob_group* group) {
        OB_REPORT_NODE* root =
            make_node(ob_get_group_lib(session_, group->id), group->entry_name, nullptr, 0);
        add_names_of(group, root);
        return root;
    }

  private:
    // Only the application report descends into the groups it finds; an object report stops at the
    // direct references.
    bool follows() const { return session_->run_mode == mode_report; }

    // Makes a node. Returns null for a system name, for one that the parent has already, and when memory runs
    // out.
    OB_REPORT_NODE* make_node(const char16_t* library, std::u16string_view entry, OB_REPORT_NODE* parent,
                              std::uint32_t kind) {
        const std::u16string name(objmgr::name_part(entry));
        if (!kind) kind = objmgr::system_type_of(entry);
        if (name.starts_with(u'_')) return nullptr;
        // Compares only with the direct children of this parent, so a name can appear again
        // elsewhere in the tree.
        for (const OB_REPORT_NODE* each : elements<OB_REPORT_NODE>(parent ? parent->children : nullptr))
            if (shr_text_same_name(each->name, name.c_str())) return nullptr;
        // Owned until the end, so that an early exit frees it. The parent's list gets the pointer
        // before `release` gives up ownership.
        shr::heap_owner node(session_->heap, static_cast<OB_REPORT_NODE*>(
                                                 shr_heap_alloc(session_->heap, sizeof(OB_REPORT_NODE), 0)));
        if (!node) return nullptr;
        *node.get() = {library, shr_heap_strdup(session_->heap, name.c_str(), 0),
                       shr_list_create(session_->heap, 0), kind, 0};
        if (parent) shr_list_append(parent->children, node.get());
        return node.release();
    }

    // Adds the references of one group below `parent`, which may be null: then groups are still
    // followed and marked, but no nodes are made.
    void add_names_of(ob_group* group, OB_REPORT_NODE* parent) {
        const std::uint16_t id = group->id;
        // Marked before its symbols are read, so that groups that refer to each other don't
        // recurse forever.
        session_->group_table[id].link_mark = 1;
        for (std::uint32_t i = 0; i < group->symbols->count; ++i)
            if (!group->symbols->entries[i].is_declaration()) add_reference(group, i, parent);
        if (session_->group_table[id].reference && parent)
            for (const std::u16string& each : builds::resources_of(session_, group).gridlets) {
                const std::u16string library = builds::library_with(session_, each + u".gto");
                const ob_liblist_entry* listed =
                    ob_liblist_find_library(session_, library.c_str(), session_->liblist);
                // A Gridlet whose library isn't in the session's list is left out of the report.
                if (listed) make_node(listed->name, each, parent, system_type::gridlet::id);
            }
    }

    void add_reference(ob_group* group, std::uint32_t symbol, OB_REPORT_NODE* parent) {
        // Works on a copy, so that resolving the reference doesn't change the symbol table of the
        // group.
        ob_glbsym_entry found = group->symbols->entries[symbol].snapshot();
        // Read before resolving, which may change the copy.
        const bool is_variable = found.kind() == glbsym_variable;
        ob_resolve_indirect_reference(session_, group, &found);
        ob_group* target = found.group_id == no_index ? nullptr : find_group(session_, found.group_id);
        // An unresolved reference is still shown, by its name and without a library, unless it is
        // a variable.
        if (!target && !is_variable && parent)
            make_node(nullptr, group->pool->text(found.name_offset), parent, no_class);
        if (!target) return;
        // A variable gets no node, but the group behind it is still followed in an application
        // report, with a null parent.
        OB_REPORT_NODE* node = is_variable || !parent ? nullptr
                                                      : make_node(ob_get_group_lib(session_, target->id),
                                                                  target->entry_name, parent, 0);
        if (node) node->reference_flag = found.flags & told_flag;
        // The mark limits the walk to one visit for each group. If A and B both refer to C, both
        // get a node for C, but only the first one reached has children.
        if (follows() && !session_->group_table[target->id].link_mark) add_names_of(target, node);
    }

    COB_THIS* session_;
    std::uint32_t mode_;
};

}  // namespace

OB_REPORT_NODE* ob_create_appl_report(COB_THIS* session) {
    report_maker report(session, mode_report);
    // Marks left by earlier work would make the walk skip those groups.
    ob_clear_link_marks(session);
    ob_group* application = session->default_appl_name
                                ? ob_load_group_by_lib_entry(session, session->default_appl_file,
                                                             session->default_appl_name, lock_none, 0)
                                : nullptr;
    return application ? report.run(application) : nullptr;
}

// Loads the group before the report maker changes the mode. A group that can't be loaded gives
// null.
OB_REPORT_NODE* ob_create_object_report(COB_THIS* session, const char16_t* library, const char16_t* name,
                                        std::uint16_t kind) {
    const shr::heap_owner entry(session->heap, ob_get_qualified_name(session, name, kind));
    ob_group* group = ob_load_group_by_lib_entry(session, library, entry.get(), lock_none, 0);
    return group ? report_maker(session, mode_symbols).run(group) : nullptr;
}

// Frees the children before the list that holds them, then the node itself. Null is accepted. The
// library name isn't freed, since the node only borrows it, unlike its own copy of the entry name.
void ob_free_appl_report(COB_THIS* session, OB_REPORT_NODE* node) {
    if (!node) return;
    for (OB_REPORT_NODE* each : elements<OB_REPORT_NODE>(node->children)) ob_free_appl_report(session, each);
    shr_list_destroy(node->children);
    shr_heap_free(session->heap, node->name);
    shr_heap_free(session->heap, node);
}
