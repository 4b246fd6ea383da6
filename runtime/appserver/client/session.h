// A log-in at an application server, as the object manager sees it. Proxies of components send their calls
// through it, and keep it when the connection has ended.
//
// A call blocks the thread until the answer is there, and scripts go on then. The proxy's number is the ORB's
// reference, which goes with it.
#pragma once

#include <optional>
#include <set>
#include <string>

#include "../binding/recording.h"
#include "distrib/distantsession.h"
#include "distrib/servers.h"

namespace appserver {

class OV_INTERFACE component_session final : public distrib::distant_session {
  public:
    // Without a log-in it serves the proxies that a component gets, and those of other servers.
    explicit component_session(COB_THIS* session, held_reference log_in = {},
                               std::weak_ptr<distrib::failure_handler> handler = {})
        : distant_session(session), log_in_(std::move(log_in)), handler_(std::move(handler)) {}

    // That of a proxy, which keeps it; 0 for everything else.
    static orb::handle reference_of(OB_OBJECT* object);

    // The server's object of that name. What it is, is not known yet.
    orb::outcome look_up(const std::string& name, held_reference& found) const;
    void use_log_in(held_reference log_in) { log_in_ = std::move(log_in); }
    // The new proxy has no holder yet. Without a name it goes by that of its class. Null when there is no
    // memory.
    OB_OBJECT* make_proxy(held_reference object, OB_RUNTIME_CLASS* its_class, const char16_t* name = nullptr);
    // Whether to destroy a proxy ends what it stands for. Objects of others, and what a component was given,
    // only lose a client; old servers don't know anything else.
    bool ends_instances();
    // Null when nobody wants to know.
    std::shared_ptr<distrib::failure_handler> tracer() const {
        std::shared_ptr<distrib::failure_handler> told = handler_.lock();
        return told && told->is_traced() ? told : nullptr;
    }
    // Whether an instance has ended with its server, or before, since a call of it failed so.
    bool has_lost(const orb::outcome& call) const {
        using enum orb::failure;
        return log_in_ &&
               (call.status == object_not_exist || call.status == transient || call.status == comm_failure);
    }
    // Operations that tell what is null are known to servers of this system. Others refuse them, which only
    // an awaited call hears.
    bool may_tell_nulls(const std::string& operation, bool is_posted) const {
        return is_posted ? takes_nulls_ : !without_nulls_.contains(operation);
    }
    void note_nulls(const std::string& operation, bool are_taken) {
        if (are_taken)
            takes_nulls_ = true;
        else
            without_nulls_.insert(operation);
    }
    ob_status handle(const distrib::failure& why, value_record* substitute, OB_OBJECT* exception);

    OVRESULT QueryInterface(const OVIID& id, void** object) override;
    void* destroy(std::uint32_t flags) override { return slots::destroy(this, flags); }
    std::uint32_t getSessionId() override { return log_in_.get(); }
    ob_status addRequest(OB_REQUEST* request) override;
    void removeProxy(OB_OBJECT* object) override;
    OB_IMARSHALING* make_marshaler() override;

  private:
    held_reference log_in_;
    const std::weak_ptr<distrib::failure_handler> handler_;
    std::optional<bool> ends_instances_;
    bool takes_nulls_ = false;
    std::set<std::string> without_nulls_;
};

// Makes a call with texts, and reads an object. A script's error at the other end says why there is none.
orb::outcome ask_for_object(orb::handle target, const char* operation, const std::vector<std::string>& texts,
                            held_reference& answer, std::u16string* why = nullptr);

}  // namespace appserver
