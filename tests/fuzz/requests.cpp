// What a client may ask for, as any bytes: the first one is the kind of the request. Requests to an object
// get one of the server's, whose functions take texts, arrays and other objects. Whatever it is, the server
// serves on.
#include <condition_variable>
#include <mutex>

#include "../../runtime/distrib/driver.h"
#include "../../runtime/distrib/sessionmessage.h"
#include "../scripts/script.h"
#include "objmgr/processmanager.h"

namespace {

using namespace distrib;

// A client that sends any messages, and refuses all requests that it gets.
class client final : public link_owner {
  public:
    static std::shared_ptr<client> connect() {
        const connect_properties properties;
        const auto made = std::make_shared<client>();
        made->link_ =
            connect_by(u"Inproc", {u"", u"", properties, std::make_shared<connection_trace>()}).opened;
        if (!made->link_ || made->link_->start(made)) std::abort();
        message session = begin(request_kind::create_session);
        for (int i = 0; i < 5; ++i) session.write_text(u"anna");
        session.write_uint32(1);
        message object = begin(request_kind::create_instance);
        object.write_text(u"orders");
        if (!made->ask(std::move(session)) || !made->ask(std::move(object))) std::abort();
        message_reader body = made->reply_->body();
        read_session_header(body);
        made->orders_ = body.read_uint32();
        return made;
    }

    // Begins a request with the call id that all requests have.
    static message begin(request_kind kind) {
        message made = session_request(kind);
        made.write_text(u"");
        return made;
    }
    message begin_for_object(request_kind kind) const {
        message made = begin(kind);
        made.write_uint32(orders_);
        return made;
    }
    void send(message sent) {
        static_cast<void>(link_->send(std::make_shared<const message>(std::move(sent))));
    }
    // Sends a request and waits for the reply. Returns whether it has succeeded.
    bool ask(message sent) {
        std::unique_lock guard(lock_);
        awaited_ = sent.header().sequence;
        reply_ = nullptr;
        send(std::move(sent));
        changed_.wait(guard, [&] { return reply_ || is_lost_; });
        return reply_ && reply_->header().succeeded;
    }

    void received(message_pointer arrived) override {
        const message_header& header = arrived->header();
        if (!header.is_reply) return send(session_error_reply(fail(failures::internal), header.sequence));
        const std::scoped_lock guard(lock_);
        if (header.sequence != awaited_) return;
        reply_ = std::move(arrived);
        changed_.notify_one();
    }
    void link_lost() override {
        const std::scoped_lock guard(lock_);
        is_lost_ = true;
        changed_.notify_one();
    }

  private:
    std::unique_ptr<distrib::link> link_;
    std::uint32_t orders_ = 0;
    std::mutex lock_;
    std::condition_variable changed_;
    std::uint32_t awaited_ = 0;
    message_pointer reply_;
    bool is_lost_ = false;
};

struct server {
    script_program program{"connections/shop", {{"@DRIVER@", "Inproc"}, {"@NAME@", "shop"}}};
    script_run run{program};

    server() {
        if (!ob_register_session_with_process(run.session())) std::abort();
        run.call("test_listening");
    }
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // The server and the client last as long as the process.
    static server& shop = *new server;
    static_cast<void>(shop);
    static std::shared_ptr<client>& anna = *new std::shared_ptr(client::connect());
    if (!size) return 0;
    const auto kind = static_cast<request_kind>(data[0]);
    const bool has_target = kind >= request_kind::delete_instance && kind <= request_kind::set_property;
    message sent = has_target ? anna->begin_for_object(kind) : session_request(kind);
    sent.write_bytes({reinterpret_cast<const char*>(data) + 1, size - 1});
    anna->send(std::move(sent));

    message call = anna->begin_for_object(request_kind::invoke);
    call.write_text(u"number");
    call.write_text(u"");
    call.write_uint16(0);
    // The object or the session may have ended.
    if (!anna->ask(std::move(call))) anna = client::connect();
    return 0;
}
