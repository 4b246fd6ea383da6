// Objects in the messages of a conversation: those of this end get a number there, those of the other end
// become proxies. Only objects that descend from `nonvisualobject`, and from no other system class, travel:
// native code trusts what it finds in all others.
#pragma once

#include "conversation.h"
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

  private:
    conversation& where_;
    COB_THIS* session_;
};

bool may_travel(COB_THIS* session, const OB_RUNTIME_CLASS* its_class);
// An object for a client, which the holder holds. Only classes of the application's own libraries will do:
// those of the system could do anything here. Null without success; a script may have failed then.
OB_OBJECT* make_for_others(COB_THIS* session, const std::u16string& class_name, value_record& holder);
// The error that a script has ended with, if any. It is nobody's any more.
failure take_script_error(COB_THIS* session);

}  // namespace distrib
