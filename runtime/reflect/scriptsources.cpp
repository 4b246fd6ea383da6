/*
 * Cuts a group's source entry into its event and function blocks and picks the one that best fits
 * a compiled routine. A request for a group other than the one held makes read() replace the
 * blocks first. Then each block gets a rank, and the text of the highest is returned, or an empty
 * text if none has a rank.
 */
#include "scriptsources.h"

#include "devtools/sources.h"
#include "objmgr/companions.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/sourcetexts.h"

namespace reflection {

void script_sources::read(COB_THIS* runtime, const ob_group* group) {
    // Set before the early return, so a group without a source entry is remembered as having no
    // blocks and is not read again at each request.
    group_id_ = group->id;
    blocks_.clear();
    const objmgr::stored_place place = objmgr::place_of_entry(runtime, group);
    shr::heap_owner name(runtime->heap, ob_get_source_entry_name(runtime, place.entry.c_str()));
    if (!name) return;
    const std::u16string text =
        libraries::text_of(libraries::open(place.library.c_str(), SHR_LIB_READ).get(), name.get());
    ob_source_block* found = nullptr;
    std::uint32_t count = 0;
    shr::heap_owner texts(
        runtime->heap, ob_scan_source_blocks(runtime, text.c_str(), static_cast<std::uint32_t>(text.size()),
                                             &found, &count, runtime->value_subpool));
    shr::heap_owner blocks(runtime->heap, found);
    for (std::uint32_t i = 0; texts && i < count; ++i) {
        // Takes over every text, also those of blocks that are skipped, so that each is freed at
        // the end of its round.
        shr::heap_owner each(runtime->heap, texts.get()[i]);
        if (each && (found[i].kind == source_event || found[i].kind == source_function))
            blocks_.push_back(
                {found[i].kind == source_event, found[i].first_line, found[i].last_line, each.get()});
    }
}

std::u16string script_sources::text_of(COB_THIS* runtime, ob_group* group, const ob_prototype& routine,
                                       std::uint32_t line) {
    if (group->id != group_id_) read(runtime, group);
    const block* best = nullptr;
    std::uint32_t highest = 0;
    for (const block& each : blocks_) {
        const std::uint32_t likeness =
            each.is_event == routine.is_event()
                ? objmgr::likeness_of_script(runtime, group, routine, each.text.c_str())
                : 0;
        const bool has_line = line >= each.first_line && line <= each.last_line;
        // Doubling keeps the line a mere tie-breaker: likeness 2 off the line ranks 4, likeness 1
        // on it 3. Likeness 0 never wins, and equal ranks keep the earlier block.
        if (const std::uint32_t rank = likeness ? 2 * likeness + has_line : 0; rank > highest)
            best = &each, highest = rank;
    }
    return best ? best->text : std::u16string();
}

}  // namespace reflection
