// One request to one server, and its response. A client makes a new transfer for each redirection.
#pragma once

#include <chrono>

#include "shr/archive/gunzip.h"
#include "shr/http.h"
#include "shr/http/curl.h"

namespace shr::http {

// The request as it goes to this server.
struct leg {
    url_owner url;
    std::string method;
    std::u16string headers;
    const content* body;  // null without a body
};

class transfer {
  public:
    transfer(CURL* handle, const request& wanted, const leg& now, response& answer);

    outcome run();

  private:
    using clock = std::chrono::steady_clock;

    template <typename T>
    void set(CURLoption option, T value);
    void set_limits();
    void set_method();
    void set_headers();
    // Adds unpacked bytes to the body of the response.
    bool take(std::string_view bytes);
    void count_progress(std::int64_t bytes);
    // How many bytes of the body have come, before unpacking.
    std::uint64_t received() const;

    // Callbacks of libcurl; `self` is this object.
    static std::size_t send(char* room, std::size_t, std::size_t size, void* self);
    static int send_from(void* self, curl_off_t place, int);
    static std::size_t receive_header(char* bytes, std::size_t, std::size_t count, void* self);
    static std::size_t receive(char* bytes, std::size_t, std::size_t count, void* self);
    static int connected(void* self, char*, char*, int, int);
    static int watch(void* self, curl_off_t, curl_off_t received, curl_off_t, curl_off_t sent);

    CURL* handle_;
    const request& wanted_;
    const leg& leg_;
    response& answer_;
    owner<curl_slist> headers_;
    std::optional<gunzip> packed_;
    std::uint64_t sent_ = 0;
    std::size_t size_of_headers_ = 0;
    curl_off_t moved_ = 0;  // bytes of bodies, sent and received
    clock::time_point last_sign_ = clock::now(), last_progress_ = last_sign_;
    char reason_[CURL_ERROR_SIZE] = "";
    bool is_ready_ = true, has_begun_ = false, is_repeated_ = false, is_bomb_ = false;
};

}  // namespace shr::http
