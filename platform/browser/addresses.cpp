/*
 * Completes typed addresses and sorts finished ones by how they begin. Only `whole_address` looks
 * beyond the text, since it asks the file system. The functions keep no state and may be called in
 * any order. Much depends on the scheme, and a "blob:" address is judged by what follows that
 * prefix when servers are compared or a page wants to open a window.
 */
#include "addresses.h"

#include <algorithm>

#include "shr/fileaddress.h"
#include "win/path.h"
#include "win/utf8.h"

namespace browser {

namespace {

bool is_letter(char each) { return (each | 0x20) >= 'a' && (each | 0x20) <= 'z'; }

// Whether the text begins with a scheme. "localhost:8080" does not.
bool has_scheme(std::string_view text) {
    // A single letter before the colon is a drive, as in "C:", and not a scheme. Digits alone
    // between the colon and the next "/", "?" or "#" are a port, so "localhost:8080/a" has no
    // scheme.
    const std::size_t colon = text.find(':');
    if (colon == text.npos || colon < 2 || !is_letter(text[0])) return false;
    const bool is_name = std::ranges::all_of(text.substr(0, colon), [](char each) {
        return is_letter(each) || (each >= '0' && each <= '9') || each == '+' || each == '-';
    });
    const std::string_view port = text.substr(colon + 1, text.find_first_of("/?#", colon) - colon - 1);
    const bool is_port = !port.empty() && port.find_first_not_of("0123456789") == port.npos;
    return is_name && !is_port;
}

// The host ends at the first colon, which would cut "[::1]" to "[", so that form is compared with
// the whole text.
bool is_this_machine(std::string_view text) {
    const std::string_view host = text.substr(0, text.find_first_of(":/?#"));
    return host == "localhost" || host.starts_with("127.") || text.starts_with("[::1]");
}

// Whether the text is an absolute path, also to a missing file: no server's name begins like one.
bool is_whole_path(std::u16string_view text) {
    // Without the drive "c:/a" becomes "/a" and counts as a path, while "c:a" does not. Two
    // backslashes at the start count too, but two slashes do not.
    if (text.size() > 2 && text[1] == u':') text.remove_prefix(2);  // a drive letter
    return text.starts_with(u'\\') || (text.starts_with(u'/') && !text.starts_with(u"//"));
}

// Returns scheme and host of an address, or an empty text. A blob has those of the page that made it.
std::string_view server_of(std::string_view address) {
    constexpr std::string_view made = "blob:", mark = "://";
    if (address.starts_with(made)) address.remove_prefix(made.size());
    const std::size_t host = address.find(mark);
    return host == address.npos ? std::string_view()
                                : address.substr(0, address.find_first_of("/?#", host + mark.size()));
}

}  // namespace

std::string whole_address(std::u16string_view typed) {
    const std::string text = win::to_utf8(typed);
    if (text.empty() || has_scheme(text)) return text;
    // Files come before servers, so a name that is both opens the file. If the full path can't be
    // found, the text is treated as a server's name.
    if (win::is_plain_file(typed) || is_whole_path(typed))
        if (const auto path = GetFullPathNameW(typed)) return shr::file_address(win::native_path(*path));
    return (is_this_machine(text) ? "http://" : "https://") + text;
}

bool is_file(std::string_view address) {
    // The prefix is removed in a loop because it may be repeated. Blanks and capitals are gone by
    // then, so " View-Source: FILE:" is found as well.
    constexpr std::string_view source = "view-source:", file = "file:";
    std::string plain;  // without blanks, which the engine ignores, and in small letters
    for (const char each : address)
        if (each > ' ') plain += static_cast<char>(is_letter(each) ? each | 0x20 : each);
    std::string_view rest = plain;
    while (rest.starts_with(source)) rest.remove_prefix(source.size());
    return rest.starts_with(file);
}

bool may_open(std::string_view page, std::string_view wanted) {
    constexpr std::string_view made = "blob:";
    if (wanted.starts_with("http://") || wanted.starts_with("https://")) return true;
    // Must be found out before "blob:" is taken off the page's address below: this is about pages
    // opened directly from a file.
    const bool is_from_file = page.starts_with("file:");
    if (wanted.starts_with("file:")) return is_from_file;
    if (!wanted.starts_with(made)) return false;
    wanted.remove_prefix(made.size());
    if (page.starts_with(made)) page.remove_prefix(made.size());
    const std::size_t host = page.find("://");
    const std::string_view origin =
        is_from_file ? "null" : page.substr(0, page.find_first_of("/?#", host + 3));
    return host != page.npos && wanted.starts_with(std::string(origin) + "/");
}

bool is_same_server(std::string_view one, std::string_view other) {
    // Two addresses without a server, such as "about:" ones, would compare as equal empty texts,
    // so they are ruled out first.
    return !server_of(one).empty() && server_of(one) == server_of(other);
}

bool is_for_others(std::string_view address) {
    // The engine opens these itself; for "mailto" it starts the user's mail program.
    constexpr std::string_view own[]{"http",       "https",       "file",   "about",        "data",  "blob",
                                     "javascript", "view-source", "chrome", "chrome-error", "mailto"};
    // Without a colon the whole text is compared with the list, so a bare name such as "other"
    // counts as being for others.
    return std::ranges::count(own, address.substr(0, address.find(':'))) == 0;
}

int number_of_failure(std::string_view name) {
    struct row {
        std::string_view name;
        int number;
    };
    // The whole name must match, capitals included. The order of the rows doesn't matter.
    constexpr row rows[]{{"ERR_ABORTED", -3},
                         {"ERR_FILE_NOT_FOUND", -6},
                         {"ERR_TIMED_OUT", -7},
                         {"ERR_ACCESS_DENIED", -10},
                         {"ERR_BLOCKED_BY_CLIENT", -20},
                         {"ERR_CONNECTION_CLOSED", -100},
                         {"ERR_CONNECTION_RESET", -101},
                         {"ERR_CONNECTION_REFUSED", -102},
                         {"ERR_CONNECTION_FAILED", -104},
                         {"ERR_NAME_NOT_RESOLVED", -105},
                         {"ERR_INTERNET_DISCONNECTED", -106},
                         {"ERR_SSL_PROTOCOL_ERROR", -107},
                         {"ERR_ADDRESS_UNREACHABLE", -109},
                         {"ERR_CONNECTION_TIMED_OUT", -118},
                         {"ERR_PROXY_CONNECTION_FAILED", -130},
                         {"ERR_CERT_COMMON_NAME_INVALID", -200},
                         {"ERR_CERT_DATE_INVALID", -201},
                         {"ERR_CERT_AUTHORITY_INVALID", -202},
                         {"ERR_CERT_REVOKED", -206},
                         {"ERR_CERT_INVALID", -207},
                         {"ERR_INVALID_URL", -300},
                         {"ERR_UNKNOWN_URL_SCHEME", -302},
                         {"ERR_TOO_MANY_REDIRECTS", -310},
                         {"ERR_UNSAFE_PORT", -312},
                         {"ERR_EMPTY_RESPONSE", -324}};
    constexpr int failed = -2;
    const auto found = std::ranges::find(rows, name, &row::name);
    return found == std::end(rows) ? failed : found->number;
}

}  // namespace browser
