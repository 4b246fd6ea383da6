// Reading compiled groups. A group and all its parts lie in a sub-pool of the group heap; when any part can't
// be read, the sub-pool is freed as a whole and the status says why.
#include "groupformat.h"
#include "groups.h"
#include "objmgr/editing.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/openentry.h"
#include "objmgr/tracecategories.h"
#include "sessiongroups.h"
#include "shr/library.h"
#include "tables/create.h"
#include "tables/section.h"

using namespace objmgr;

namespace {

#pragma pack(push, 2)
struct group_record_20 {
    std::uint16_t name_offset;
    std::uint64_t modified;
    std::uint64_t built;
    std::uint16_t flags;
};
#pragma pack(pop)
static_assert(sizeof(group_record_20) == 20);

struct group_record_16 {
    std::uint32_t name_offset;
    std::int32_t modified;
    std::int32_t built;
    std::uint16_t flags;
    std::uint16_t spare;
};
static_assert(sizeof(group_record_16) == 16);

constexpr std::uint32_t version_mapped_pool = 0x30001;
constexpr std::uint32_t version_wide_names = 0x30003;
constexpr std::uint32_t version_current_pool = 0x30011;
constexpr std::uint32_t version_wide_times = 0x3014E;

bool read_group_record(COB_THIS* session, std::uint32_t version, ob_group_record& record) {
    entry_reader reader(session);
    if (version >= version_wide_times) return reader.read(record);
    auto widen = [&](auto old) {
        if (!reader.read(old)) return false;
        record = {old.name_offset, static_cast<std::uint64_t>(std::int64_t(old.modified)),
                  static_cast<std::uint64_t>(std::int64_t(old.built)), old.flags, 0};
        return true;
    };
    return version >= version_wide_names ? widen(group_record_16{}) : widen(group_record_20{});
}

// A group that is being read.
class new_group {
  public:
    new_group(COB_THIS* session, const group_entry_header& header, std::size_t block_size)
        : subpool_(shr_subpool_get_sized(objmgr::group_heap(), block_size)) {
        trace_line(session, trace::memory, "GetSubPool  : SP = %4ld\n", static_cast<std::uint32_t>(subpool_));
        if (subpool_) group_ = create<ob_group>(session, subpool_);
        if (!group_) return;
        group_->subpool = subpool_;
        group_->version = header.version;
        group_->system_type = header.system_type;
        group_->id = no_index;
    }
    ~new_group() {
        if (subpool_) shr_subpool_free(objmgr::group_heap(), subpool_);
    }
    new_group(const new_group&) = delete;
    new_group& operator=(const new_group&) = delete;

    explicit operator bool() const { return group_ != nullptr; }
    ob_group* operator->() const { return group_; }
    ob_group* get() const { return group_; }
    ob_group* release() {
        subpool_ = 0;
        return group_;
    }

  private:
    shr_subpool subpool_;
    ob_group* group_ = nullptr;
};

bool read_sections(COB_THIS* session, ob_group* group) {
    shr_subpool subpool = group->subpool;
    group->symbols = ob_glbsym_read(session, 10, subpool);
    if (!group->symbols) return false;
    group->pool = ob_const_read(session, 200, subpool, true);
    return group->pool &&
           ob_looksym_read(session, &group->shared_variables, subpool, looksym_use::variables) == 0 &&
           ob_typedef_read(session, 10, group, subpool) &&
           (session->entry->stays || (read_inheritances(session, group) && check_group(group)));
}

bool read_global_sections(COB_THIS* session, ob_group* group) {
    shr_subpool subpool = group->subpool;
    group->symbols = group->version < version_wide_names ? ob_old_glbsym_read(session, 10, subpool)
                                                         : ob_glbsym_read(session, 10, subpool);
    if (!group->symbols) return false;
    if (group->version < version_mapped_pool)
        group->pool = ob_old_const_read(session, 200, subpool);
    else if (group->version < version_current_pool)
        group->pool = ob_const_read_chg(session, 200, subpool);
    else
        group->pool = ob_const_read(session, 200, subpool, false);
    return group->pool && check_global_symbols(group);
}

std::uint32_t read_group(COB_THIS* session, const char16_t* entry, const char16_t* library,
                         std::uint16_t group_id, ob_group** result) {
    group_entry_header header;
    count_section(session, io_group, sizeof(header));
    if (!entry_reader(session).read(header)) return group_damaged;
    if (header.version < group_format_version) return group_too_old;
    if (!(header.flags & group_entry_header::compiled)) return group_not_compiled;

    new_group group(session, header, group_id == 0 ? 65535 : 8192);
    if (!group) return group_damaged;
    shr_subpool_set_name(group->subpool, entry);
    count_section(session, io_group, sizeof(ob_group_record));
    if (!read_group_record(session, header.version, *group.get())) return group_damaged;
    if (group->is_development_only() && !takes_development_groups(session)) return group_development_only;
    group->id = group_id != no_index ? group_id : ob_get_group_slot_for_entry(session, entry, library);
    if (!read_sections(session, group.get())) return group_damaged;
    group->copied = 1;
    *result = group.release();
    return group_ok;
}

std::uint32_t read_global_part(COB_THIS* session, ob_group** result) {
    group_entry_header header;
    count_section(session, io_group, sizeof(header));
    if (!entry_reader(session).read(header)) return group_damaged;
    if (header.version < oldest_group_version) return group_too_old;
    new_group group(session, header, 8192);
    if (!group || !read_group_record(session, header.version, *group.get()) ||
        !read_global_sections(session, group.get()))
        return group_damaged;
    *result = group.release();
    return group_ok;
}

// Reads an entry into the session's buffer and calls the reader. An entry that is built into the runtime is
// used where it lies, and is known to be sound.
template <typename Reader>
void read_entry(COB_THIS* session, const char16_t* library, const char16_t* entry, std::uint32_t* status,
                Reader reader) {
    std::size_t size;
    if (const void* bytes = shr_lib_registered_entry(library, entry, &size)) {
        session->entry->buffer = static_cast<std::byte*>(const_cast<void*>(bytes));
        session->entry->size = static_cast<std::uint32_t>(size);
        session->entry->cursor = 0;
        session->entry->stays = 1;
        *status = group_ok;
        reader();
        session->entry->buffer = nullptr;
        session->entry->stays = 0;
        return;
    }
    *status = ob_open_lib_for_read(session, library);
    if (*status) {
        trace_line(session, trace::always, "Error %d opening library %s\n", *status, library);
        return;
    }
    *status = ob_open_entry_for_read(session, entry);
    if (*status)
        trace_line(session, trace::io, "Error %d opening object entry %s\n", *status, entry);
    else
        reader();
    ob_close_entry(session);
    ob_close_lib(session);
}

}  // namespace

bool objmgr::takes_development_groups(const COB_THIS* session) {
    return session->run_mode == mode_minimal || session->run_mode == mode_import ||
           session->groups->is_compiling;
}

bool objmgr::set_compiling(COB_THIS* session, bool is_compiling) {
    return std::exchange(session->groups->is_compiling, is_compiling);
}

ob_group* ob_group_read(COB_THIS* session, std::uint32_t* status, const char16_t* entry,
                        const char16_t* library, std::uint16_t group_id) {
    shr::trace_scope trace(session->trace, trace::io, "ob_group_read");
    trace_line(session, trace::memory, "Object group subpool:\n");
    trace_line(session, trace::entry_statistics, "Reading Object Group: %s\n\n", entry);
    ob_io_stats_reset(session);
    ob_group* group = nullptr;
    *status = read_group(session, entry, library, group_id, &group);
    ob_io_stats_print(session);
    return group;
}

ob_group* ob_group_glbsym_read(COB_THIS* session, std::uint32_t* status) {
    shr::trace_scope trace(session->trace, trace::io, "ob_group_glbsym_read");
    ob_group* group = nullptr;
    *status = read_global_part(session, &group);
    return group;
}

ob_group* ob_read_group_from_lib(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                 std::uint16_t group_id, std::uint32_t* status) {
    ob_group* group = nullptr;
    read_entry(session, library, entry, status,
               [&] { group = ob_group_read(session, status, entry, library, group_id); });
    return group;
}

ob_group* ob_read_group_glbsym_from_lib(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                        std::uint32_t* status) {
    ob_group* group = nullptr;
    read_entry(session, library, entry, status, [&] { group = ob_group_glbsym_read(session, status); });
    if (group) shr_subpool_set_name(group->subpool, entry);
    return group;
}

ob_group* ob_read_group_header(COB_THIS* session, const char16_t* library, const char16_t* entry,
                               std::uint32_t* status) {
    ob_group* group = nullptr;
    read_entry(session, library, entry, status, [&] {
        group_entry_header header;
        *status = group_damaged;
        if (!entry_reader(session).read(header)) return;
        shr::heap_owner read(session->heap, create<ob_group>(session, session->record_subpool));
        if (!read) return;
        read->version = header.version;
        read->system_type = header.system_type;
        if (header.version >= oldest_group_version &&
            !read_group_record(session, header.version, *read.get()))
            return;
        *status = group_ok;
        group = read.release();
    });
    return group;
}
