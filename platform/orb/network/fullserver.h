// Closes idle connections, since a process can have only so many: silent clients would keep others out.
#pragma once

#include <cstddef>

namespace orb {

std::ptrdiff_t most_clients();

// From now on the connections that have been idle the longest make room for new ones. Their clients are told,
// and connect again for their next call.
void make_room_for_clients();

}  // namespace orb
