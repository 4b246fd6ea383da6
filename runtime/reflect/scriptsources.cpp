#include "scriptsources.h"

#include "companions.h"
#include "librarylist.h"
#include "shr/library.h"
#include "sources.h"

namespace reflection {

void script_sources::read(COB_THIS* runtime, const ob_group* group) {
    group_id_ = group->id;
    blocks_.clear();
    const objmgr::stored_place place = objmgr::place_of_entry(runtime, group);
    shr::heap_owner name(runtime->heap, ob_get_source_entry_name(runtime, place.entry.c_str()));
    shr_lib* library = name ? shr_lib_open(runtime->heap, place.library.c_str(), SHR_LIB_READ) : nullptr;
    if (!library) return;
    char16_t* text = nullptr;
    std::int32_t is_there;
    shr_lib_entry_read_text(library, name.get(), runtime->heap, &text, &is_there);
    shr_lib_close(library);
    shr::heap_owner owner(runtime->heap, text);
    if (!text) return;
    ob_source_block* found = nullptr;
    std::uint32_t count = 0;
    const auto length = static_cast<std::uint32_t>(std::char_traits<char16_t>::length(text));
    shr::heap_owner texts(
        runtime->heap, ob_scan_source_blocks(runtime, text, length, &found, &count, runtime->value_subpool));
    shr::heap_owner blocks(runtime->heap, found);
    for (std::uint32_t i = 0; texts && i < count; ++i) {
        shr::heap_owner each(runtime->heap, texts.get()[i]);
        if (each && (found[i].kind == source_event || found[i].kind == source_function))
            blocks_.push_back({found[i].first_line, found[i].last_line, each.get()});
    }
}

std::u16string script_sources::text_at(COB_THIS* runtime, const ob_group* group, std::uint32_t line) {
    if (group->id != group_id_) read(runtime, group);
    for (const block& each : blocks_)
        if (line >= each.first_line && line <= each.last_line) return each.text;
    return {};
}

}  // namespace reflection
