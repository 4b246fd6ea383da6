// Redirections are followed here: libcurl would send an emptied body on with PUT, and keys to other servers.
#include <algorithm>
#include <array>

#include "shr/http/headers.h"
#include "shr/http/transfer.h"
#include "win/utf8.h"

namespace shr::http {

namespace {

constexpr int most_redirections = 20;

bool is_allowed(protocol which, CURLU* url) {
    const std::string scheme = url_part(url, CURLUPART_SCHEME);
    if (scheme == "http") return true;
    if (which == protocol::unsecured_http_1_0) return false;
    return scheme == "https" || (which == protocol::http_or_ftp && scheme == "ftp");
}

template <typename T>
std::u16string only(std::u16string_view headers, T is_kept) {
    std::u16string kept;
    while (auto line = next_header(headers))
        if (is_kept(*line)) line->add_to(kept);
    return kept;
}

// Whether the caller may set this header. The length of the body is known here, and a wrong one would make
// the server wait, or take the rest of the body for another request.
bool is_callers(const header& line) {
    return line.is_valid() && !line.has_name(u"Content-Length") && !line.has_name(u"Transfer-Encoding") &&
           !line.has_name(u"Expect");
}

bool is_for_every_server(const header& line) {
    return line.name_begins_with(u"Accept") || line.name_begins_with(u"Content-") ||
           line.has_name(u"User-Agent");
}

std::string method_of(const request& wanted) {
    if (wanted.method.empty()) return wanted.body ? "POST" : "GET";
    std::string method = win::to_utf8(wanted.method);
    for (char& letter : method)
        if (letter >= 'a' && letter <= 'z') letter -= 'a' - 'A';
    return method;
}

outcome prepare(const request& wanted, leg& first) {
    static const content nothing;
    if (!wanted.method.empty() && !is_token(wanted.method)) return outcome::refused;
    if (wanted.protocol == protocol::http && !read_headers(wanted.headers)) return outcome::refused;
    first.headers = only(wanted.headers, is_callers);
    first.url = parse_url(wanted.url);
    if (!first.url) return outcome::bad_url;
    if (!is_allowed(wanted.protocol, first.url.get())) return outcome::wrong_protocol;
    const std::string port = std::to_string(wanted.port);
    if (wanted.port && CURL_CALL(curl_url_set)(first.url.get(), CURLUPART_PORT, port.c_str(), 0) != CURLUE_OK)
        return outcome::refused;
    first.method = method_of(wanted);
    // These methods send a length of 0 when they have no body.
    const bool has_body = first.method == "POST" || first.method == "PUT" || first.method == "PATCH";
    first.body = wanted.body || !has_body ? wanted.body : &nothing;
    return outcome::answered;
}

bool is_redirection(std::int32_t status) {
    return std::ranges::count(std::array{301, 302, 303, 307, 308}, status) != 0;
}

// Changes the request for a redirection. Returns an empty text, or why no request may go there.
std::u16string_view redirect(const request& wanted, std::int32_t status, std::u16string_view location,
                             leg& now) {
    constexpr std::u16string_view refused = u"The server redirects to where no request may go";
    url_owner next = parse_url(location, now.url.get());
    if (!next || !is_allowed(wanted.protocol, next.get())) return refused;
    if (url_part(now.url.get(), CURLUPART_SCHEME) == "https" &&
        url_part(next.get(), CURLUPART_SCHEME) != "https")
        return refused;
    const bool is_same = is_same_server(now.url.get(), next.get());
    if (!is_same && wanted.is_for_one_server)
        return u"The server redirects to another one, which must not get what was sent";
    if (now.method != "HEAD" && (status == 303 || (status <= 302 && now.method == "POST"))) {
        now.method = "GET";
        now.body = nullptr;
        now.headers =
            only(now.headers, [](const header& line) { return !line.name_begins_with(u"Content-"); });
    }
    if (!is_same) now.headers = only(now.headers, is_for_every_server);
    now.url = std::move(next);
    return {};
}

}  // namespace

class client::connection {
  public:
    outcome send(const request& wanted, http::response& answer) {
        leg now{{nullptr, nullptr}, {}, {}, nullptr};
        if (const outcome prepared = prepare(wanted, now); prepared != outcome::answered) return prepared;
        for (int left = most_redirections;; --left) {
            answer = {};
            const outcome ended = transfer(handle_.get(), wanted, now, answer).run();
            if (ended != outcome::answered || !is_redirection(answer.status)) return ended;
            const auto location = find_header(answer.headers, u"Location");
            if (!location) return ended;
            const std::u16string_view refusal =
                left ? redirect(wanted, answer.status, *location, now) : u"The server redirects too often";
            if (refusal.empty()) continue;
            answer = {};
            answer.status_text = refusal;
            return outcome::broken;
        }
    }

    explicit operator bool() const { return handle_ != nullptr; }

  private:
    owner<CURL> handle_{CURL_CALL(curl_easy_init)(), CURL_CALL(curl_easy_cleanup)};
};

client::client() = default;
client::~client() = default;
client::client(client&&) noexcept = default;
client& client::operator=(client&&) noexcept = default;

bool client::has_text() {
    if (response_.is_packed)
        refuse_response(
            u"The answer is packed as the request's own headers have asked, and can't be read as text");
    return !response_.is_packed;
}

outcome client::send(const request& wanted) {
    response_ = {};
    if (!connection_ && has_curl()) connection_ = std::make_unique<connection>();
    const outcome ended =
        connection_ && *connection_ ? connection_->send(wanted, response_) : outcome::unavailable;
    if (ended != outcome::answered && response_.status_text.empty())
        response_.status_text = ended == outcome::unavailable ? u"libcurl can't be used"
                                : ended == outcome::refused   ? u"The method or a header can't be sent"
                                                              : u"The address can't be used";
    return ended;
}

}  // namespace shr::http
