// A compound file with open storages. Its members are in memory; saving changes all of the file or nothing.
#pragma once

#include <sys/stat.h>

#include <memory>
#include <set>
#include <string>
#include <string_view>

#include "shr/compound.h"
#include "win/replacement.h"

namespace embed {

enum class access : std::int32_t { read_write, read, write };
constexpr bool reads(access how) { return how != access::write; }
constexpr bool writes(access how) { return how != access::read; }

// Copies a member with all that is in it.
std::shared_ptr<shr::compound_member> copy_of(const shr::compound_member& from);

class compound_file {
  public:
    // Opens a file and keeps it open; null when it can't be read, or is no compound file. `sharing` is what
    // other programs may do with it meanwhile, as for all files.
    static std::shared_ptr<compound_file> open(std::u16string_view path, access how, std::uint32_t sharing);
    // Makes a file, in place of one that may be there already.
    static std::shared_ptr<compound_file> create(std::u16string_view path, std::uint32_t sharing,
                                                 std::shared_ptr<shr::compound_member> root);

    // Makes a compound file in memory alone.
    static std::shared_ptr<compound_file> temporary(std::shared_ptr<shr::compound_member> root);

    // Whether the path leads to this file, also through links.
    bool lies_at(const std::u16string& path) const;
    const std::shared_ptr<shr::compound_member>& root() const { return root_; }
    bool is_writable() const { return writes(access_); }
    void has_changed() { changed_ = true; }
    bool changed() const { return changed_; }
    // False when another program has changed the file since, or it can't be written; then it stays as it is.
    [[nodiscard]] bool save();

    // Marks a member as open: it can be neither opened again nor removed.
    bool take(const shr::compound_member* member) { return taken_.insert(member).second; }
    void give_back(const shr::compound_member* member) { taken_.erase(member); }
    bool is_taken(const shr::compound_member& member) const;

  private:
    compound_file(std::u16string_view path, access how, std::uint32_t sharing)
        : path_(path), access_(how), sharing_(sharing) {}
    win::claims held() const;
    bool hold();
    bool has_seen();
    bool write();
    win::contents_writer contents() const {
        return [this](win::file& to) { return shr::write_compound(*root_, to); };
    }

    std::u16string path_;
    access access_;
    std::uint32_t sharing_;
    win::file file_;
    struct stat seen_ {};  // the file's state when we last read or wrote it
    std::shared_ptr<shr::compound_member> root_;
    std::set<const shr::compound_member*> taken_;
    bool changed_ = false;
};

}  // namespace embed
