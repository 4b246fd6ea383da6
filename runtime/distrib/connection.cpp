#include "connection.h"

#include "engine/errornumbers.h"
#include "shr/bytes.h"
#include "win/sync.h"

namespace distrib {

// The service number in replies to requests that no service understands.
static constexpr std::uint8_t no_service = 255;

static std::uint32_t size_of(const message& traced) { return static_cast<std::uint32_t>(traced.size()); }

connection::connection(std::shared_ptr<connection_trace> trace, std::weak_ptr<listener> accepted_by)
    : number_(shr_new_sequence_number()),
      trace_(std::move(trace)),
      accepted_by_(std::move(accepted_by)),
      made_at_(GetTickCount()),
      last_activity_(made_at_) {}

std::shared_ptr<connection> connection::make(std::shared_ptr<connection_trace> trace,
                                             const service_maker& maker,
                                             std::weak_ptr<listener> accepted_by) {
    std::shared_ptr<connection> made(new connection(std::move(trace), std::move(accepted_by)));
    made->service_ = maker(*made);
    return made;
}

failure connection::connect(const connect_properties& properties) {
    const std::u16string_view driver = properties.text(property::driver);
    const link_request request{std::u16string(properties.text(property::location)),
                               std::u16string(properties.text(property::application)), properties, trace_};
    properties.write_to(*trace_);
    outcome<link> found = connect_by(driver, request);
    const failure error = found.opened ? start(std::move(found.opened)) : std::move(found.error);
    trace_->message(trace_messages, error::link_connected,
                    {number_, request.location, request.application, driver, error.outcome(), error.bits()});
    return error;
}

failure connection::start(std::unique_ptr<link> opened) {
    link_ = std::move(opened);
    return link_->start(weak_from_this());
}

failure connection::send(message_pointer sent) {
    if (!link_) return fail(failures::not_connected);
    last_activity_ = GetTickCount();
    if (!link_->can_borrow()) sent = without_lent_parts(std::move(sent));
    failure error = link_->send(sent);
    const message_header& header = sent->header();
    trace_->message(trace_messages, error::message_sent,
                    {number_, header.is_reply ? u"Reply " : u"", size_of(*sent), header.sequence, u"",
                     error.outcome(), error.bits()});
    return error;
}

void connection::close() {
    if (!link_) return;
    link_->close();
    trace_->message(trace_messages, error::link_disconnected, {number_, failure().outcome(), 0u});
}

std::uint32_t connection::idle_time() const { return GetTickCount() - last_activity_; }
std::uint32_t connection::age() const { return GetTickCount() - made_at_; }

void connection::received(message_pointer arrived) {
    last_activity_ = GetTickCount();
    const message_header& header = arrived->header();
    const failure error = fail(arrived->header_status());
    trace_->message(trace_messages, error::message_processed,
                    {number_, header.is_reply ? u"reply" : u"request", size_of(*arrived),
                     std::uint32_t(header.service), header.sequence, error.outcome(), error.bits()});
    // After a malformed header, the data that follows can't be trusted.
    if (error) {
        close();
        return link_lost();
    }
    if (header.is_reply) return service_->take_reply(std::move(arrived));
    if (!arrived->body().size_left()) return refuse(header.sequence);
    if (header.service == 0) service_->serve(std::move(arrived));
}

// Answers a program that encodes messages in another way: its requests have no body that could be read here.
void connection::refuse(std::uint32_t sequence) {
    const failure why = fail(failures::other_encoding);
    message answer = message::reply(no_service, sequence, false);
    answer.write_uint32(why.bits());
    answer.write_text(why.text);
    static_cast<void>(send(std::make_shared<message>(std::move(answer))));
    close();
    link_lost();
}

void connection::link_lost() { service_->connection_lost(); }

}  // namespace distrib
