/*
 * Turns class handles and routine slots into text, for a session's own activities or for those of
 * a trace. For a trace, of_trace() finds the libraries, opens a runtime on them and takes over the
 * trace's group table. A handle holds a group number and a class id: group_of() maps the number to
 * a loaded group, and the naming methods work from there. Trace groups are loaded on first use and
 * the result is kept, so the objects change while they answer.
 */
#include "activitynames.h"

#include "objmgr/classes.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/names.h"
#include "objmgr/prototypes.h"
#include "reflect/reflection.h"
#include "win/path.h"

namespace tracing {

namespace {

// Without a separator find_last_of() gives npos, and npos + 1 wraps to 0, so the whole path is the
// name.
std::u16string_view file_name(std::u16string_view path) { return path.substr(path.find_last_of(u"/\\") + 1); }

// Finds a library where it was recorded, or else in the folder of the trace.
std::optional<std::u16string> find_library(const std::u16string& recorded, std::u16string_view trace) {
    if (win::is_plain_file(recorded)) return recorded;
    // The folder keeps its last separator, so the name can follow at once: trace "d:\logs\run.trc"
    // and recorded "c:\app\base.lib" give "d:\logs\base.lib". A trace path without a folder leaves
    // just the name.
    std::u16string beside(trace.substr(0, trace.size() - file_name(trace).size()));
    beside += file_name(recorded);
    return win::is_plain_file(beside) ? std::optional(beside) : std::nullopt;
}

std::u16string argument_text(COB_THIS* session, ob_group* group, const ob_prototype_argument& argument) {
    // Returns before the type is looked up, as the dots stand for the whole argument.
    if (argument.mode() == pass_variable) return u"...";
    std::u16string text = argument.mode() == pass_reference  ? u"Ref "
                          : argument.mode() == pass_readonly ? u"ReadOnly "
                                                             : u"";
    if (const char16_t* type = ot_get_class_name(session, group, argument.type)) text += type;
    if (!argument.is_array()) return text;
    // An array without a definition is formatted with no dimensions and the last argument true.
    // The returned text is copied before it is freed.
    const ob_arraydef* array = objmgr::bounds_of(group, argument);
    char16_t* bounds = ob_format_array_bounds(session, array ? array->dimensions() : 0,
                                              array ? array->bounds : nullptr, !array);
    if (bounds) text += bounds;
    ob_free_memory(session, bounds);
    return text;
}

struct statement_name {
    std::uint32_t code;
    const char16_t* name;
};
// The codes have gaps, such as from 16 to 21 and from 27 to 450, so the table is searched by code
// and can't be indexed.
constexpr statement_name statements[] = {{5, u"DB Connect"},
                                         {6, u"DB Commit"},
                                         {7, u"DB Rollback"},
                                         {8, u"DB Disconnect"},
                                         {9, u"DB Close"},
                                         {10, u"DB Open"},
                                         {11, u"DB Delete"},
                                         {12, u"DB Update"},
                                         {13, u"DB Execute"},
                                         {14, u"DB Fetch"},
                                         {15, u"DB Insert"},
                                         {16, u"DB Select"},
                                         {21, u"DB Execute Dynamic"},
                                         {22, u"DB Prepare"},
                                         {23, u"DB Open Dynamic"},
                                         {24, u"DB Execute Dynamic Procedure"},
                                         {25, u"DB Describe"},
                                         {26, u"DB Select Blob"},
                                         {27, u"DB Update Blob"},
                                         {450, u"DB Delete with cursor"},
                                         {451, u"DB Execute Immediate"},
                                         {452, u"DB Execute Dynamic with Description"},
                                         {453, u"DB Fetch with Description"},
                                         {454, u"DB Open Dynamic with Description"},
                                         {455, u"DB Update with Cursor"}};

}  // namespace

activity_names::activity_names(COB_THIS* runtime, trace_reader& trace)
    : runtime_(runtime), has_own_numbers_(false) {
    // The entry names are moved out of the list, so read them from it before this. Each group
    // starts as not yet known; if an id came twice, the later one would win.
    for (trace_group& each : trace.groups()) groups_[each.id] = {each.modified, std::move(each.entry)};
}

std::unique_ptr<activity_names> activity_names::of_trace(COB_THIS* asking, trace_reader& trace,
                                                         std::u16string_view path) {
    std::vector<std::u16string> libraries;
    for (const std::u16string& each : trace.libraries()) {
        std::optional<std::u16string> found = find_library(each, path);
        // One missing library is enough to give up, before any runtime is opened.
        if (!found) return nullptr;
        libraries.push_back(std::move(*found));
    }
    COB_THIS* runtime = reflection::open_types(asking, libraries);
    // The constructor is private, so std::make_unique can't call it.
    return std::unique_ptr<activity_names>(runtime ? new activity_names(runtime, trace) : nullptr);
}

activity_names::~activity_names() {
    // Only a runtime that of_trace() opened is ended here. A session given to the public
    // constructor stays with its owner.
    if (!has_own_numbers_) reflection::end_with_heap(runtime_);
}

ob_group* activity_names::load(const traced_group& traced) {
    // The system typedef group is taken from the runtime itself, without a search in the
    // libraries.
    if (objmgr::name_equal()(traced.entry, typedef_entry_name)) return runtime_->system_typedef_group;
    const char16_t* library = ob_grp_srch_in_appl(runtime_, traced.entry.c_str());
    return library ? ob_load_group_by_lib_entry(runtime_, library, traced.entry.c_str(), lock_none, 0)
                   : nullptr;
}

ob_group* activity_names::group_of(ob_class_hndl handle) {
    // The colons are needed, as the member of the same name hides the free function.
    const std::uint16_t id = ::group_of(handle);
    if (has_own_numbers_) return find_group(runtime_, id);
    const auto found = groups_.find(id);
    if (found == groups_.end()) return nullptr;
    traced_group& traced = found->second;
    // The mark is set before loading, so a group that is missing or was changed is tried once and
    // then stays null.
    if (!std::exchange(traced.is_known, true)) {
        ob_group* group = load(traced);
        if (group && group->modified == traced.modified) traced.group = group;
    }
    return traced.group;
}

std::u16string activity_names::library(ob_class_hndl handle) {
    // For a system class the library is empty, and its group isn't even looked up.
    const ob_group* group = is_system_class(class_of(handle)) ? nullptr : group_of(handle);
    const char16_t* library = group ? ob_get_group_lib(runtime_, group->id) : nullptr;
    return library ? library : u"";
}

std::u16string activity_names::class_name(ob_class_hndl handle) {
    const ob_group* group = group_of(handle);
    const char16_t* name =
        group ? ob_class_name(runtime_, class_handle(group->id, class_of(handle))) : nullptr;
    if (!name) return u"";
    // Class w_main in group w_main gives "w_main", but cb_ok in it gives "w_main`cb_ok". Classes
    // of the system typedef group also go without a prefix.
    const bool is_alone =
        group == runtime_->system_typedef_group || objmgr::name_equal()(group->name(), name);
    return is_alone ? name : std::u16string(group->name()) + u"`" + name;
}

const ob_prototype* activity_names::prototype(ob_class_hndl handle, std::uint32_t slot, ob_group** group) {
    *group = group_of(handle);
    ob_class_id class_id = class_of(handle);
    if (!*group) return nullptr;
    // The group and class id are passed by address, so the search can change them. Callers must
    // read names and argument types through the group as it is after this call.
    const ob_prototype_slot* found =
        ob_get_prototype(runtime_, group, &class_id, static_cast<std::uint16_t>(slot));
    return found ? found->prototype : nullptr;
}

bool activity_names::is_event(ob_class_hndl handle, std::uint32_t slot) {
    ob_group* group;
    const ob_prototype* found = prototype(handle, slot, &group);
    // A routine that can't be found counts as no event.
    return found && found->is_event();
}

std::u16string activity_names::routine(ob_class_hndl handle, std::uint32_t slot) {
    ob_group* group;
    const ob_prototype* found = prototype(handle, slot, &group);
    if (!found) return u"<unknown>";
    std::u16string text = std::u16string(objmgr::plain_name(group, *found)) + u"(";
    const ob_prototype_argument* arguments = objmgr::arguments_of(group, *found);
    for (unsigned i = 0; i < found->argument_count(); ++i)
        text += (i ? u", " : u"") + argument_text(runtime_, group, arguments[i]);
    text += u")";
    // A routine without a result ends at the parenthesis, and so does one whose result type has no
    // name.
    if (found->return_type != type_void)
        if (const char16_t* type = ot_get_class_name(runtime_, group, found->return_type))
            text += std::u16string(u" ") + type;
    return text;
}

// The result is a constant text that nobody frees, and never null: 16 gives "DB Select", while 17,
// which isn't in the table, gives the text for unknown ones.
const char16_t* activity_names::statement(std::uint32_t code) {
    const auto* found = std::ranges::find(statements, code, &statement_name::code);
    return found == std::end(statements) ? u"DB <unknown>" : found->name;
}

}  // namespace tracing
