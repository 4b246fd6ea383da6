/*
 * Keeps a compound file open while its tree of members is edited in memory, and writes the whole
 * tree back on request. Opening or creating records the file's state in seen_; save compares that
 * with the file now at the path and refuses when they differ. A successful write records the new
 * state, so that the next save doesn't mistake our own change for a foreign one.
 */
#include "embed/compoundfile.h"

#include <algorithm>

#include "win/path.h"

namespace embed {

namespace {

bool is_same(const struct stat& a, const struct stat& b) {
    return a.st_dev == b.st_dev && a.st_ino == b.st_ino && a.st_size == b.st_size &&
           a.st_mtim.tv_sec == b.st_mtim.tv_sec && a.st_mtim.tv_nsec == b.st_mtim.tv_nsec;
}

}  // namespace

std::shared_ptr<shr::compound_member> copy_of(const shr::compound_member& from) {
    auto copy = std::make_shared<shr::compound_member>(from);
    // The copied list still points to the original's children, so each is replaced by a copy of
    // its own.
    for (auto& each : copy->members) each = copy_of(*each);
    return copy;
}

win::claims compound_file::held() const {
    return {access_ == access::read ? GENERIC_READ : GENERIC_READ | GENERIC_WRITE, sharing_};
}

bool compound_file::hold() {
    file_ = {};
    file_ = CreateFileW(path_, held().access, sharing_, OPEN_EXISTING);
    return has_seen();
}

bool compound_file::has_seen() { return file_ && file_.is_plain() && fstat(file_.descriptor(), &seen_) == 0; }

bool compound_file::write() {
    const win::claims kept = held();
    return win::rewrite(path_, file_, contents(), &kept) && has_seen();
}

std::shared_ptr<compound_file> compound_file::open(std::u16string_view path, access how,
                                                   std::uint32_t sharing) {
    std::shared_ptr<compound_file> made(new compound_file(path, how, sharing));
    if (!made->hold()) return nullptr;
    // The state was recorded before this read, so a change made in between lets a later save fail
    // instead of overwriting it.
    const std::optional<std::string> bytes = made->file_.read_rest();
    made->root_ = bytes ? shr::read_compound(*bytes) : nullptr;
    return made->root_ ? made : nullptr;
}

std::shared_ptr<compound_file> compound_file::create(std::u16string_view path, std::uint32_t sharing,
                                                     std::shared_ptr<shr::compound_member> root) {
    std::shared_ptr<compound_file> made(new compound_file(path, access::read_write, sharing));
    made->root_ = std::move(root);
    // An existing file is opened with our claims first and then rewritten. A new one must be
    // written first, because hold opens existing files only.
    const bool is_written = win::is_plain_file(path) ? made->hold() && made->write()
                                                     : win::save_file(path, made->contents()) && made->hold();
    return is_written ? made : nullptr;
}

std::shared_ptr<compound_file> compound_file::temporary(std::shared_ptr<shr::compound_member> root) {
    std::shared_ptr<compound_file> made(new compound_file({}, access::read_write, 0));
    made->root_ = std::move(root);
    return made;
}

bool compound_file::lies_at(const std::u16string& path) const {
    const auto place = [](const std::u16string& each) { return win::without_links(win::native_path(each)); };
    return !path_.empty() && win::is_plain_file(path) && place(path_) == place(path);
}

bool compound_file::save() {
    // A file in memory alone has nowhere to go, so saving it just clears the mark.
    if (path_.empty()) changed_ = false;
    if (!changed_) return true;
    if (!is_writable()) return false;
    struct stat now;
    // Asks by path, not by descriptor: a file that was moved into the place of ours shows another
    // inode.
    if (stat(win::native_path(path_).c_str(), &now) != 0 || !is_same(now, seen_)) return false;
    if (!write()) return false;
    changed_ = false;
    return true;
}

bool compound_file::is_taken(const shr::compound_member& member) const {
    // A member also counts as taken while anything below it is open.
    return taken_.contains(&member) ||
           std::ranges::any_of(member.members, [this](const auto& each) { return is_taken(*each); });
}

}  // namespace embed
