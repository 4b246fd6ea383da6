// Objects in the messages of a conversation: objects of this end are sent as numbers, those of the other end
// become proxies. may_travel() (servedobjects.h) tells which objects can be sent.
#pragma once

#include "conversation.h"
#include "distrib/servedobjects.h"
#include "distrib/servers.h"
#include "values.h"

namespace distrib {

class objects_in_messages final : public object_exchange {
  public:
    objects_in_messages(conversation& where, COB_THIS* session) : where_(where), session_(session) {}

    COB_THIS* session() override { return session_; }
    connection_trace& trace() override { return where_.link().trace(); }
    std::uint32_t hand_out(OB_OBJECT* object) override;
    OB_OBJECT* take_in(std::uint32_t number, const std::u16string& class_name,
                       const std::u16string& declared_class) override;

    std::u16string name_there(std::u16string name) const override;
    std::u16string name_here(std::u16string name) const override;
    // If the called object has a proxy class, objects in the answer get theirs, too, even when this program
    // has classes with the server's names.
    void prefer_proxies_for(const OB_RUNTIME_CLASS& called);

  private:
    conversation& where_;
    COB_THIS* session_;
    bool prefers_proxies_ = false;
};

}  // namespace distrib
