#include "clientinfo.h"

namespace distrib {

void client_info::write_to(message& to) const {
    to.write_text(client);
    to.write_text(machine);
    to.write_text(system_user);
    to.write_boolean(is_busy);
    to.write_int32(calls);
    to.write_datetime(connected);
    to.write_datetime(last_call);
    to.write_text(user);
    to.write_text(connect_string);
}

client_info client_info::read(message_reader& from, std::uint8_t version) {
    const auto text = [&] { return from.read_text().value_or(u""); };
    client_info read;
    read.client = text();
    read.machine = text();
    read.system_user = text();
    read.is_busy = from.read_byte() != 0;
    read.calls = from.read_int32();
    read.connected = from.read_datetime();
    read.last_call = from.read_datetime();
    if (version > 0) {
        read.user = text();
        read.connect_string = text();
    }
    return read;
}

}  // namespace distrib
