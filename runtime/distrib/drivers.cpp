#include "driver.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "engine/errornumbers.h"
#include "sessionmessage.h"
#include "shr/dynlib.h"
#include "win/sync.h"

namespace distrib {

namespace {

struct driver {
    std::u16string name;
    open_link links = nullptr;
    open_door doors = nullptr;
};

// Never destroyed, nor are the libraries unloaded: links may be open until the process ends.
struct driver_table {
    std::mutex lock;
    std::vector<driver> all{{u"Local", connect_locally, nullptr},
                            {u"Winsock", connect_to_port, listen_at_port},
                            {u"NamedPipes", connect_to_pipe, listen_at_pipe},
                            {u"Loopback", connect_in_process, listen_in_process},
                            {u"Inproc", connect_in_process, listen_in_process}};

    driver* find(std::u16string_view name) {
        const auto found =
            std::ranges::find_if(all, [&](const driver& one) { return same_name(one.name, name); });
        return found == all.end() ? nullptr : &*found;
    }
    void set(driver made) {
        if (driver* const former = find(made.name))
            *former = std::move(made);
        else
            all.push_back(std::move(made));
    }
};

driver_table& table() {
    static driver_table& only = *new driver_table;
    return only;
}

driver load_driver(std::u16string_view name, std::u16string_view file) {
    driver made{std::u16string(name)};
    const HMODULE library = shr_load_library(std::u16string(file).c_str());
    if (!library) return made;
    const auto find = [&](std::u16string_view start) {
        return shr_get_proc_address(library, (std::u16string(start) + made.name).c_str());
    };
    made.links = reinterpret_cast<open_link>(find(u"GetConnection_"));
    made.doors = reinterpret_cast<open_door>(find(u"GetListener_"));
    return made;
}

// Returns a driver without functions when there is none of that name.
driver find_driver(std::u16string_view name) {
    driver_table& drivers = table();
    const std::scoped_lock guard(drivers.lock);
    if (const driver* const known = drivers.find(name)) return *known;
    const std::size_t at = name.find(u'@');
    if (at == name.npos) return {};
    const std::u16string_view own_name = name.substr(0, at);
    if (!drivers.find(own_name)) drivers.set(load_driver(own_name, name.substr(at + 1)));
    return *drivers.find(own_name);
}

// Hides what follows the header of a request for a session, since it holds a password.
std::string_view shown_part(const message& shown) {
    message_reader reader = shown.body();
    const session_header header = read_session_header(reader);
    const bool secret =
        !shown.header().is_reply && (header.kind == static_cast<std::uint8_t>(request_kind::create_session) ||
                                     header.kind == static_cast<std::uint8_t>(request_kind::connect_session));
    return shown.bytes().substr(0, shown.bytes().size() - (secret ? reader.size_left() : 0));
}

void trace_block(connection_trace& trace, const message& block, std::uint32_t counts, std::uint32_t data,
                 std::uint16_t text) {
    if (!trace.is_on(counts | data)) return;
    trace.message(counts, text, {static_cast<std::uint32_t>(block.size()), GetCurrentThreadId()});
    trace.message(data, static_cast<std::uint16_t>(text + 1), {});
    trace.dump(data, shown_part(block));
}

}  // namespace

void register_driver(std::u16string_view name, open_link links, open_door doors) {
    const std::scoped_lock guard(table().lock);
    table().set({std::u16string(name), links, doors});
}

outcome<link> connect_by(std::u16string_view name, const link_request& request) {
    const driver found = find_driver(name);
    if (!found.links) return {nullptr, fail(failures::unknown_driver, {name})};
    return found.links(request);
}

outcome<door> listen_by(std::u16string_view name, const link_request& request, link_taker taker) {
    const driver found = find_driver(name);
    if (!found.doors) return {nullptr, fail(failures::unknown_listening_driver, {name})};
    return found.doors(request, std::move(taker));
}

void trace_sent(connection_trace& trace, const message& sent) {
    trace_block(trace, sent, trace_sent_counts, trace_sent_data, error::block_sent);
}

void trace_received(connection_trace& trace, const message& received) {
    trace_block(trace, received, trace_received_counts, trace_received_data, error::block_read);
}

}  // namespace distrib
