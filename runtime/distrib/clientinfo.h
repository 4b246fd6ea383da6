// What a server tells an administrator about one of its clients.
#pragma once

#include <string>

#include "message.h"
#include "shr/datetime.h"

namespace distrib {

inline constexpr std::uint8_t client_info_version = 1;

struct client_info {
    std::u16string client;  // "Connection:" and the number of the connection
    std::u16string machine, system_user, user, connect_string;
    bool is_busy = false;
    std::int32_t calls = 0;
    shr_datetime connected{}, last_call{};

    void write_to(message& to) const;
    // Version 0 has neither user nor connect string.
    static client_info read(message_reader& from, std::uint8_t version);
};

}  // namespace distrib
