// What the objects for coding and encryption share: their arguments, which are blobs or texts, and their
// runtime errors.
#pragma once

#include <cstring>

#include "shr/crypt.h"
#include "sysfunc/arguments.h"

namespace services {

// A key or password, which is wiped from memory at the end.
struct secret_text {
    secret_text() = default;
    explicit secret_text(std::string it) : text(std::move(it)) {}
    ~secret_text() { explicit_bzero(text.data(), text.size()); }
    secret_text(const secret_text&) = delete;
    secret_text& operator=(const secret_text&) = delete;

    std::string text;
};

// The bytes of a blob, which stay the caller's, or of a text in the user's code page, which are wiped
// afterwards. Reads the next argument; without one, or for null, there are none.
class given_bytes {
  public:
    given_bytes() = default;
    given_bytes(COB_THIS* session, sysfunc::arguments& given);

    // False for a text with a character that the code page lacks.
    bool is_whole() const { return is_whole_; }
    operator shr::crypt::input() const { return bytes_; }

  private:
    secret_text text_;
    shr::crypt::input bytes_;
    bool is_whole_ = true;
};

// Raises the runtime error, and gives null of the type.
std::uint32_t fail(COB_THIS* session, shr::crypt::failure failed, std::uint16_t type = type_blob);
// Raises the error for a text that the code page can't hold, and gives null of the type.
std::uint32_t fail_for_text(COB_THIS* session, std::uint16_t type = type_blob);

// Gives the blob, or raises the error.
std::uint32_t give(COB_THIS* session, const shr::crypt::result& made);

}  // namespace services
