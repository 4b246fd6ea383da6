// The arguments of a call from the network, when all of them have come. Whoever reads them may hold what
// others wait for, so he never waits for a caller himself.
#pragma once

#include <omniORB4/CORBA.h>

#include <optional>
#include <vector>

namespace orb {

class arrived_arguments {
  public:
    // Throws `marshal` when there are more bytes, and what the ORB throws when the caller falls silent.
    arrived_arguments(cdrStream& message, std::size_t most);

    cdrStream& message() { return *message_; }

  private:
    std::vector<char> bytes_;
    std::optional<cdrMemoryStream> copy_;
    cdrStream* message_;
};

}  // namespace orb
