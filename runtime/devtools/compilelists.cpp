// The order in which entries are compiled, and which of them have to be.
//
// An entry is examined after its ancestors. An entry that another one refers to is at first only checked for
// being out of date; its own references are followed when its turn comes.
#include "compilelists.h"

#include <optional>
#include <set>

#include "ancestors.h"
#include "objmgr/classes.h"
#include "objmgr/elements.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/names.h"
#include "objmgr/tracecategories.h"
#include "objmgr/usualglobals.h"
#include "varinfo.h"

namespace {

using objmgr::extension_of;
using objmgr::name_equal;
using objmgr::name_part;

enum class verdict : std::uint32_t {
    ancestor_changed = 0,
    reference_changed = 1,
    old_version = 2,
    partially_built = 3,
    up_to_date = 4,
    not_examined = 5  // so far only met as a reference of another entry
};

struct place {
    std::u16string library, entry;
};
struct node {
    place where;
    verdict flag;
    std::uint64_t time;  // of the compiled entry

    bool is_out_of_date() const { return flag <= verdict::partially_built; }
    // Whether the entries that refer to this one, and were compiled at that time, must be compiled again.
    bool has_changed_since(std::uint64_t built) const {
        return (is_out_of_date() && flag != verdict::reference_changed) || time > built;
    }
};

bool is_development_library(const ob_liblist_entry& library) {
    return library.kind == library_listed && !name_equal()(extension_of(library.name), u"ovd");
}

// Returns the name of the compiled entry for an entry or its source; nothing for other names.
std::optional<std::u16string> compiled_entry(std::u16string_view entry) {
    constexpr std::u16string_view extensions[] = {u"apl", u"fun", u"men", u"xxy", u"str", u"udo", u"win"};
    const std::u16string_view extension = extension_of(entry);
    for (const std::u16string_view each : extensions)
        if (name_equal()(extension, each) || name_equal()(extension, std::u16string{u's', u'r', each[0]}))
            return std::u16string(name_part(entry)).append(u".").append(each);
    return {};
}

class compile_order {
  public:
    compile_order(COB_THIS* session, bool compiles_all)
        : session_(session), compiles_all_(compiles_all), mode_(ob_set_mode(session, mode_import)) {
        for (const ob_liblist_entry* each : objmgr::elements<ob_liblist_entry>(session->liblist))
            if (is_development_library(*each)) add_entries(each->name);
    }
    ~compile_order() {
        ob_clear_unlocked_groups(session_);
        ob_set_mode(session_, mode_);
    }
    compile_order(const compile_order&) = delete;
    compile_order& operator=(const compile_order&) = delete;

    // Examines applications first.
    const std::vector<node*>& run() {
        for (const bool applications : {true, false})
            for (const place& each : entries_) {
                if (each.entry.ends_with(u".apl") != applications) continue;
                const node* known = find(each);
                if (!known || known->flag == verdict::not_examined) examine(each, true);
                ob_clear_unlocked_groups(session_);
            }
        return order_;
    }

  private:
    void add_entries(const char16_t* library) {
        const libraries::open_library opened = libraries::open(library, SHR_LIB_READ);
        std::set<std::u16string> names;
        for (const std::u16string& each : libraries::entries_of(opened.get(), nullptr))
            if (const std::optional<std::u16string> entry = compiled_entry(each);
                entry && names.insert(*entry).second) {
                entries_.push_back({library, *entry});
                declared_.try_emplace(std::u16string(name_part(*entry)), entries_.back());
            }
    }

    static std::u16string key_of(const place& where) { return where.library + u' ' + where.entry; }
    node* find(const place& where) {
        const auto found = nodes_.find(key_of(where));
        return found == nodes_.end() ? nullptr : &found->second;
    }
    node* set(const place& where, verdict flag, std::uint64_t time) {
        const auto [found, is_new] = nodes_.try_emplace(key_of(where), node{where, flag, time});
        if (is_new) order_.push_back(&found->second);
        found->second.flag = flag;
        found->second.time = time;
        if (found->second.is_out_of_date())
            trace_line(session_, trace::compile_reasons, "    Adding: %s in %s to compile list\n",
                       where.entry.c_str(), where.library.c_str());
        return &found->second;
    }

    node* examine(const place& where, bool is_top) {
        trace_line(session_, trace::compile_reasons, "Processing: %s in %s\n", where.entry.c_str(),
                   where.library.c_str());
        std::uint32_t status;
        const shr::heap_owner header(session_->heap, ob_read_group_header(session_, where.library.c_str(),
                                                                          where.entry.c_str(), &status));
        constexpr std::uint32_t first_with_header = 0x10000;
        if (!header) return set(where, verdict::old_version, 0);
        if (header->version < first_with_header) return set(where, verdict::old_version, header->modified);
        ob_group* group =
            ob_load_group_by_lib_entry(session_, where.library.c_str(), where.entry.c_str(), lock_none, 0);
        if (!group) {
            examine_names_in(where);
            return set(where, verdict::ancestor_changed, header->modified);
        }
        if (!find(where))
            if (const std::optional<verdict> changed = look_at_ancestors(group))
                return set(where, *changed, group->modified);
        if (group->is_development_only()) return set(where, verdict::partially_built, group->modified);
        if (group->version < group_format_version || compiles_all_)
            return set(where, verdict::old_version, group->modified);
        if (!is_top) return find(where) ? find(where) : set(where, verdict::not_examined, group->modified);
        return set(where, has_changed_references(group) ? verdict::reference_changed : verdict::up_to_date,
                   group->modified);
    }

    node* examine_reference(const place& where) {
        node* known = find(where);
        const std::u16string key = key_of(where);
        if (known || !running_.insert(key).second) return known;
        known = examine(where, false);
        running_.erase(key);
        return known;
    }
    bool has_changed(const place& where, const ob_group* since) {
        const node* found = examine_reference(where);
        return found && found->has_changed_since(since->built);
    }

    // Examines the names in an entry that can't be loaded, mostly because an ancestor is missing.
    void examine_names_in(const place& where) {
        std::uint32_t status;
        ob_group* group =
            ob_read_group_glbsym_from_lib(session_, where.library.c_str(), where.entry.c_str(), &status);
        if (!group) return;
        for (std::uint32_t i = 0; i < group->symbols->count; ++i)
            if (const place* named = declaration_of(group, group->symbols->entries[i]))
                examine_reference(*named);
        ob_del_group_structure(session_, group);
    }

    const place* declaration_of(const char16_t* name) const {
        const auto found = declared_.find(name);
        return found == declared_.end() ? nullptr : &found->second;
    }
    const place* declaration_of(const ob_group* group, const ob_glbsym_entry& symbol) const {
        return symbol.is_declaration() ? nullptr : declaration_of(group->pool->text(symbol.name_offset));
    }

    std::optional<verdict> look_at_ancestors(ob_group* group) {
        std::optional<verdict> changed;
        for (const char16_t* name : devtools::foreign_ancestors(group)) {
            const place* where = declaration_of(name);
            if (where && has_changed(*where, group) && !changed) changed = verdict::ancestor_changed;
            if (!where && !ob_is_a_system_class(session_, name)) changed = verdict::partially_built;
        }
        return changed && group->is_development_only() ? verdict::partially_built : changed;
    }

    bool has_changed_references(ob_group* group) {
        constexpr unsigned last_named_level = 2;
        for (std::uint32_t i = 0; i < group->symbols->count; ++i) {
            const ob_glbsym_entry symbol = group->symbols->entries[i].snapshot();
            if (symbol.is_declaration()) continue;
            if (symbol.kind() == glbsym_variable) {
                if (uses_changed_application(group, symbol)) return true;
            } else if (symbol.kind() == glbsym_function || symbol.level() <= last_named_level) {
                const place* where = declaration_of(group, symbol);
                const char16_t* name = group->pool->text(symbol.name_offset);
                if (where ? has_changed(*where, group) : !ob_is_a_system_class(session_, name)) return true;
            }
        }
        return false;
    }

    // Global variables belong to the application.
    bool uses_changed_application(const ob_group* group, const ob_glbsym_entry& variable) {
        const std::u16string_view name = group->pool->text(variable.name_offset);
        const bool is_usual = std::ranges::any_of(
            usual_globals, [&](const usual_global& each) { return name_equal()(each.name, name); });
        return !is_usual && session_->default_appl_file && session_->default_appl_name &&
               has_changed({session_->default_appl_file, session_->default_appl_name}, group);
    }

    COB_THIS* session_;
    bool compiles_all_;
    std::uint32_t mode_;
    std::vector<place> entries_;
    objmgr::name_map<place> declared_;  // by name; the first library that has it counts
    objmgr::name_map<node> nodes_;
    std::vector<node*> order_;
    std::set<std::u16string> running_;  // ends the search when classes descend from each other
};

ob_compile_pair make_pair(COB_THIS* session, const std::u16string& library, const std::u16string& source) {
    return {shr_heap_strdup(session->heap, library.c_str(), session->record_subpool),
            shr_heap_strdup(session->heap, source.c_str(), session->record_subpool)};
}

void add_sources(COB_THIS* session, const char16_t* library, const char16_t* pattern,
                 std::vector<ob_compile_pair>& pairs) {
    const libraries::open_library opened = libraries::open(library, SHR_LIB_READ);
    for (const std::u16string& each : libraries::entries_of(opened.get(), pattern))
        pairs.push_back(make_pair(session, library, each));
}

}  // namespace

ob_compile_pair* ob_build_ordered_compile_list(COB_THIS* session, compile_choice choice, std::uint32_t* count,
                                               std::uint32_t* inconsistencies) {
    *inconsistencies = 0;
    std::vector<ob_compile_pair> pairs;
    if (choice != compile_choice::changed)
        for (const ob_liblist_entry* each : objmgr::elements<ob_liblist_entry>(session->liblist))
            if (is_development_library(*each)) add_sources(session, each->name, u".+\\.zur$", pairs);
    compile_order order(session, choice == compile_choice::everything);
    for (const node* each : order.run()) {
        const auto& [library, entry] = each->where;
        trace_line(session, trace::compile_lists, "%s %s in %s type %d\n",
                   each->is_out_of_date() ? u"Compile:" : u"Don't Compile:", entry.c_str(), library.c_str(),
                   static_cast<std::uint32_t>(each->flag));
        if (!each->is_out_of_date()) continue;
        const shr::heap_owner source(session->heap, ob_get_source_entry_name(session, entry.c_str()));
        pairs.push_back(make_pair(session, library, source ? source.get() : entry));
        if (each->flag == verdict::old_version) *inconsistencies |= of_version;
        if (each->flag == verdict::partially_built) *inconsistencies |= partially_built;
    }
    return devtools::give_array(session, pairs, count);
}

void ob_free_ordered_compile_list(COB_THIS* session, ob_compile_pair* list, std::uint32_t count) {
    for (std::uint32_t i = 0; list && i < count; ++i) {
        shr_heap_free(session->heap, list[i].library);
        shr_heap_free(session->heap, list[i].source);
    }
    shr_heap_free(session->heap, list);
}

// A compiled entry without a source stays, since it could not be made again.
ob_compile_pair* ob_build_compile_list(COB_THIS* session, std::uint32_t* count) {
    std::vector<ob_compile_pair> pairs;
    for (const ob_liblist_entry* each : objmgr::elements<ob_liblist_entry>(session->liblist)) {
        if (!is_development_library(*each)) continue;
        const libraries::open_library opened = libraries::open(each->name, SHR_LIB_READ_WRITE);
        for (const std::u16string& source : libraries::entries_of(opened.get(), u".*\\.sr[^jpq]")) {
            if (const std::optional<std::u16string> entry = compiled_entry(source))
                shr_lib_entry_delete(opened.get(), entry->c_str());
            pairs.push_back(make_pair(session, each->name, source));
        }
    }
    ob_free_liblist_entry_lists(session);
    return devtools::give_array(session, pairs, count);
}
