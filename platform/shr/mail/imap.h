// A connection to the inbox of an IMAP server. libcurl connects, encrypts and logs on. The commands after
// that are our own, since those of libcurl can't read a message without marking it as read.
#pragma once

#include <algorithm>
#include <chrono>
#include <memory>
#include <string>
#include <vector>

#include "shr/http/curl.h"
#include "shr/mail.h"
#include "shr/mail/imapanswer.h"

namespace shr::mail {

using http::curl;  // for CURL_CALL

// Prepares a connection for IMAP or SMTP. Returns null when libcurl refuses a setting, such as encryption.
http::owner<CURL> prepare(std::u16string_view address, const char* schemes, const profile& wanted,
                          std::u16string_view password, std::uint32_t seconds);

// Stores the server's latest refusal in `line`, since libcurl has one code for many of them. The line must
// stay as long as libcurl runs with the handle.
[[nodiscard]] bool keep_refusal(CURL* handle, std::string& line);

class imap_connection {
  public:
    static status open(const profile& wanted, std::u16string_view password, std::uint32_t seconds,
                       std::unique_ptr<imap_connection>& made);
    ~imap_connection();
    imap_connection(const imap_connection&) = delete;
    imap_connection& operator=(const imap_connection&) = delete;

    struct reply {
        bool is_ok = false;
        std::string last;                  // "Q3 OK ..."
        std::vector<std::string> answers;  // the answers before `last`
    };
    // Sends a command, which ends with the literal, if any, and waits for its reply.
    reply ask(const std::string& command, const std::string* literal = nullptr);

    bool is_lost() const { return is_lost_; }
    // Whether the server has sent something unasked, such as the end of the connection.
    bool has_news() const;
    std::uint32_t validity() const { return validity_; }
    bool can_expunge_one() const { return can_expunge_one_; }

  private:
    imap_connection(http::owner<CURL> handle, std::uint32_t seconds)
        : handle_(std::move(handle)), patience_(static_cast<int>(std::min(seconds, 3600U) * 1000)) {}
    bool select();
    bool send(std::string_view bytes);
    std::optional<std::string> receive();
    bool wait(short events, int milliseconds) const;
    // Whether one command has moved too many bytes, or too slowly.
    bool is_too_much() const;

    http::owner<CURL> handle_;
    int patience_;  // in milliseconds
    answer_reader reader_;
    int commands_ = 0;
    std::chrono::steady_clock::time_point asked_;
    std::size_t moved_ = 0;  // bytes since asked_
    bool is_lost_ = false, can_expunge_one_ = false;
    std::uint32_t validity_ = 0;
};

}  // namespace shr::mail
