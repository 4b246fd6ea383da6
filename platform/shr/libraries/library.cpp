/*
 * Gives access to libraries of named entries through plain functions around a handle. A handle
 * reaches its entries in one of three ways: through a source that it owns, through the store of a
 * draft that it borrows, or through a kept library that it shares. Reading works alike for the
 * three, while writing is refused for kept libraries and for stores that aren't writable. The
 * handle holds one open entry as a whole in memory; it is read or filled piece by piece, and a
 * written one reaches the store when it is closed. Successful writes to a library with a source
 * are noted as changes of its own.
 */
#include "shr/library.h"

#include "shr/icu.h"
#include "shr/libraries/library_source.h"
#include "shr/textview.h"
#include "win/replacement.h"

#include <sys/stat.h>
#include <unicode/uregex.h>
#include <unistd.h>
#include <algorithm>
#include <cstring>
#include <ctime>

using namespace shr::library;

// Exactly one way leads to the entries: `from` with `entries` pointing into it, `entries` alone
// for a draft, or `kept` alone.
struct shr_lib {
    enum class state { closed, reading, writing };

    std::unique_ptr<source> from;  // null: a draft, or a kept library
    store* entries;                // null for a kept library
    std::shared_ptr<shr_kept_library> kept = nullptr;
    state open = state::closed;
    // The open entry with all its bytes. It is meaningful for readers while `open` says reading.
    entry current;
    std::size_t position = 0;

    // Reading functions go through here, since `entries` is null for a kept library and must not
    // be followed.
    template <typename Call>
    int read(Call call) {
        return kept ? kept->read(call) : call(*entries);
    }
    int info(const char16_t* name, shr_lib_entry_data& data) {
        return read([&](store& all) { return all.info(name ? name : u"", data); });
    }
    int fetch(const char16_t* name, entry& found) {
        return read([&](store& all) { return all.read(name ? name : u"", found); });
    }
    // `kept` is tested first because there is no store to ask in that case. Writers must call this
    // before they use `entries`.
    bool writable() const { return !kept && entries->writable(); }
    // Passes on the result of a write, and notes a successful one.
    int stored(int result) const {
        // A draft has no source, so there is nothing to note for it.
        if (result == SHR_LIB_OK && from) note_own_change(from->written);
        return result;
    }
};

namespace {

// The database takes no larger entry.
constexpr std::size_t largest_entry = 999'000'000;

// Seconds since 1970, which fit into 32 bits until 2106.
std::uint32_t now() { return static_cast<std::uint32_t>(std::time(nullptr)); }

std::u16string_view view(const char16_t* text) {
    return text ? std::u16string_view(text) : std::u16string_view();
}

shr_lib* handle(std::unique_ptr<source> from) {
    if (!from) return nullptr;
    // Must be read before the source is moved into the handle. The store itself doesn't move, so
    // the pointer stays good.
    store* entries = from->entries.get();
    return new shr_lib{std::move(from), entries};
}

// Matches whole names. Nearly all patterns ask for endings, as ".+\\.win$" and ".*\\.(apl|sra)" do; these are
// compared here, since the first regular expression of a process costs milliseconds.
class name_pattern {
  public:
    explicit name_pattern(const char16_t* pattern) {
        // A missing pattern stands for ".*", which take_endings accepts, so open doesn't get a
        // null pointer.
        if (!take_endings(pattern ? view(pattern) : u".*")) open(pattern);
    }
    ~name_pattern() {
        if (expression_) ICU_FUNCTION(uregex_close)(expression_);
    }
    // A copy would close the same expression a second time.
    name_pattern(const name_pattern&) = delete;
    name_pattern& operator=(const name_pattern&) = delete;

    // Must be asked before matches: if the expression couldn't be opened, matches would go by the
    // endings left from a pattern that was given up halfway.
    bool valid() const { return U_SUCCESS(status_); }
    bool matches(std::u16string_view name) {
        if (!expression_)
            return std::ranges::any_of(endings_, [&](const std::u16string& each) {
                // For ".+\\.win" the ending is ".win" and least_ is 1, so "a.win" with 5
                // characters matches, but ".win" with 4 doesn't.
                return name.size() >= each.size() + least_ &&
                       shr::same_name(name.substr(name.size() - each.size()), each);
            });
        set_text_(expression_, name.data(), static_cast<std::int32_t>(name.size()), &status_);
        // The status stays set after a failure, and ICU functions then do nothing. So one failed
        // match makes later ones false too, and valid tells the caller at the end. The -1 stands
        // for the whole text.
        return matches_(expression_, -1, &status_) && valid();
    }

  private:
    // The ICU functions are looked up at run time. If one of them is missing, the pattern counts
    // as invalid.
    void open(const char16_t* pattern) {
        const auto open = ICU_FUNCTION(uregex_open);
        set_text_ = ICU_FUNCTION(uregex_setText);
        matches_ = ICU_FUNCTION(uregex_matches);
        if (open && set_text_ && matches_)
            expression_ = open(pattern, -1, UREGEX_CASE_INSENSITIVE, nullptr, &status_);
        else
            status_ = U_MISSING_RESOURCE_ERROR;
    }
    // Returns false for a pattern that needs a real expression. ".*\\.(apl|sra)" gives the endings
    // ".apl" and ".sra" with least_ 0, and a bare ".*" gives one empty ending, which fits each
    // name.
    bool take_endings(std::u16string_view pattern) {
        if (!pattern.starts_with(u".*") && !pattern.starts_with(u".+")) return false;
        least_ = pattern[1] == u'+';
        pattern.remove_prefix(2);
        // Whole names are matched anyway, so the sign for the end adds nothing.
        if (pattern.ends_with(u'$')) pattern.remove_suffix(1);
        const bool has_dot = pattern.starts_with(u"\\.");
        if (has_dot) pattern.remove_prefix(2);
        const bool is_choice = pattern.starts_with(u'(') && pattern.ends_with(u')');
        if (is_choice) pattern = pattern.substr(1, pattern.size() - 2);
        endings_ = {has_dot ? u"." : u""};
        for (const char16_t unit : pattern) {
            // Without parentheses the bar would divide the whole pattern: ".*a|b" means ".*a" or
            // "b". That is left to the expression.
            if (unit == u'|' && is_choice)
                endings_.emplace_back(has_dot ? u"." : u"");
            else if ((unit >= u'a' && unit <= u'z') || (unit >= u'A' && unit <= u'Z') || unit == u'_')
                endings_.back() += unit;
            else
                return false;
        }
        return true;
    }

    std::vector<std::u16string> endings_;  // the name must have one of these
    std::size_t least_ = 0;                // least number of characters before the ending
    UErrorCode status_ = U_ZERO_ERROR;
    URegularExpression* expression_ = nullptr;
    decltype(&uregex_setText) set_text_ = nullptr;
    decltype(&uregex_matches) matches_ = nullptr;
};

// Writes the program, the library behind it and a tail made from the length of the library. With a
// program of 1000 bytes and a library of 400, the file has 1400 bytes before the tail, which gets
// 400. The file must be empty at the start, or this length is wrong. A program that is empty or
// can't be mapped is a failure.
bool write_program(const std::string& program, store& library, win::file& file) {
    const mapped_file mapped(program);
    const image_bytes bytes = mapped.bytes();
    return !bytes.empty() && file.write({reinterpret_cast<const char*>(bytes.data()), bytes.size()}) &&
           library.save(file) && file.write(library_tail(file.size() - bytes.size()));
}

// Users outside the owner's group may never change a library, whatever the umask says, since the owner runs
// it. Users who may read a program may also start it.
bool set_mode(const win::file& file, bool is_program) {
    struct stat status;
    if (fstat(file.descriptor(), &status) != 0) return false;
    // Keeps the permissions except writing by others, and drops the special bits: 0666 becomes
    // 0664.
    mode_t mode = status.st_mode & 0775;
    // Moves each read bit to the execute bit of the same group: 0644 becomes 0755, and 0640
    // becomes 0750.
    if (is_program) mode |= (mode & 0444) >> 2;
    // If the mode can't be changed, the present one will do, provided that others can't write and
    // the owner can start a program.
    const bool is_right = !(status.st_mode & S_IWOTH) && (!is_program || status.st_mode & S_IXUSR);
    return fchmod(file.descriptor(), mode) == 0 || is_right;
}

}  // namespace

std::int32_t shr_lib_create(shr_heap*, const char16_t* path, const char16_t* comment) {
    if (view(path).empty() || names_shared_object(path)) return SHR_LIB_FAILED;
    return store::create(file_path(path), comment);
}

std::int32_t shr_lib_create_draft(const char16_t* path) {
    return add_draft(file_path(path)) ? SHR_LIB_OK : SHR_LIB_FAILED;
}

// Without a file the draft is thrown away, and the result tells whether there was one.
std::int32_t shr_lib_finish_draft(const char16_t* path, const char16_t* file, const char16_t* program) {
    // The store belongs to this function from here on, so the draft is gone afterwards even if it
    // can't be written.
    std::unique_ptr<store> finished = take_draft(file_path(path));
    if (!finished || !file) return finished ? SHR_LIB_OK : SHR_LIB_NO_ENTRY;
    const std::string target = file_path(file);
    win::clear_abandoned(target);
    win::replacement made(target);
    if (made) made.resemble_former();
    // The steps stop at the first failure, so put is called just for a file with full contents and
    // the right mode.
    const bool is_stored = made &&
                           (program ? write_program(file_path(program), *finished, made.contents())
                                    : finished->save(made.contents())) &&
                           set_mode(made.contents(), program != nullptr) && made.put(true);
    return is_stored ? SHR_LIB_OK : SHR_LIB_FAILED;
}

std::int32_t shr_lib_delete(shr_heap*, const char16_t* path) {
    if (view(path).empty() || names_shared_object(path)) return SHR_LIB_FAILED;
    std::string file = file_path(path);
    // Must come before unlink, since a file is identified by device and inode, which can't be
    // found by its path once it is gone.
    forget(identify(file));
    if (unlink(file.c_str()) != 0) return SHR_LIB_FAILED;
    // The journal of a killed writer would be taken for that of the next library with this name.
    unlink((file + "-journal").c_str());
    return SHR_LIB_OK;
}

// Compares the files and not the paths, so links and different spellings of a path are recognized.
bool shr_lib_same_file(const char16_t* path, const char16_t* other) {
    identity one = identify(file_path(view(path))), two = identify(file_path(view(other)));
    return one.device == two.device && one.inode == two.inode;
}

std::int32_t shr_lib_binary_type(shr_heap* heap, const char16_t* path) {
    // Closing returns 1 for a handle and 0 for null, so this tells whether the library could be
    // opened and leaves nothing open.
    return shr_lib_close(shr_lib_open(heap, path, SHR_LIB_READ)) ? 2 : 0;
}

shr_lib* shr_lib_open(shr_heap*, const char16_t* path, std::int32_t mode, std::int32_t,
                      shr_lib_refusal* told_reason) {
    // Callers may leave out the reason; a local one then takes its place.
    shr_lib_refusal unused, &reason = told_reason ? *told_reason : unused;
    reason = shr_lib_refusal::missing;
    if (view(path).empty()) return nullptr;
    // Drafts come first and in each mode, so a draft hides a file with the same path. The handle
    // borrows the store and must not free it.
    if (store* draft = find_draft(file_path(path))) return new shr_lib{nullptr, draft};
    if (mode != SHR_LIB_READ)
        return names_shared_object(path) ? nullptr : handle(open_for_writing(file_path(path), reason));
    // A registered image is preferred for the name of a shared object; without one, the file
    // itself is read. Such names are refused for writing above.
    if (names_shared_object(path)) {
        image_bytes image = registered_image(path);
        if (!image.empty()) return handle(open_lasting_image(image));
    }
    return handle(open_for_reading(file_path(path), reason));
}

std::shared_ptr<shr_kept_library> shr_lib_keep(const char16_t* path) {
    const std::string file = file_path(view(path));
    // Drafts and shared objects can't be kept; the caller has to open them in the usual way.
    if (view(path).empty() || names_shared_object(path) || find_draft(file)) return nullptr;
    return keep(file);
}

// `kept` must not be null, since the handle would then have no way to its entries.
shr_lib* shr_lib_open_kept(std::shared_ptr<shr_kept_library> kept) {
    return new shr_lib{nullptr, nullptr, std::move(kept)};
}

std::int32_t shr_lib_kept_fault(shr_kept_library& kept) { return kept.fault(); }

shr_lib* shr_lib_open_image(shr_heap*, const void* bytes, std::size_t size) {
    return handle(open_image({static_cast<const std::byte*>(bytes), size}));
}

void shr_lib_register_image(const char16_t* name, const void* bytes, std::size_t size) {
    register_image(name, {static_cast<const std::byte*>(bytes), size});
}

void shr_lib_register_entry(const char16_t* library, const char16_t* entry, const void* bytes,
                            std::size_t size) {
    register_entry(library, entry, {static_cast<const std::byte*>(bytes), size});
}

const void* shr_lib_registered_entry(const char16_t* library, const char16_t* entry, std::size_t* size) {
    image_bytes bytes = registered_entry(view(library), view(entry));
    *size = bytes.size();
    return bytes.data();
}

// An entry that is still open for writing is lost, as it is stored by shr_lib_entry_close and not
// here. For a draft, changes that weren't committed are rolled back, and the draft itself stays.
std::int32_t shr_lib_close(shr_lib* lib) {
    if (!lib) return 0;
    if (lib->from)
        keep_for_reading(std::move(lib->from));
    else if (lib->entries)
        lib->entries->rollback();
    delete lib;
    return 1;
}

std::int32_t shr_lib_begin(shr_lib* lib) { return lib->writable() ? lib->entries->begin() : SHR_LIB_FAILED; }
std::int32_t shr_lib_commit(shr_lib* lib) {
    return lib->writable() ? lib->stored(lib->entries->commit()) : SHR_LIB_FAILED;
}
void shr_lib_rollback(shr_lib* lib) {
    if (lib->writable()) lib->entries->rollback();
}

std::int32_t shr_lib_enum_entries(shr_lib* lib, const char16_t* pattern, shr_lib_entry_callback callback,
                                  void* context) {
    name_pattern wanted(pattern);
    std::vector<listed_entry> all;
    if (!wanted.valid()) return SHR_LIB_FAILED;
    // The list is complete before the first callback, so no read of the library is under way while
    // callbacks run.
    if (int result = lib->read([&](store& entries) { return entries.list(all); }); result != SHR_LIB_OK)
        return result;
    for (const listed_entry& one : all) {
        if (!wanted.matches(one.name)) continue;
        // The name points into the list, so a callback that needs it after this function has
        // returned must copy it.
        shr_lib_entry shown{{}, one.data.time, one.data.length, one.name.c_str()};
        // The comment was filled with zeros, and the last one is spared, so a longer comment is
        // cut but still ends with zero.
        one.comment.copy(shown.comment, std::size(shown.comment) - 1);
        callback(&shown, context);
    }
    // A match that failed on the way shows up here, although callbacks may have been called by
    // then.
    return wanted.valid() ? SHR_LIB_OK : SHR_LIB_FAILED;
}

std::int32_t shr_lib_entry_info(shr_lib* lib, const char16_t* entry, shr_lib_entry_data* data) {
    // The entry that is being read is answered from memory, so time and length fit the bytes that
    // the caller gets, even if the library has changed since.
    if (lib->open == shr_lib::state::reading && shr::same_name(lib->current.name, view(entry))) {
        *data = {lib->current.time, static_cast<std::uint32_t>(lib->current.bytes.size())};
        return SHR_LIB_OK;
    }
    return lib->info(entry, *data);
}

std::int32_t shr_lib_check(shr_lib* lib) {
    return lib->read([](store& entries) { return entries.check(); });
}

std::int32_t shr_lib_entry_missing(shr_lib* lib, const char16_t* entry) {
    shr_lib_entry_data data;
    // Other errors count as not missing, so a library that can't be read doesn't look like one
    // without the entry.
    return lib->info(entry, data) == SHR_LIB_NO_ENTRY;
}

std::int32_t shr_lib_entry_open(shr_lib* lib, const char16_t* entry, std::int32_t mode,
                                const char16_t* comment) {
    // An entry that was still open is given up here, and what was written to it is lost.
    lib->open = shr_lib::state::closed;
    lib->position = 0;
    if (mode == SHR_LIB_READ) {
        // Reads the whole entry at once; later calls of shr_lib_entry_read copy from memory.
        int result = lib->fetch(entry, lib->current);
        if (result == SHR_LIB_OK) lib->open = shr_lib::state::reading;
        return result;
    }
    if (!lib->writable() || view(entry).empty()) return SHR_LIB_FAILED;
    lib->current.name = entry;
    // The handle may have held another entry before, whose comment must not pass to this one. No
    // comment and an empty one remain distinct.
    lib->current.comment.reset();
    if (comment) lib->current.comment = comment;
    lib->current.bytes.clear();
    lib->open = shr_lib::state::writing;
    return SHR_LIB_OK;
}

std::uint32_t shr_lib_entry_read(shr_lib* lib, void* buffer, std::uint32_t length) {
    if (lib->open != shr_lib::state::reading) return 0;
    // The position never exceeds the size, so the difference can't wrap. An entry of 10 bytes read
    // by 4 gives 4, 4, 2 and then 0.
    std::size_t moved = std::min<std::size_t>(length, lib->current.bytes.size() - lib->position);
    if (moved) std::memcpy(buffer, lib->current.bytes.data() + lib->position, moved);
    lib->position += moved;
    return static_cast<std::uint32_t>(moved);
}

std::uint32_t shr_lib_entry_write(shr_lib* lib, const void* bytes, std::uint32_t length) {
    // Takes the bytes as a whole or not at all. The limit is compared by subtraction, since a sum
    // could overflow, and the size stays within the limit because of this test.
    if (lib->open != shr_lib::state::writing || length > largest_entry - lib->current.bytes.size()) return 0;
    auto* start = static_cast<const std::byte*>(bytes);
    lib->current.bytes.insert(lib->current.bytes.end(), start, start + length);
    return length;
}

std::int32_t shr_lib_entry_close(shr_lib* lib) {
    // The entry counts as closed even if storing it fails below, so a second call doesn't try
    // again.
    auto was = std::exchange(lib->open, shr_lib::state::closed);
    if (was != shr_lib::state::writing) return SHR_LIB_OK;
    // The time of an entry is that of its closing, not of its opening.
    lib->current.time = now();
    return lib->stored(lib->entries->write(lib->current));
}

std::int32_t shr_lib_entry_delete(shr_lib* lib, const char16_t* entry) {
    return lib->writable() ? lib->stored(lib->entries->remove(view(entry))) : SHR_LIB_FAILED;
}

// The entry is passed on as it was read, with its comment and its former time. Without a new name
// it keeps its own.
std::int32_t shr_lib_entry_copy(shr_lib* from, shr_lib* to, const char16_t* name, const char16_t* new_name) {
    entry copied;
    int result = from->fetch(name, copied);
    if (new_name) copied.name = new_name;
    if (result != SHR_LIB_OK) return result;
    return to->writable() ? to->stored(to->entries->write(copied)) : SHR_LIB_FAILED;
}

std::int32_t shr_lib_entry_move(shr_heap* heap, const char16_t* entry, std::int32_t, const char16_t* from,
                                const char16_t* to) {
    // The pointers close the libraries on each way out of the function.
    std::unique_ptr<shr_lib, decltype(&shr_lib_close)> source(shr_lib_open(heap, from, SHR_LIB_READ_WRITE),
                                                              shr_lib_close);
    if (!source) return SHR_LIB_FAILED;
    if (shr_lib_entry_missing(source.get(), entry)) return SHR_LIB_NO_ENTRY;
    // Moving within one file is no work, and it must end here, before the same file is opened for
    // writing a second time.
    if (shr_lib_same_file(from, to)) return SHR_LIB_OK;
    std::unique_ptr<shr_lib, decltype(&shr_lib_close)> target(shr_lib_open(heap, to, SHR_LIB_READ_WRITE),
                                                              shr_lib_close);
    // The source stays locked for writers, so that the entry that is deleted is the one that was copied.
    if (!target || source->entries->begin() != SHR_LIB_OK) return SHR_LIB_FAILED;
    // The copy comes before the deletion, so an entry that can't be copied isn't deleted from the
    // source.
    int result = shr_lib_entry_copy(source.get(), target.get(), entry);
    if (result == SHR_LIB_OK) result = shr_lib_entry_delete(source.get(), entry);
    return result == SHR_LIB_OK ? shr_lib_commit(source.get()) : result;
}

std::int32_t shr_lib_entry_read_text(shr_lib* lib, const char16_t* name, shr_heap* heap, char16_t** text,
                                     std::int32_t* found) {
    *text = nullptr;
    entry read;
    int result = lib->fetch(name, read);
    *found = result == SHR_LIB_OK;
    if (result != SHR_LIB_OK) return result;
    // An odd last byte is dropped: 7 bytes give 3 characters, and 8 bytes are allocated for them
    // and the final zero.
    std::size_t length = read.bytes.size() / sizeof(char16_t);
    *text = static_cast<char16_t*>(shr_heap_alloc(heap, (length + 1) * sizeof(char16_t), 0));
    // Here `found` stays true, which tells a lack of memory from a missing entry.
    if (!*text) return SHR_LIB_FAILED;
    // An empty entry has no bytes to point to, but still gives a text that consists of the final
    // zero.
    if (length) std::memcpy(*text, read.bytes.data(), length * sizeof(char16_t));
    (*text)[length] = 0;
    return SHR_LIB_OK;
}
