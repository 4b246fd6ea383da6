// The answer belongs to the thread that waits and to the connection, since the caller may give up before it
// arrives. The connection's share is an `expected_answer`, whose end wakes the caller, whatever has ended it.
#include "combus/calls.h"

#include <cerrno>
#include <string_view>

#include "com/calls.h"
#include "combus/frombus.h"
#include "combus/server.h"
#include "win/utf8.h"

namespace combus {

namespace {

// One attempt at a call. The waiting thread and the connection share it, so an answer that arrives
// after the caller has given up still finds its place.
struct exchange {
    place object;
    std::shared_ptr<const request> sent;
    answer received;
    // Set where the exchange is made, in call_once, and thus on the calling thread. Objects in the
    // answer are made for that thread.
    com::home caller = com::home::here();
    com::outgoing_call waiting;
};

// Can't be copied, so the wait ends once for each attempt, when the last shared pointer to this is
// gone. Whatever the caller shall read must be in `received` before that.
class expected_answer {
  public:
    explicit expected_answer(std::shared_ptr<exchange> of) : of_(std::move(of)) {}
    expected_answer(const expected_answer&) = delete;
    expected_answer& operator=(const expected_answer&) = delete;
    ~expected_answer() { of_->waiting.answered(); }

    exchange& operator*() const { return *of_; }
    exchange* operator->() const { return of_.get(); }

  private:
    const std::shared_ptr<exchange> of_;
};

struct message_owner {
    sd_bus_message* message = nullptr;
    ~message_owner() { sd_bus_message_unref(message); }
};

// A service may pass on the error of another service that it called, after it has run itself. So only the bus
// itself can say that a peer has gone, or that nothing ran.
HRESULT status_of(std::string_view error, bool is_by_bus) {
    constexpr std::string_view family = "org.freedesktop.DBus.Error.";
    static constexpr std::pair<std::string_view, HRESULT> by_all[] = {
        {"AccessDenied", E_ACCESSDENIED},
        {"UnknownMethod", DISP_E_MEMBERNOTFOUND},
        {"UnknownObject", DISP_E_MEMBERNOTFOUND},
        {"UnknownInterface", DISP_E_MEMBERNOTFOUND},
        {"UnknownProperty", DISP_E_MEMBERNOTFOUND}};
    static constexpr std::pair<std::string_view, HRESULT> by_bus[] = {
        {"LimitsExceeded", RPC_E_SERVERCALL_RETRYLATER},
        {"NoReply", RPC_E_DISCONNECTED},
        {"ServiceUnknown", RPC_E_DISCONNECTED},
        {"NameHasNoOwner", RPC_E_DISCONNECTED}};
    if (!error.starts_with(family)) return DISP_E_EXCEPTION;
    error.remove_prefix(family.size());
    for (const auto& [name, status] : by_all)
        if (error == name) return status;
    for (const auto& [name, status] : by_bus)
        if (error == name && is_by_bus) return status;
    return DISP_E_EXCEPTION;
}

void read_error(const sd_bus_error& error, bool is_by_bus, answer& received) {
    received.status = status_of(error.name, is_by_bus);
    received.is_by_bus = is_by_bus;
    received.error = win::from_utf8(error.name);
    received.description = win::from_utf8(error.message ? error.message : "");
}

// Runs when the reply or an error arrives. `data` is the pointer that `send` has put into the
// slot; the three stars lead from it through the shared pointer and expected_answer to the
// exchange.
int receive(sd_bus_message* message, void* data, sd_bus_error*) {
    exchange& call = ***static_cast<std::shared_ptr<expected_answer>*>(data);
    server& served = call.object.bus->served();
    constexpr std::string_view bus = "org.freedesktop.DBus";
    const char* const sender = sd_bus_message_get_sender(message);
    // A message without a sender counts as one from the bus.
    const bool is_by_bus = !sender || sender == bus;
    if (!is_by_bus) served.pass_on(call.object.service, sender);
    if (const sd_bus_error* const error = sd_bus_message_get_error(message)) {
        // When the bus itself was called, its errors are about other programs, except for a missing reply.
        const bool is_about_peer =
            is_by_bus && (call.object.service != bus || sd_bus_error_has_name(error, SD_BUS_ERROR_NO_REPLY));
        read_error(*error, is_about_peer, call.received);
        if (is_about_peer && call.received.status == RPC_E_DISCONNECTED) served.forget(call.object.service);
        return 1;
    }
    const auto make_object = [&](std::string path) {
        return served.object_at(call.object, path, call.caller);
    };
    std::vector<com::variant> values;
    // Values are handed over after all of them could be read, so the caller never sees a part of
    // an answer.
    const bool is_read = read_all(message, make_object, values);
    call.received.status = is_read ? S_OK : DISP_E_EXCEPTION;
    if (is_read)
        call.received.values = std::move(values);
    else
        call.received.description = u"The answer can't be read";
    return 1;
}

// The first failure keeps its negative result and skips the remaining arguments. The owner frees
// the message also when it is half built.
int make_message(sd_bus* bus, const place& object, const request& sent, message_owner& owner) {
    int result =
        sd_bus_message_new_method_call(bus, &owner.message, object.service.c_str(), object.path.c_str(),
                                       sent.interface.c_str(), sent.member.c_str());
    for (const value& each : sent.arguments)
        if (result >= 0) result = append(owner.message, each);
    return result;
}

int send(sd_bus* bus, const std::shared_ptr<expected_answer>& call) {
    message_owner owner;
    int result = make_message(bus, (*call)->object, *(*call)->sent, owner);
    sd_bus_slot* slot = nullptr;
    // UINT64_MAX means no time limit on the side of the bus; the waiting thread decides how long
    // it waits.
    if (result >= 0) result = sd_bus_call_async(bus, &slot, owner.message, receive, nullptr, UINT64_MAX);
    if (result < 0) return result;
    // The slot's share is made after the call was accepted, so a failed one leaves nothing to
    // free. It must be in place before the connection handles further messages, since `receive`
    // follows it unchecked. The destroy callback deletes it, with or without an answer, for
    // instance when the connection is closed.
    sd_bus_slot_set_userdata(slot, new std::shared_ptr<expected_answer>(call));
    sd_bus_slot_set_destroy_callback(
        slot, [](void* data) { delete static_cast<std::shared_ptr<expected_answer>*>(data); });
    sd_bus_slot_set_floating(slot, 1);  // the slot ends with its answer
    sd_bus_slot_unref(slot);
    return result;
}

std::shared_ptr<exchange> call_once(const place& object, const std::shared_ptr<const request>& sent) {
    const auto made = std::make_shared<exchange>();
    made->object = object;
    made->sent = sent;
    // The function owns an expected_answer, while `made` is the caller's share. If sending fails,
    // no slot keeps the answer alive, and its end wakes the caller.
    object.bus->use([call = std::make_shared<expected_answer>(made)](sd_bus* bus) {
        const int sending = send(bus, call);
        // For a lost connection the status stays as the exchange was made with. -ENOBUFS means a
        // full queue and makes `call` try again; other failures count as a request that can't be
        // sent.
        if (sending < 0 && sending != -ENOTCONN && sending != -ECONNRESET)
            (*call)->received.status = sending == -ENOBUFS ? RPC_E_SERVERCALL_RETRYLATER : DISP_E_OVERFLOW;
    });
    return made;
}

}  // namespace

answer call(const place& object, request sent) {
    // Must come before the request is shared, since it changes the arguments and the shared
    // request is constant.
    object.bus->served().give_paths(sent.arguments, object.service);
    if (!do_fit(sent.arguments)) return {.status = DISP_E_OVERFLOW};
    const auto shared = std::make_shared<const request>(std::move(sent));
    // Each attempt needs a new exchange, because the wait of the former has ended. The first one
    // is kept, as it is asked before every retry whether to go on.
    std::shared_ptr<exchange> first;
    for (;;) {
        const std::shared_ptr<exchange> now = call_once(object, shared);
        if (!first) first = now;
        // The connection may still hold the exchange here, so nothing is taken out of it.
        if (const HRESULT waited = now->waiting.wait(); FAILED(waited)) return {.status = waited};
        if (now->received.status != RPC_E_SERVERCALL_RETRYLATER || !first->waiting.wait_to_retry())
            return std::move(now->received);
    }
}

// Sends without waiting. Arguments that don't fit and failures to send are dropped silently, as
// the caller gets no result.
void tell(const place& object, request sent) {
    object.bus->served().give_paths(sent.arguments, object.service);
    object.bus->use([&](sd_bus* bus) {
        message_owner owner;
        if (!do_fit(sent.arguments) || make_message(bus, object, sent, owner) < 0) return;
        // Marks the message so that the service needs to send no reply, for which nobody would
        // wait.
        sd_bus_message_set_expect_reply(owner.message, 0);
        sd_bus_send(bus, owner.message, nullptr);
    });
}

}  // namespace combus
