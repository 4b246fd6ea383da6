// The arguments of a call from the network, when all of them have come. The thread that reads them may hold
// locks that other threads wait for, so it must never wait for the network itself.
#pragma once

#include <omniORB4/CORBA.h>

#include <cstdlib>
#include <memory>
#include <optional>

namespace orb {

class arrived_arguments {
  public:
    // Waits for all bytes. Throws `marshal` for more than `most`, the ORB's exception when the caller stops.
    arrived_arguments(cdrStream& message, std::size_t most);

    cdrStream& message() { return *message_; }
    void skip_rest();

  private:
    void make_room(std::size_t size);

    struct to_heap {
        void operator()(char* block) const { std::free(block); }
    };
    std::unique_ptr<char, to_heap> bytes_;  // no vector, which would copy them whenever it grows
    std::size_t room_ = 0;
    std::optional<cdrMemoryStream> copy_;
    cdrStream* message_;
};

}  // namespace orb
