/*
 * Carries service contexts along with calls, outward and inward. `sent_contexts` leaves a pointer
 * to the request in a variable of the thread, from which the hook `add_contexts` copies them into
 * the messages that the ORB sends. On the serving side `caller_of` collects the contexts with the
 * client's address and identity; for a call within the process it reads the thread's variable
 * instead, as there is no message.
 */
#include "orb/network/contexts.h"

#include <omniORB4/CORBA.h>
#include <omniORB4/IOP_S.h>
#include <omniORB4/callHandle.h>
#include <omniORB4/internal/SocketCollection.h>
#include <omniORB4/internal/giopStrand.h>
#include <omniORB4/internal/giopStream.h>
#include <omniORB4/omniInterceptors.h>

#include <omniORB4/internal/GIOP_S.h>  // needs the headers above
#include <poll.h>

namespace orb {

namespace {

// Null while no `sent_contexts` exists on this thread. The request isn't copied, so it must
// outlive that object.
thread_local const request* sent;

CORBA::Boolean add_contexts(omni::omniInterceptors::clientSendRequest_T::info_T& info) {
    if (!sent) return true;
    for (const service_context& each : sent->contexts) {
        // Appends behind the contexts that are already there: with 2 present, the next goes to
        // place 2 and the length becomes 3.
        const CORBA::ULong place = info.service_contexts.length();
        info.service_contexts.length(place + 1);
        info.service_contexts[place].context_id = each.id;
        auto& data = info.service_contexts[place].context_data;
        data.length(static_cast<CORBA::ULong>(each.data.size()));
        std::copy(each.data.begin(), each.data.end(), data.get_buffer());
    }
    return true;
}

// Sets ISO 8859-1 for clients that don't name a code set. The ORB's default is meant for servers, but counts
// for clients, too, since omniORB 4.3.
CORBA::Boolean expect_standard_letters(omni::omniInterceptors::serverAcceptConnection_T::info_T& info) {
    omni::giopStrand& client = info.strand;
    client.version = {1, 2};
    client.tcs_c = omni::omniCodeSet::getTCS_C(omni::omniCodeSet::ID_8859_1, client.version);
    client.tcs_selected = true;
    return true;
}

// Reads the socket of a connection from a protected member, since no function tells it.
struct socket_of : omni::SocketHolder {
    static int number(omni::SocketHolder& holder) { return holder.*&socket_of::pd_socket; }
};

}  // namespace

// Keeps the outer request, since a servant called within the process may call others on the same
// thread before that call ends.
sent_contexts::sent_contexts(const request& call) : before_(sent) { sent = &call; }
sent_contexts::~sent_contexts() { sent = before_; }

void exchange_contexts() {
    omniORB::getInterceptors()->clientSendRequest.add(add_contexts);
    omniORB::getInterceptors()->serverAcceptConnection.add(expect_standard_letters);
}

caller caller_of(omniCallHandle& call) {
    caller result;
    if (!call.iop_s()) {  // within the process, on the thread of the caller
        if (!sent) return result;
        result.contexts = sent->contexts;
        result.waits = !sent->one_way;
        return result;
    }
    if (const char* const address = call.peeraddress()) result.address = address;
    if (const char* const identity = call.peeridentity()) result.identity = identity;
    omni::GIOP_S& message = *omni::GIOP_S::downcast(&call.iop_s()->getStream());
    result.waits = message.response_expected();
    const IOP::ServiceContextList& received = message.service_contexts();
    for (CORBA::ULong i = 0; i < received.length(); ++i) {
        const auto& data = received[i].context_data;
        const auto* const bytes = reinterpret_cast<const char*>(data.get_buffer());
        result.contexts.push_back({received[i].context_id, std::string(bytes, data.length())});
    }
    return result;
}

bool has_hung_up(omniCallHandle& call) {
    omni::giopStream* const from =
        call.iop_s() ? omni::giopStream::downcast(&call.iop_s()->getStream()) : nullptr;
    auto* const holder = from ? dynamic_cast<omni::SocketHolder*>(from->strand().connection) : nullptr;
    // `poll` ignores a negative number, so a call without a socket counts as not hung up. It
    // reports errors and hang-ups unasked, so a broken connection counts too, while unread data
    // alone does not. The time of 0 makes it return at once.
    pollfd ended{holder ? socket_of::number(*holder) : -1, POLLRDHUP, 0};
    return poll(&ended, 1, 0) > 0;
}

}  // namespace orb
