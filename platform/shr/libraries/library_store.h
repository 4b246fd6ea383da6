// One library as a database with one table of entries. Statuses are those of shr_lib_status.
//
// Columns: position gives the order; name is for people and tools; key is the name with its case folded,
// which alone decides whether two names are the same; checksum is that of key and data. The row at position 0
// has no name and holds the library's own comment.
//
// The file's user_version is that of this layout. Libraries of version 0 have no checksums; they get the
// column when they are opened for writing.
//
// A process must not open and close a library by other means while it is open here: closing any descriptor of
// a file drops the locks that the database holds on it.
#pragma once

#include "shr/library.h"
#include "win/file.h"

#include <array>
#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

namespace shr::library {

struct entry {
    std::u16string name;
    std::optional<std::u16string> comment;
    std::uint32_t time = 0;
    std::vector<std::byte> bytes;
};

struct listed_entry {
    std::u16string name;
    std::u16string comment;
    shr_lib_entry_data data;
};

class store {
  public:
    // Creates a missing library, with the comment if there is one. SHR_LIB_EXISTS leaves one that is there.
    [[nodiscard]] static int create(const std::string& path, const char16_t* comment);
    // Returns null when the file is refused. Even for reading, this may undo what a killed writer has left.
    [[nodiscard]] static std::unique_ptr<store> open_file(const std::string& path, bool writable,
                                                          shr_lib_refusal& reason);
    // Opens a file that nobody changes any more for reading, even if its name comes to mean another file.
    // Returns null when it is no library, or when a writer is, or was, in the middle of a change.
    [[nodiscard]] static std::unique_ptr<store> open_settled_file(const std::string& path);
    [[nodiscard]] static std::unique_ptr<store> open_image(std::span<const std::byte> image);
    [[nodiscard]] static std::unique_ptr<store> create_in_memory();
    ~store();
    store(const store&) = delete;
    store& operator=(const store&) = delete;

    bool writable() const { return writable_; }
    [[nodiscard]] int info(std::u16string_view name, shr_lib_entry_data& data);
    [[nodiscard]] int read(std::u16string_view name, entry& found);
    // Without a comment a replaced entry keeps its own.
    [[nodiscard]] int write(const entry& written);
    [[nodiscard]] int remove(std::u16string_view name);
    [[nodiscard]] int list(std::vector<listed_entry>& entries);
    // Whether all entries could be found and read, without keeping what they hold.
    [[nodiscard]] int check();

    // Writes a library in memory to an empty file.
    [[nodiscard]] bool save(win::file& file);

    [[nodiscard]] int begin();
    [[nodiscard]] int commit();
    void rollback();

  private:
    enum statement { find, fetch, put, erase, names, contents, statement_count };

    store(sqlite3* database, bool writable) : database_(database), writable_(writable) {}
    // Returns nothing when the library can be used.
    std::optional<shr_lib_refusal> examine();
    [[nodiscard]] bool add_checksums();
    [[nodiscard]] bool execute(const char* sql);
    sqlite3_stmt* prepare(statement which);
    sqlite3_stmt* prepare_for(statement which, std::u16string_view name);
    [[nodiscard]] int change(sqlite3_stmt* statement);
    // Returns the status for the failure of the last call.
    int failure() const;
    // Takes the data from a row of `fetch` or `contents`; they are valid until the next step.
    int bytes_of(sqlite3_stmt* statement, std::u16string_view key, std::span<const std::byte>& bytes) const;

    sqlite3* database_;
    bool writable_;
    bool has_checksums_ = true;
    bool grouped_ = false;
    bool group_failed_ = false;
    std::array<sqlite3_stmt*, statement_count> statements_{};
};

}  // namespace shr::library
