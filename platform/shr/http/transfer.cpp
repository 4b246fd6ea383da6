#include "shr/http/transfer.h"

#include <algorithm>
#include <cstdlib>
#include <new>

#include "shr/http/headers.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace shr::http {

namespace {

constexpr std::uint32_t seconds_to_connect = 60, seconds_of_silence = 300;
// A server that works for long may send a few bytes now and then. But each byte counts only as a short time
// of progress, so a server that sends nothing else is given up after so many time limits.
constexpr int longest_trickle = 10;
constexpr std::chrono::milliseconds worth_of_a_byte(10);

// Texts shrink to a tenth, rarely to a fiftieth. Only an attack grows more. Small bodies do no harm.
constexpr std::uint64_t most_growth = 200, always_taken = 16 << 20;

// Returns how the body is compressed; empty when it is not.
std::u16string packing_in(std::u16string_view headers) {
    const std::u16string packing = find_header(headers, u"Content-Encoding").value_or(u"");
    return same_name(packing, u"identity") ? u"" : packing;
}

bool is_gzip(std::u16string_view headers) {
    const std::u16string packing = packing_in(headers);
    return same_name(packing, u"gzip") || same_name(packing, u"x-gzip");
}

transfer& as_transfer(void* self) { return *static_cast<transfer*>(self); }

}  // namespace

// Fails the whole transfer when libcurl refuses an option, so that none runs with less care than was asked.
template <typename T>
void transfer::set(CURLoption option, T value) {
    static const auto set_option = CURL_CALL(curl_easy_setopt);
    is_ready_ = is_ready_ && set_option(handle_, option, value) == CURLE_OK;
}

transfer::transfer(CURL* handle, const request& wanted, const leg& now, response& answer)
    : handle_(handle),
      wanted_(wanted),
      leg_(now),
      answer_(answer),
      headers_(nullptr, CURL_CALL(curl_slist_free_all)) {
    CURL_CALL(curl_easy_reset)(handle);  // open connections stay
    set(CURLOPT_CURLU, leg_.url.get());
    set(CURLOPT_PROTOCOLS_STR, "http,https,ftp");
    const bool is_old = wanted.protocol == protocol::unsecured_http_1_0;
    set(CURLOPT_HTTP_VERSION, long{is_old ? CURL_HTTP_VERSION_1_0 : CURL_HTTP_VERSION_1_1});
    if (wanted.protocol == protocol::http) {
        set(CURLOPT_ACCEPT_ENCODING, "gzip");
        set(CURLOPT_HTTP_CONTENT_DECODING, 0L);  // libcurl's unpacking overlooks a missing end
    }
    set(CURLOPT_SSL_VERIFYPEER, 1L);
    set(CURLOPT_SSL_VERIFYHOST, 2L);
    set(CURLOPT_SSLVERSION, long{CURL_SSLVERSION_TLSv1_2});
    if (const char* authorities = std::getenv("SSL_CERT_FILE")) set(CURLOPT_CAINFO, authorities);
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_ERRORBUFFER, &reason_[0]);
    set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);  // leaves out a proxy's headers
    set(CURLOPT_HEADERFUNCTION, &receive_header);
    set(CURLOPT_HEADERDATA, this);
    set(CURLOPT_WRITEFUNCTION, &receive);
    set(CURLOPT_WRITEDATA, this);
    set_limits();
    set_method();
    set_headers();
}

void transfer::set_limits() {
    set(CURLOPT_CONNECTTIMEOUT, long{wanted_.time_limit ? wanted_.time_limit : seconds_to_connect});
    set(CURLOPT_PREREQFUNCTION, &connected);
    set(CURLOPT_PREREQDATA, this);
    set(CURLOPT_NOPROGRESS, 0L);
    set(CURLOPT_XFERINFOFUNCTION, &watch);
    set(CURLOPT_XFERINFODATA, this);
}

void transfer::set_method() {
    if (leg_.method == "HEAD") return set(CURLOPT_NOBODY, 1L);
    if (leg_.body) {
        set(CURLOPT_POST, 1L);
        set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(leg_.body->size()));
        set(CURLOPT_READFUNCTION, &send);
        set(CURLOPT_READDATA, this);
        set(CURLOPT_SEEKFUNCTION, &send_from);
        set(CURLOPT_SEEKDATA, this);
    }
    if (leg_.method != (leg_.body ? "POST" : "GET")) set(CURLOPT_CUSTOMREQUEST, leg_.method.c_str());
}

// A header with a colon and no value keeps libcurl from sending its own; one with a semicolon is sent empty.
void transfer::set_headers() {
    auto add = [this](const std::string& line) {
        curl_slist* first = CURL_CALL(curl_slist_append)(headers_.get(), line.c_str());
        is_ready_ = is_ready_ && first;
        if (!headers_) headers_.reset(first);
    };
    bool has_type = false;
    std::u16string_view rest = leg_.headers;
    while (auto line = next_header(rest)) {
        has_type |= line->has_name(u"Content-Type");
        const std::string name = win::to_utf8(line->name);
        add(line->value.empty() ? name + ";" : name + ": " + win::to_utf8(line->value));
    }
    if (!has_type) add("Content-Type:");
    add("Expect:");  // many servers ignore it, which costs a second
    set(CURLOPT_USERAGENT, "Orvant");
    set(CURLOPT_HTTPHEADER, headers_.get());
}

outcome transfer::run() {
    if (!is_ready_) return outcome::unavailable;
    const CURLcode code = CURL_CALL(curl_easy_perform)(handle_);
    long status = 0;
    CURL_CALL(curl_easy_getinfo)(handle_, CURLINFO_RESPONSE_CODE, &status);
    answer_.status = static_cast<std::int32_t>(status);
    const bool is_cut = packed_ && (packed_->is_damaged() || (code == CURLE_OK && !packed_->is_whole()));
    if (code == CURLE_OK && !is_cut) {
        // Content-Encoding may name a charset, such as UTF-8, so it counts only if packing was asked for.
        answer_.is_packed = !packed_ && answer_.body.size() && !packing_in(answer_.headers).empty() &&
                            find_header(leg_.headers, u"Accept-Encoding");
        return outcome::answered;
    }
    answer_ = {};
    answer_.status_text = win::from_utf8(*reason_ ? reason_ : CURL_CALL(curl_easy_strerror)(code));
    if (code == CURLE_ABORTED_BY_CALLBACK) answer_.status_text = u"The server has been silent for too long";
    if (is_repeated_) answer_.status_text = u"The server has closed the connection without an answer";
    if (is_cut) answer_.status_text = u"The answer is damaged, or ends too soon";
    if (is_bomb_) answer_.status_text = u"The answer unpacks to far more than it should";
    return status ? outcome::broken : outcome::unanswered;
}

std::size_t transfer::send(char* room, std::size_t, std::size_t size, void* self) {
    transfer& it = as_transfer(self);
    const std::size_t count = it.leg_.body->read(it.sent_, {room, size});
    it.sent_ += count;
    return count;
}

// Makes libcurl send the body again, when the server has closed a connection that was kept.
int transfer::send_from(void* self, curl_off_t place, int) {
    as_transfer(self).sent_ = static_cast<std::uint64_t>(place);
    return CURL_SEEKFUNC_OK;
}

// Other answers may come before the final one, such as "100 Continue". Their headers are dropped.
std::size_t transfer::receive_header(char* bytes, std::size_t, std::size_t count, void* self) try {
    constexpr std::size_t most = 1 << 20;  // libcurl does not limit headers behind the body
    transfer& it = as_transfer(self);
    it.count_progress(static_cast<std::int64_t>(count));
    if ((it.size_of_headers_ += count) > most) return 0;
    const std::string_view line(bytes, count);
    const std::u16string text = win::from_utf8(line.substr(0, line.find_first_of("\r\n")));
    std::u16string_view rest = text;
    if (text.starts_with(u"HTTP/")) {
        it.answer_.headers.clear();
        const std::size_t status = text.find(u' ');
        const std::size_t reason = status == text.npos ? status : text.find(u' ', status + 1);
        it.answer_.status_text = reason == text.npos ? u"" : text.substr(reason + 1);
    } else if (auto header = next_header(rest); header && header->is_valid())
        header->add_to(it.answer_.headers);
    return count;
} catch (const std::bad_alloc&) {
    return 0;
}

// Returning less than `count` ends the transfer.
std::size_t transfer::receive(char* bytes, std::size_t, std::size_t count, void* self) try {
    transfer& it = as_transfer(self);
    if (it.answer_.body.size() == 0 && !it.packed_ && is_gzip(it.answer_.headers)) it.packed_.emplace();
    if (!it.packed_) return it.take({bytes, count}) ? count : 0;
    it.packed_->give({bytes, count});
    for (std::string_view next; !(next = it.packed_->next()).empty();)
        if (!it.take(next)) return 0;
    return it.packed_->is_damaged() ? 0 : count;
} catch (const std::bad_alloc&) {
    return 0;
}

bool transfer::take(std::string_view bytes) {
    content& body = answer_.body;
    is_bomb_ = body.size() > always_taken && body.size() / most_growth > received();
    return !is_bomb_ && bytes.size() <= wanted_.longest_body - body.size() && body.append(bytes);
}

std::uint64_t transfer::received() const {
    curl_off_t count = 0;
    CURL_CALL(curl_easy_getinfo)(handle_, CURLINFO_SIZE_DOWNLOAD_T, &count);
    return static_cast<std::uint64_t>(count);
}

// When a kept connection ends without an answer, libcurl sends the request again. The server may already have
// done what was asked for, so only methods that do no harm twice may go on.
int transfer::connected(void* self, char*, char*, int, int) {
    transfer& it = as_transfer(self);
    it.last_sign_ = it.last_progress_ = clock::now();
    constexpr std::string_view harmless[] = {"GET", "HEAD", "OPTIONS", "TRACE", "PUT", "DELETE"};
    it.is_repeated_ = std::exchange(it.has_begun_, true) && !std::ranges::count(harmless, it.leg_.method);
    return it.is_repeated_ ? CURL_PREREQFUNC_ABORT : CURL_PREREQFUNC_OK;
}

void transfer::count_progress(std::int64_t bytes) {
    const clock::time_point now = clock::now();
    if (bytes) last_sign_ = now;
    last_progress_ = std::min(now, last_progress_ + bytes * worth_of_a_byte);
}

// libcurl calls this at least once a second. Any result but 0 ends the transfer.
int transfer::watch(void* self, curl_off_t, curl_off_t received, curl_off_t, curl_off_t sent) {
    transfer& it = as_transfer(self);
    const curl_off_t before = std::exchange(it.moved_, received + sent);
    it.count_progress(std::max<curl_off_t>(it.moved_ - before, 0));
    const std::chrono::seconds limit(it.wanted_.time_limit ? it.wanted_.time_limit : seconds_of_silence);
    const clock::time_point now = clock::now();
    return now - it.last_sign_ >= limit || now - it.last_progress_ >= longest_trickle * limit;
}

}  // namespace shr::http
