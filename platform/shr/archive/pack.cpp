// All sources are looked up first, so that a missing one or a circle of links is reported before anything is
// written.
#include <sys/stat.h>

#include <algorithm>
#include <cstdlib>
#include <set>
#include <vector>

#include "shr/archive/libarchive.h"
#include "shr/archive/singles.h"
#include "shr/archive/writer.h"
#include "win/path.h"
#include "win/replacement.h"
#include "win/utf8.h"

namespace shr {

namespace {

using enum archive_failure;

// The format must be settled before this call, since a password with `as_named` is refused like
// one with tar.
archive_failure check(const packing& how) {
    if (!libarchive()) return unavailable;
    return how.password.empty() || how.format == archive_kind::zip ? none : no_password;
}

using identity = std::pair<dev_t, ino_t>;
// Device and inode together identify a file however its path is spelled, also when it is reached
// through links.
identity identity_of(const struct stat& status) { return {status.st_dev, status.st_ino}; }

struct source {
    std::string path;  // native
    packed_entry entry;
};

// Lists sources depth first, a folder before its members. add() and add_members() call each other,
// and `above_` holds the chain of folders that are being walked at the moment.
class collector {
  public:
    // Remembers an archive that already exists at the target, so that add() can leave it out when
    // it lies in a packed folder.
    explicit collector(const std::string& target) {
        struct stat status;
        if (stat(target.c_str(), &status) == 0) target_ = identity_of(status);
    }

    archive_failure add(const std::string& path, const std::string& name) {
        struct stat status;
        if (stat(path.c_str(), &status) != 0) {
            // Only members of a folder have a `/` in their name. A link without a target is
            // skipped among them, but is a failure when the caller named it as a source.
            const bool is_member = name.find('/') != name.npos;
            return is_member && lstat(path.c_str(), &status) == 0 && S_ISLNK(status.st_mode) ? none
                                                                                             : no_source;
        }
        if (identity_of(status) == target_) return none;
        const bool is_folder = S_ISDIR(status.st_mode);
        // Sockets, pipes and devices end the whole job, even deep within a folder.
        if (!is_folder && !S_ISREG(status.st_mode)) return no_source;
        sources.push_back({path,
                           {.name = win::from_utf8(name),
                            .kind = is_folder ? packed_kind::folder : packed_kind::file,
                            .is_program = (status.st_mode & S_IXUSR) != 0,
                            .permissions = static_cast<std::uint16_t>(status.st_mode & 0777),
                            .size = is_folder ? 0 : status.st_size,
                            .time = status.st_mtime}});
        // Folders count as 0, so the total is the number of bytes that packer::add() will read.
        total += sources.back().entry.size;
        return is_folder ? add_members(path, name, identity_of(status)) : none;
    }

    std::vector<source> sources;
    std::int64_t total = 0;

  private:
    archive_failure add_members(const std::string& path, const std::string& name, identity folder) {
        // Only the folders above are compared. Two links side by side to one folder are no circle,
        // and its contents are packed twice.
        if (std::ranges::find(above_, folder) != above_.end()) return circle;
        auto members = win::names_in(path);
        if (!members) return no_source;
        // Makes the order of entries independent of the order in which the file system lists them.
        std::ranges::sort(*members);
        above_.push_back(folder);
        for (const std::string& each : *members)
            if (const auto failure = add(path + "/" + each, name + "/" + each); failure != none)
                return failure;
        above_.pop_back();
        return none;
    }

    identity target_{};
    std::vector<identity> above_;
};

// Each source is named by its last part: "/home/docs/" becomes "docs". Stops at the first failure.
archive_failure collect(std::span<const std::u16string> paths, collector& all) {
    std::set<std::string> names;
    for (const std::u16string& path : paths) {
        const auto full = path.empty() ? std::nullopt : GetFullPathNameW(path);
        if (!full) return no_source;
        std::string native = win::native_path(*full);
        while (native.ends_with('/')) native.pop_back();
        // Here the last part would be `.` or `..`, which can't name an entry, so the name is taken
        // from the path without links.
        if (native.ends_with("/.") || native.ends_with("/..")) native = win::without_links(native);
        const std::string name = native.substr(native.rfind('/') + 1);
        // The root folder has lost its only `/` above and has no name left.
        if (name.empty()) return no_source;
        // "/a/x" and "/b/x" would both become "x". Within one folder, names are already distinct.
        if (!names.insert(name).second) return same_names;
        if (const auto failure = all.add(native, name); failure != none) return failure;
    }
    // Nothing is left when the list is empty or names only the old archive itself.
    return all.sources.empty() ? no_source : none;
}

constexpr std::size_t block_size = 256 * 1024;

// Compression takes and frees its memory anew for each file. The allocator gives that back to the system each
// time, which costs more than packing a small file, until a larger block has been freed once.
void keep_freed_memory() {
    // The static variable makes this run once in the process. `volatile` keeps the compiler from
    // removing an allocation that is freed unused.
    static const bool is_done = [] {
        void* volatile block = std::malloc(1 << 20);
        std::free(block);
        return true;
    }();
    (void)is_done;
}

// Writes the collected sources one by one. `done_` runs on across files, so the watcher sees
// progress against the total of all sources.
class packer {
  public:
    packer(archive_writer& writer, archive_watcher* watcher) : writer_(writer), watcher_(watcher) {}

    archive_failure add(const source& from) {
        if (watcher_ && !watcher_->begun(from.entry.name)) return cancelled;
        if (from.entry.kind == packed_kind::folder) return writer_.add(from.entry) ? none : not_written;
        win::file file = win::open_file(from.path, GENERIC_READ, win::share_all, OPEN_EXISTING);
        // The entry announces the size found by the collector, so a file that has changed its size
        // since then is refused before its header is written.
        if (!file || file.size() != from.entry.size) return no_source;
        if (!writer_.add(from.entry)) return not_written;
        for (std::int64_t left = from.entry.size; left > 0;) {
            // A file that grows meanwhile is cut at the announced size; one that shrinks gives no
            // more bytes and fails. An empty file skips the loop.
            const std::int64_t count = std::min(file.read(block_), left);
            if (count <= 0) return no_source;
            if (!writer_.write({block_.data(), static_cast<std::size_t>(count)})) return not_written;
            left -= count;
            done_ += count;
            if (watcher_ && !watcher_->done(done_)) return cancelled;
        }
        return none;
    }

  private:
    archive_writer& writer_;
    archive_watcher* watcher_;
    std::string block_ = std::string(block_size, '\0');
    std::int64_t done_ = 0;
};

}  // namespace

archive_failure pack_archive(std::span<const std::u16string> paths, std::u16string_view target,
                             const packing& wanted) {
    const named_form named = form_by_name(target);
    packing how = wanted;
    if (how.format == archive_kind::as_named) how.format = named.format;
    if (const auto failure = check(how); failure != none) return failure;
    const std::string native = win::native_path(target);
    // The old archive has to be identified before the new one takes its place.
    collector all(native);
    if (const auto failure = collect(paths, all); failure != none) return failure;

    // A lone file can be packed without a tar around it, unless the target's name asks for tar. A
    // folder, even an empty one, is never single.
    const bool is_single = all.sources.size() == 1 && all.sources[0].entry.kind == packed_kind::file;
    keep_freed_memory();
    win::renewal made(target);
    archive_writer writer(how, is_single && !named.is_tar);
    if (!made || !writer.open(made.contents())) return not_written;
    if (how.watcher && !how.watcher->total(all.total)) return cancelled;
    packer work(writer, how.watcher);
    for (const source& each : all.sources)
        if (const auto failure = work.add(each); failure != none) return failure;
    // finish() completes the archive's contents, so it has to succeed before put() replaces the
    // old file. Each earlier return leaves put() uncalled.
    return writer.finish() && made.put() ? none : not_written;
}

archive_failure pack_parts(std::span<const packed_part> parts, std::string& target) {
    const packing how{.format = archive_kind::zip};
    if (const auto failure = check(how); failure != none) return failure;
    archive_writer writer(how, false);
    std::string made;
    if (!writer.open(made)) return not_written;
    for (const packed_part& part : parts) {
        packed_entry entry{.name = std::u16string(part.name), .size = 0};
        // The size goes into the entry before its data, so the pieces are added up first: 3 and 5
        // bytes are announced as 8.
        for (const std::string& piece : part.pieces) entry.size += std::ssize(piece);
        if (!writer.add(entry)) return not_written;
        for (const std::string& piece : part.pieces)
            if (!writer.write(piece)) return not_written;
    }
    if (!writer.finish()) return not_written;
    // The caller's string changes only on success; after a failure it still has its former
    // contents.
    target = std::move(made);
    return none;
}

archive_failure pack_bytes(std::string_view bytes, std::string& target, const packing& wanted) {
    packing how = wanted;
    // There is no target name here from which a format could be derived.
    if (how.format == archive_kind::as_named) how.format = archive_kind::gzip;
    if (const auto failure = check(how); failure != none) return failure;
    std::string made;
    archive_writer writer(how, true);
    const packed_entry entry{.name = u"data", .size = static_cast<std::int64_t>(bytes.size())};
    if (!writer.open(made) || !writer.add(entry)) return not_written;
    if (how.watcher && !how.watcher->total(entry.size)) return cancelled;
    for (std::size_t written = 0; written < bytes.size();) {
        // The last block is shorter: 600 KB are written as 256, 256 and 88 KB. Between blocks the
        // watcher can cancel. Empty input writes an entry without data.
        const std::string_view block = bytes.substr(written, block_size);
        if (!writer.write(block)) return not_written;
        written += block.size();
        if (how.watcher && !how.watcher->done(static_cast<std::int64_t>(written))) return cancelled;
    }
    if (!writer.finish()) return not_written;
    target = std::move(made);
    return none;
}

}  // namespace shr
