#include "driver.h"

#include <mutex>

#include "engine/errornumbers.h"
#include "objmgr/names.h"
#include "sessionmessage.h"
#include "shr/dynlib.h"
#include "win/sync.h"

namespace distrib {

namespace {

struct driver {
    std::function<outcome<link>(const link_request&)> links;
    std::function<outcome<door>(const link_request&, link_taker)> doors;
};

driver load_driver(const std::u16string& name, std::u16string_view file) {
    const HMODULE library = shr_load_library(std::u16string(file).c_str());
    const auto find = [&](const std::u16string& start) {
        return reinterpret_cast<open_driver_socket*>(
            library ? shr_get_proc_address(library, (start + name).c_str()) : nullptr);
    };
    driver found;
    if (auto* const open = find(u"GetConnection_")) found.links = std::bind_front(connect_by_library, open);
    if (auto* const open = find(u"GetListener_")) found.doors = std::bind_front(listen_by_library, open);
    return found;
}

// Returns a driver without functions when there is none of that name. The table is never destroyed, nor are
// the libraries unloaded: links may be open until the process ends.
driver find_driver(std::u16string_view name) {
    static std::mutex lock;
    static auto& known = *new objmgr::name_map<driver>{{u"Local", {connect_locally}},
                                                       {u"Winsock", {connect_to_port, listen_at_port}},
                                                       {u"NamedPipes", {connect_to_pipe, listen_at_pipe}},
                                                       {u"Loopback", {connect_in_process, listen_in_process}},
                                                       {u"Inproc", {connect_in_process, listen_in_process}}};
    const std::size_t at = name.find(u'@');
    const std::u16string own_name(name.substr(0, at));
    const std::scoped_lock guard(lock);
    if (const auto found = known.find(own_name); found != known.end()) return found->second;
    if (at == name.npos) return {};
    return known[own_name] = load_driver(own_name, name.substr(at + 1));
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
