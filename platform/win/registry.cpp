// The database has two tables: keys, each with the number of its parent, and their values. Beside each name
// stands its folded form, which alone is compared. The foreign keys keep the tree whole. Every call opens the
// file anew and keeps nothing in memory.
#include "win/registry.h"

#include <sys/stat.h>

#include <cstring>
#include <memory>

#include "win/error.h"
#include "win/names.h"
#include "win/path.h"
#include "win/sqlite.h"
#include "win/utf8.h"

namespace win {

namespace {

// How long SQLite waits for the lock of another connection; after that the statement fails and
// finish() reports ERROR_ACCESS_DENIED.
constexpr int patience_milliseconds = 10'000;

// The roots are rows, too, with the lowest numbers.
constexpr const char* schema = R"(
PRAGMA application_id = 0x4f565247;
CREATE TABLE keys (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    parent INTEGER REFERENCES keys,
    name TEXT,
    folded TEXT,
    UNIQUE (parent, folded));
CREATE TABLE key_values (
    id INTEGER PRIMARY KEY,
    key INTEGER NOT NULL REFERENCES keys ON DELETE CASCADE,
    name TEXT NOT NULL,
    folded TEXT NOT NULL,
    type INTEGER NOT NULL,
    data BLOB NOT NULL,
    UNIQUE (key, folded));
INSERT INTO keys (id) VALUES
    (0x80000000), (0x80000001), (0x80000002), (0x80000003), (0x80000004), (0x80000005), (0x80000006);
)";

// Programs keep passwords in the registry, so only the user may read the file.
void make_private_file(const std::string& path) {
    for (std::size_t end = 0; (end = path.find('/', end + 1)) != path.npos;)
        mkdir(path.substr(0, end).c_str(), 0700);
    // Made before SQLite opens it, so that it has these permissions from the start. An existing
    // file is left alone.
    mknod(path.c_str(), S_IFREG | 0600, 0);
}

// Reading takes no write lock. Reading and deleting find nothing in a missing database; adding
// creates it.
enum class purpose { reading, deleting, adding };

// After a failure the other statements don't run, and nothing is stored.
class transaction {
  public:
    explicit transaction(purpose why) {
        const std::string path = user_file("ORVANT_REGISTRY", "registry.db");
        struct stat status;
        const bool exists = stat(path.c_str(), &status) == 0;
        // A missing file isn't a failure for reading or deleting: it means that there are no keys
        // but the roots. errno must be tested before another call changes it. Other errors go on
        // to open(), so that they count as failures and not as an empty registry.
        is_empty_ = !exists && errno == ENOENT && why != purpose::adding;
        if (is_empty_) return;
        if (!exists) make_private_file(path);
        // SQLite gives an empty name and names such as `:memory:` a special meaning; `./` makes
        // them ordinary paths.
        open(path.starts_with('/') ? path : "./" + path);
        // foreign_keys has no effect inside a transaction, so it comes before BEGIN. IMMEDIATE
        // takes the write lock at once; two writers that both read first could otherwise block
        // each other.
        execute(why == purpose::reading
                    ? "BEGIN"
                    : "PRAGMA synchronous = EXTRA; PRAGMA foreign_keys = ON; BEGIN IMMEDIATE");
        // A row means that the tables exist. As this runs under the write lock when adding, two
        // programs that start together can't both create them.
        if (run("SELECT 1 FROM sqlite_schema")) return;
        if (why == purpose::adding) execute(schema);
        is_empty_ = why != purpose::adding;
    }

    // Returns true when the statement gives a row.
    template <typename... Values>
    bool run(const char* sql, const Values&... values) {
        if (failed_ || is_empty_) return false;
        sqlite3_stmt* prepared = nullptr;
        check(sqlite().prepare_v2(database_.get(), sql, -1, &prepared, nullptr));
        statement_.reset(prepared);
        [[maybe_unused]] int place = 0;
        (check(bind(++place, values)), ...);
        return next_row();
    }
    bool next_row() {
        const int result = failed_ ? SQLITE_DONE : sqlite().step(statement_.get());
        if (result != SQLITE_ROW && result != SQLITE_DONE) failed_ = true;
        return result == SQLITE_ROW;
    }

    std::int64_t number(int column) { return sqlite().column_int64(statement_.get(), column); }
    // The view is valid until the next step or run(), so callers copy it. column_blob comes first,
    // as column_bytes gives the size of what it returned.
    std::string_view bytes(int column) {
        auto* data = static_cast<const char*>(sqlite().column_blob(statement_.get(), column));
        return {data, static_cast<std::size_t>(sqlite().column_bytes(statement_.get(), column))};
    }

    // Commits when `found`, otherwise sets ERROR_FILE_NOT_FOUND. Returns true when nothing has failed either.
    bool finish(bool found) {
        // A statement still under way could keep COMMIT from succeeding. Without COMMIT, closing
        // the database undoes the changes. COMMIT itself can fail, so failed_ is tested after it.
        statement_.reset();
        if (found && !is_empty_) execute("COMMIT");
        if (failed_ || !found) SetLastError(failed_ ? ERROR_ACCESS_DENIED : ERROR_FILE_NOT_FOUND);
        return found && !failed_;
    }

  private:
    void open(const std::string& path) {
        sqlite3* opened = nullptr;
        check(sqlite().open_v2(path.c_str(), &opened, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr));
        database_.reset(opened);
        if (!failed_) sqlite().busy_timeout(opened, patience_milliseconds);
    }
    void check(int result) { failed_ |= result != SQLITE_OK; }
    void execute(const char* sql) {
        if (!failed_) check(sqlite().exec(database_.get(), sql, nullptr, nullptr, nullptr));
    }

    int bind(int place, std::int64_t number) { return sqlite().bind_int64(statement_.get(), place, number); }
    int bind(int place, std::u16string_view text) {
        const std::string bytes = to_utf8(text);
        // `bytes` ends with this function, so SQLite must take its own copy. The blob bound below
        // isn't copied and must live until the statement has run.
        return sqlite().bind_text64(statement_.get(), place, bytes.c_str(), bytes.size(), SQLITE_TRANSIENT,
                                    SQLITE_UTF8);
    }
    int bind(int place, const std::vector<std::byte>& bytes) {
        // data() of an empty vector may be null, which SQLite would bind as NULL, against the NOT
        // NULL of the column.
        if (bytes.empty()) return sqlite().bind_zeroblob(statement_.get(), place, 0);
        return sqlite().bind_blob64(statement_.get(), place, bytes.data(), bytes.size(), SQLITE_STATIC);
    }

    struct end {
        void operator()(sqlite3* database) const { sqlite().close(database); }
        void operator()(sqlite3_stmt* statement) const { sqlite().finalize(statement); }
    };
    // Declared before the statement and so destroyed after it, since SQLite refuses to close a
    // database with open statements.
    std::unique_ptr<sqlite3, end> database_;
    std::unique_ptr<sqlite3_stmt, end> statement_;
    bool is_empty_;  // there are no tables yet, and no statement gives a row
    bool failed_ = false;
};

// Roots count without a look at the table, so they can be opened even when there is no database.
bool exists(transaction& registry, HKEY key) {
    return (key >= HKEY_CLASSES_ROOT && key <= HKEY_DYN_DATA) ||
           registry.run("SELECT 1 FROM keys WHERE id = ?", key);
}

std::optional<HKEY> follow(transaction& registry, HKEY key, std::u16string_view path, bool adds) {
    if (!exists(registry, key)) return std::nullopt;
    while (!path.empty()) {
        // `Software\\App\` is read as Software, an empty name and App; the empty one is skipped.
        // An empty path gives the key itself.
        const std::u16string_view name = path.substr(0, path.find(u'\\'));
        path.remove_prefix(std::min(name.size() + 1, path.size()));
        if (name.empty()) continue;
        // Both statements leave the key's number in column 0. AUTOINCREMENT gives the first added
        // key 0x80000007 and doesn't reuse numbers, so an HKEY kept after a deletion can't come to
        // mean another key.
        if (!registry.run("SELECT id FROM keys WHERE parent = ? AND folded = ?", key, folded(name)) &&
            !(adds && registry.run("INSERT INTO keys (parent, name, folded) VALUES (?, ?, ?) RETURNING id",
                                   key, name, folded(name))))
            return std::nullopt;
        key = static_cast<HKEY>(registry.number(0));
    }
    return key;
}

std::optional<HKEY> find_key(purpose why, HKEY parent, std::u16string_view path) {
    transaction registry(why);
    const std::optional<HKEY> key = follow(registry, parent, path, why == purpose::adding);
    return registry.finish(key.has_value()) ? key : std::nullopt;
}

std::optional<std::vector<std::u16string>> list_names(const char* sql, HKEY key) {
    transaction registry(purpose::reading);
    // Tells a missing key, which gives nothing, from a key without entries, which gives an empty
    // list.
    const bool found = exists(registry, key);
    std::vector<std::u16string> names;
    for (bool has_row = registry.run(sql, key); has_row; has_row = registry.next_row())
        names.push_back(from_utf8(registry.bytes(0)));
    if (!registry.finish(found)) return std::nullopt;
    return names;
}

std::vector<std::byte> copy_of(const void* data, std::size_t size) {
    return {static_cast<const std::byte*>(data), static_cast<const std::byte*>(data) + size};
}

std::u16string_view units_of(const std::vector<std::byte>& bytes) {
    return {reinterpret_cast<const char16_t*>(bytes.data()), bytes.size() / sizeof(char16_t)};
}

std::size_t number_size(registry_type type) { return type == REG_QWORD ? 8 : 4; }

}  // namespace

registry_value registry_value::of_text(std::u16string_view text, registry_type type) {
    const std::u16string ended(text);
    // The copy has a closing 0, which the view need not have: `ab` takes 6 bytes.
    return {type, copy_of(ended.c_str(), (ended.size() + 1) * sizeof(char16_t))};
}

registry_value registry_value::of_texts(std::span<const std::u16string_view> texts) {
    std::u16string joined;
    // `a` and `b` become a, 0, b, 0, and of_text adds the last 0: 5 units, 10 bytes.
    for (std::u16string_view text : texts) joined.append(text).push_back(u'\0');
    return of_text(joined, REG_MULTI_SZ);
}

registry_value registry_value::of_number(std::uint64_t number, registry_type type) {
    return {type, copy_of(&number, number_size(type))};
}

std::u16string registry_value::text() const {
    const std::u16string_view units = units_of(bytes);
    return std::u16string(units.substr(0, units.find(u'\0')));
}

std::vector<std::u16string> registry_value::texts() const {
    std::vector<std::u16string> all;
    // Stops at the first empty text or at the end of the bytes, so a list without its closing 0 is
    // read, too.
    for (std::u16string_view rest = units_of(bytes); !rest.empty() && rest.front();) {
        all.emplace_back(rest.substr(0, rest.find(u'\0')));
        rest.remove_prefix(std::min(all.back().size() + 1, rest.size()));
    }
    return all;
}

std::optional<std::uint64_t> registry_value::number() const {
    if (bytes.size() < number_size(type)) return std::nullopt;
    std::uint64_t number = 0;
    std::memcpy(&number, bytes.data(), number_size(type));
    return number;
}

}  // namespace win

using win::purpose;

std::optional<HKEY> RegOpenKeyExW(HKEY parent, std::u16string_view path) {
    return win::find_key(purpose::reading, parent, path);
}

std::optional<HKEY> RegCreateKeyExW(HKEY parent, std::u16string_view path) {
    return win::find_key(purpose::adding, parent, path);
}

bool RegDeleteKeyW(HKEY parent, std::u16string_view path) {
    win::transaction registry(purpose::deleting);
    const std::optional<HKEY> key = win::follow(registry, parent, path, false);
    // The condition on the parent keeps the roots. The second step completes the statement, where
    // a key that still has subkeys breaks the foreign key and the whole deletion fails. The key's
    // values go with it by ON DELETE CASCADE.
    return registry.finish(
        key && registry.run("DELETE FROM keys WHERE id = ? AND parent NOT NULL RETURNING 1", *key) &&
        !registry.next_row());
}

std::optional<win::registry_value> RegQueryValueExW(HKEY key, std::u16string_view name) {
    win::transaction registry(purpose::reading);
    std::optional<win::registry_value> value;
    if (registry.run("SELECT type, data FROM key_values WHERE key = ? AND folded = ?", key,
                     win::folded(name))) {
        const std::string_view data = registry.bytes(1);
        value = {static_cast<registry_type>(registry.number(0)), win::copy_of(data.data(), data.size())};
    }
    if (!registry.finish(value.has_value())) return std::nullopt;
    return value;
}

bool RegSetValueExW(HKEY key, std::u16string_view name, const win::registry_value& value) {
    win::transaction registry(purpose::adding);
    // The result is ignored because this statement gives no row. An equal value isn't written
    // again, and a changed one keeps the first spelling of its name. A key that doesn't exist
    // breaks the foreign key, so finish() fails with ERROR_ACCESS_DENIED.
    registry.run(
        "INSERT INTO key_values (key, name, folded, type, data) VALUES (?1, ?2, ?3, ?4, ?5) "
        "ON CONFLICT (key, folded) DO UPDATE SET type = ?4, data = ?5 WHERE type <> ?4 OR data <> ?5",
        key, name, win::folded(name), value.type, value.bytes);
    return registry.finish(true);
}

bool RegDeleteValueW(HKEY key, std::u16string_view name) {
    win::transaction registry(purpose::deleting);
    return registry.finish(registry.run("DELETE FROM key_values WHERE key = ? AND folded = ? RETURNING 1",
                                        key, win::folded(name)));
}

std::optional<std::vector<std::u16string>> RegEnumKeyExW(HKEY key) {
    return win::list_names("SELECT name FROM keys WHERE parent = ? ORDER BY folded", key);
}

std::optional<std::vector<std::u16string>> RegEnumValueW(HKEY key) {
    // Ids follow the order in which the values were first set; setting one again keeps its place.
    return win::list_names("SELECT name FROM key_values WHERE key = ? ORDER BY id", key);
}
