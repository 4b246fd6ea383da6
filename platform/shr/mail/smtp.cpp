#include "shr/mail/smtp.h"

#include <sys/socket.h>

#include <cstdio>
#include <cstring>

#include "shr/mail/imap.h"
#include "shr/mail/message.h"

namespace shr::mail {

namespace {

// A server that has the whole message may look through it, or pass it on, before it answers. Giving up then
// would send it twice, so the server gets ten times as long.
struct unsent {
    std::string_view rest;
    CURL* handle;
    std::uint32_t seconds;

    std::size_t give(char* room, std::size_t size) {
        const std::size_t count = rest.copy(room, size);
        rest.remove_prefix(count);
        if (count) return count;
        const bool is_patient =
            CURL_CALL(curl_easy_setopt)(handle, CURLOPT_SERVER_RESPONSE_TIMEOUT, 10L * seconds) == CURLE_OK &&
            CURL_CALL(curl_easy_setopt)(handle, CURLOPT_LOW_SPEED_TIME, 0L) == CURLE_OK;
        return is_patient ? 0 : CURL_READFUNC_ABORT;
    }
};

// Codes from 400 to 499 are refusals for now, so nothing is wrong with password or recipient.
status status_of(CURLcode code, const char* reason, const std::string& line) {
    if (code == CURLE_OK) return status::success;
    const bool is_for_good = line.starts_with('5');
    if (code == CURLE_LOGIN_DENIED) return is_for_good ? status::logon_refused : status::failure;
    if (!std::strstr(reason, "RCPT failed")) return status::failure;
    if (line.find(".5.3 ") != line.npos) return status::too_many_recipients;
    const bool is_full = line.starts_with("552");  // the recipient's mailbox
    return is_for_good && !is_full ? status::unknown_recipient : status::failure;
}

// At the end libcurl sends QUIT, also to a server that has been silent for too long, and waits as long again.
int hurry(CURL* handle, curl_infotype kind, char* bytes, std::size_t size, void*) {
    if (kind == CURLINFO_HEADER_OUT && std::string_view(bytes, size).starts_with("QUIT"))
        CURL_CALL(curl_easy_setopt)(handle, CURLOPT_SERVER_RESPONSE_TIMEOUT, 1L);
    return 0;
}
void hear_no_more(CURL* handle) {
    curl_socket_t socket = CURL_SOCKET_BAD;
    CURL_CALL(curl_easy_getinfo)(handle, CURLINFO_ACTIVESOCKET, &socket);
    if (socket != CURL_SOCKET_BAD) shutdown(socket, SHUT_RD);
}

}  // namespace

status send_message(const profile& from, std::u16string_view password, std::uint32_t seconds,
                    const std::vector<std::string>& addresses, const std::string& bytes) {
    const std::string sender = address_of({recipient_class::originator, {}, from.address});
    const http::owner<CURL> handle = prepare(from.smtp, "smtp,smtps", from, password, seconds);
    if (!handle || sender.empty()) return status::failure;
    http::owner<curl_slist> list(nullptr, CURL_CALL(curl_slist_free_all));
    for (const std::string& each : addresses) {
        curl_slist* longer = CURL_CALL(curl_slist_append)(list.get(), ("<" + each + ">").c_str());
        if (!longer) return status::failure;
        if (!list) list.reset(longer);
    }
    char reason[CURL_ERROR_SIZE] = "";
    std::string line;
    unsent letter{bytes, handle.get(), seconds};
    bool is_ready = keep_refusal(handle.get(), line);
    const auto set = [&](CURLoption option, auto value) {
        is_ready = is_ready && CURL_CALL(curl_easy_setopt)(handle.get(), option, value) == CURLE_OK;
    };
    set(CURLOPT_ERRORBUFFER, &reason[0]);
    set(CURLOPT_VERBOSE, 1L);  // so that libcurl calls `hurry`
    set(CURLOPT_DEBUGFUNCTION, hurry);
    set(CURLOPT_MAIL_FROM, ("<" + sender + ">").c_str());
    set(CURLOPT_MAIL_RCPT, list.get());
    set(CURLOPT_UPLOAD, 1L);
    set(
        CURLOPT_READFUNCTION, +[](char* room, std::size_t, std::size_t size, void* its) {
            return static_cast<unsent*>(its)->give(room, size);
        });
    set(CURLOPT_READDATA, &letter);
    set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    set(CURLOPT_LOW_SPEED_TIME, long{seconds});
    if (!is_ready) return status::failure;
    const CURLcode code = CURL_CALL(curl_easy_perform)(handle.get());
    hear_no_more(handle.get());
    // Scripts only get a number, so the reason is written here.
    if (code != CURLE_OK)
        std::fprintf(stderr, "A letter was not sent: %s\n",
                     line.empty() ? reason : line.substr(0, line.find('\r')).c_str());
    return status_of(code, reason, line);
}

}  // namespace shr::mail
