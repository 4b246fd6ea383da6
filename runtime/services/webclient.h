// Shared by the HTTP client and the REST client of scripts: requests over one connection, with the object's
// headers, token and time limit, and the last response.
#pragma once

#include <optional>
#include <string>

#include "objmgr/objects.h"
#include "shr/http.h"

namespace services {

// Returns nothing without an answer, or when that has 2 GB or more.
std::optional<std::string> body_of(const shr::http::response& answer);

struct web_client {
    shr::http::client http;
    std::u16string headers;  // sent with each request
    std::u16string token;    // sent with each request, unless it is empty
    std::uint64_t read = 0;  // bytes of the response's body that ReadData has given

    struct posting {
        std::u16string url;
        shr::http::content body;
    };
    std::optional<posting> posted;  // set while a script passes the pieces of a body

    std::optional<std::string> body() const { return body_of(http.response()); }
};

// Returns the client of the object whose function runs; null when it has none.
web_client* own_client(COB_THIS* session);

// Sends a request with this method, URL and body. `type` is used when the headers have no Content-Type;
// `token` replaces the object's. Returns false without a complete answer; the response then tells why.
bool send(COB_THIS* session, web_client& by, shr::http::request wanted, std::u16string_view type = {},
          std::u16string_view token = {});
// Sends a complete request, for callers without such an object.
bool send(COB_THIS* session, shr::http::client& by, const shr::http::request& wanted);

// Puts a token into the headers of a request, unless it is empty. Returns false when it can't be sent.
bool set_token(std::u16string& headers, std::u16string_view token);
// Converts seconds from a script, where 0 and less mean the usual limits.
std::uint32_t time_limit(std::int16_t seconds);
// Checks the field `selector` of a client or request. It has no effect, but a number outside of 0 to `last`
// is a runtime error.
bool is_selector(COB_THIS* session, std::int16_t selector, std::int16_t last);
// Does so for the object whose function runs.
bool has_selector(COB_THIS* session);

}  // namespace services
