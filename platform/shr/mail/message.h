// Messages as they go over the wire, and as programs see them.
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

// The files of messages that were read. Gone with this object.
class file_folder {
  public:
    // The path. Each file lies in a folder of its own, so that it can keep its name, which has no folder.
    std::optional<std::u16string> add(std::u16string_view name, std::string_view bytes);

  private:
    std::optional<shr::scratch_folder> folder_;
    int count_ = 0;
};

// Fills all but the date and the marks that the server keeps. For the envelope, the head of the message will
// do.
status read_message(std::string_view bytes, part wanted, file_folder& files, message& found);

enum class purpose : std::uint8_t { sending, saving };
// The message that the wanted one takes the place of, and all ways in which that was read before.
struct former_message {
    std::string_view bytes = {};  // empty: the wanted one is new
    std::set<part> readings = {};
};
// Of the former one everything stays that hasn't changed, and what the wanted one lacks, too, unless each
// reading that can have given that one had it.
status write_message(const message& wanted, purpose why, const profile& from, const former_message& former,
                     std::string& bytes);

// As servers take it; empty for what is no address.
std::string address_of(const recipient& who);

// What people read of an HTML text.
std::u16string text_of_html(std::string_view utf8);

}  // namespace shr::mail
