#include "shr/db/odbc.h"

#include <odbcinst.h>

#include <atomic>
#include <mutex>

#include "win/latelibrary.h"
#include "win/utf8.h"

namespace shr::db {

namespace {

constexpr std::int32_t no_native_code = -1, stopped_by_script = -2;

constexpr const char *manager_file = "libodbc.so.2", *configuration_file = "libodbcinst.so.2";

odbc_library load() {
    const auto manager = win::late_library::if_there(manager_file);
    // Kept loaded: the driver of SQLite would load it for each connection, and leak memory each time.
    win::late_library::if_there(configuration_file);
    odbc_library made;
    if (!manager) return made;
#define BIND(name) \
    if (!(made.name = LATE_FUNCTION(manager, name))) return made;
    ODBC_FUNCTIONS(BIND)
#undef BIND
    if (SQL_SUCCEEDED(made.SQLAllocHandle(SQL_HANDLE_ENV, nullptr, &made.environment)))
        made.SQLSetEnvAttr(made.environment, SQL_ATTR_ODBC_VERSION, odbc_number(SQL_OV_ODBC3), 0);
    return made;
}

template <typename Unit, typename Reader>
bool read_record(Reader read, SQLSMALLINT handle_type, SQLHANDLE handle, SQLSMALLINT number,
                 diagnostic& found) {
    Unit state[6] = {}, text[2048] = {};
    SQLSMALLINT length;
    if (!SQL_SUCCEEDED(read(handle_type, handle, number, odbc_text(state), &found.native_code,
                            odbc_text(text), std::size(text) - 1, &length)))
        return false;
    found.state.assign(state, state + 5);
    if constexpr (sizeof(Unit) == 1)
        found.text = win::from_utf8(text);
    else
        found.text = text;
    return true;
}

// Removes the names that drivers put before the database's words, and the remark of PostgreSQL's driver.
void keep_own_words(std::u16string& text, dialect spoken) {
    while (text.starts_with(u'[') && text.find(u']') != text.npos) text.erase(0, text.find(u']') + 1);
    if (std::size_t remark = text.rfind(u";\n"); spoken == dialect::postgresql && remark != text.npos)
        text.erase(remark);
    while (!text.empty() && text.back() <= u' ') text.pop_back();
}

}  // namespace

// A failure isn't kept: the process may have had no free descriptor or no memory just then.
const odbc_library& odbc() {
    static std::atomic<const odbc_library*> loaded{nullptr};
    if (const odbc_library* it = loaded) return *it;
    static const odbc_library none;
    static std::mutex loading;
    std::lock_guard lock(loading);
    if (!loaded)
        if (const odbc_library made = load(); made.environment) loaded = new odbc_library(made);
    return loaded ? *loaded : none;
}

std::u16string configured_driver(std::u16string_view name, const char* file) {
    const auto configuration = win::late_library::if_there(configuration_file);
    const auto read = LATE_FUNCTION(configuration, SQLGetPrivateProfileString);
    char driver[512] = {};
    if (read) read(win::to_utf8(name).c_str(), "Driver", "", driver, sizeof driver, file);
    return win::from_utf8(driver);
}

outcome odbc_failure() {
    const auto manager = win::late_library::if_there(manager_file);
    const char* reason = manager ? "it does not start" : dlerror();
    return failure(u"Databases need unixODBC, which can't be loaded: " +
                   win::from_utf8(reason ? reason : ""));
}

std::vector<diagnostic> diagnostics(dialect spoken, SQLSMALLINT handle_type, SQLHANDLE handle) {
    std::vector<diagnostic> all;
    diagnostic found;
    for (SQLSMALLINT number = 1;
         spoken == dialect::sqlite
             ? read_record<char>(odbc().SQLGetDiagRec, handle_type, handle, number, found)
             : read_record<char16_t>(odbc().SQLGetDiagRecW, handle_type, handle, number, found);
         ++number) {
        keep_own_words(found.text, spoken);
        // PostgreSQL has no error numbers. Its states tell more than the numbers that the driver makes up.
        const char* end = found.state.data() + found.state.size();
        if (int state = 0;
            spoken == dialect::postgresql && std::from_chars(found.state.data(), end, state).ptr == end)
            found.native_code = state;
        all.push_back(found);
    }
    return all;
}

outcome failure(const std::vector<diagnostic>& reasons) {
    if (reasons.empty()) return failure(u"The database driver gives no reason");
    const diagnostic& first = reasons.front();
    outcome made = failure(first.text);
    for (const diagnostic& further : std::span(reasons).subspan(1)) made.message += u'\n' + further.text;
    if (first.state != "HY000") made.message += u" (SQLSTATE " + win::from_utf8(first.state) + u')';
    if (first.native_code != 0 && first.native_code != stopped_by_script) made.dbms_code = first.native_code;
    return made;
}

outcome failure(std::u16string message) { return {outcome::failure, no_native_code, 0, std::move(message)}; }

outcome misfit(const std::u16string& column, std::u16string_view stored) {
    constexpr std::size_t most_told = 100;
    return failure(u"The value " + std::u16string(stored.substr(0, most_told)) + u" of column " + column +
                   u" does not fit its variable");
}

}  // namespace shr::db
