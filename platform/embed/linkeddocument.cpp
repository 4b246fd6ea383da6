/*
 * Keeps a document whose content lives in a file elsewhere, through a stored link with its path, a
 * relative path and the time last seen. source() decides which path counts now, and the methods
 * that need the file ask it. When the watched file changes, the callback only sets has_changed_
 * and calls arrived_; the reading happens later, when take_news() calls update().
 */
#include "embed/linkeddocument.h"

#include <sys/stat.h>

#include <filesystem>

#include "com/mediatypes.h"
#include "win/file.h"
#include "win/path.h"
#include "win/utf8.h"

namespace embed {

namespace {

// Returns 0 when there is no such file.
std::uint64_t written_at(std::u16string_view path) {
    constexpr std::uint64_t seconds_before_1970 = 11'644'473'600, units_a_second = 10'000'000;
    struct stat file;
    if (stat(win::native_path(path).c_str(), &file) != 0) return 0;
    // Counts units of 100 ns from 1601: a file written 1 s and 250 ns after the start of 1970
    // gives 11'644'473'601 * 10'000'000 + 2.
    return (static_cast<std::uint64_t>(file.st_mtim.tv_sec) + seconds_before_1970) * units_a_second +
           static_cast<std::uint64_t>(file.st_mtim.tv_nsec) / 100;
}

stored_link link_to(std::u16string_view path) {
    std::error_code failed;  // after a failure the relative path is empty
    const auto relative = std::filesystem::relative(win::native_path(path), failed);
    return {std::u16string(path), relative.u16string()};
}

}  // namespace

// The stored path or, when the file has moved together with the program's folder, its new one.
std::u16string linked_document::source() const {
    const auto link = link_in(*place_);
    if (!link) return {};
    const bool has_moved = !win::is_plain_file(link->path) && win::is_plain_file(link->relative);
    return has_moved ? GetFullPathNameW(link->relative).value_or(link->path) : link->path;
}

std::optional<stored_file> linked_document::file() const {
    const std::u16string path = source();
    const bool is_file = win::is_plain_file(path);
    win::file file = is_file ? CreateFileW(path, GENERIC_READ, win::share_all, OPEN_EXISTING) : win::file();
    auto bytes = file && file.size() <= longest_document ? file.read_rest() : std::nullopt;
    if (!bytes) return {};
    return stored_file{safe_name(path), std::move(*bytes)};
}

HRESULT linked_document::run(int verb) {
    if (verb == verb_hide) return S_OK;
    if (verb < verb_open) return E_NOTIMPL;
    const std::u16string path = source();
    const std::string type = com::media_type(path);
    if (type.empty()) return E_FAIL;
    if (!can_open(type, win::to_utf8(path))) return OLEOBJ_E_NOVERBS;
    return com::open_in_program(type, win::native_path(path)) ? S_OK : E_FAIL;
}

void linked_document::follow(bool always) {
    watch_.reset();
    const std::string path = win::native_path(source());
    // Without a slash rfind gives npos, and adding 1 makes it 0. For "/home/a/b.odt" it is 8,
    // which splits into "/home/a/" and "b.odt".
    const std::size_t name = path.rfind('/') + 1;
    if (!always || name == 0) return;
    watch_.emplace(path.substr(0, name), path.substr(name), [this] {
        has_changed_ = true;
        arrived_();
    });
    // Catches a change made while nothing was watching.
    if (const auto link = link_in(*place_); link && link->seen != written_at(source()))
        (void)update();  // after a failure the picture stays as it is
}

bool linked_document::lead_to(std::u16string_view path) {
    const auto full = GetFullPathNameW(path);
    if (!full || !win::is_plain_file(*full)) return false;
    put_link(*place_, link_to(*full));
    kind_.reset();
    const bool has_updated = update();
    // The running watch is for the former file. After a successful update() the time seen is
    // current, so follow() doesn't read the file a second time.
    if (watch_) follow(true);
    return has_updated;
}

bool linked_document::update() {
    auto link = link_in(*place_);
    const std::u16string path = source();
    // Taken before the picture is read, so a write during the reading still differs from `seen`
    // later.
    const std::uint64_t now = written_at(path);
    if (!now || !link) return false;
    link->seen = now;
    put_link(*place_, *link);
    read_picture();
    needs_picture_ = true;
    return true;
}

news linked_document::take_news() {
    news told = document::take_news();
    // The flag is cleared before the update, so a change that arrives meanwhile sets it again and
    // isn't lost.
    if (has_changed_.exchange(false) && update()) told.content = true;
    return told;
}

folder folder_of_link(std::u16string_view path) {
    auto made = std::make_shared<shr::compound_member>();
    put_link(*made, link_to(path));
    return made;
}

}  // namespace embed
