// Calls to objects on a bus.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "com/variant.h"
#include "combus/connection.h"
#include "combus/value.h"

namespace combus {

// An object on a bus. Its service is the name of a program or of a class, or that of a single connection.
struct place {
    std::shared_ptr<connection> bus;
    std::string service, path;
    // The service counts the objects that it gives: each needs a `Release` for every time that it was given.
    bool counts_objects = false;
};

struct request {
    std::string interface, member;
    std::vector<value> arguments = {};
};

struct answer {
    // S_OK; RPC_E_DISCONNECTED when the peer, or the bus, has gone; RPC_E_CALL_CANCELED when the caller has
    // given up; E_ACCESSDENIED; DISP_E_MEMBERNOTFOUND when the peer says that there is no such member, which
    // may be the answer of another service that it called; DISP_E_EXCEPTION for all other errors. Nothing
    // has run after DISP_E_OVERFLOW, for more than a message can hold, and RPC_E_SERVERCALL_RETRYLATER, when
    // the bus had no room for the call for too long.
    HRESULT status = RPC_E_DISCONNECTED;
    std::u16string error, description;  // the error's name and text
    bool is_by_bus = false;             // the error is the bus's own: it can't start or reach the peer
    std::vector<com::variant> values;
};

// Waits for the answer, and serves other calls meanwhile.
answer call(const place& object, request sent);
// Sends a call without waiting for an answer, so failures go unnoticed.
void tell(const place& object, request sent);

}  // namespace combus
