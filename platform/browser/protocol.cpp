/*
 * Exchanges JSON messages with the engine, each ended by a zero byte. `call` numbers a message and
 * keeps its handler, `write` sends what the socket takes, and `read` gives answers to their
 * handlers and events to `take`. Nothing here blocks or locks, so one thread must make the calls.
 */
#include "protocol.h"

#include <sys/socket.h>

#include <cerrno>

namespace browser {

// The handler gets null for a failed call, a thrown exception and a result without a value alike.
std::function<void(const json*)> for_value(std::function<void(const json&)> answered) {
    return [answered = std::move(answered)](const json* result) {
        const json nothing;
        const bool has_one = result && !result->contains("exceptionDetails");
        answered(has_one ? result->at("result").value("value", nothing) : nothing);
    };
}

void protocol::call(const std::string& session, const char* method, const json& parameters, taker answered) {
    json message{{"id", ++last_number_}, {"method", method}, {"params", parameters}};
    if (!session.empty()) message["sessionId"] = session;
    if (answered) waiting_[last_number_] = std::move(answered);
    // Broken UTF-8 is replaced, since `dump` would otherwise throw.
    unsent_ += message.dump(-1, ' ', false, json::error_handler_t::replace);
    unsent_ += '\0';
}

bool protocol::write() {
    while (!unsent_.empty()) {
        const ssize_t sent = send(to_, unsent_.data(), unsent_.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
        // A full socket is no failure: the rest stays in `unsent_`.
        if (sent < 0) return errno == EAGAIN || errno == EINTR;
        unsent_.erase(0, static_cast<std::size_t>(sent));
    }
    return true;
}

bool protocol::read(const std::function<void(const std::string&, const std::string&, const json&)>& take) {
    constexpr std::size_t piece = 1 << 16;
    // Bytes left from the last read hold no zero, so the search starts behind them, while `done`
    // still marks the message's start.
    std::size_t begin = received_.size();
    for (;;) {
        const std::size_t had = received_.size();
        received_.resize(had + piece);
        const ssize_t count = recv(from_, received_.data() + had, piece, MSG_DONTWAIT);
        received_.resize(had + (count > 0 ? static_cast<std::size_t>(count) : 0));
        if (count == 0 || (count < 0 && errno != EAGAIN && errno != EINTR)) return false;
        if (count < 0) break;
    }
    std::size_t done = 0;
    for (std::size_t end; (end = received_.find('\0', begin)) != received_.npos; begin = done = end + 1) {
        const json message =
            json::parse(received_.begin() + static_cast<std::ptrdiff_t>(done),
                        received_.begin() + static_cast<std::ptrdiff_t>(end), nullptr, false);
        // A message without the expected members is ignored.
        try {
            if (const auto number = message.find("id"); number != message.end()) {
                // Taken out before it runs, as the handler may make new calls.
                const auto node = waiting_.extract(number->get<int>());
                const auto result = message.find("result");
                if (node) node.mapped()(result == message.end() ? nullptr : &*result);
            } else if (message.is_object()) {
                take(message.value("sessionId", std::string()), message.at("method").get<std::string>(),
                     message.at("params"));
            }
        } catch (const json::exception&) {
            continue;
        }
    }
    // Keeps an unfinished message for the next read.
    received_.erase(0, done);
    return true;
}

}  // namespace browser
