/*
 * Opens libraries from files, from programs that contain one and from memory, and holds what the
 * process shares between openings. A source opened for reading goes back through keep_for_reading,
 * and the next opening with an equal identity takes it out again, so it has one owner at a time.
 * Drafts are found by path until they are taken. A kept library instead follows one file: it
 * checks before and after each read that the file is unchanged, and reopens it only after a change
 * that note_own_change has recorded.
 */
#include "shr/libraries/library_source.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <algorithm>
#include <ctime>
#include <mutex>
#include <vector>

namespace shr::library {

namespace {

constexpr std::size_t most_waiting = 16;

// Times of files advance in steps of milliseconds: a file that has just changed may change and keep its time.
bool settled(const identity& what) {
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    // A file changed 5 ms ago is not settled, nor is one whose time lies in the future, where the
    // difference is negative.
    return now.tv_sec * 1'000'000'000 + now.tv_nsec - what.changed > 20'000'000;
}

struct draft {
    std::string path;
    std::unique_ptr<store> entries;
};

// One lock guards all four lists. The functions below take it themselves, and it is not recursive,
// so none of them may be called while it is held.
struct waiting_sources {
    std::mutex lock;
    std::vector<draft> drafts;
    std::vector<std::unique_ptr<source>> sources;  // the longest waiting first
    std::vector<identity> own_changes;             // the latest one of each file
    std::vector<std::weak_ptr<shr_kept_library>> kept;
};
// Never destroyed, since libraries may be closed while the process ends.
waiting_sources& waiting() {
    static waiting_sources* all = new waiting_sources;
    return *all;
}

std::unique_ptr<source> take(const identity& what) {
    std::lock_guard guard(waiting().lock);
    auto& sources = waiting().sources;
    auto found =
        std::find_if(sources.begin(), sources.end(), [&](const auto& one) { return one->what == what; });
    if (found == sources.end()) return nullptr;
    std::unique_ptr<source> taken = std::move(*found);
    sources.erase(found);
    return taken;
}

std::unique_ptr<source> make(const identity& what, mapped_file file, std::unique_ptr<store> entries) {
    // The store may read from the mapped file. Moving the mapping keeps its address, and source
    // declares entries after file, so the store is closed before the bytes are unmapped.
    return entries ? std::make_unique<source>(source{what, std::move(file), std::move(entries)}) : nullptr;
}

// Here the time is that of the last write. The time in identify() also changes when the file loses its name.
identity contents_of(const struct stat& status) {
    return {status.st_dev, status.st_ino, static_cast<std::uint64_t>(status.st_size),
            status.st_mtim.tv_sec * 1'000'000'000 + status.st_mtim.tv_nsec};
}

bool is_same_file(const identity& one, const identity& other) {
    return one.device == other.device && one.inode == other.inode;
}

std::unique_ptr<source> open_behind_program(const std::string& path, const identity& what) {
    mapped_file file(path);
    const image_bytes image = find_image(file.bytes());
    return image.empty() ? nullptr : make(what, std::move(file), store::open_image(image));
}

}  // namespace

identity identify(const std::string& path) {
    struct stat status;
    if (stat(path.c_str(), &status) != 0) return {};
    return {status.st_dev, status.st_ino, static_cast<std::uint64_t>(status.st_size),
            status.st_ctim.tv_sec * 1'000'000'000 + status.st_ctim.tv_nsec};
}

std::unique_ptr<source> open_for_reading(const std::string& path, shr_lib_refusal& reason) {
    identity what = identify(path);
    reason = shr_lib_refusal::missing;
    if (what == identity{}) return nullptr;
    if (auto kept = take(what)) return kept;
    // Without an identity, keep_for_reading closes the source instead of storing it, so a later
    // change within the same time step can't be missed.
    if (!settled(what)) what = {};
    if (auto entries = store::open_file(path, false, reason))
        return make(what, mapped_file(), std::move(entries));
    // Only a file that is no library itself is searched for one inside. A locked or damaged
    // library is refused as it is.
    return reason == shr_lib_refusal::no_library ? open_behind_program(path, what) : nullptr;
}

std::unique_ptr<source> open_for_writing(const std::string& path, shr_lib_refusal& reason) {
    std::unique_ptr<source> opened = make({}, mapped_file(), store::open_file(path, true, reason));
    if (opened) opened->written = path;
    return opened;
}

std::unique_ptr<source> open_image(image_bytes image) {
    return make({}, mapped_file(), store::open_image(image));
}

std::unique_ptr<source> open_lasting_image(image_bytes image) {
    // An image at 0x7000 with 4096 bytes gets the identity {0, 0x7000, 4096, 0}. The contents are
    // not compared, so they must not change.
    identity what{0, reinterpret_cast<std::uintptr_t>(image.data()), image.size()};
    if (auto kept = take(what)) return kept;
    return make(what, mapped_file(), store::open_image(image));
}

void keep_for_reading(std::unique_ptr<source> done) {
    if (done->what == identity{}) return;
    std::unique_ptr<source> oldest;  // closed after the lock is free
    std::lock_guard guard(waiting().lock);
    auto& sources = waiting().sources;
    if (sources.size() == most_waiting) {
        oldest = std::move(sources.front());
        sources.erase(sources.begin());
    }
    sources.push_back(std::move(done));
}

static auto find_draft_in(std::vector<draft>& drafts, const std::string& path) {
    return std::find_if(drafts.begin(), drafts.end(), [&](const draft& each) { return each.path == path; });
}

bool add_draft(const std::string& path) {
    std::unique_ptr<store> made = store::create_in_memory();
    std::lock_guard guard(waiting().lock);
    auto& drafts = waiting().drafts;
    if (!made || find_draft_in(drafts, path) != drafts.end()) return false;
    drafts.push_back({path, std::move(made)});
    return true;
}

// The list still owns the store. Adding drafts moves only the pointer to it, so the result stays
// valid until take_draft removes the draft and its new owner destroys it.
store* find_draft(const std::string& path) {
    std::lock_guard guard(waiting().lock);
    auto& drafts = waiting().drafts;
    auto found = find_draft_in(drafts, path);
    return found == drafts.end() ? nullptr : found->entries.get();
}

std::unique_ptr<store> take_draft(const std::string& path) {
    std::lock_guard guard(waiting().lock);
    auto& drafts = waiting().drafts;
    auto found = find_draft_in(drafts, path);
    if (found == drafts.end()) return nullptr;
    std::unique_ptr<store> taken = std::move(found->entries);
    drafts.erase(found);
    return taken;
}

std::shared_ptr<shr_kept_library> keep(const std::string& path) {
    // is_at takes the turn of a kept library, and a read that has the turn may ask for the lock of
    // the lists. So the candidates are collected first and asked after the lock is free; otherwise
    // two threads could wait for each other.
    std::vector<std::shared_ptr<shr_kept_library>> all;
    {
        std::lock_guard guard(waiting().lock);
        std::erase_if(waiting().kept, [](const auto& each) { return each.expired(); });
        for (const auto& each : waiting().kept)
            if (auto one = each.lock()) all.push_back(std::move(one));
    }
    for (const auto& each : all)
        if (each->is_at(path)) return each;
    // Another file may take its place while it is being opened.
    std::shared_ptr<shr_kept_library> made;
    // Tries again only if the identity has changed since the last try. If file A gives way to B
    // during the first try, B gets one too; if B fails and is still there, the loop ends.
    for (identity seen, now = identify(path); !made && now.inode && now != seen; now = identify(path)) {
        seen = now;
        made = std::make_shared<shr_kept_library>(path);
        if (!*made) made.reset();
    }
    if (!made) return nullptr;
    std::lock_guard guard(waiting().lock);
    waiting().kept.push_back(made);
    return made;
}

void forget(const identity& what) {
    // Several openings at once can leave more than one source with the same identity. The identity
    // has to be read before the file is deleted, since identify() finds nothing afterwards.
    while (take(what)) {
    }
}

void note_own_change(const std::string& path) {
    struct stat status;
    if (stat(path.c_str(), &status) != 0) return;
    const identity now = contents_of(status);
    std::lock_guard guard(waiting().lock);
    auto& changes = waiting().own_changes;
    std::erase_if(changes, [&](const identity& each) { return is_same_file(each, now); });
    changes.push_back(now);
}

static bool is_own_change(const identity& contents) {
    std::lock_guard guard(waiting().lock);
    const auto& changes = waiting().own_changes;
    // All four fields have to match, so a later write by another process that alters the size or
    // time is not taken for our own.
    return std::find(changes.begin(), changes.end(), contents) != changes.end();
}

}  // namespace shr::library

using namespace shr::library;

shr_kept_library::shr_kept_library(const std::string& path)
    : path_(path), file_(::open(path.c_str(), O_PATH | O_CLOEXEC)) {
    if (file_ >= 0) (void)open();  // read() reports a failure, or tries again
}

shr_kept_library::~shr_kept_library() {
    if (file_ >= 0) close(file_);
}

// Prefers open_settled_file: open_file would wait for a process that writes, or undo what a killed one left.
bool shr_kept_library::open() {
    constexpr int most_tries = 100;
    struct stat status, named;
    from_.reset();
    for (int tries = 0; tries < most_tries && !from_; ++tries) {
        if (fstat(file_, &status) != 0 || stat(path_.c_str(), &named) != 0) return false;
        contents_ = contents_of(status);
        // The store is opened by path but watched through the descriptor, so both have to lead to
        // the same file.
        if (!is_same_file(contents_, contents_of(named))) return false;
        if (auto entries = store::open_settled_file(path_)) {
            from_ = make({}, mapped_file(), std::move(entries));
        } else {
            shr_lib_refusal reason;
            // This store is dropped at once. Opening it has waited for the writer or undone what
            // was left, so the next turn can try open_settled_file again.
            if (store::open_file(path_, false, reason)) continue;
            if (reason != shr_lib_refusal::no_library) return false;
            from_ = open_behind_program(path_, {});
            if (!from_) return false;
        }
        // contents_ was noted before the opening, so a write in between shows here and leads to
        // another try.
        if (!is_unchanged()) from_.reset();
    }
    return from_ != nullptr;
}

// Waits for a running read to end, so it must not be called from within one. A library with a
// fault never matches, which makes keep() open a new one.
bool shr_kept_library::is_at(const std::string& path) {
    std::lock_guard guard(turn_);
    struct stat named;
    return from_ && fault_ == SHR_LIB_OK && stat(path.c_str(), &named) == 0 &&
           contents_of(named) == contents_;
}

bool shr_kept_library::is_unchanged() const {
    struct stat status;
    return fstat(file_, &status) == 0 && contents_of(status) == contents_;
}

int shr_kept_library::read_unchanged(const std::function<int(store&)>& call) {
    struct stat status;
    const bool is_usable =
        is_unchanged() || (fstat(file_, &status) == 0 && is_own_change(contents_of(status)) && open());
    if (!is_usable || !from_) return SHR_LIB_CHANGED;
    const int result = call(*from_->entries);
    // The call may have seen a mixture of old and new pages if the file changed meanwhile. Its
    // result is then replaced, and whatever it has collected must be thrown away.
    return is_unchanged() ? result : int{SHR_LIB_CHANGED};
}

int shr_kept_library::read(const std::function<int(store&)>& call) {
    std::lock_guard guard(turn_);
    const int result = read_unchanged(call);
    // Other results, such as SHR_LIB_NO_ENTRY, are no fault. Once set, a fault is not cleared by a
    // later read that succeeds.
    if (result == SHR_LIB_CHANGED || result == SHR_LIB_DAMAGED) fault_ = result;
    return result;
}

int shr_kept_library::fault() {
    // The exchange lets the full check run at most once for each object. read() takes the turn
    // itself, so it must not be held here.
    if (fault_ == SHR_LIB_OK && !is_checked_.exchange(true))
        (void)read([](store& entries) { return entries.check(); });  // sets fault_
    return fault_;
}
