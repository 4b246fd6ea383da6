// Clients who connect and say nothing would keep others out: a process can have so many connections at once.
#pragma once

#include <cstddef>

namespace orb {

std::ptrdiff_t most_clients();

// From now on those that have been idle the longest make room. Their clients are told, and connect again when
// they have something to say.
void make_room_for_clients();

}  // namespace orb
