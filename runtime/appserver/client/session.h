// A log-in at an application server, as the object manager sees it. Proxies of components send their calls
// through it, and keep it alive after the connection has ended.
//
// A call blocks the thread until the answer is there. The number of a proxy is the ORB's reference, which is
// released with the proxy.
#pragma once

#include <optional>
#include <set>
#include <string>

#include "../binding/recording.h"
#include "distrib/distantsession.h"
#include "distrib/servers.h"

namespace appserver {

class OV_INTERFACE component_session : public distrib::distant_session {
  public:
    // Without a log-in, it serves proxies that a component has received, and those of other CORBA servers.
    explicit component_session(COB_THIS* session, held_reference log_in = {},
                               std::weak_ptr<distrib::failure_handler> handler = {})
        : distant_session(session, std::move(handler)), log_in_(std::move(log_in)) {}

    // Returns the reference of a proxy, which still owns it; 0 for other objects.
    static orb::handle reference_of(OB_OBJECT* object);

    // Finds the server's object of that name, of whatever interface.
    orb::outcome look_up(const std::string& name, held_reference& found) const;
    void use_log_in(held_reference log_in) { log_in_ = std::move(log_in); }
    // Returns a proxy that no variable holds yet; null when memory runs out. `name` is the server's name of
    // its class, if that is another one.
    OB_OBJECT* make_proxy(held_reference object, OB_RUNTIME_CLASS* its_class, const char16_t* name = nullptr);
    // Makes a proxy that a script asks for. Its class is the first of the two names that the session knows.
    // Returns null when it knows neither, or when that class can't have proxies.
    OB_OBJECT* make_proxy(held_reference object, const std::u16string& name,
                          const std::u16string& local_class);
    // Whether destroying a proxy also ends the instance at the server. False without a log-in, since others
    // may use the object, and for old servers.
    bool ends_instances();
    // Returns null when no trace is wanted.
    std::shared_ptr<distrib::failure_handler> tracer() const {
        std::shared_ptr<distrib::failure_handler> told = handler_.lock();
        return told && told->is_traced() ? told : nullptr;
    }
    // Whether this failure of a call means that the instance no longer exists.
    bool has_lost(const orb::outcome& call) const {
        using enum orb::failure;
        return log_in_ &&
               (call.status == object_not_exist || call.status == transient || call.status == comm_failure);
    }
    // Whether to call the operation with null flags. Only servers of this system know them. Others refuse the
    // operation, which a posted call would not notice.
    bool may_tell_nulls(const std::string& operation, bool is_posted) const {
        return is_posted ? takes_nulls_ : !without_nulls_.contains(operation);
    }
    void note_nulls(const std::string& operation, bool are_taken) {
        if (are_taken)
            takes_nulls_ = true;
        else
            without_nulls_.insert(operation);
    }

    OVRESULT QueryInterface(const OVIID& id, void** object) override;
    std::uint32_t getSessionId() override { return log_in_.get(); }
    ob_status addRequest(OB_REQUEST* request) override;
    void removeProxy(OB_OBJECT* object) override;
    OB_IMARSHALING* make_marshaler() override;

  private:
    held_reference log_in_;
    std::optional<bool> ends_instances_;
    bool takes_nulls_ = false;
    std::set<std::string> without_nulls_;
};

// Calls an operation that takes texts and returns an object. `why` gets the error text of a script there.
orb::outcome ask_for_object(orb::handle target, const char* operation, const std::vector<std::string>& texts,
                            held_reference& answer, std::u16string* why = nullptr);

}  // namespace appserver
