#include "shr/http/curl.h"

#include <strings.h>

#include "win/utf8.h"

namespace shr::http {

const win::late_library& curl() {
    static const win::late_library it("libcurl.so.4");
    return it;
}

// The URL functions came late; a library that has their last one has all that we call.
bool has_curl() {
    static const bool has_all = curl() && CURL_CALL(curl_url_strerror) &&
                                CURL_CALL(curl_global_init)(CURL_GLOBAL_DEFAULT) == CURLE_OK;
    return has_all;
}

url_owner parse_url(std::u16string_view text, CURLU* base) {
    url_owner url(base ? CURL_CALL(curl_url_dup)(base) : CURL_CALL(curl_url)(), CURL_CALL(curl_url_cleanup));
    constexpr unsigned flags = CURLU_NON_SUPPORT_SCHEME | CURLU_ALLOW_SPACE | CURLU_URLENCODE;
    if (url &&
        CURL_CALL(curl_url_set)(url.get(), CURLUPART_URL, win::to_utf8(text).c_str(), flags) != CURLUE_OK)
        url.reset();
    return url;
}

std::string url_part(CURLU* url, CURLUPart part) {
    char* found = nullptr;
    CURL_CALL(curl_url_get)(url, part, &found, CURLU_DEFAULT_PORT);
    const owner<void> text(found, CURL_CALL(curl_free));
    return found ? found : "";
}

bool is_same_server(CURLU* first, CURLU* second) {
    if (strcasecmp(url_part(first, CURLUPART_HOST).c_str(), url_part(second, CURLUPART_HOST).c_str()))
        return false;
    auto way = [](CURLU* url) { return url_part(url, CURLUPART_SCHEME) + url_part(url, CURLUPART_PORT); };
    return way(first) == way(second) || (way(first) == "http80" && way(second) == "https443");
}

}  // namespace shr::http
