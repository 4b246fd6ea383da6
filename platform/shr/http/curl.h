// libcurl, loaded at first use, and its URLs.
#pragma once

#include <curl/curl.h>

#include <memory>
#include <string>
#include <string_view>

#include "win/latelibrary.h"

namespace shr::http {

const win::late_library& curl();
#define CURL_CALL(name) LATE_FUNCTION(curl(), name)

// Whether libcurl has all functions that are called here.
bool has_curl();

template <typename T>
using owner = std::unique_ptr<T, void (*)(T*)>;
using url_owner = owner<CURLU>;

// Returns null when the text is no URL. Encodes blanks and letters beyond ASCII. A relative URL needs a base.
url_owner parse_url(std::u16string_view text, CURLU* base = nullptr);
std::string url_part(CURLU* url, CURLUPart part);

// Whether both lead to one server, so that what is meant for the first may go to the second. The https side
// of an http server is the same server, each on its usual port.
bool is_same_server(CURLU* first, CURLU* second);

}  // namespace shr::http
