// What the development tools ask about the source of an entry.
#include "devtools/sources.h"
#include "objmgr/classes.h"
#include "objmgr/editing.h"
#include "objmgr/groupsource.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/sourcetexts.h"
#include "varinfo.h"

char16_t** ob_get_source_from_group(COB_THIS* session, ob_group* group, std::uint32_t** kinds,
                                    std::uint32_t* count, shr_subpool subpool, ob_last_edit** edits,
                                    std::uint32_t* edit_count) {
    ob_load_group_source(session, group->id);
    std::vector<char16_t*> texts;
    std::vector<std::uint32_t> text_kinds;
    for (const objmgr::source_piece& each : objmgr::source_pieces(session, group, false)) {
        texts.push_back(ob_dup_string_in_subpool(session, each.text, subpool));
        text_kinds.push_back(each.kind);
    }
    std::vector<ob_last_edit> last;
    objmgr::for_each_declared_type(group, [&](const ob_class_entry& each) {
        if (each.header->kind() == kind_class && each.ext && each.ext->current_event)
            last.push_back(
                {ob_class_name_not_indirect(session, class_handle(group->id, each.header->class_id)),
                 each.ext->current_event});
        return true;
    });
    *kinds = devtools::give_array(session, text_kinds, count);
    *edits = devtools::give_array(session, last, edit_count);
    return devtools::give_array(session, texts, count);
}

void obUpdateSrcLastEdit(COB_THIS* session, ob_group* group, const ob_last_edit* edits, std::uint32_t count) {
    for (std::uint32_t i = 0; i < count; ++i) {
        ob_group* holder = group;
        ob_class_id class_id = ob_type_reference(session, group, edits[i].class_name);
        ob_class_entry* record =
            class_id == no_class ? nullptr : ob_get_class_entry(session, &holder, class_id);
        if (record && record->ext) record->ext->current_event = edits[i].slot;
    }
}

ob_flag ob_entryInheritsFromClass(COB_THIS* session, const char16_t* library, const char16_t* name,
                                  const char16_t* entry) {
    std::uint16_t wanted_group;
    ob_class_id wanted = ob_global_class_search(session, name, &wanted_group);
    ob_group* group =
        wanted == no_class ? nullptr : ob_load_group_by_lib_entry(session, library, entry, lock_none, 0);
    ob_class_id main_class = group ? ob_type_reference(session, group, group->name()) : no_class;
    std::uint32_t status;
    return main_class != no_class &&
           ob_is_an_ancestor(session, group, main_class, find_group(session, wanted_group), wanted, &status);
}
