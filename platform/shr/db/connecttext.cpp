/*
 * Turns the settings of a connection into an ODBC connect text of NAME=VALUE; pairs. A builder
 * first picks the driver, which decides the dialect, then collects attributes from the settings,
 * the user's parameters and the defaults. The first value of a name stays, so this order is the
 * precedence. Only then is each attribute checked and written, and one value that can't be written
 * fails the whole attempt. The free functions read the layer's own options from the same
 * parameters, tell a dialect from a name and hide a login in messages.
 */
#include "shr/db/connecttext.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <charconv>

#include "shr/db/sqltext.h"
#include "shr/secrets.h"
#include "shr/textview.h"
#include "win/icu.h"
#include "win/utf8.h"

namespace shr::db {

namespace {

struct attribute {
    std::u16string name, value;
};

// Reads NAME=VALUE or NAME='VALUE', with commas between. A quote inside quotes is doubled.
bool read_parameters(std::u16string_view text, std::vector<attribute>& found) {
    while (!(text = trim_left(text, true)).empty()) {
        // The first = ends the name, so a value may hold more of them: pqopt=a=b gives the value
        // a=b.
        const std::size_t equals = text.find(u'=');
        if (equals == text.npos) return false;
        attribute next{folded(trimmed(text.substr(0, equals)))};
        text = trim_left(text.substr(equals + 1), true);
        std::size_t at = 0;
        // Each round takes one quoted piece. A piece right behind another stands for a doubled
        // quote, so 'it''s' gives it, then a quote and s. Commas within quotes are passed over, as
        // the search for the next comma starts at `at`.
        while (at < text.size() && text[at] == u'\'') {
            const std::size_t end = text.find(u'\'', at + 1);
            if (end == text.npos) return false;
            next.value.append(at != 0, u'\'') += text.substr(at + 1, end - at - 1);
            at = end + 1;
        }
        const std::size_t comma = std::min(text.find(u',', at), text.size());
        next.value += trimmed(text.substr(at, comma - at));
        text.remove_prefix(std::min(comma + 1, text.size()));
        found.push_back(std::move(next));
    }
    return true;
}

// Returns false when the parameter is the driver's and none of the layer's.
bool take_option(const attribute& given, options& taken) {
    // Any other word turns the option off, and so does an empty value.
    const std::u16string word = folded(given.value);
    const bool is_on = word == u"1" || word == u"yes" || word == u"true";
    if (given.name == u"disablebind")
        taken.disables_binding = is_on;
    else if (given.name == u"commitondisconnect")
        taken.commits_at_disconnect = is_on;
    else if (given.name == u"standardodbc")
        taken.is_standard = is_on;
    else
        return false;
    return true;
}

// Returns a path as a URI, in which characters with a meaning to the driver can be escaped.
std::u16string sqlite_file(std::u16string_view path) {
    if (path == u":memory:") return std::u16string(path);
    std::string made = path.starts_with(u'/') ? "file://" : "file:";
    for (unsigned char byte : win::to_utf8(path)) {
        char code[4];
        std::snprintf(code, sizeof code, byte <= ' ' || std::strchr("%?#;{}=&", byte) ? "%%%02X" : "%c",
                      byte);
        made += code;
    }
    return win::from_utf8(made);
}

// Halves the time to wait for a lock, since the driver tries a statement twice when the database is locked,
// and waits each time.
void share_among_tries(std::u16string& milliseconds) {
    std::uint32_t given = 0;
    const std::string digits = win::to_utf8(milliseconds);
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), given);
    // Rounds up, so 30000 becomes 15000 and 1 stays 1 instead of becoming 0. A text that is no
    // whole number of 32 bits stays as it is.
    if (error == std::errc() && end == digits.data() + digits.size())
        milliseconds = shr::digits(given / 2 + given % 2);
}

// Serves one call of run(). The settings and the result are references, but database_ is a copy,
// because choose_driver() may replace it.
class builder {
  public:
    builder(const settings& wanted, connect_text& made)
        : wanted_(wanted), made_(made), database_(wanted.database) {}

    outcome run() {
        if (!choose_driver()) return failure(u"The connect text names no driver, data source or SQLite file");
        if (made_.expected == dialect::sqlite) {
            // A data source may name the file in its own configuration, so an empty database is a
            // failure only without one.
            if (database_.empty() && !is_source_) return failure(u"No SQLite file is named");
            if (!database_.empty()) add(u"database", sqlite_file(database_));
            made_.file = database_;
        } else {
            add(u"database", database_);
            add(u"server", wanted_.server);
            add(u"port", wanted_.port);
            add(u"UID", wanted_.user);
            const std::optional<std::u16string> password = secrets::revealed(wanted_.password);
            if (!password)
                return failure(u"The password was encrypted for another user, or has been altered since");
            add(u"pwd", *password);
        }
        if (outcome added = add_parameters(); !added) return added;
        add_defaults();
        for (const attribute& each : attributes_)
            if (!write(each)) return failure(u"The driver can't be given this value of " + each.name);
        return {};
    }

  private:
    // Tries the source as one of two fixed names, then as a data source, then as a driver, and
    // last as a file. A data source called data.db therefore wins over a file of that name.
    bool choose_driver() {
        const std::u16string& source = wanted_.source;
        std::u16string driver = source;
        if (folded(source) == u"postgresql") {
            driver = u"psqlodbcw.so";
        } else if (source.empty() || folded(source) == u"sqlite") {
            driver = u"libsqlite3odbc.so";
        } else if (std::u16string its_driver = configured_driver(source, "odbc.ini"); !its_driver.empty()) {
            driver = its_driver;
            is_source_ = true;
        } else if (configured_driver(source, "odbcinst.ini").empty()) {
            // A misspelt data source must not become an empty database.
            if (source != u":memory:" && source.find_first_of(u"./") == source.npos) return false;
            driver = u"libsqlite3odbc.so";
            // The source itself is the file here and replaces a database from the settings.
            database_ = source;
        }
        made_.expected = dialect_named(driver);
        // Case matters: the driver manager compares by the locale, and in Turkish i is no small I.
        is_source_ ? add(u"dsn", source) : add(u"DRIVER", driver);
        return true;
    }

    bool has(std::u16string_view name) const {
        return std::ranges::find(attributes_, name, &attribute::name) != attributes_.end();
    }
    // An empty value doesn't occupy its name, so a later default can still fill it. Names are
    // compared exactly, which is why those of parameters are folded before.
    void add(std::u16string_view name, std::u16string_view value) {
        if (!value.empty() && !has(name))
            attributes_.push_back({std::u16string(name), std::u16string(value)});
    }

    outcome add_parameters() {
        // Refused even if the setting is empty, because add() would then accept the parameter:
        // server=x would pass when no server is set.
        constexpr std::u16string_view reserved[] = {
            u"driver", u"dsn", u"filedsn",  u"savefile", u"database", u"server",  u"servername",
            u"port",   u"uid", u"username", u"pwd",      u"password", u"protocol"};
        std::vector<attribute> given;
        if (!read_parameters(wanted_.parameters, given))
            return failure(u"Database parameters are NAME=VALUE, with commas between");
        // Not used further: here take_option() only tells which parameters must not reach the
        // driver.
        options taken;
        for (const attribute& each : given) {
            if (each.name.empty() ||
                each.name.find_first_not_of(u"abcdefghijklmnopqrstuvwxyz0123456789_ ") != each.name.npos)
                return failure(u"A database parameter has no proper name");
            if (std::ranges::count(reserved, each.name))
                return failure(each.name + u" is no database parameter");
            if (!take_option(each, taken)) add(each.name, each.value);
        }
        return {};
    }

    void add_defaults() {
        if (made_.expected == dialect::sqlite) {
            add(u"fksupport", u"1");
            add(u"syncpragma", u"EXTRA");  // else a power cut may undo a commit
            add(u"timeout", u"30000");
            // Halves a timeout from the parameters as well as the default. The search can't fail,
            // since the add() before it ensures that the name exists.
            share_among_tries(std::ranges::find(attributes_, u"timeout", &attribute::name)->value);
        } else if (made_.expected == dialect::postgresql) {
            // With standardodbc the attribute is left out, and no parameter can bring it back,
            // since the name is reserved.
            if (!options_in(wanted_.parameters).is_standard)
                add(u"protocol", u"7.4-0");  // -0: the driver leaves failures to this layer
            add(u"useserversideprepare", u"1");
            add(u"boolsaschar", u"0");
            add(u"lfconversion", u"0");
            add(u"commlog", u"0");  // the driver's logs would hold the login
            add(u"debug", u"0");
            // A server whose machine has gone silently is noticed within two minutes, not hours.
            add(u"keepalivetime", u"60");
            add(u"keepaliveinterval", u"15");
            add(u"pqopt", u"tcp_user_timeout=60000");
        }
    }

    bool write(attribute given) {
        constexpr std::size_t longest = 255, longest_path = 511;  // drivers cut what is longer
        const bool is_postgresql = made_.expected == dialect::postgresql;
        std::u16string& text = given.value;
        // Mended before it is measured. The limit counts bytes of UTF-8, not units: 200 letters ä
        // are 400 bytes, too many for PostgreSQL.
        mend_halves(text);
        if (win::to_utf8(text).size() > (made_.expected == dialect::sqlite ? longest_path : longest))
            return false;
        const bool reads_braces = is_postgresql && (given.name == u"pwd" || given.name == u"pqopt" ||
                                                    given.name == u"connsettings");
        if (!reads_braces && text.find_first_of(u";{}") == text.npos) {
            made_.text += given.name + u'=' + text + u';';
            return true;
        }
        // An unknown driver gets the braces of the standard, but no value that would become a further
        // attribute if the driver overlooked them.
        if (!reads_braces &&
            (made_.expected != dialect::standard || text.find(u'=', text.find(u';')) != text.npos))
            return false;
        made_.text += given.name + u"={";
        // A closing brace is doubled, so the password a}b becomes pwd={a}}b}; for PostgreSQL. For
        // an unknown driver a;b gets here, but a;b=c was refused above because an = follows the
        // semicolon.
        for (char16_t unit : text) made_.text.append(unit == u'}' ? 2 : 1, unit);
        made_.text += u"};";
        return true;
    }

    const settings& wanted_;
    connect_text& made_;
    std::u16string database_;
    bool is_source_ = false;
    std::vector<attribute> attributes_;
};

// Replaces the secret only where no letter or digit adjoins it, so the user name an leaves the
// word can alone.
void hide_word(std::u16string& message, const std::u16string& secret) {
    constexpr std::u16string_view stars = u"***";
    for (std::size_t at = 0; !secret.empty() && (at = message.find(secret, at)) != message.npos; ++at) {
        const std::size_t end = at + secret.size();
        if ((at && ICU(u_isalnum)(message[at - 1])) || (end < message.size() && ICU(u_isalnum)(message[end])))
            continue;
        message.replace(at, secret.size(), stars);
        // Together with the ++at of the loop this continues behind the stars. Otherwise a secret
        // of one star would be found in its own replacement for ever.
        at += stars.size() - 1;
    }
}

}  // namespace

// Malformed text is no failure here: the options before the bad place count. Of an option given
// twice the last counts, while of a driver's attribute the first does.
options options_in(std::u16string_view parameters) {
    std::vector<attribute> given;
    options taken;
    read_parameters(parameters, given);
    for (const attribute& each : given) take_option(each, taken);
    return taken;
}

// After a failure `made` may hold part of the text, so use it only on success.
outcome make_connect_text(const settings& wanted, connect_text& made) { return builder(wanted, made).run(); }

dialect dialect_named(std::u16string_view name) {
    const std::u16string small = folded(name);
    auto has = [&](std::u16string_view part) { return small.find(part) != small.npos; };
    return has(u"sqlite")                     ? dialect::sqlite
           : has(u"postgres") || has(u"psql") ? dialect::postgresql
                                              : dialect::standard;
}

// The password goes first. If it is bob-1 and the user is bob, hiding bob first would leave ***-1
// in the message.
void hide_login(std::u16string& message, const settings& used) {
    hide_word(message, used.password);
    hide_word(message, used.user);
}

}  // namespace shr::db
