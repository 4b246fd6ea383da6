// What the HTTP client and the REST client of scripts have in common: requests over one connection, with the
// object's headers, token and time limit, and the last response.
#pragma once

#include <optional>
#include <string>

#include "objmgr/objects.h"
#include "shr/http.h"

namespace services {

// Nothing without an answer, and when it has 2 GB or more.
std::optional<std::string> body_of(const shr::http::response& answer);

struct web_client {
    shr::http::client http;
    std::u16string headers;  // of each request
    std::u16string token;    // likewise; empty for none
    std::uint64_t read = 0;  // bytes of the response's body, by ReadData

    struct posting {
        std::u16string url;
        shr::http::content body;
    };
    std::optional<posting> posted;  // while a script hands over its pieces

    std::optional<std::string> body() const { return body_of(http.response()); }
};

// The client of the object whose function runs; null for none.
web_client* own_client(COB_THIS* session);

// Sends what has method, URL and body. The type is that of a body to which the script has given none; a token
// takes the place of the object's. False without a whole answer; the response then tells why.
bool send(COB_THIS* session, web_client& by, shr::http::request wanted, std::u16string_view type = {},
          std::u16string_view token = {});
// The same for whoever has no object with headers.
bool send(COB_THIS* session, shr::http::client& by, const shr::http::request& wanted);

// Puts a token into the headers of a request, unless it is empty. False when it can't be sent.
bool set_token(std::u16string& headers, std::u16string_view token);
// Seconds as scripts give them.
std::uint32_t time_limit(std::int16_t seconds);
// Selectors choose nothing, but one beyond the last is a runtime error.
bool is_selector(COB_THIS* session, std::int16_t selector, std::int16_t last);

}  // namespace services
