/*
 * Scans the class entries of a group for initial field values that name files, Gridlets and
 * themes, then finds where those resources are. A resource_set notes them in one map from entry
 * name to place, so a name that turns up again through another class or Gridlet keeps its first
 * place. A Gridlet's definition names further resources, so adding one can recurse. The add
 * functions just record places; write copies the contents into the target library, so the source
 * libraries and files must still be there when it runs.
 */
#include "resources.h"

#include <algorithm>
#include <optional>

#include "engine/errornumbers.h"
#include "gridlets/gridlets.h"
#include "objmgr/classes.h"
#include "objmgr/constantpool.h"
#include "objmgr/elements.h"
#include "objmgr/fields.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "objmgr/names.h"
#include "sysfunc/programfiles.h"
#include "values/convert.h"
#include "win/file.h"

namespace {

// Ends of the names of system classes' fields that refer to files.
constexpr std::u16string_view file_fields[] = {u"picturename", u"picturenames", u"picturefilename", u"icon",
                                               u"pointer"};
// These two must match a field's whole name, whereas the names above match as endings.
constexpr std::u16string_view gridlet_field = u"gridletname", theme_field = u"themename";

class field_reader {
  public:
    field_reader(COB_THIS* session, ob_group* group, builds::named_resources& found)
        : session_(session), group_(group), found_(found) {}

    void read(const ob_field_info& field, const value_record& initial) {
        const std::u16string_view name = field.name;
        // The comparison is by ending and heeds case: a field "dragicon" would count as a file
        // because it ends with "icon", but "dragIcon" wouldn't.
        const bool is_file =
            std::ranges::any_of(file_fields, [&](auto each) { return name.ends_with(each); });
        if (!is_file && name != gridlet_field && name != theme_field) return;
        std::set<std::u16string>& names = is_file                 ? found_.files
                                          : name == gridlet_field ? found_.gridlets
                                                                  : found_.themes;
        // An array's initial value is a constant in the group's pool, found through the number in
        // the value. An array value of another kind leaves the pointer null, and the loop below
        // then does nothing.
        if (!initial.is_array()) return add(initial, names);
        const ob_array_constant* array =
            initial.kind() == storage_kind::constant ? group_->pool->array(initial.as_ulong()) : nullptr;
        for (std::uint32_t i = 0; array && i < array->count; ++i) add(array->items()[i], names);
    }

  private:
    // Takes the value as a copy, since resolving it needs the address of a record and the class's
    // image should stay out of it.
    void add(value_record value, std::set<std::u16string>& to) {
        if (value.type != type_string || value.is_null()) return;
        const void* text = ot_resolve_const_ptr(session_, group_, &value);
        const std::u16string_view name = text ? static_cast<const char16_t*>(text) : u"";
        // An empty name or a single space means that no resource is set. A name ending in "!",
        // such as "Arrow!", is a stock name, which needs no file.
        if (!name.empty() && name != u" " && !name.ends_with(u'!')) to.emplace(name);
    }

    COB_THIS* session_;
    ob_group* group_;
    builds::named_resources& found_;
};

bool write_file(shr_lib* to, const char16_t* entry, const std::u16string& path) {
    const std::optional<std::string> bytes = win::read_file(path);
    return bytes && libraries::write_entry(to, entry, bytes->data(), bytes->size());
}

}  // namespace

builds::named_resources builds::resources_of(COB_THIS* session, ob_group* group) {
    named_resources found;
    for (const ob_class_entry* record : *group->types->descriptors) {
        // The later steps read the header, the image and its length in ext, so an entry without
        // one of the last two has to be passed over.
        if (!record->header->is_in_use() || !record->ext || !record->instance_image) continue;
        const std::vector<ob_field_info> fields =
            objmgr::fields_of(session, group, record->header->class_id, true);
        // The lookups take the group by address, so they work on a copy; the constants must still
        // be resolved in the group being scanned.
        ob_group* its_group = group;
        const ob_class_id kind = ob_get_ancestor_system_class(session, &its_group, record->header->class_id);
        const ob_class_entry* system_class = ob_get_class_entry(session, &its_group, kind);
        if (!system_class || !system_class->ext) continue;
        // The fields of the system class come first; others are ignored.
        const std::size_t count = std::min<std::size_t>(
            {fields.size(), record->ext->image_length, system_class->ext->image_length});
        // The same number indexes the fields and the image. With 12 fields, an image of 12 and a
        // system class with 9, numbers 0 to 8 are read, so neither index runs past its end.
        for (std::size_t number = 0; number < count; ++number)
            field_reader(session, group, found).read(fields[number], record->instance_image[number]);
    }
    return found;
}

std::u16string builds::library_with(COB_THIS* session, const std::u16string& entry) {
    for (const ob_liblist_entry* each : objmgr::elements<ob_liblist_entry>(session->liblist)) {
        if (each->kind != library_listed) continue;
        // A library that can't be opened is passed over like one without the entry, and the search
        // goes on.
        const libraries::open_library library = libraries::open(each->name, SHR_LIB_READ);
        if (library && !shr_lib_entry_missing(library.get(), entry.c_str())) return each->name;
    }
    return {};
}

// Returns false when the entry is there already, and when its library is a separate one, which keeps it.
bool builds::resource_set::add_entry(const std::u16string& name, const std::u16string& library) {
    return !ob_is_separate_library(session_, library.c_str()) &&
           found_.try_emplace(name, place{library, false}).second;
}

// Tries the library list before the disk, so an entry wins over a file of the same name. The
// result of add_entry is ignored: a resource that stays in a separate library counts as found.
bool builds::resource_set::add_file(const std::u16string& name, ob_group* named_by) {
    if (found_.contains(name)) return true;
    if (const std::u16string library = library_with(session_, name); !library.empty()) {
        add_entry(name, library);
        return true;
    }
    if (const std::optional<std::u16string> path = sysfunc::find_file(session_, name)) {
        found_.emplace(name, place{*path, true});
        return true;
    }
    ob_report_link_error(session_, error::unresolved_resource, named_by, name.c_str());
    return false;
}

bool builds::resource_set::add_gridlet(const std::u16string& name, ob_group* named_by) {
    // The name comes without its extension: "chart" is looked up as "chart.gto", but a missing
    // Gridlet is reported as "chart".
    const std::u16string entry = name + u".gto", library = library_with(session_, entry);
    if (library.empty()) {
        ob_report_link_error(session_, error::unresolved_gridlet, named_by, name.c_str());
        return false;
    }
    // This ends the recursion. The entry is in the map before its definition is read, so two
    // Gridlets that name each other stop at the second visit. A Gridlet in a separate library
    // isn't followed either.
    if (!add_entry(entry, library)) return true;
    gridlet::external_functions* engine = gridlets::load_engine();
    if (!engine) return false;
    bool is_complete = true;
    // The opened library is a temporary that lives until the end of this statement, long enough
    // for its text to be read.
    const std::u16string definition =
        libraries::text_of(libraries::open(library.c_str(), SHR_LIB_READ).get(), entry.c_str());
    // Functions are merely gathered for take_functions, without a check that they exist. Nested
    // Gridlets lose their extension here because add_gridlet appends it again.
    for (const std::u16string& each : engine->names_in(definition)) {
        if (each.ends_with(u".fun"))
            functions_.push_back(each);
        else if (each.ends_with(u".gto"))
            is_complete &= add_gridlet(std::u16string(objmgr::name_part(each)), named_by);
        else
            is_complete &= add_file(each, named_by);
    }
    return is_complete;
}

// The &= operator doesn't short-circuit, so the search goes on after a failure and one build lists
// the other missing resources too.
bool builds::resource_set::add_from(ob_group* group) {
    const named_resources named = resources_of(session_, group);
    bool is_complete = true;
    for (const std::u16string& each : named.files) is_complete &= add_file(each, group);
    for (const std::u16string& each : named.gridlets) is_complete &= add_gridlet(each, group);
    for (const std::u16string& each : named.themes) is_complete &= add_theme(each, group);
    return is_complete;
}

// A built-in theme needs no file. Others are stored under the name that theme_file gives, not
// under the bare theme name.
bool builds::resource_set::add_theme(const std::u16string& name, ob_group* named_by) {
    if (sysfunc::is_built_in_theme(name)) return true;
    const std::optional<std::u16string> path = sysfunc::find_theme(session_, name);
    if (path)
        found_.emplace(sysfunc::theme_file(name), place{*path, true});
    else
        ob_report_link_error(session_, error::unresolved_resource, named_by, name.c_str());
    return path.has_value();
}

// The patterns want at least one character before the extension. Results of add_entry are ignored,
// since a pipeline that is there already or stays in a separate library is no error.
void builds::resource_set::add_pipelines(const char16_t* library) {
    const libraries::open_library from = libraries::open(library, SHR_LIB_READ);
    for (const char16_t* pattern : {u".+\\.srp", u".+\\.srq"})
        for (const std::u16string& each : libraries::entries_of(from.get(), pattern))
            add_entry(each, library);
}

bool builds::resource_set::write(shr_lib* to) const {
    // Stops at the first failure, so after false the target may hold some of the entries.
    return std::ranges::all_of(found_, [to](const auto& each) {
        const auto& [name, place] = each;
        if (place.is_file) return write_file(to, name.c_str(), place.path);
        const libraries::open_library from = libraries::open(place.path.c_str(), SHR_LIB_READ);
        return from && shr_lib_entry_copy(from.get(), to, name.c_str()) == SHR_LIB_OK;
    });
}
