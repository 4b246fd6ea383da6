// Fetching and posting by URL for scripts: one request of http.h, with the numbers that scripts see.
//
// A call waits for the whole response and follows redirections. A response with an error status is a success,
// too; one that breaks off is a failure.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace shr {

enum internet_failure : std::int16_t {
    internet_ok = 0,
    internet_failed = -1,
    internet_bad_url = -2,
    internet_no_session = -4,
    internet_not_http = -5,
    internet_not_posted = -6
};

struct internet_response {
    internet_failure failure = internet_ok;
    std::string body = {};  // shorter than 2 GB
};

// Fetches a URL over HTTP, HTTPS or FTP.
internet_response get_url(std::u16string_view url);
// Posts data over HTTP. The headers are lines. A port other than 0 replaces that of the URL.
internet_response post_url(std::u16string_view url, std::int32_t port, std::u16string_view headers,
                           std::span<const std::byte> data);

}  // namespace shr
