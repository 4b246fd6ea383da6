// A file that takes the place of another when it is complete and the disk has taken it. Until then the other
// one stays as it is, also when this process is killed, the disk is full or the power goes.
//
// It is written without a name where the file system can do that, so that nothing is left of one that is
// dropped. Where it can't, a killed process leaves a file behind, which `clear_abandoned` removes.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "win/file.h"

namespace win {

class replacement {
  public:
    // For a native path. A symbolic link is itself replaced. False when the folder takes no new file.
    explicit replacement(const std::string& path);
    ~replacement();
    replacement(const replacement&) = delete;
    replacement& operator=(const replacement&) = delete;

    explicit operator bool() const { return bool(contents_); }
    file& contents() { return contents_; }
    const file& contents() const { return contents_; }
    // The same people have access as to the former file; false when this user can't arrange that.
    [[nodiscard]] bool resemble(const file& former);
    // As far as this user can: for what is never written in place.
    void resemble_former();
    // Waits until the disk has taken the contents. `put` does so when a former file goes; who wants a new
    // file to outlast a power cut asks before.
    [[nodiscard]] bool settle();
    // What can be made anew waits for no disk.
    void need_not_last() { lasts_ = false; }
    // Only once. Unless it replaces, there must be no file at the path. `place` leaves the contents open.
    [[nodiscard]] bool place(bool replaces);
    [[nodiscard]] bool put(bool replaces) { return place(replaces) && contents_.close(); }

  private:
    [[nodiscard]] bool give_name();

    std::string path_, name_;  // an empty name: none yet
    file contents_;
    bool is_settled_ = false, lasts_ = true;
};

// Makes or rewrites a file, written piece by piece, as `save_file` does at once. A device or pipe gets the
// pieces as they come.
class renewal {
  public:
    // False when the file can't be written to.
    explicit renewal(std::u16string_view path);
    // The file that is there has been opened for writing.
    renewal(std::u16string_view path, file former);

    explicit operator bool() const { return bool(contents()); }
    file& contents() { return made_ ? made_->contents() : former_; }
    const file& contents() const { return made_ ? made_->contents() : former_; }
    // Only once; without it the former file stays.
    [[nodiscard]] bool put();

  private:
    file former_;
    std::optional<replacement> made_;
    bool resembles_ = true;  // else the former one is overwritten in place
};

// Writes all that a file is to have into an empty one, in any order; maybe twice.
using contents_writer = std::function<bool(file&)>;

// What an opening tells: what it does with the file, and what others may do meanwhile.
struct claims {
    std::uint32_t access, sharing;
};
// For a new file that no other program sees yet.
[[nodiscard]] bool claim(const file& made, const claims& wanted);

// Gives a plain file, opened for writing by that path, new contents: by a file in its place or, where none
// can take its place and look the same, as among colleagues who share a folder, in place, when the disk has
// the room. With claims, `opened` is what lies there afterwards, and no other program could open it in
// between.
[[nodiscard]] bool rewrite(std::u16string_view path, file& opened, const contents_writer& write,
                           const claims* kept = nullptr);
// The same in place. The disk has taken what is longer before anything is lost.
[[nodiscard]] bool overwrite(file& former, const file& made);
// Makes or rewrites the file. Devices and pipes are written to.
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

// A new name outlasts a power cut when the disk has taken its folder, too. Not everybody may read that: then
// all has been done.
[[nodiscard]] bool settle_name(const std::string& path);

// Where symbolic links lead, also to a file that is not there yet.
std::string without_links(const std::string& path);

// Fails with EEXIST when there is a target. Answers as rename does.
[[nodiscard]] int rename_to_new(const std::string& source, const std::string& target);

// Removes what killed processes left in the folder of a path.
void clear_abandoned(const std::string& path);

}  // namespace win
