#include "shr/libraries/library_store.h"

#include "shr/text.h"
#include "win/names.h"
#include "win/sqlite.h"

#include <sys/stat.h>
#include <unistd.h>
#include <algorithm>
#include <cstdio>
#include <cstring>

namespace shr::library {

namespace {

// When the library is locked, readers and writers try again this often, for ten seconds. A busy writer leaves
// it unlocked for moments only, which longer pauses would miss.
constexpr int most_tries = 10'000;
constexpr useconds_t pause_microseconds = 1'000;

int wait_for_lock(void*, int tries) {
    if (tries >= most_tries) return 0;
    usleep(pause_microseconds);
    return 1;
}

constexpr const char* sql[] = {
    "SELECT time, length FROM entries WHERE key = ?1",
    "SELECT time, comment, data, checksum FROM entries WHERE key = ?1",
    ("INSERT INTO entries (name, key, comment, time, data, checksum) "
     "VALUES (?2, ?1, coalesce(?3, ''), ?4, ?5, ?6) ON CONFLICT (key) DO UPDATE "
     "SET name = ?2, comment = coalesce(?3, comment), time = ?4, data = ?5, checksum = ?6"),
    "DELETE FROM entries WHERE key = ?1",
    "SELECT name, comment, time, length FROM entries INDEXED BY listing WHERE position > 0 ORDER BY position",
    "SELECT time, key, data, checksum FROM entries WHERE position > 0",
};

constexpr const char *fetch_without_checksum = "SELECT time, comment, data, NULL FROM entries WHERE key = ?1",
                     *contents_without_checksum =
                         "SELECT time, key, data, NULL FROM entries WHERE position > 0";

// A damaged index may have valid checksums, but hide entries.
constexpr const char* indexes_are_sound = R"(
SELECT (SELECT count(*) FROM entries INDEXED BY listing) = (SELECT count(*) FROM entries NOT INDEXED)
  AND NOT EXISTS (SELECT 1 FROM entries AS each WHERE NOT (
          EXISTS (SELECT 1 FROM entries INDEXED BY sqlite_autoindex_entries_1
                  WHERE key = each.key AND position = each.position)
      AND EXISTS (SELECT 1 FROM entries INDEXED BY listing
                  WHERE position = each.position AND name = each.name))))";

// Columns and indexes may be expressions, which run when entries are read. So a library may only have the
// table and the index of `schema`, and the statistics of ANALYZE. Version 0 has no checksums, and
// `add_checksums` puts them behind the data.
constexpr const char* texts_are_ours = R"(
WITH ours (columns) AS (VALUES (
    'CREATETABLEentries(positionINTEGERPRIMARYKEY,nameTEXTNOTNULLCOLLATENOCASE,keyTEXTNOTNULLUNIQUE,' ||
    'commentTEXTNOTNULL,timeINTEGERNOTNULL,lengthINTEGERAS(length(data))STORED,'))
SELECT NOT EXISTS (SELECT 1 FROM sqlite_master, ours
    WHERE replace(replace(sql, ' ', ''), char(10), '') NOT IN (
        columns || 'checksumINTEGER,dataBLOBNOTNULL)',
        columns || 'dataBLOBNOTNULL)',
        columns || 'dataBLOBNOTNULL,checksumINTEGER)',
        'CREATEINDEXlistingONentries(position,name,comment,time,length)',
        'CREATETABLEsqlite_stat1(tbl,idx,stat)')))";

constexpr int application_id = 0x4f564c42, format_version = 1;

// Entries are mostly read whole; larger pages make that a third faster, smaller ones waste less.
constexpr const char* page_size = "PRAGMA page_size = 8192";

// Entries are mostly read once. The cache only holds the pages that lead to them.
constexpr const char* small_cache = "PRAGMA cache_size = -256";

// The index holds all that a listing needs, which would otherwise touch a page for each entry.
constexpr const char* schema = R"(
PRAGMA application_id = 0x4f564c42;
PRAGMA user_version = 1;
CREATE TABLE entries (
    position INTEGER PRIMARY KEY,
    name TEXT NOT NULL COLLATE NOCASE,
    key TEXT NOT NULL UNIQUE,
    comment TEXT NOT NULL,
    time INTEGER NOT NULL,
    length INTEGER AS (length(data)) STORED,
    checksum INTEGER,
    data BLOB NOT NULL);
CREATE INDEX listing ON entries (position, name, comment, time, length);
)";

// Each step is reversible, so a difference within eight bytes always shows.
std::uint64_t add_to_checksum(std::uint64_t sum, const void* bytes, std::size_t size) {
    const auto mix = [&](std::uint64_t word) {
        sum = (sum ^ word) * 0x9E3779B97F4A7C15;
        sum ^= sum >> 32;
    };
    const auto* start = static_cast<const char*>(bytes);
    std::uint64_t word;
    std::size_t at = 0;
    for (; at + sizeof(word) <= size; at += sizeof(word)) {
        std::memcpy(&word, start + at, sizeof(word));
        mix(word);
    }
    word = size;
    mix(word);
    word = 0;
    if (at < size) std::memcpy(&word, start + at, size - at);
    mix(word);
    return sum;
}

// Covers the name as well, so that the data of another entry are noticed.
std::int64_t checksum_of(std::u16string_view key, const void* bytes, std::size_t size) {
    const std::uint64_t sum = add_to_checksum(0, key.data(), key.size() * sizeof(char16_t));
    return static_cast<std::int64_t>(add_to_checksum(sum, bytes, size));
}

void bind_text(sqlite3_stmt* statement, int place, std::u16string_view text) {
    win::sqlite().bind_text16(statement, place, text.data(), static_cast<int>(text.size() * 2),
                              SQLITE_TRANSIENT);
}

std::u16string text(sqlite3_stmt* statement, int column) {
    auto* units = static_cast<const char16_t*>(win::sqlite().column_text16(statement, column));
    return units ? std::u16string(units, win::sqlite().column_bytes16(statement, column) / 2)
                 : std::u16string();
}

std::uint32_t number(sqlite3_stmt* statement, int column) {
    return static_cast<std::uint32_t>(win::sqlite().column_int64(statement, column));
}

// Ends the statement's read or write, which otherwise would keep its lock.
struct reset_at_end {
    sqlite3_stmt* statement;
    ~reset_at_end() { win::sqlite().reset(statement); }
};

// Returns the path in a form that SQLite can't take for ":memory:", "file:..." or "", which are special.
std::string plain(const std::string& path) { return path.starts_with('/') ? path : "./" + path; }

// SQLite believes the lengths in a page unless it is told to check them, and even then may look a few bytes
// beyond a damaged one. Its own copies of pages leave room for that; pages used where they lie would not.
constexpr const char* distrust_pages = "PRAGMA cell_size_check = ON; PRAGMA mmap_size = 0";

shr_lib_refusal refusal_of(sqlite3* database) {
    switch (win::sqlite().errcode(database)) {
        case SQLITE_CANTOPEN:  // the journal of a killed writer can't be opened
        case SQLITE_PERM:
        case SQLITE_READONLY:
        case SQLITE_AUTH: return shr_lib_refusal::no_right;
        case SQLITE_BUSY:
        case SQLITE_LOCKED: return shr_lib_refusal::locked;
        case SQLITE_CORRUPT:
        case SQLITE_IOERR: return shr_lib_refusal::damaged;
        default: return shr_lib_refusal::no_library;
    }
}

// Returns nothing on failure.
std::optional<std::int64_t> ask(sqlite3* database, const char* question) {
    sqlite3_stmt* statement = nullptr;
    std::optional<std::int64_t> answer;
    if (win::sqlite().prepare_v2(database, question, -1, &statement, nullptr) == SQLITE_OK &&
        win::sqlite().step(statement) == SQLITE_ROW)
        answer = win::sqlite().column_int64(statement, 0);
    win::sqlite().finalize(statement);
    return answer;
}

// Without this each open library begins with room for twenty pages, most of which no program needs. SQLite
// refuses the change when it is already at work in this process, and keeps the room.
void take_pages_one_by_one() {
    static const int result = win::sqlite().config(SQLITE_CONFIG_PAGECACHE, nullptr, 0, 0);
    (void)result;
}

// Opening a pipe would wait for its other end.
bool is_pipe(const std::string& path) {
    struct stat status;
    return stat(path.c_str(), &status) == 0 && S_ISFIFO(status.st_mode);
}

sqlite3* open(const std::string& path, int flags) {
    take_pages_one_by_one();
    sqlite3* database = nullptr;
    if (win::sqlite().open_v2(path.c_str(), &database, flags | SQLITE_OPEN_NOMUTEX, nullptr) != SQLITE_OK ||
        win::sqlite().exec(database, distrust_pages, nullptr, nullptr, nullptr) != SQLITE_OK) {
        win::sqlite().close(database);
        return nullptr;
    }
    win::sqlite().busy_handler(database, wait_for_lock, nullptr);
    // A library from elsewhere may hold more than our table; none of it may run.
    win::sqlite().db_config(database, SQLITE_DBCONFIG_TRUSTED_SCHEMA, 0, nullptr);
    win::sqlite().db_config(database, SQLITE_DBCONFIG_ENABLE_TRIGGER, 0, nullptr);
    win::sqlite().db_config(database, SQLITE_DBCONFIG_ENABLE_VIEW, 0, nullptr);
    return database;
}

}  // namespace

std::unique_ptr<store> store::create_in_memory() {
    sqlite3* database = open(":memory:", SQLITE_OPEN_READWRITE);
    if (!database) return nullptr;
    std::unique_ptr<store> made(new store(database, true));
    return made->execute(page_size) && made->execute(schema) ? std::move(made) : nullptr;
}

bool store::save(win::file& file) {
    // Removes the room that replaced entries have left.
    if (!execute("VACUUM")) return false;
    sqlite3_int64 size = 0;
    const std::unique_ptr<unsigned char, void (*)(void*)> bytes(
        win::sqlite().serialize(database_, "main", &size, 0), win::sqlite().free);
    return bytes && file.write({reinterpret_cast<const char*>(bytes.get()), static_cast<std::size_t>(size)});
}

int store::create(const std::string& path, const char16_t* comment) {
    if (is_pipe(path)) return SHR_LIB_FAILED;
    sqlite3* database = open(plain(path), SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE);
    if (!database) return SHR_LIB_FAILED;
    store made(database, true);
    if (!made.execute(page_size)) return SHR_LIB_FAILED;
    if (made.begin() != SHR_LIB_OK) return SHR_LIB_FAILED;
    if (!made.examine()) return SHR_LIB_EXISTS;
    // Another program's database does not become a library.
    if (ask(database, "PRAGMA schema_version") != 0) return SHR_LIB_FAILED;
    if (!made.execute(schema)) return SHR_LIB_FAILED;
    if (comment && *comment) {
        sqlite3_stmt* statement = nullptr;
        win::sqlite().prepare_v2(database,
                                 "INSERT INTO entries (position, name, key, comment, time, data) "
                                 "VALUES (0, '', '', ?1, 0, x'')",
                                 -1, &statement, nullptr);
        bind_text(statement, 1, comment);
        bool stored = win::sqlite().step(statement) == SQLITE_DONE;
        win::sqlite().finalize(statement);
        if (!stored) return SHR_LIB_FAILED;
    }
    return made.commit();
}

std::optional<shr_lib_refusal> store::examine() {
    const std::optional<std::int64_t> owner = ask(database_, "PRAGMA application_id");
    const std::optional<std::int64_t> version = owner ? ask(database_, "PRAGMA user_version") : std::nullopt;
    if (!version) return refusal_of(database_);
    if (owner != application_id) return shr_lib_refusal::no_library;
    if (*version > format_version) return shr_lib_refusal::newer;
    const std::optional<std::int64_t> is_ours = ask(database_, texts_are_ours);
    if (!is_ours) return refusal_of(database_);
    if (!*is_ours) return shr_lib_refusal::no_library;
    has_checksums_ = *version > 0;
    if (!prepare(find)) return refusal_of(database_);
    return std::nullopt;
}

bool store::add_checksums() {
    if (begin() != SHR_LIB_OK) return false;
    std::vector<listed_entry> all;
    bool is_done = ask(database_, "PRAGMA user_version") != 0;  // another writer has done it
    if (!is_done && list(all) == SHR_LIB_OK &&
        execute("ALTER TABLE entries ADD COLUMN checksum INTEGER; PRAGMA user_version = 1"))
        is_done = std::ranges::all_of(all, [this](const listed_entry& each) {
            entry unchecked;
            return read(each.name, unchecked) == SHR_LIB_OK && write(unchecked) == SHR_LIB_OK;
        });
    win::sqlite().finalize(std::exchange(statements_[fetch], nullptr));
    has_checksums_ = true;
    return is_done ? commit() == SHR_LIB_OK : (rollback(), false);
}

std::unique_ptr<store> store::open_file(const std::string& path, bool writable, shr_lib_refusal& reason) {
    reason = access(path.c_str(), F_OK) != 0                            ? shr_lib_refusal::missing
             : access(path.c_str(), writable ? R_OK | W_OK : R_OK) != 0 ? shr_lib_refusal::no_right
                                                                        : shr_lib_refusal::no_library;
    if (is_pipe(path)) return nullptr;
    // The system starts no program that is open for writing, so look first whether this is a program.
    if (!writable && access(path.c_str(), X_OK) == 0) {
        store looking(open(plain(path), SQLITE_OPEN_READONLY), false);
        if (!looking.database_) return nullptr;
        if (!looking.prepare(find) && win::sqlite().errcode(looking.database_) == SQLITE_NOTADB)
            return nullptr;
    }
    sqlite3* database = open(plain(path), SQLITE_OPEN_READWRITE);
    if (!database) return nullptr;
    std::unique_ptr<store> opened(new store(database, writable));
    if (writable && win::sqlite().db_readonly(database, "main")) return nullptr;
    if (const std::optional<shr_lib_refusal> refused = opened->examine()) {
        reason = *refused;
        return nullptr;
    }
    reason = shr_lib_refusal::damaged;
    // Without this a power cut could undo the last write.
    if (writable && !opened->execute("PRAGMA synchronous = EXTRA")) return nullptr;
    if (writable && !opened->has_checksums_ && !opened->add_checksums()) return nullptr;
    if (!writable && !opened->execute(small_cache)) return nullptr;
    return opened;
}

std::unique_ptr<store> store::open_settled_file(const std::string& path) {
    const std::string journal = path + "-journal";
    const auto is_changing = [&] { return access(journal.c_str(), F_OK) == 0; };
    if (is_changing() || is_pipe(path)) return nullptr;
    std::string uri = "file:";
    for (const char each : plain(path)) {
        char escaped[4];
        std::snprintf(escaped, sizeof escaped, "%%%02x", static_cast<unsigned char>(each));
        uri += each == '/' ? "/" : escaped;
    }
    sqlite3* database = open(uri + "?immutable=1", SQLITE_OPEN_READONLY | SQLITE_OPEN_URI);
    if (!database) return nullptr;
    std::unique_ptr<store> opened(new store(database, false));
    if (opened->examine() || is_changing() || !opened->execute(small_cache)) return nullptr;
    return opened;
}

std::unique_ptr<store> store::open_image(std::span<const std::byte> image) {
    sqlite3* database = open(":memory:", SQLITE_OPEN_READWRITE);
    if (!database) return nullptr;
    std::unique_ptr<store> opened(new store(database, false));
    auto* bytes = reinterpret_cast<unsigned char*>(const_cast<std::byte*>(image.data()));
    auto size = static_cast<sqlite3_int64>(image.size());
    if (win::sqlite().deserialize(database, "main", bytes, size, size, SQLITE_DESERIALIZE_READONLY) !=
        SQLITE_OK)
        return nullptr;
    if (opened->examine() || !opened->execute(small_cache)) return nullptr;
    return opened;
}

store::~store() {
    for (sqlite3_stmt* statement : statements_) win::sqlite().finalize(statement);
    win::sqlite().close(database_);
}

bool store::execute(const char* commands) {
    return win::sqlite().exec(database_, commands, nullptr, nullptr, nullptr) == SQLITE_OK;
}

sqlite3_stmt* store::prepare(statement which) {
    sqlite3_stmt*& statement = statements_[which];
    const char* text = sql[which];
    if (!has_checksums_ && which == fetch) text = fetch_without_checksum;
    if (!has_checksums_ && which == contents) text = contents_without_checksum;
    if (!statement)
        win::sqlite().prepare_v3(database_, text, -1, SQLITE_PREPARE_PERSISTENT, &statement, nullptr);
    return statement;
}

sqlite3_stmt* store::prepare_for(statement which, std::u16string_view name) {
    // The empty name is the library's own row.
    sqlite3_stmt* statement = name.empty() ? nullptr : prepare(which);
    if (statement) bind_text(statement, 1, win::folded(name));
    return statement;
}

int store::info(std::u16string_view name, shr_lib_entry_data& data) {
    if (name.empty()) return SHR_LIB_NO_ENTRY;
    sqlite3_stmt* statement = prepare_for(find, name);
    if (!statement) return SHR_LIB_FAILED;
    reset_at_end end{statement};
    int result = win::sqlite().step(statement);
    if (result == SQLITE_DONE) return SHR_LIB_NO_ENTRY;
    if (result != SQLITE_ROW) return failure();
    data = {number(statement, 0), number(statement, 1)};
    return SHR_LIB_OK;
}

int store::failure() const {
    return win::sqlite().errcode(database_) == SQLITE_CORRUPT ? SHR_LIB_DAMAGED : SHR_LIB_FAILED;
}

int store::bytes_of(sqlite3_stmt* statement, std::u16string_view key,
                    std::span<const std::byte>& bytes) const {
    const auto* const start = static_cast<const std::byte*>(win::sqlite().column_blob(statement, 2));
    bytes = {start, static_cast<std::size_t>(win::sqlite().column_bytes(statement, 2))};
    // Without memory or with a damaged page there are no bytes, as with an empty entry.
    if (!start && win::sqlite().errcode(database_) != SQLITE_ROW) return failure();
    const bool is_sound = !has_checksums_ || (win::sqlite().column_type(statement, 3) == SQLITE_INTEGER &&
                                              win::sqlite().column_int64(statement, 3) ==
                                                  checksum_of(key, bytes.data(), bytes.size()));
    return is_sound ? SHR_LIB_OK : SHR_LIB_DAMAGED;
}

int store::check() {
    if (const auto answer = ask(database_, indexes_are_sound); answer != 1)
        return answer ? SHR_LIB_DAMAGED : failure();
    sqlite3_stmt* statement = prepare(contents);
    if (!statement) return SHR_LIB_FAILED;
    reset_at_end end{statement};
    std::span<const std::byte> bytes;
    int result;
    while ((result = win::sqlite().step(statement)) == SQLITE_ROW)
        if (const int status = bytes_of(statement, text(statement, 1), bytes); status != SHR_LIB_OK)
            return status;
    return result == SQLITE_DONE ? SHR_LIB_OK : failure();
}

int store::read(std::u16string_view name, entry& found) {
    if (name.empty()) return SHR_LIB_NO_ENTRY;
    sqlite3_stmt* statement = prepare_for(fetch, name);
    if (!statement) return SHR_LIB_FAILED;
    reset_at_end end{statement};
    int result = win::sqlite().step(statement);
    if (result == SQLITE_DONE) return SHR_LIB_NO_ENTRY;
    if (result != SQLITE_ROW) return failure();
    std::span<const std::byte> bytes;
    if (const int status = bytes_of(statement, win::folded(name), bytes); status != SHR_LIB_OK) return status;
    found.name = name;
    found.time = number(statement, 0);
    found.comment = text(statement, 1);
    found.bytes.assign(bytes.begin(), bytes.end());
    return SHR_LIB_OK;
}

int store::change(sqlite3_stmt* statement) {
    // A full disk ends the group by itself; what follows must not be stored alone.
    if (grouped_ && win::sqlite().get_autocommit(database_)) return SHR_LIB_FAILED;
    int result = win::sqlite().step(statement);
    win::sqlite().reset(statement);
    win::sqlite().clear_bindings(statement);
    if (result == SQLITE_DONE) return SHR_LIB_OK;
    group_failed_ = grouped_;
    return SHR_LIB_FAILED;
}

int store::write(const entry& written) {
    sqlite3_stmt* statement = writable_ ? prepare_for(put, written.name) : nullptr;
    if (!statement) return SHR_LIB_FAILED;
    bind_text(statement, 2, written.name);
    if (written.comment)
        bind_text(statement, 3, *written.comment);
    else
        win::sqlite().bind_null(statement, 3);
    win::sqlite().bind_int64(statement, 4, written.time);
    // A null pointer would bind null instead of no bytes.
    const void* bytes = written.bytes.empty() ? "" : static_cast<const void*>(written.bytes.data());
    if (win::sqlite().bind_blob64(statement, 5, bytes, written.bytes.size(), SQLITE_STATIC) != SQLITE_OK) {
        group_failed_ = grouped_;
        return SHR_LIB_FAILED;
    }
    win::sqlite().bind_int64(
        statement, 6, checksum_of(win::folded(written.name), written.bytes.data(), written.bytes.size()));
    return change(statement);
}

int store::remove(std::u16string_view name) {
    if (name.empty()) return SHR_LIB_NO_ENTRY;
    sqlite3_stmt* statement = writable_ ? prepare_for(erase, name) : nullptr;
    if (!statement) return SHR_LIB_FAILED;
    int result = change(statement);
    return result == SHR_LIB_OK && win::sqlite().changes(database_) == 0 ? SHR_LIB_NO_ENTRY : result;
}

int store::list(std::vector<listed_entry>& entries) {
    sqlite3_stmt* statement = prepare(names);
    if (!statement) return SHR_LIB_FAILED;
    reset_at_end end{statement};
    int result;
    while ((result = win::sqlite().step(statement)) == SQLITE_ROW)
        entries.push_back(
            {text(statement, 0), text(statement, 1), {number(statement, 2), number(statement, 3)}});
    return result == SQLITE_DONE ? SHR_LIB_OK : failure();
}

int store::begin() {
    if (!writable_ || grouped_ || !execute("BEGIN IMMEDIATE")) return SHR_LIB_FAILED;
    grouped_ = true;
    group_failed_ = false;
    return SHR_LIB_OK;
}

int store::commit() {
    if (!grouped_ || group_failed_ || win::sqlite().get_autocommit(database_) || !execute("COMMIT")) {
        rollback();
        return SHR_LIB_FAILED;
    }
    grouped_ = false;
    return SHR_LIB_OK;
}

void store::rollback() {
    if (grouped_ && !win::sqlite().get_autocommit(database_))
        (void)execute("ROLLBACK");  // a failure leaves the journal, and the next one to open undoes it
    grouped_ = false;
}

}  // namespace shr::library
