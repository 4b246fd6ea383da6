#include "orb/network/fullserver.h"

#include <omniORB4/CORBA.h>
#include <omniORB4/internal/giopStrand.h>
#include <omniORB4/omniInterceptors.h>
#include <omniORB4/omniTransport.h>
#include <sys/resource.h>

#include <algorithm>

namespace orb {

namespace {

using omni::giopStrand, omni::StrandList;

// Marks the connection that has been idle the longest. The ORB counts `idlebeats` down while a connection is
// idle, and closes it at the end.
CORBA::Boolean make_room(omni::omniInterceptors::serverAcceptConnection_T::info_T&) {
    constexpr CORBA::Long last_beat = 1;
    const omni_tracedmutex_lock lock(*omni::omniTransportLock);
    giopStrand* idlest = nullptr;
    std::ptrdiff_t count = 0;
    for (StrandList* each = giopStrand::passive.next; each != &giopStrand::passive; each = each->next) {
        auto* const client = static_cast<giopStrand*>(each);
        if (client->idlebeats == last_beat) continue;
        ++count;
        if (client->idlebeats > last_beat && (!idlest || client->idlebeats < idlest->idlebeats))
            idlest = client;
    }
    if (idlest && count > most_clients()) idlest->idlebeats = last_beat;
    return true;
}

}  // namespace

// Leaves a quarter of the files for other files, databases and clients that come at the same time.
std::ptrdiff_t most_clients() {
    constexpr rlim_t most_threads = 8000;
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    return static_cast<std::ptrdiff_t>(std::min(files.rlim_cur / 4 * 3, most_threads));
}

void make_room_for_clients() { omniORB::getInterceptors()->serverAcceptConnection.add(make_room); }

}  // namespace orb
