// Where the session of a component stands in its server.
#pragma once

#include <string>

namespace appserver {

class server;

struct hosted_place {
    server* host = nullptr;
    std::string user;  // who has logged in; empty for a client that has not
};

}  // namespace appserver
