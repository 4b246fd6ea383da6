// Library files: containers of named entries, each with a comment, a time and bytes. A file is a database
// with one table, so a write takes effect whole or not at all, and several processes may read while one
// writes.
//
// A handle belongs to one thread at a time and has one open entry. An entry opened for reading is taken whole
// at that moment; later writes of others don't change what is read. An entry opened for writing is stored
// when it is closed: only the answer of shr_lib_entry_close, or of shr_lib_commit within a group, tells that
// it is safe on disk. Readers and writers wait for each other for a while, then the operation fails.
//
// Names are compared without regard to case. Entries keep the order in which they first came, also when they
// are replaced.
//
// A path that ends in ".dll" means the registered image of that name, or else the shared object of that name
// in the runtime's folder ("x.dll": "x.so"). A library inside a program or a shared object is opened where it
// lies, for reading only.
#pragma once

#include "shr/heap.h"

#include <cstddef>
#include <cstdint>
#include <memory>

struct shr_lib;

enum shr_lib_status : std::int32_t {
    SHR_LIB_OK = 0,
    SHR_LIB_FAILED = -1,
    SHR_LIB_EXISTS = -2,
    SHR_LIB_NO_ENTRY = -12,
    SHR_LIB_DAMAGED = -13,  // the entry's bytes are not those that were written
    SHR_LIB_CHANGED = -14,  // the file of a kept library is no longer what it was
};

enum shr_lib_mode : std::int32_t { SHR_LIB_READ = 1, SHR_LIB_WRITE = 2, SHR_LIB_READ_WRITE = 3 };

struct shr_lib_entry_data {
    std::uint32_t time;  // of the last write, in seconds since 1970 UTC
    std::uint32_t length;
};

// What shr_lib_enum_entries passes to its callback; valid during that call.
struct shr_lib_entry {
    char16_t comment[256];  // cut when longer
    std::uint32_t time;
    std::uint32_t length;
    const char16_t* name;
};
static_assert(offsetof(shr_lib_entry, time) == 512 && offsetof(shr_lib_entry, name) == 520);

// Returns SHR_LIB_EXISTS when the library was there already; it keeps its entries.
std::int32_t shr_lib_create(shr_heap* heap, const char16_t* path, const char16_t* comment);
std::int32_t shr_lib_delete(shr_heap* heap, const char16_t* path);
// A draft is a library in memory, where writing costs little. The thread that makes it can open it under its
// path until it is finished. Finishing stores it as `file`, replacing an old one, or drops it when that is
// null. With `program`, the file is a copy of that program with the library in it.
std::int32_t shr_lib_create_draft(const char16_t* path);
std::int32_t shr_lib_finish_draft(const char16_t* path, const char16_t* file,
                                  const char16_t* program = nullptr);
// Whether both paths lead to one file, or both to none.
bool shr_lib_same_file(const char16_t* path, const char16_t* other);
// Returns 2 for a library, else 0.
std::int32_t shr_lib_binary_type(shr_heap* heap, const char16_t* path);

// Why a library is refused.
enum class shr_lib_refusal { missing, no_right, locked, no_library, newer, damaged };

// Returns null, and sets the reason, when no library can be opened in that mode. The options are ignored.
[[nodiscard]] shr_lib* shr_lib_open(shr_heap* heap, const char16_t* path, std::int32_t mode,
                                    std::int32_t options = 0, shr_lib_refusal* reason = nullptr);
[[nodiscard]] inline shr_lib* shr_lib_open_for_read(void*, shr_heap* heap, const char16_t* path) {
    return shr_lib_open(heap, path, SHR_LIB_READ);
}
[[nodiscard]] inline shr_lib* shr_lib_open_for_session(void*, shr_heap* heap, const char16_t* path) {
    return shr_lib_open(heap, path, SHR_LIB_READ);
}
// Keeps the library of a running program as it was in the beginning, even when another file takes its place.
// After other processes have written to the file, reading fails with SHR_LIB_CHANGED, since its entries may
// not fit together; what this process writes itself is seen. Several threads may open it at the same time.
struct shr_kept_library;
// Returns null when there is no library file, and for drafts and names that end in ".dll".
[[nodiscard]] std::shared_ptr<shr_kept_library> shr_lib_keep(const char16_t* path);
[[nodiscard]] shr_lib* shr_lib_open_kept(std::shared_ptr<shr_kept_library> kept);
// Returns SHR_LIB_DAMAGED or SHR_LIB_CHANGED once reading has failed for that reason.
[[nodiscard]] std::int32_t shr_lib_kept_fault(shr_kept_library& kept);
// The bytes must stay as they are until the library is closed.
[[nodiscard]] shr_lib* shr_lib_open_image(shr_heap* heap, const void* bytes, std::size_t size);
// From now on the name, such as "x.dll", opens this library, whatever folder stands before it. The bytes stay
// for the life of the process; registering a name again replaces them.
void shr_lib_register_image(const char16_t* name, const void* bytes, std::size_t size);
// Adds the bytes of an entry of a registered library, to be used where they lie for the life of the process.
void shr_lib_register_entry(const char16_t* library, const char16_t* entry, const void* bytes,
                            std::size_t size);
// Returns null when there are no such bytes; then the entry must be read.
[[nodiscard]] const void* shr_lib_registered_entry(const char16_t* library, const char16_t* entry,
                                                   std::size_t* size);
// Closes the library, and drops an open entry and an open group of writes. Returns 0 for null, else 1.
std::int32_t shr_lib_close(shr_lib* lib);

// Writes between begin and commit take effect together; closing entries in between stores nothing by itself.
// A group whose commit fails is rolled back. Other writers wait from the beginning on.
[[nodiscard]] std::int32_t shr_lib_begin(shr_lib* lib);
[[nodiscard]] std::int32_t shr_lib_commit(shr_lib* lib);
void shr_lib_rollback(shr_lib* lib);

// Runs `callback` for each entry, in their order. The pattern is a regular expression that the whole name
// matches, without regard to case; null takes every entry. The callback may use the library, and change it.
using shr_lib_entry_callback = void (*)(const shr_lib_entry* entry, void* context);
std::int32_t shr_lib_enum_entries(shr_lib* lib, const char16_t* pattern, shr_lib_entry_callback callback,
                                  void* context);
inline std::int32_t shr_lib_enum_entries_info(shr_lib* lib, const char16_t* pattern,
                                              shr_lib_entry_callback callback, void* context) {
    return shr_lib_enum_entries(lib, pattern, callback, context);
}

// While the entry is open for reading, returns what was opened; so open first, then ask for the length.
std::int32_t shr_lib_entry_info(shr_lib* lib, const char16_t* entry, shr_lib_entry_data* data);
// Returns SHR_LIB_OK when all entries can be read, else the status of the first that can't.
[[nodiscard]] std::int32_t shr_lib_check(shr_lib* lib);
// Nonzero when the library does not hold the entry.
std::int32_t shr_lib_entry_missing(shr_lib* lib, const char16_t* entry);

// Drops an entry that is still open. Any mode but SHR_LIB_READ opens for writing. Without a comment a
// replaced entry keeps its own.
[[nodiscard]] std::int32_t shr_lib_entry_open(shr_lib* lib, const char16_t* entry, std::int32_t mode,
                                              const char16_t* comment);
// Reading and writing go on where the last call ended, and return the number of bytes moved.
std::uint32_t shr_lib_entry_read(shr_lib* lib, void* buffer, std::uint32_t length);
std::uint32_t shr_lib_entry_write(shr_lib* lib, const void* bytes, std::uint32_t length);
// Stores what was written. On failure the old entry stays.
std::int32_t shr_lib_entry_close(shr_lib* lib);

std::int32_t shr_lib_entry_delete(shr_lib* lib, const char16_t* entry);
// Replaces an entry of that name in the target.
std::int32_t shr_lib_entry_copy(shr_lib* from, shr_lib* to, const char16_t* entry,
                                const char16_t* new_name = nullptr);
// Replaces an entry of that name in the target. The options are ignored.
std::int32_t shr_lib_entry_move(shr_heap* heap, const char16_t* entry, std::int32_t options,
                                const char16_t* from, const char16_t* to);
// Reads the entry as text into a block of the heap that the caller frees; null when that fails. `found`
// becomes 0 when the entry is missing or can't be read, else 1.
std::int32_t shr_lib_entry_read_text(shr_lib* lib, const char16_t* entry, shr_heap* heap, char16_t** text,
                                     std::int32_t* found);

// For callers to report changes. These do nothing, since nothing is kept that could be out of date.
inline void shr_lib_changed(void*, const char16_t*) {}
inline void shr_entry_changed(void*, const char16_t*) {}
inline void shr_liblist_changed(void*) {}
