// The server that a component's session belongs to, and its client.
#pragma once

#include <string>

namespace appserver {

class server;

struct hosted_place {
    server* host = nullptr;
    std::string user;  // the name in the client's log-in; empty without a log-in
};

}  // namespace appserver
