// Breakpoints, and the lines of routines that have code.
#include "engine/runstate.h"
#include "loop.h"
#include "objmgr/classes.h"
#include "objmgr/compilercontext.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "stepping.h"

namespace {

using namespace engine;

std::span<const ob_pcode_line> lines_of(const ob_pcode_blk& code) { return {code.table, code.table_count}; }

// Goes from the handle to the group, the class, the name entry and at last the routine, and
// returns null as soon as a step finds nothing. The result is also null for a routine that exists
// but has no code.
const ob_pcode_blk* code_of(COB_THIS* session, ob_class_hndl handle, std::uint16_t routine) {
    ob_group* group = find_group(session, group_of(handle));
    ob_class_entry* record = group ? ob_get_class_entry(session, &group, class_of(handle)) : nullptr;
    const ob_lookup_entry* name = record ? record->prototype_names.entry(routine) : nullptr;
    // The value of the name is an index into the prototypes, so it is checked against their count
    // before it is used.
    if (!name || !record->ext || name->value.as_uint() >= record->ext->prototype_count) return nullptr;
    std::uint32_t inherited;
    const ob_routine* found =
        ob_fetch_routine(record, record->prototypes[name->value.as_uint()].routine_id, &inherited);
    return found ? found->pcode : nullptr;
}

bool is_same_place(const rt_debug_event& breakpoint, const rt_debug_event& place) {
    // A breakpoint without a class passes in any group, but the class ids must still be equal, so
    // it matches only places that have no class either.
    bool same_group = class_of(breakpoint.class_handle) == no_class ||
                      group_of(breakpoint.class_handle) == group_of(place.class_handle);
    return same_group && class_of(breakpoint.class_handle) == class_of(place.class_handle) &&
           breakpoint.routine == place.routine && breakpoint.line == place.line;
}

// Whether the condition is true. One that can't be evaluated counts as true, so that its author notices.
bool holds(COB_THIS* session, const char16_t* condition) {
    debugger_at_work working(session, mode_design);
    value_record result{};
    if (ob_cm_evaluate_expression(session, condition, &result) != 1) return true;
    // A null boolean counts as false. A result of another type, or an array, is freed below and
    // counts as true.
    if (result.type == type_boolean && !result.is_array()) return !result.is_null() && result.as_uint();
    ot_free_out_node(session, &result);
    return true;
}

// A pass whose condition is false is not counted. With a hit_count of 3, the first two passes
// raise hits to 1 and 2 and return false; the third reaches 3, sets hits back to 0 and is due.
// With 0 or 1, each counted pass is due.
bool is_due(COB_THIS* session, rt_debugger::breakpoint& breakpoint) {
    if (breakpoint.condition && !holds(session, breakpoint.condition)) return false;
    if (++breakpoint.hits < breakpoint.hit_count) return false;
    breakpoint.hits = 0;
    return true;
}

}  // namespace

// Asking counts as a pass, since is_due changes hits, so ask once per arrival at a place. The
// session must have a debugger.
const rt_debug_event* engine::find_breakpoint(COB_THIS* session, const rt_debug_event& place) {
    for (auto& each : session->debugger->breakpoints)
        if (is_same_place(*each, place)) return is_due(session, *each) ? each.get() : nullptr;
    return nullptr;
}

void rt_reset_breakpoint_hits(COB_THIS* session) {
    if (!session->debugger) return;
    for (auto& each : session->debugger->breakpoints) each->hits = 0;
}

// The line is first moved to one that has code, so the place stored may differ from the one asked
// for. Returns null after clearing as well as on failure. The list owns the returned breakpoint,
// and setting or clearing the same place again destroys it.
rt_debug_event* rt_breakpoint(COB_THIS* session, std::uint32_t set, ob_class_hndl handle,
                              std::uint16_t routine, std::uint32_t line, std::uint32_t hit_count,
                              const char16_t* condition, std::uint32_t id) {
    std::int32_t executable = rt_closest_executable_line(session, handle, routine, line);
    if (!session->debugger || executable < 0) return nullptr;
    auto& all = session->debugger->breakpoints;
    const rt_debug_event place{handle, routine, static_cast<std::uint32_t>(executable)};
    // Runs for setting too, so a new breakpoint replaces the old one at its place instead of
    // standing behind it, where find_breakpoint would not reach it.
    std::erase_if(all, [&](const auto& each) { return is_same_place(*each, place); });
    if (!set) return nullptr;
    auto& added = *all.emplace_back(std::make_unique<rt_debugger::breakpoint>());
    // Overwrites the whole event part, so the id and the other fields must be set after it.
    static_cast<rt_debug_event&>(added) = place;
    if (condition && *condition) {
        // The condition points into the breakpoint's own copy, so the caller's string may go away.
        added.condition_text = condition;
        added.condition = added.condition_text.c_str();
    }
    added.hit_count = hit_count;
    added.id = id ? id : next_debug_id();
    added.session = session;
    return &added;
}

std::uint32_t rt_is_line_executable(COB_THIS* session, ob_class_hndl handle, std::uint16_t routine,
                                    std::uint32_t line) {
    const ob_pcode_blk* code = code_of(session, handle, routine);
    return code && std::ranges::count(lines_of(*code), line, &ob_pcode_line::line) != 0;
}

std::int32_t rt_closest_executable_line(COB_THIS* session, ob_class_hndl handle, std::uint16_t routine,
                                        std::uint32_t line) {
    const ob_pcode_blk* code = code_of(session, handle, routine);
    if (!code) return -1;
    std::uint32_t first = no_index, above = 0;
    for (const ob_pcode_line& each : lines_of(*code)) {
        first = std::min<std::uint32_t>(first, each.line);
        if (each.line <= line) above = std::max<std::uint32_t>(above, each.line);
    }
    if (lines_of(*code).empty()) return static_cast<std::int32_t>(line);
    return static_cast<std::int32_t>(above ? above : first);
}

std::uint32_t rt_set_pcode_to_line(COB_THIS* session, std::uint32_t line) {
    // While a caller is shown, current_routine is the caller's, and an offset into its code would
    // be wrong for the routine that runs.
    const bool shows_caller = session->debugger && !session->debugger->left_frames.empty();
    if (!session->current_routine || shows_caller) return 0;
    auto lines = lines_of(*session->current_routine);
    auto found = std::ranges::find(lines, line, &ob_pcode_line::line);
    if (found == lines.end()) return 0;
    session->run->debugger_jump = found->offset;
    session->run->line_table_index = static_cast<std::uint32_t>(found - lines.begin());
    return 1;
}

ob_status rt_translateStringToBreak(COB_THIS* session, const char16_t* class_name, const char16_t* entry,
                                    std::uint16_t routine, std::uint32_t line, std::uint32_t id,
                                    rt_debug_event* event) {
    const char16_t* library = ob_grp_srch_in_appl(session, entry);
    ob_group* group = library ? ob_load_group_by_lib_entry(session, library, entry, lock_none, 0) : nullptr;
    ob_class_id class_id = group ? ob_type_reference(session, group, class_name) : no_class;
    // A missing library or group has already led to no_class, so group is not null when its id is
    // read. On failure the event stays untouched.
    if (class_id == no_class || group->id == no_index) return status::fail;
    *event = {class_handle(group->id, class_id), routine, line, nullptr, 0, 0, nullptr, id, session};
    return status::ok;
}

// Succeeds even when the group is not found; the class name and the entry are null then.
ob_status rt_translateBreakToString(COB_THIS* session, const rt_debug_event* event,
                                    const char16_t** class_name, const char16_t** entry,
                                    std::uint16_t* routine, std::uint32_t* line, std::uint32_t* id) {
    ob_group* group = find_group(session, group_of(event->class_handle));
    *class_name = group ? ot_get_class_name(session, group, class_of(event->class_handle)) : nullptr;
    *entry = group ? group->entry_name : nullptr;
    *routine = event->routine;
    *line = event->line;
    *id = event->id;
    return status::ok;
}
