/*
 * Opens libraries from files, from images inside files and from memory, and keeps opened ones for
 * the next reader. A source handed to keep_for_reading waits under its identity, and a later open
 * of the same identity takes it out again, so it has one user at a time. An empty identity marks a
 * source that is not to be kept. Drafts are stores in memory, found by path, and share one lock
 * with the waiting sources.
 */
#include "shr/library_source.h"

#include <sys/stat.h>
#include <algorithm>
#include <ctime>
#include <mutex>
#include <vector>

namespace shr::library {

namespace {

constexpr std::size_t most_waiting = 16;

// Times of files advance in steps of some milliseconds: a file that changed just now may change again and
// keep its time.
bool settled(const identity& what) {
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    // In nanoseconds: a file changed 5 ms ago gives 5'000'000 and is not settled. A change time in
    // the future gives a negative difference and isn't either.
    return now.tv_sec * 1'000'000'000 + now.tv_nsec - what.changed > 20'000'000;
}

struct draft {
    std::string path;
    std::unique_ptr<store> entries;
};

struct waiting_sources {
    std::mutex lock;
    std::vector<draft> drafts;
    std::vector<std::unique_ptr<source>> sources;  // the longest waiting first
};
// Never destroyed, since libraries may be closed while the process ends.
waiting_sources& waiting() {
    static waiting_sources* all = new waiting_sources;
    return *all;
}

// Moves the source out of the list, so that no second caller can get the same one. Of several with
// this identity, the longest waiting goes first.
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
    return entries ? std::make_unique<source>(source{what, std::move(file), std::move(entries)}) : nullptr;
}

}  // namespace

identity identify(const std::string& path) {
    struct stat status;
    if (stat(path.c_str(), &status) != 0) return {};
    return {status.st_dev, status.st_ino, static_cast<std::uint64_t>(status.st_size),
            status.st_ctim.tv_sec * 1'000'000'000 + status.st_ctim.tv_nsec};
}

std::unique_ptr<source> open_for_reading(const std::string& path) {
    identity what = identify(path);
    if (what == identity{}) return nullptr;
    if (auto kept = take(what)) return kept;
    // Without an identity the source is dropped after use, so a later change that leaves the same
    // time can't be answered from old content.
    if (!settled(what)) what = {};
    if (auto entries = store::open_file(path, false)) return make(what, mapped_file(), std::move(entries));
    mapped_file file(path);
    image_bytes image = find_image(file.bytes());
    // The image is a part of the mapping, so the source takes over both the mapping and the store.
    return image.empty() ? nullptr : make(what, std::move(file), store::open_image(image));
}

std::unique_ptr<source> open_for_writing(const std::string& path) {
    return make({}, mapped_file(), store::open_file(path, true));
}

std::unique_ptr<source> open_image(image_bytes image) {
    return make({}, mapped_file(), store::open_image(image));
}

std::unique_ptr<source> open_lasting_image(image_bytes image) {
    // The address and size stand in for a file's identity.
    identity what{0, reinterpret_cast<std::uintptr_t>(image.data()), image.size()};
    if (auto kept = take(what)) return kept;
    return make(what, mapped_file(), store::open_image(image));
}

void keep_for_reading(std::unique_ptr<source> done) {
    if (done->what == identity{}) return;
    std::unique_ptr<source> oldest;  // closed after the lock is free
    std::lock_guard guard(waiting().lock);
    auto& sources = waiting().sources;
    // With 16 waiting, a further one pushes out the front.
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

// The list still owns the store: the pointer holds until take_draft removes it, and adding other
// drafts does not move the store.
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

void forget(const identity& what) {
    // Several sources may wait under one identity, since readers at the same time each open their
    // own.
    while (take(what)) {
    }
}

}  // namespace shr::library
