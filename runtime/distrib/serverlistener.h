// The native part of an object of the class `connectionlistener`. The object is kept alive while it listens.
#pragma once

#include "connectionsettings.h"
#include "listener.h"
#include "objmgr/objects.h"

namespace distrib {

class server_listener final : public connection_settings {
  public:
    server_listener(COB_THIS* session, OB_OBJECT* object) : session_(session), object_(object) {}

    void leave_object() override;
    void start();
    // Also disconnects all clients.
    void stop();
    bool is_listening() const { return listener_ != nullptr; }

    std::uint32_t idle_limit = 0;  // milliseconds; 0 for none

  private:
    failure open();
    void end();

    COB_THIS* const session_;
    OB_OBJECT* const object_;
    OB_OBJECT* held_ = nullptr;  // holds object_ while it listens
    std::shared_ptr<listener> listener_;
};

}  // namespace distrib
