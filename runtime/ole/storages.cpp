/*
 * Opens, changes, saves and closes the storages and streams of scripts. Opening a storage ends in
 * `settle`, which ties it to a compound file, a folder in it and perhaps a parent. Inner storages
 * share the file of their parent, and streams change the bytes of its members in memory; only a
 * storage without a parent writes the file. Members in use are marked with `take` and freed with
 * `give_back`. Inner storages, open streams and lodgers each hold a reference to their storage,
 * and `release` deletes it with the last one.
 */
#include "storages.h"

#include <algorithm>
#include <cstring>

#include "win/error.h"
#include "win/path.h"

namespace ole {

namespace {

constexpr int done = 0, failed = -9, closed = -1;
// Indexed by the sharing number of the script: 0 shares nothing, and 2 lets others write only.
constexpr std::uint32_t sharing_flags[] = {0, win::share_all, FILE_SHARE_WRITE, FILE_SHARE_READ};

bool is_sharing(std::int32_t sharing) {
    return sharing >= 0 && sharing < static_cast<std::int32_t>(std::size(sharing_flags));
}

std::shared_ptr<shr::compound_member> new_member(std::u16string_view name, bool is_folder) {
    auto made = std::make_shared<shr::compound_member>();
    made->name = name;
    made->is_folder = is_folder;
    return made;
}

}  // namespace

// When the former storage can't be saved, it stays open and the new one isn't opened.
int storage::close_former() { return is_open() ? close() : done; }

int storage::open(std::u16string_view name, access how, std::int32_t sharing, storage* within,
                  bool replaces) {
    if (const int result = close_former()) return result;
    if (!is_sharing(sharing)) return failed;
    // `replaces` counts for files only; an existing folder is opened as it is.
    return within ? open_within(name, how, sharing, *within) : open_file(name, how, sharing, replaces);
}

int storage::open_temporary() {
    if (const int result = close_former()) return result;
    access_ = access::read_write;
    std::shared_ptr<compound_file> made = compound_file::temporary(new_member({}, true));
    // Fetched beforehand, since `made` is moved from in the call below and the order of its
    // arguments is unspecified. `open_file` does the same.
    const auto root = made->root();
    settle(std::move(made), root, nullptr);
    return done;
}

int storage::open_file(std::u16string_view name, access how, std::int32_t sharing, bool replaces) {
    constexpr int no_file = -1, refused = -3;
    const std::optional<std::u16string> path = GetFullPathNameW(name);
    if (!path) return no_file;
    const std::uint32_t others = sharing_flags[sharing];
    // `replaces` has no effect without write access. A missing file counts as new, which the next
    // line refuses to a reader with -1.
    const bool is_new = (replaces && writes(how)) || !win::is_plain_file(*path);
    if (is_new && !writes(how)) return no_file;
    // Cleared so that an error left by an earlier call isn't taken for the reason of this one.
    SetLastError(0);
    std::shared_ptr<compound_file> opened = is_new
                                                ? compound_file::create(*path, others, new_member({}, true))
                                                : compound_file::open(*path, how, others);
    const std::uint32_t reason = GetLastError();
    if (!opened)
        return is_new || reason == ERROR_SHARING_VIOLATION || reason == ERROR_ACCESS_DENIED ? refused
                                                                                            : no_file;
    access_ = how;
    name_ = name;
    const auto root = opened->root();
    settle(std::move(opened), root, nullptr);
    return done;
}

// An existing folder is opened whatever `sharing` says. A missing one is made only with write
// access, sharing 0 and a valid name.
int storage::open_within(std::u16string_view name, access how, std::int32_t sharing, storage& within) {
    constexpr int no_parent = -2, refused = -3;
    if (!within.is_open()) return no_parent;
    if (writes(how) && !within.may_write()) return refused;
    std::shared_ptr<shr::compound_member> found = within.folder_->find(name);
    if (!found && (!writes(how) || sharing || !shr::is_compound_name(name))) return refused;
    if (!found) {
        found = new_member(name, true);
        within.folder_->members.push_back(found);
        within.document_->has_changed();
    }
    // A folder can be in use only once, so opening it a second time gives -3, as does the name of
    // a stream.
    if (!found->is_folder || !within.document_->take(found.get())) return refused;
    access_ = how;
    name_ = name;
    settle(within.document_, std::move(found), &within);
    return done;
}

// Doesn't mark the folder as taken; `open_within` and `move_to` do that before. With a parent, it
// also adds the reference that `leave` or `save_as` gives back.
void storage::settle(std::shared_ptr<compound_file> in, std::shared_ptr<shr::compound_member> folder,
                     storage* within) {
    document_ = std::move(in);
    folder_ = std::move(folder);
    parent_ = within;
    if (!parent_) return;
    parent_->inner_.push_back(this);
    ++parent_->references_;
}

// Saving closes all streams.
int storage::save() {
    if (!is_open()) return closed;
    // Lodgers put their state into their folders first, or the file would be written without it.
    settle_lodgers();
    // An inner storage writes nothing here; its changes wait in the shared file for the outermost
    // one. A failure returns before any stream is closed.
    if (!parent_ && !document_->save()) return failed;
    hold();  // closing its streams may release the last reference
    close_streams();
    // Goes over a copy, because an inner storage that loses its last reference removes itself from
    // `inner_`.
    for (const std::vector<storage*> inner = inner_; storage * each : inner) each->save();
    release();
    return done;
}

int storage::close() {
    if (!is_open()) return closed;
    settle_lodgers();
    // Returning before `leave` keeps everything open when the file can't be written, so the script
    // can try again.
    if (!parent_ && !document_->save()) return failed;
    leave();
    return done;
}

int storage::save_as(std::u16string_view name, storage* within) {
    constexpr int bad_name = -2, no_parent = -3, refused = -6, exists = -4;
    if (!is_open()) return closed;
    if (name.empty()) return bad_name;
    settle_lodgers();
    // A whole file goes on in its new place, so its contents aren't copied.
    std::shared_ptr<shr::compound_member> copy = parent_ || within ? embed::copy_of(*folder_) : folder_;
    std::shared_ptr<compound_file> in;
    if (within) {
        if (!within->is_open()) return no_parent;
        if (!shr::is_compound_name(name)) return bad_name;
        if (!within->may_write()) return refused;
        if (within->folder_->find(name)) return exists;
        in = within->document_;
    } else {
        const std::optional<std::u16string> path = GetFullPathNameW(name);
        // A writable file saved under its own path is just saved; creating it anew would collide
        // with the file that is still open.
        if (path && !parent_ && may_write() && document_->lies_at(*path)) return save();
        copy->name.clear();
        in = path ? compound_file::create(*path, 0, copy) : nullptr;
        // Up to here the storage itself is unchanged, so each refusal leaves it usable where it
        // was.
        if (!in) return refused;
    }
    access_ = access::read_write;
    name_ = name;
    if (within) {
        copy->name = name;
        within->folder_->members.push_back(copy);
        in->has_changed();
    }
    hold();  // closing its streams may release the last reference
    move_to(in, copy);
    // The old parent is released only after `settle` has counted the new one. When both are the
    // same storage, its count goes up before it goes down and can't reach zero in between.
    storage* const former = std::exchange(parent_, nullptr);
    if (former) std::erase(former->inner_, this);
    settle(std::move(in), std::move(copy), within);
    if (former) former->release();
    release();
    return done;
}

// Looks through the whole tree below, as a lodger deep inside keeps all storages around it open
// during a move.
bool storage::has_lodgers() const {
    return !lodgers_.empty() || std::ranges::any_of(inner_, &storage::has_lodgers);
}

// Moves the storage to a copy, with its lodgers and the inner storages that have some. All else refers to the
// old file, and closes.
void storage::move_to(const std::shared_ptr<compound_file>& in,
                      const std::shared_ptr<shr::compound_member>& copy) {
    // Must come while `document_` is still the old file, since closing a stream gives its member
    // back there.
    close_streams();
    // The list is copied because `leave` removes the storage from `inner_`. Folders are matched by
    // name, so the copy must have the same names as the original.
    for (storage* const each : std::vector(inner_))
        if (each->has_lodgers())
            each->move_to(in, copy->find(each->folder_->name));
        else
            each->leave();
    for (lodging& each : lodgers_) {
        // Given back to the old file before the pointer changes to the folder in the copy, which
        // is then taken in the new file.
        document_->give_back(each.folder.get());
        each.folder = copy->find(each.folder->name);
        in->take(each.folder.get());
        each.who->moves_to(each.folder);
    }
    document_->give_back(folder_.get());
    document_ = in;
    folder_ = copy;
    in->take(copy.get());
}

// Each stream removes itself from `streams_` and releases the storage, hence the copy of the list.
// The caller must make sure that another reference remains.
void storage::close_streams() {
    for (const std::vector<stream*> open = streams_; stream * each : open) each->close();
}

void storage::settle_lodgers() {
    // Both lists are copied, so a lodger may change them while it settles.
    for (const lodging& each : std::vector(lodgers_)) each.who->settle();
    for (storage* const each : std::vector(inner_)) each->settle_lodgers();
}

std::shared_ptr<shr::compound_member> storage::take_in(lodger& who, std::u16string_view name,
                                                       std::shared_ptr<shr::compound_member> folder) {
    // The order matters: `may_write` uses `document_`, which is null while the storage is closed.
    if (!is_open() || !may_write() || !shr::is_compound_name(name)) return nullptr;
    const auto former = folder_->find(name);
    if (folder) {
        // A former member that is in use stays, and the new folder is refused.
        if (former && (document_->is_taken(*former) || !folder_->remove(former))) return nullptr;
        folder->name = name;
        folder_->members.push_back(folder);
        document_->has_changed();
    } else {
        folder = former;
    }
    if (!folder || !folder->is_folder || !document_->take(folder.get())) return nullptr;
    lodgers_.push_back({&who, folder});
    ++references_;
    return folder;
}

// A lodger that isn't found changes nothing, so a second call can't release a reference twice.
// `release` comes last, as it may delete the storage.
void storage::let_go(lodger& who) {
    const auto found = std::ranges::find(lodgers_, &who, &lodging::who);
    if (found == lodgers_.end()) return;
    document_->give_back(found->folder.get());
    lodgers_.erase(found);
    release();
}

void storage::leave() {
    if (!is_open()) return;
    ++references_;  // keeps this until its members have closed
    close_streams();
    // The lodger is removed before it is told, so when it calls `let_go` in response, nothing more
    // happens. Its address is read first because `let_go` erases the entry.
    while (!lodgers_.empty()) {
        lodger& last = *lodgers_.back().who;
        let_go(last);
        last.storage_closes();
    }
    for (const std::vector<storage*> inner = inner_; storage * each : inner) each->leave();
    document_->give_back(folder_.get());
    // From here on the storage counts as closed, and a nested `leave` returns at once.
    folder_.reset();
    document_.reset();
    name_.clear();
    if (storage* const around = std::exchange(parent_, nullptr)) {
        std::erase(around->inner_, this);
        around->release();
    }
    // Takes back the reference added above. This may delete the storage, so nothing may follow.
    release();
}

bool storage::release() {
    if (--references_ > 0) return false;
    if (is_open()) {
        // The last reference has gone, so no script can close the storage any more.
        references_ = 1;
        // The count was set to 1 so that `leave`, which raises it to 2 and lowers it again,
        // doesn't delete the storage a second time. An inner storage leaves its changes to its
        // parent's file.
        if (!parent_) static_cast<void>(document_->save());
        leave();
    }
    delete this;
    return true;
}

// Leaves `found` untouched when the storage is closed.
int storage::has_member(std::u16string_view name, bool& found) const {
    if (!is_open()) return closed;
    found = folder_->find(name) != nullptr;
    return done;
}

int storage::find_to_change(std::u16string_view name, std::shared_ptr<shr::compound_member>& found) const {
    constexpr int missing = -2, refused = -4;
    if (!is_open()) return closed;
    found = folder_->find(name);
    if (!found) return missing;
    // `found` is set even when the change is refused; callers go by the result.
    return may_write() && !document_->is_taken(*found) ? done : refused;
}

int storage::remove_member(std::u16string_view name) {
    std::shared_ptr<shr::compound_member> found;
    if (const int result = find_to_change(name, found)) return result;
    if (!folder_->remove(found)) return failed;
    document_->has_changed();
    return done;
}

int storage::rename_member(std::u16string_view old_name, std::u16string_view name) {
    constexpr int exists = -6;
    std::shared_ptr<shr::compound_member> found;
    if (const int result = find_to_change(old_name, found)) return result;
    if (!shr::is_compound_name(name)) return failed;
    // Finding the same member under the new name is no conflict.
    if (const auto other = folder_->find(name); other && other != found) return exists;
    found->name = name;
    document_->has_changed();
    return done;
}

int stream::open(storage& in, std::u16string_view name, access how, bool must_be_new) {
    constexpr int missing = -1, exists = -2, is_open = -3, no_storage = -4, refused = -5, bad_name = -6;
    // Unlike a storage, an open stream isn't closed for the new one.
    if (storage_) return is_open;
    if (!in.is_open()) return no_storage;
    if (writes(how) && !in.may_write()) return refused;
    std::shared_ptr<shr::compound_member> found = in.folder_->find(name);
    if (found && must_be_new) return exists;
    if (!found && !writes(how)) return missing;
    if (!found && !shr::is_compound_name(name)) return bad_name;
    if (!found) {
        found = new_member(name, false);
        in.folder_->members.push_back(found);
        in.document_->has_changed();
    }
    if (found->is_folder || !in.document_->take(found.get())) return refused;
    storage_ = &in;
    member_ = std::move(found);
    name_ = name;
    access_ = how;
    position_ = 0;
    in.streams_.push_back(this);
    ++in.references_;
    return done;
}

int stream::close() {
    if (!storage_) return closed;
    // The stream counts as closed before anything else happens, and the storage is released last,
    // since that may delete it.
    storage& from = *std::exchange(storage_, nullptr);
    std::erase(from.streams_, this);
    from.document_->give_back(member_.get());
    member_.reset();
    from.release();
    return done;
}

int stream::read(std::span<char> room, std::size_t& count) {
    constexpr int refused = -2;
    if (!storage_) return closed;
    if (!reads(access_)) return refused;
    const std::string& bytes = member_->bytes;
    // `copy` throws when the position lies past the end, which `seek` allows, so that case reads 0
    // bytes. With 10 bytes, position 8 and room for 5, it reads 2; the next call reads 0 and still
    // succeeds.
    count = position_ < bytes.size() ? bytes.copy(room.data(), room.size(), position_) : 0;
    position_ += count;
    return done;
}

int stream::write(std::string_view bytes) try {
    constexpr int refused = -2;
    constexpr std::size_t most = INT32_MAX;
    if (!storage_) return closed;
    // Subtracting avoids an overflow in the sum: at position 2147483000, 647 bytes still fit and
    // 648 are refused.
    if (!writes(access_) || bytes.size() > most - std::min(most, position_)) return refused;
    std::string& all = member_->bytes;
    // Fills a gap with zeros: 2 bytes written at position 10 of a 4-byte stream make it 12 bytes
    // long. When memory runs out here, bytes and position stay as they were.
    if (all.size() < position_ + bytes.size()) all.resize(position_ + bytes.size());
    if (!bytes.empty()) std::memcpy(&all[position_], bytes.data(), bytes.size());
    position_ += bytes.size();
    storage_->document_->has_changed();
    return done;
} catch (const std::bad_alloc&) {
    return failed;
}

// The position stays, so after shorter bytes it may lie past the end, where reading gives nothing.
int stream::replace(std::string bytes) {
    if (!storage_) return closed;
    member_->bytes = std::move(bytes);
    storage_->document_->has_changed();
    return done;
}

int stream::seek(std::int32_t distance, std::int32_t origin) {
    if (!storage_) return closed;
    if (origin < FILE_BEGIN || origin > FILE_END) return failed;
    const std::size_t from = origin == FILE_BEGIN     ? 0
                             : origin == FILE_CURRENT ? position_
                                                      : member_->bytes.size();
    // Computed in 64 bits, so the sum can't overflow. With 10 bytes, -3 from the end gives 7; a
    // result below 0 fails and keeps the old position.
    const std::int64_t to = static_cast<std::int64_t>(from) + distance;
    if (to < 0 || to > INT32_MAX) return failed;
    position_ = static_cast<std::size_t>(to);
    return done;
}

int stream::length(std::int32_t& size) const {
    if (!storage_) return closed;
    size = static_cast<std::int32_t>(member_->bytes.size());
    return done;
}

}  // namespace ole
