// Builds several libraries at once: some separately, the others merged into one.
#include <algorithm>
#include <memory>

#include "objmgr/elements.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/names.h"
#include "project.h"
#include "shr/text.h"
#include "shr/textfile.h"
#include "systemtypes/windows.h"
#include "win/file.h"
#include "win/path.h"

namespace {

using delivery = ob_delivery;

// The path is borrowed from the caller's array, so it must stay valid for the whole build.
struct input {
    const char16_t* path;
    delivery kind;

    // Merged libraries are linked as one project in `merge`, which takes only the groups that the
    // link reached.
    bool is_merged() const { return kind == delivery::merged || kind == delivery::merged_with_gridlets; }
    // Relies on the order of the `ob_delivery` values: a kind above `everything` doesn't count as
    // joined, and so doesn't call for a target.
    bool is_joined() const { return kind != delivery::separate && kind <= delivery::everything; }
};

class consolidated_build {
  public:
    consolidated_build(COB_THIS* session, const char16_t* target, std::vector<input> inputs,
                       builds::duplicate_message duplicates)
        : session_(session), target_(target), inputs_(std::move(inputs)), duplicates_(duplicates) {}

    // Runs the steps in a fixed order and stops at the first that fails: inputs in the order
    // given, then the merge, then the listed files, then `finish`. After a failure, the separate
    // libraries that were already built are deleted again.
    bool run(const std::vector<const char16_t*>& objects, const char16_t* resource_file) {
        const bool has_target = resource_file || std::ranges::any_of(inputs_, &input::is_joined);
        // With separate libraries only and no resource file, no target is made, so `target` may
        // then be null.
        if (has_target && !make_target()) return false;
        bool is_built = std::ranges::all_of(inputs_, [this](const input& each) { return deliver(each); });
        // The objects are used only here, so they have no effect unless some input is merged.
        if (is_built && std::ranges::any_of(inputs_, &input::is_merged)) is_built = merge(objects);
        if (is_built && resource_file) is_built = add_listed(resource_file);
        if (is_built && made_) is_built = made_->finish();
        if (!is_built) drop_created();
        return is_built;
    }

    const std::vector<std::u16string>& created() const { return created_; }

  private:
    // An existing file isn't replaced, since it may be one of the inputs.
    bool make_target() {
        // A null or empty name fails here, before any input is delivered.
        if (!target_ || !*target_ || win::is_plain_file(target_)) return false;
        made_ = std::make_unique<libraries::new_library>(target_);
        return static_cast<bool>(*made_);
    }

    // Writes to the name that `made_` gives, so `make_target` must have succeeded. The request has
    // no progress callback, so these copies can't be cancelled.
    bool copy(const char16_t* library, const std::vector<std::u16string>& names,
              builds::duplicate_message duplicates) {
        OB_BUILD_REQUEST request{.source_library = library};
        return builds::copy_entries(session_, request, made_->name(), names, duplicates);
    }
    // Fails at the first pattern whose entries can't be copied. With the default for `duplicates`,
    // entries that the target already has are skipped without being noted.
    bool copy_matching(const char16_t* library, std::initializer_list<const char16_t*> patterns,
                       builds::duplicate_message duplicates = {}) {
        const libraries::open_library from = libraries::open(library, SHR_LIB_READ);
        return std::ranges::all_of(patterns, [&](const char16_t* each) {
            return copy(library, libraries::entries_of(from.get(), each), duplicates);
        });
    }

    // Handles what can be done without linking. Plain merged inputs fall through to the default
    // and wait for `merge`; those with Gridlets have these copied now and their groups later.
    bool deliver(const input& each) {
        switch (each.kind) {
            case delivery::separate: return deliver_alone(each.path);
            case delivery::merged_with_gridlets: return copy_matching(each.path, {u".*\\.gto"});
            case delivery::gridlets: return copy_matching(each.path, {u".*\\.gto", u".*\\.srp", u".*\\.srq"});
            // A null pattern selects all entries. If two inputs hold an entry of the same name,
            // the one copied first stays, and the later one is noted in the message with its
            // library.
            case delivery::everything: return copy_matching(each.path, {nullptr}, duplicates_);
            default: return true;
        }
    }

    // If a library can't be built, it is only missing in the list of created files.
    bool deliver_alone(const std::u16string& library) {
        const std::u16string output = std::u16string(objmgr::name_part(library)) + u".ovd";
        OB_BUILD_REQUEST request{.output = output.c_str(), .source_library = library.c_str()};
        // Only libraries that were really made are recorded, so `drop_created` doesn't touch a
        // file that this build failed to produce.
        if (ob_create_library(session_, &request) == 1) created_.push_back(output);
        return true;
    }

    bool merge(const std::vector<const char16_t*>& objects) {
        std::vector<OB_BUILD_LIBRARY> libraries;
        // Inputs that aren't merged are passed as separate, which keeps their groups out of
        // `project.groups()`.
        for (const input& each : inputs_) libraries.push_back({!each.is_merged(), each.path});
        const std::unique_ptr<shr_list, decltype(&shr_list_destroy)> list(shr_list_create(session_->heap, 0),
                                                                          shr_list_destroy);
        // The list holds pointers into the vector, so the vector must be complete before this
        // loop; adding an element later could move them all.
        for (OB_BUILD_LIBRARY& each : libraries) shr_list_append(list.get(), &each);
        // Declared before the project, which stores its address in the session and resets that
        // pointer when it is destroyed.
        const OB_BUILD_REQUEST request{.output = target_, .source_library = target_, .libraries = list.get()};
        builds::project project(session_, request);
        if (!project.link_application()) return false;
        // Without a library name, the project looks up the library of each object itself.
        for (const char16_t* each : objects)
            if (!project.link({nullptr, each, system_type::userobject::id})) return false;
        // The order matters: `collect_resources` fills both the groups and the resources that the
        // next two calls copy.
        return project.collect_resources() && copy_groups(project) && write(project.resources());
    }

    // Sorts the linked groups by the library they came from. If groups 5 and 9 belong to the first
    // input and 7 to the second, the first pass copies two entries and the second pass one.
    bool copy_groups(const builds::project& project) {
        return std::ranges::all_of(inputs_, [&](const input& each) {
            std::vector<std::u16string> names;
            for (const std::uint16_t id : project.groups())
                if (shr_text_same_name(ob_get_group_lib(session_, id), each.path))
                    names.push_back(session_->group_table[id].entry_name);
            // Inputs that aren't merged pass without a copy, whatever names were found.
            return !each.is_merged() || copy(each.path, names, duplicates_);
        });
    }

    bool write(const builds::resource_set& resources) {
        const libraries::open_library to = libraries::open(made_->name(), SHR_LIB_READ_WRITE);
        return to && resources.write(to.get());
    }

    // Adds the files that a text file lists, one on each line.
    bool add_listed(const char16_t* file) {
        // A list that can't be read counts as having nothing to add, and the build goes on.
        const std::optional<std::string> bytes = win::read_file(file);
        if (!bytes) return true;
        const shr::encoding encoding = shr::encoding_by_mark(*bytes, shr::encoding::utf8);
        // The mark is cut off only if it is there, since UTF-8 is also assumed for files without
        // one.
        std::string_view left = std::string_view(*bytes).substr(
            bytes->starts_with(shr::byte_order_mark(encoding)) ? shr::byte_order_mark(encoding).size() : 0);
        builds::resource_set resources(session_);
        bool is_complete = true;
        while (!left.empty()) {
            // Lengths are in bytes. For "a.bmp\n\nb.bmp" in UTF-8, the passes remove 5 + 1, 0 + 1
            // and 5 + 0 bytes, and the empty line in the middle adds nothing.
            const std::size_t length = shr::line_length(encoding, left);
            const std::u16string name = shr::decode(encoding, left.substr(0, length));
            // A file that can't be added doesn't end the loop, so the remaining lines are still
            // tried, but then nothing is written.
            if (!name.empty()) is_complete &= resources.add_file(name, nullptr);
            left.remove_prefix(length);
            left.remove_prefix(shr::line_end_size(encoding, left));
        }
        return is_complete && write(resources);
    }

    void drop_created() {
        // An output with the same name as an input is kept, so that cleaning up doesn't delete a
        // library that the caller passed in.
        for (const std::u16string& each : created_)
            if (std::ranges::none_of(
                    inputs_, [&](const input& one) { return shr_text_same_name(one.path, each.c_str()); }))
                shr_lib_delete(session_->heap, each.c_str());
        created_.clear();
    }

    COB_THIS* session_;
    const char16_t* target_;
    std::vector<input> inputs_;
    builds::duplicate_message duplicates_;
    // Null as long as no target is needed; `copy` and `write` use it unchecked.
    std::unique_ptr<libraries::new_library> made_;
    std::vector<std::u16string> created_;
};

// Hands copies of the names to the caller. `*count` must be 0 on entry, since it serves as the
// index.
void give(const std::vector<std::u16string>& names, char16_t*** list, std::uint32_t* count) {
    // At least one slot is requested, so an empty list still asks for a real block. If the
    // allocation fails, the list is null and the count stays 0.
    auto** given =
        static_cast<char16_t**>(shr_new(std::max<std::size_t>(names.size(), 1) * sizeof(char16_t*)));
    *list = given;
    for (const std::u16string& each : names)
        if (given) given[(*count)++] = ob_dup_string_new(each.c_str());
}

}  // namespace

// Returns 1 on success and 0 on failure. After a failure `*created_count` is 0 and `*created` is
// left as it was.
std::uint32_t ob_create_consolidated_library(COB_THIS* session, const char16_t* target, std::uint32_t count,
                                             const char16_t* const* libraries, const ob_delivery* kinds,
                                             std::uint32_t object_count, const char16_t* const* objects,
                                             const char16_t* resource_file, char16_t*** created,
                                             std::uint32_t* created_count, const char16_t** duplicates) {
    // Only a pointer is thread-local, since programs that load the runtime late have little room for more.
    constexpr std::uint32_t message_length = 4096;
    thread_local std::unique_ptr<char16_t[]> message;
    // Replaces the message of the previous call on this thread, so a caller must read or copy its
    // text before calling again. The new buffer is zeroed and thus starts as an empty text.
    message = duplicates ? std::make_unique<char16_t[]>(message_length) : nullptr;
    if (duplicates) *duplicates = message.get();
    if (created_count) *created_count = 0;
    std::vector<input> inputs;
    for (std::uint32_t i = 0; i < count; ++i) {
        // Each library is opened once as a test, so that an unreadable one ends the call before
        // any file is written.
        if (!libraries::open(libraries[i], SHR_LIB_READ)) return 0;
        inputs.push_back({libraries[i], kinds[i]});
    }
    // The size is given in bytes: 4096 units of 2 bytes make 8192.
    consolidated_build build(session, target, std::move(inputs),
                             {message.get(), message_length * sizeof(char16_t)});
    if (!build.run({objects, objects + object_count}, resource_file)) return 0;
    if (created && created_count) give(build.created(), created, created_count);
    return 1;
}
