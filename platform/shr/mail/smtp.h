// Sends a message through an SMTP server.
#pragma once

#include <string>
#include <vector>

#include "shr/mail.h"

namespace shr::mail {

status send_message(const profile& from, std::u16string_view password, std::uint32_t seconds,
                    const std::vector<std::string>& addresses, const std::string& bytes);

}  // namespace shr::mail
