#include "shr/mail/imap.h"

#include <poll.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>

#include "win/utf8.h"

namespace shr::mail {

namespace {

bool is_this_machine(const std::string& host) {
    return host == "localhost" || host == "[::1]" || host.starts_with("127.");
}

}  // namespace

http::owner<CURL> prepare(std::u16string_view address, const char* schemes, const profile& wanted,
                          std::u16string_view password, std::uint32_t seconds) {
    http::owner<CURL> handle(nullptr, nullptr);
    if (!http::has_curl()) return handle;
    const http::url_owner url = http::parse_url(address);
    if (!url) return handle;
    handle = http::owner<CURL>(CURL_CALL(curl_easy_init)(), CURL_CALL(curl_easy_cleanup));
    bool is_ready = handle != nullptr;
    const auto set = [&](CURLoption option, auto value) {
        is_ready = is_ready && CURL_CALL(curl_easy_setopt)(handle.get(), option, value) == CURLE_OK;
    };
    const std::string host = http::url_part(url.get(), CURLUPART_HOST);
    const std::string server = http::url_part(url.get(), CURLUPART_SCHEME) + "://" + host + ":" +
                               http::url_part(url.get(), CURLUPART_PORT);
    set(CURLOPT_URL, server.c_str());
    set(CURLOPT_PROTOCOLS_STR, schemes);
    set(CURLOPT_USE_SSL, long{is_this_machine(host) ? CURLUSESSL_NONE : CURLUSESSL_ALL});
    set(CURLOPT_SSL_VERIFYPEER, 1L);
    set(CURLOPT_SSL_VERIFYHOST, 2L);
    set(CURLOPT_SSLVERSION, long{CURL_SSLVERSION_TLSv1_2});
    if (const char* authorities = std::getenv("SSL_CERT_FILE")) set(CURLOPT_CAINFO, authorities);
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_PROXY, "");  // the environment's proxies are for the web
    set(CURLOPT_USERNAME, win::to_utf8(wanted.user).c_str());
    set(CURLOPT_PASSWORD, win::to_utf8(password).c_str());
    set(CURLOPT_CONNECTTIMEOUT, long{seconds});
    set(CURLOPT_SERVER_RESPONSE_TIMEOUT, long{seconds});
    if (!is_ready) handle.reset();
    return handle;
}

bool keep_refusal(CURL* handle, std::string& line) {
    constexpr auto take = +[](char* bytes, std::size_t, std::size_t size, void* its) {
        const std::string_view said(bytes, size);
        const bool is_smtp = said.starts_with('4') || said.starts_with('5');
        if (is_smtp || said.find(" NO ") != said.npos) *static_cast<std::string*>(its) = said;
        return size;
    };
    return CURL_CALL(curl_easy_setopt)(handle, CURLOPT_HEADERFUNCTION, take) == CURLE_OK &&
           CURL_CALL(curl_easy_setopt)(handle, CURLOPT_HEADERDATA, &line) == CURLE_OK;
}

namespace {

status status_of(const std::string& line) {
    const auto has = [&](const char* code) { return line.find(code) != line.npos; };
    if (has("[LIMIT]")) return status::too_many_sessions;
    return has("[UNAVAILABLE]") || has("[INUSE]") || has("[SERVERBUG]") ? status::failure
                                                                        : status::logon_refused;
}

}  // namespace

status imap_connection::open(const profile& wanted, std::u16string_view password, std::uint32_t seconds,
                             std::unique_ptr<imap_connection>& made) {
    http::owner<CURL> handle = prepare(wanted.imap, "imap,imaps", wanted, password, seconds);
    std::string line;
    if (!handle || !keep_refusal(handle.get(), line) ||
        CURL_CALL(curl_easy_setopt)(handle.get(), CURLOPT_CONNECT_ONLY, 1L) != CURLE_OK)
        return status::failure;
    const CURLcode code = CURL_CALL(curl_easy_perform)(handle.get());
    if (code != CURLE_OK) return code == CURLE_LOGIN_DENIED ? status_of(line) : status::failure;
    std::unique_ptr<imap_connection> connection(new imap_connection(std::move(handle), seconds));
    if (!connection->select()) return status::failure;
    made = std::move(connection);
    return status::success;
}

imap_connection::~imap_connection() {
    if (!is_lost_) send("Q0 LOGOUT\r\n");
}

bool imap_connection::select() {
    for (const std::string& answer : ask("CAPABILITY").answers)
        can_expunge_one_ |= answer.find("UIDPLUS") != answer.npos;
    const reply selected = ask("SELECT INBOX");
    for (const std::string& answer : selected.answers)
        if (const auto values = code_values(answer, "UIDVALIDITY"); values && !values->empty())
            validity_ = values->front();
    return selected.is_ok && validity_;
}

imap_connection::reply imap_connection::ask(const std::string& command, const std::string* literal) {
    const std::string tag = "Q" + std::to_string(++commands_) + " ";
    reply made;
    asked_ = std::chrono::steady_clock::now();
    moved_ = 0;
    const std::string size = literal ? " {" + std::to_string(literal->size()) + "}" : "";
    if (!send(tag + command + size + "\r\n")) return made;
    while (auto answer = receive()) {
        if (answer->starts_with(tag)) {
            made.is_ok = answer->compare(tag.size(), 2, "OK") == 0;
            made.last = std::move(*answer);
            return made;
        }
        if (literal && answer->starts_with('+')) {
            if (!send(*literal + "\r\n")) return made;
            literal = nullptr;
        } else {
            constexpr std::size_t beside_bytes = 100;  // the memory that each answer takes
            moved_ += beside_bytes;
            made.answers.push_back(std::move(*answer));
        }
    }
    return made;
}

bool imap_connection::has_news() const { return wait(POLLIN, 0); }

// Returns false when the server has been silent for so long.
bool imap_connection::wait(short events, int milliseconds) const {
    curl_socket_t socket = CURL_SOCKET_BAD;
    CURL_CALL(curl_easy_getinfo)(handle_.get(), CURLINFO_ACTIVESOCKET, &socket);
    pollfd one{socket, events, 0};
    int ready;
    while ((ready = poll(&one, 1, milliseconds)) < 0 && errno == EINTR) {
    }
    return socket != CURL_SOCKET_BAD && ready > 0;
}

bool imap_connection::send(std::string_view bytes) {
    while (!bytes.empty() && !is_lost_) {
        std::size_t sent = 0;
        const CURLcode code = CURL_CALL(curl_easy_send)(handle_.get(), bytes.data(), bytes.size(), &sent);
        bytes.remove_prefix(sent);
        moved_ += sent;
        is_lost_ = is_too_much() || (code == CURLE_AGAIN ? !wait(POLLOUT, patience_) : code != CURLE_OK);
    }
    return !is_lost_;
}

// Stops a server that talks without end, or very slowly. A large message still gets over a slow line.
bool imap_connection::is_too_much() const {
    constexpr std::size_t most = 256 << 20, in_a_millisecond = 16;
    const auto time = std::chrono::steady_clock::now() - asked_;
    return moved_ > most ||
           time > std::chrono::milliseconds(std::int64_t{5} * patience_ + moved_ / in_a_millisecond);
}

std::optional<std::string> imap_connection::receive() {
    char room[16384];
    while (!is_lost_) {
        if (auto answer = reader_.next()) return answer;
        std::size_t count = 0;
        const CURLcode code = CURL_CALL(curl_easy_recv)(handle_.get(), room, sizeof room, &count);
        reader_.add({room, count});
        moved_ += count;
        is_lost_ = reader_.is_broken() || is_too_much() ||
                   (code == CURLE_AGAIN ? !wait(POLLIN, patience_) : code != CURLE_OK || !count);
    }
    return std::nullopt;
}

}  // namespace shr::mail
