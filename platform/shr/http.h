// Requests to web servers: headers, bodies of any size, and a client whose requests share a connection.
//
// libcurl does the protocol, HTTP/1.1, and is loaded by the first client. Certificates and host names are
// always checked, against the system's authorities or those in the file that SSL_CERT_FILE names; TLS 1.2 is
// the oldest version. Proxies are those of the environment.
//
// Redirections are followed: 303, and 301 and 302 after POST, go on as GET, all others and any HEAD with the
// same method and body. None leads from https to http, and what is meant for one server, such as a token,
// goes to no other.
//
// A compressed body that unpacks to hundreds of times its size is an attack, and soon ends with a failure.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "shr/textfile.h"

namespace shr::http {

// Headers are a text of lines "Name: value", each ended by CR LF. The case of letters in names doesn't count.

// Returns the value of the first header with the name, without white space around it. Takes any line end.
std::optional<std::u16string> find_header(std::u16string_view headers, std::u16string_view name);
// Sets a header in place of all others with the name, or beside them. Returns false and changes nothing when
// name or value can't be sent, for instance because they hold the end of a line.
bool set_header(std::u16string& headers, std::u16string_view name, std::u16string_view value, bool replaces);
// Returns the headers as this layer writes them. Takes any line end. Nothing when a line can't be sent.
std::optional<std::u16string> read_headers(std::u16string_view lines);

// Returns the text of a body, without a byte-order mark. Without `which` the first bytes tell the encoding: a
// mark, or the beginning of an XML text. Others are in UTF-8, or else in the charset of the headers.
std::u16string body_text(std::string_view bytes, std::optional<encoding> which = {},
                         std::u16string_view headers = {});

// The bytes of a body. More than 1 MB lies in a file without a name, not in memory.
class content {
  public:
    content() = default;
    // The bytes must outlive this object, and any that it is moved to.
    explicit content(std::string_view lent) : lent_(lent), size_(lent.size()) {}
    content(content&& other) noexcept { *this = std::move(other); }
    content& operator=(content&& other) noexcept;

    // Must not be called on lent bytes. Returns false and changes nothing when there is no room.
    [[nodiscard]] bool append(std::string_view bytes);
    std::uint64_t size() const { return size_; }
    // Returns the number of bytes, less than asked for only at the end, or when the file can't be read.
    std::size_t read(std::uint64_t from, std::span<char> bytes) const;

  private:
    std::string_view lent_;
    std::string memory_;
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> file_{nullptr, std::fclose};
    std::uint64_t size_ = 0;
};

// With the last two, the request doesn't ask for a compressed body, and lines that are no headers are not
// sent.
enum class protocol : std::uint8_t { http, http_or_ftp, unsecured_http_1_0 };

struct request {
    std::u16string_view method;  // empty: GET, or POST with a body
    std::u16string_view url;     // blanks and letters beyond ASCII are encoded
    std::u16string_view headers = {};
    const content* body = nullptr;
    std::uint32_t time_limit = 0;  // seconds without progress; 0: 60 to connect, then 300
    std::int32_t port = 0;         // 0: that of the URL
    http::protocol protocol = protocol::http;
    bool is_for_one_server = false;          // no redirection to others, as with a password in the body
    std::uint64_t longest_body = INT32_MAX;  // of the response; scripts can't hold more
};

enum class outcome : std::uint8_t {
    answered,     // whatever the status is
    unavailable,  // libcurl is missing or refuses a setting
    refused,      // method, headers or port can't be sent
    bad_url,
    wrong_protocol,  // the URL's protocol is not allowed
    unanswered,      // the server never began to answer
    broken           // the response is incomplete, or redirects to where no request may go
};

struct response {
    std::int32_t status = 0;     // 0 without an answer
    std::u16string status_text;  // or the reason why there is no answer
    std::u16string headers;
    content body;            // unpacked, if the server has compressed it
    bool is_packed = false;  // still compressed, as the request's own headers have asked
};

// Sends requests, for one thread at a time.
class client {
  public:
    client();
    ~client();
    client(client&&) noexcept;
    client& operator=(client&&) noexcept;

    // Waits for the whole response, which replaces the last one.
    outcome send(const request& wanted);
    const http::response& response() const { return response_; }
    // For a caller that can't use the response: replaces its status text by the reason.
    void refuse_response(std::u16string_view reason) { response_.status_text = reason; }
    // Whether the body can be read as text. If it is still compressed, the status text then says so.
    bool has_text();

  private:
    class connection;

    std::unique_ptr<connection> connection_;
    http::response response_;
};

}  // namespace shr::http
