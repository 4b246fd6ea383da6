// Saving a group: the compiled entry, its source and its properties change together or not at all.
//
// A source that is not in memory is unchanged. It is copied along when the group is saved under another name
// or in another library than it was read from. So are the resources.
#include "groups.h"
#include "objmgr/companions.h"
#include "objmgr/compilercontext.h"
#include "objmgr/editing.h"
#include "objmgr/groupsource.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/openentry.h"
#include "objmgr/properties.h"
#include "objmgr/tracecategories.h"
#include "shr/library.h"

using namespace objmgr;

namespace {

struct entry_content {
    std::vector<std::byte> bytes;
    bool is_there = false;
};

entry_content read_entry(COB_THIS* session, const std::u16string& library, const std::u16string& entry) {
    entry_content content;
    if (library.empty() || entry.empty() || ob_open_lib_for_read(session, library.c_str())) return content;
    if (ob_open_entry_for_read(session, entry.c_str()) == 0) {
        content.bytes.assign(session->entry->buffer, session->entry->buffer + session->entry->size);
        content.is_there = true;
        ob_close_entry(session);
    }
    ob_close_lib(session);
    return content;
}

// Writes the group into memory, before the library is open for writing: what the group records about its
// ancestors may have to be read from that library.
std::uint32_t write_image(COB_THIS* session, ob_group* group, entry_content& image) {
    objmgr::library_aside aside(session);
    session->entry->image = &image.bytes;
    const std::uint32_t failure = ob_group_write(session, group);
    if (failure) trace_line(session, trace::io, "Error %d writing group entry %s\n", failure, group->name());
    return failure;
}

std::uint32_t write_entry(COB_THIS* session, const char16_t* name, const char16_t* comment,
                          const entry_content& content) {
    if (std::uint32_t failure = ob_open_entry_for_write(session, name, comment)) {
        trace_line(session, trace::io, "Error %d opening entry %s\n", failure, name);
        return failure;
    }
    if (!content.bytes.empty())
        ob_write(session, content.bytes.data(), static_cast<std::uint32_t>(content.bytes.size()));
    return ob_close_entry(session);
}

class group_saving {
  public:
    group_saving(COB_THIS* session, ob_group* group, const char16_t* library, std::u16string entry)
        : session_(session),
          group_(group),
          library_(library),
          entry_(std::move(entry)),
          former_(place_of_entry(session, group)),
          former_others_(companions_of(former_.entry)),
          others_(companions_of(entry_)),
          moves_(!shr_text_same_name(former_.library.c_str(), library) ||
                 !shr_text_same_name(former_.entry.c_str(), entry_.c_str())) {}

    std::uint32_t run(bool with_source, const char16_t* comment, const char16_t* displaced) {
        ob_group_properties* properties = objmgr::load_group_properties(session_, group_);
        if (with_source) prepare_source();
        if (moves_) resources_ = read_entry(session_, former_.library, former_others_.resources);

        const std::uint32_t unsaved = group_->unsaved;
        entry_content compiled;
        std::uint32_t failure = write_image(session_, group_, compiled);
        if (!failure) failure = store(compiled, properties, with_source, comment, displaced);
        if (failure) group_->unsaved = unsaved;
        return failure;
    }

  private:
    std::uint32_t store(const entry_content& compiled, ob_group_properties* properties, bool with_source,
                        const char16_t* comment, const char16_t* displaced) {
        if (std::uint32_t failure = ob_open_lib_for_write(session_, library_)) {
            trace_line(session_, trace::io, "Error %d opening library %s\n", failure, library_);
            return failure;
        }
        std::uint32_t failure = group_not_opened;
        if (shr_lib_begin(session_->entry->library) == SHR_LIB_OK) {
            failure = write_entry(session_, entry_.c_str(), nullptr, compiled);
            if (!failure && with_source) failure = write_source(comment);
            if (!failure) failure = write_resources();
            if (!failure) failure = write_properties(properties);
            if (!failure && displaced) delete_with_companions(session_, displaced);
            if (!failure && shr_lib_commit(session_->entry->library) != SHR_LIB_OK)
                failure = group_short_write;
        }
        ob_close_lib(session_);
        return failure;
    }

    void prepare_source() {
        if (session_->group_table[group_->id].compile_result == 0) {
            source_ = read_entry(session_, former_.library, former_others_.source);
            return;
        }
        std::u16string text = objmgr::source_text(session_, group_);
        auto* start = reinterpret_cast<const std::byte*>(text.data());
        source_ = {{start, start + text.size() * sizeof(char16_t)}, !text.empty()};
    }

    std::uint32_t write_source(const char16_t* comment) {
        if (others_.source.empty() || !source_.is_there) return 0;
        std::uint32_t failure = write_entry(session_, others_.source.c_str(), comment, source_);
        if (failure)
            trace_line(session_, trace::io, "Error writing source entry %s\n", others_.source.c_str());
        return failure;
    }

    // Writes the resources, unless the library already has some: those are newer.
    std::uint32_t write_resources() {
        if (others_.resources.empty() || !resources_.is_there ||
            !shr_lib_entry_missing(session_->entry->library, others_.resources.c_str()))
            return 0;
        return write_entry(session_, others_.resources.c_str(), nullptr, resources_);
    }

    std::uint32_t write_properties(ob_group_properties* properties) {
        const char16_t* name = others_.properties.c_str();
        if (!properties) {
            // Stored properties are deleted only when the group is known to have none. Otherwise they exist,
            // and can't be read now.
            if (group_->properties == no_property_list) ob_lib_entry_delete(session_, name);
            return 0;
        }
        std::uint32_t failure = ob_open_entry_for_write(session_, name, nullptr);
        if (failure) {
            trace_line(session_, trace::io, "Error %d opening property entry %s\n", failure, name);
            return failure;
        }
        bool written = ob_write_group_properties(properties, session_) == status::ok;
        failure = ob_close_entry(session_);
        return written ? failure : std::uint32_t{group_short_write};
    }

    COB_THIS* session_;
    ob_group* group_;
    const char16_t* library_;
    std::u16string entry_;
    stored_place former_;
    companions former_others_;
    companions others_;
    bool moves_;
    entry_content source_;
    entry_content resources_;
};

// Returns the entry's name, with the current namespace of a compiler that works on the group.
std::u16string saved_entry(COB_THIS* session, ob_group* group) {
    const char16_t* entry = session->group_table[group->id].entry_name;
    if (!session->compiler) return entry;
    shr::heap_owner qualified(session->heap, ob_get_qualified_name_with_namespace(
                                                 session, group, session->compiler->current_namespace));
    return qualified ? qualified.get() : entry;
}

}  // namespace

char16_t* ob_get_qualified_name_with_namespace(COB_THIS* session, ob_group* group, const char16_t* space) {
    std::u16string_view name = group->name(), entry = group->entry_name;
    std::u16string qualified = space ? std::u16string(space) + u"::" : u"";
    qualified.append(objmgr::without_namespace(name))
        .append(entry.substr(std::min(entry.rfind(u'.'), entry.size())));
    return shr_heap_strdup(session->heap, qualified.c_str(), session->record_subpool);
}

std::uint32_t ob_write_group_entries(COB_THIS* session, const char16_t* library, std::uint16_t group_id,
                                     std::uint32_t with_source, const char16_t* comment) {
    ob_group* group = find_group(session, group_id);
    if (!group) return session->last_status ? session->last_status : std::uint32_t{group_absent};
    // A program that is being built gets the compiled entry alone.
    if (session->run_mode == mode_build) {
        entry_content compiled;
        const std::uint32_t failure = write_image(session, group, compiled);
        return failure ? failure
                       : write_entry(session, session->group_table[group_id].entry_name, nullptr, compiled);
    }

    std::u16string former = session->group_table[group_id].entry_name;
    std::u16string entry = with_source ? saved_entry(session, group) : former;
    bool is_renamed = !shr_text_same_name(former.c_str(), entry.c_str());
    group_saving saving(session, group, library, entry);
    if (std::uint32_t failure = saving.run(with_source, comment, is_renamed ? former.c_str() : nullptr))
        return failure;
    group->stored_library = group->stored_entry = nullptr;
    if (is_renamed) {
        rename_entry(session, group, entry.c_str());
        ob_free_liblist_entry_lists(session);
    }
    add_entry_name(session, library, entry.c_str());
    if (shr_trace_category_on(session->trace, trace::written_groups)) ob_dump_group(session, group);
    return 0;
}
