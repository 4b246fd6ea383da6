#include "shr/internet.h"

#include <curl/curl.h>
#include <strings.h>

#include <cstdlib>
#include <memory>

#include "shr/latelibrary.h"
#include "win/utf8.h"

namespace shr {

namespace {

const late_library& curl() {
    static const late_library it("libcurl.so.4");
    return it;
}
#define CURL_CALL(name) LATE_FUNCTION(curl(), name)

// The URL functions came late; a library that has their last one has all that we call.
bool is_available() {
    static const bool available = curl() && CURL_CALL(curl_url_strerror) &&
                                  CURL_CALL(curl_global_init)(CURL_GLOBAL_DEFAULT) == CURLE_OK;
    return available;
}

template <typename T>
using owner = std::unique_ptr<T, void (*)(T*)>;

// Null when the text is no URL. Blanks and letters beyond ASCII are encoded.
owner<CURLU> parse(std::u16string_view text) {
    owner<CURLU> url(CURL_CALL(curl_url)(), CURL_CALL(curl_url_cleanup));
    constexpr unsigned flags = CURLU_NON_SUPPORT_SCHEME | CURLU_ALLOW_SPACE | CURLU_URLENCODE;
    if (url &&
        CURL_CALL(curl_url_set)(url.get(), CURLUPART_URL, win::to_utf8(text).c_str(), flags) != CURLUE_OK)
        url.reset();
    return url;
}

bool is_http(CURLU* url) {
    char* scheme = nullptr;
    CURL_CALL(curl_url_get)(url, CURLUPART_SCHEME, &scheme, 0);
    bool is_it = scheme && strcasecmp(scheme, "http") == 0;
    CURL_CALL(curl_free)(scheme);
    return is_it;
}

// A header without a value keeps libcurl from sending its own.
owner<curl_slist> header_list(std::string_view lines) {
    owner<curl_slist> list(nullptr, CURL_CALL(curl_slist_free_all));
    bool has_type = false, has_accept = false;
    auto add = [&list](const char* line) {
        curl_slist* first = CURL_CALL(curl_slist_append)(list.get(), line);
        if (!list) list.reset(first);
    };
    while (!lines.empty()) {
        std::string line(lines.substr(0, lines.find_first_of("\r\n")));
        lines.remove_prefix(std::min(line.size() + 1, lines.size()));
        has_type |= strncasecmp(line.c_str(), "Content-Type:", 13) == 0;
        has_accept |= strncasecmp(line.c_str(), "Accept:", 7) == 0;
        if (!line.empty()) add(line.c_str());
    }
    if (!has_type) add("Content-Type:");
    if (!has_accept) add("Accept: image/gif, image/x-xbitmap, image/jpeg, image/pjpeg, */*");
    return list;
}

// An option that is not taken fails the transfer, so that none runs with less care than was asked.
class transfer {
  public:
    explicit transfer(CURLU* url) : handle_(CURL_CALL(curl_easy_init)(), CURL_CALL(curl_easy_cleanup)) {
        constexpr long seconds_to_connect = 60, seconds_of_silence = 300, redirections = 20;
        set(CURLOPT_CURLU, url);
        set(CURLOPT_USERAGENT, "Orvant");
        set(CURLOPT_PROTOCOLS_STR, "http,https,ftp");
        set(CURLOPT_FOLLOWLOCATION, 1L);
        set(CURLOPT_MAXREDIRS, redirections);
        set(CURLOPT_SSL_VERIFYPEER, 1L);
        set(CURLOPT_SSL_VERIFYHOST, 2L);
        if (const char* authorities = std::getenv("SSL_CERT_FILE")) set(CURLOPT_CAINFO, authorities);
        set(CURLOPT_NOSIGNAL, 1L);
        set(CURLOPT_CONNECTTIMEOUT, seconds_to_connect);
        set(CURLOPT_LOW_SPEED_LIMIT, 1L);
        set(CURLOPT_LOW_SPEED_TIME, seconds_of_silence);
        set(CURLOPT_WRITEFUNCTION, &receive);
    }

    template <typename T>
    void set(CURLoption option, T value) {
        is_ready_ =
            is_ready_ && handle_ && CURL_CALL(curl_easy_setopt)(handle_.get(), option, value) == CURLE_OK;
    }

    // `unanswered` is the failure when the server never began to answer.
    internet_response run(internet_failure unanswered) {
        internet_response response;
        set(CURLOPT_WRITEDATA, &response.body);
        if (!is_ready_) return {internet_no_session};
        if (CURL_CALL(curl_easy_perform)(handle_.get()) == CURLE_OK) return response;
        long status = 0;
        CURL_CALL(curl_easy_getinfo)(handle_.get(), CURLINFO_RESPONSE_CODE, &status);
        return {status ? internet_failed : unanswered};
    }

  private:
    // Taking less than was given ends the transfer.
    static std::size_t receive(char* bytes, std::size_t, std::size_t count, void* context) try {
        auto& body = *static_cast<std::string*>(context);
        if (body.size() + count > INT32_MAX) return 0;
        body.append(bytes, count);
        return count;
    } catch (const std::bad_alloc&) {
        return 0;
    }

    owner<CURL> handle_;
    bool is_ready_ = true;
};

}  // namespace

internet_response get_url(std::u16string_view text) {
    if (!is_available()) return {internet_failed};
    owner<CURLU> url = parse(text);
    if (!url) return {internet_bad_url};
    return transfer(url.get()).run(internet_failed);
}

internet_response post_url(std::u16string_view text, std::int32_t port, std::u16string_view headers,
                           std::span<const std::byte> data) {
    if (!is_available()) return {internet_failed};
    owner<CURLU> url = parse(text);
    if (!url) return {internet_bad_url};
    if (!is_http(url.get())) return {internet_not_http};
    if (port &&
        CURL_CALL(curl_url_set)(url.get(), CURLUPART_PORT, std::to_string(port).c_str(), 0) != CURLUE_OK)
        return {internet_not_posted};
    owner<curl_slist> lines = header_list(win::to_utf8(headers));
    transfer post(url.get());
    post.set(CURLOPT_HTTP_VERSION, long{CURL_HTTP_VERSION_1_0});
    post.set(CURLOPT_HTTPHEADER, lines.get());
    post.set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(data.size()));
    // Without an address the data would be read from the standard input.
    post.set(CURLOPT_POSTFIELDS, data.empty() ? "" : reinterpret_cast<const char*>(data.data()));
    return post.run(internet_not_posted);
}

}  // namespace shr
