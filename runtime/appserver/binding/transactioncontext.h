// The transaction that a call belongs to, as CORBA's transaction services send it:
//
//     struct otid_t { long formatID; long bqual_length; sequence<octet> tid; };
//     struct TransIdentity { Coordinator coord; Terminator term; otid_t otid; };
//     struct PropagationContext {
//         unsigned long timeout; TransIdentity current; sequence<TransIdentity> parents; any specific_data;
//     };
#pragma once

#include <optional>

#include "recording.h"

namespace appserver {

struct transaction_identity {
    std::uint32_t time_limit = 0;  // seconds
    held_reference coordinator, terminator;
    std::string id;

    recording values() const;
    // Returns nothing for malformed data, nested transactions, and transactions of other systems.
    static std::optional<transaction_identity> read(orb::stream& from);

    std::string packed() const;
    static std::optional<transaction_identity> unpack(std::string_view packed);
};

}  // namespace appserver
