// Converts messages between the form that servers exchange and that of mail.h.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "shr/mail.h"
#include "shr/scratchfolder.h"

namespace shr::mail {

// Headers for what a message has beyond the usual ones.
inline constexpr char type_header[] = "X-Orvant-Message-Type",
                      receipt_header[] = "Disposition-Notification-To";

// The files of messages that were read. They are removed with this object.
class file_folder {
  public:
    // Returns the file's path. Each file lies in a folder of its own, so that it can keep its name.
    std::optional<std::u16string> add(std::u16string_view name, std::string_view bytes);

  private:
    std::optional<shr::scratch_folder> folder_;
    int count_ = 0;
};

// Fills all but the date and the marks that the server keeps. For the envelope, the headers are enough.
status read_message(std::string_view bytes, part wanted, file_folder& files, message& found);

enum class purpose : std::uint8_t { sending, saving };
// The message that is replaced, and all ways in which it was read before.
struct former_message {
    std::string_view bytes = {};  // empty for a new message
    std::set<part> readings = {};
};
// Keeps what hasn't changed of the former message, and what `wanted` lacks unless each reading had it.
status write_message(const message& wanted, purpose why, const profile& from, const former_message& former,
                     std::string& bytes);

// Returns the address in the form for servers; empty when it is none.
std::string address_of(const recipient& who);

// Returns the visible text of an HTML text.
std::u16string text_of_html(std::string_view utf8);

}  // namespace shr::mail
