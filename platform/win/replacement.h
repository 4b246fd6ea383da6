// A new file that takes the place of another when it is complete and on the disk. Until then the former file
// stays as it is, also when this process is killed, the disk is full or the power goes.
//
// The new file has no name until then, where the file system can do that, so nothing is left when it is
// dropped. Elsewhere a killed process leaves a file behind, which `clear_abandoned` removes.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "win/file.h"

namespace win {

class replacement {
  public:
    // Takes a native path; a symbolic link is itself replaced. False when the folder takes no new file.
    explicit replacement(const std::string& path);
    ~replacement();
    replacement(const replacement&) = delete;
    replacement& operator=(const replacement&) = delete;

    explicit operator bool() const { return bool(contents_); }
    file& contents() { return contents_; }
    const file& contents() const { return contents_; }
    // Gives the new file the former one's owner, group and permissions; false when this user may not.
    [[nodiscard]] bool resemble(const file& former);
    // Gives the new file the permissions of the file at the path, as far as possible, if this user owns that
    // file. For files that are never overwritten in place.
    void resemble_former();
    // Waits until the disk has taken the contents. `put` does so only when it replaces a file; call it before
    // if a new file must survive a power cut.
    [[nodiscard]] bool settle();
    // For contents that can be made again: nothing then waits for the disk.
    void need_not_last() { lasts_ = false; }
    // Moves the file to the path; only once. Unless it replaces, there must be no file yet. `put` also closes
    // the contents, `place` leaves them open.
    [[nodiscard]] bool place(bool replaces);
    [[nodiscard]] bool put(bool replaces) { return place(replaces) && contents_.close(); }

  private:
    [[nodiscard]] bool give_name();

    std::string path_, name_;  // an empty name_: the file has no name yet
    file contents_;
    bool is_settled_ = false, lasts_ = true;
};

// Makes or rewrites a file whose contents come in pieces; `save_file` is for contents that come at once. A
// device or pipe gets the pieces as they come.
class renewal {
  public:
    // The object is false when the file can't be written to.
    explicit renewal(std::u16string_view path);
    // `former` is the existing file, opened for writing.
    renewal(std::u16string_view path, file former);

    explicit operator bool() const { return bool(contents()); }
    file& contents() { return made_ ? made_->contents() : former_; }
    const file& contents() const { return made_ ? made_->contents() : former_; }
    // Puts the new contents in place; only once. Without this call the former file stays.
    [[nodiscard]] bool put();

  private:
    file former_;
    std::optional<replacement> made_;
    // False when the new file can't have the same permissions: `put` then overwrites former_ in place.
    bool resembles_ = true;
};

// Writes the whole contents into an empty file, in any order. May be called again for another file.
using contents_writer = std::function<bool(file&)>;

// The access and sharing of an open file, as CreateFileW takes them.
struct claims {
    std::uint32_t access, sharing;
};
// Takes these claims on a new file that no other program sees yet.
[[nodiscard]] bool claim(const file& made, const claims& wanted);

// Gives new contents to a plain file, which `opened` holds open for writing. A new file replaces it if it can
// get the same owner and permissions. Otherwise, as in a folder that several users share, the old file is
// overwritten, if the disk has room. With `kept`, `opened` is the file at the path afterwards, with these
// claims, and no other program could open it in between.
[[nodiscard]] bool rewrite(std::u16string_view path, file& opened, const contents_writer& write,
                           const claims* kept = nullptr);
// Overwrites `former` with the contents of `made`. What goes beyond the old end reaches the disk before any
// old byte is overwritten.
[[nodiscard]] bool overwrite(file& former, const file& made);
// Makes or rewrites a file, or writes to a device or pipe.
[[nodiscard]] bool save_file(std::u16string_view path, const contents_writer& write);

inline contents_writer writer_of(std::string_view bytes) {
    return [bytes](file& to) { return to.write(bytes); };
}
[[nodiscard]] inline bool rewrite(std::u16string_view path, file& opened, std::string_view bytes) {
    return rewrite(path, opened, writer_of(bytes));
}
[[nodiscard]] inline bool save_file(std::u16string_view path, std::string_view bytes) {
    return save_file(path, writer_of(bytes));
}

// Waits until the disk has taken the folder of this path: only then does a new name in it survive a power
// cut. Returns true as well when this user may not read the folder.
[[nodiscard]] bool settle_name(const std::string& path);

// Follows symbolic links, also to a file that does not exist yet.
std::string without_links(const std::string& path);

// Renames like rename(), but fails with EEXIST when the target exists.
[[nodiscard]] int rename_to_new(const std::string& source, const std::string& target);

// Removes the files that killed processes have left in the folder of this path.
void clear_abandoned(const std::string& path);

}  // namespace win
