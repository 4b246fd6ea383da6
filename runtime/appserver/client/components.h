// The components of a server after a log-in.
#pragma once

#include "session.h"

namespace appserver {

// When a call of a proxy fails, fires the event "error" of the object that has made the proxy. Must not
// outlive that object.
class event_of_object final : public distrib::failure_handler {
  public:
    event_of_object(COB_THIS* session, OB_OBJECT* object, std::uint16_t slot)
        : session_(session), object_(object), event_{slot, 3} {}
    ob_status handle(const distrib::failure& why, value_record* substitute, OB_OBJECT* exception) override {
        return distrib::answer_failure(session_, object_, event_, why, substitute, exception);
    }
    bool may_send_again() const override { return true; }
    void hear(const distrib::failure&) override {}
    bool is_of(const OB_OBJECT* object) const { return object_ == object; }

  private:
    COB_THIS* const session_;
    OB_OBJECT* const object_;
    const distrib::error_event event_;
};

// `properties` names the application, and must outlive the result. Returns null when memory runs out.
std::unique_ptr<distrib::other_server> make_component_server(COB_THIS* session, held_reference log_in,
                                                             std::weak_ptr<distrib::failure_handler> handler,
                                                             const distrib::connect_properties& properties);

}  // namespace appserver
