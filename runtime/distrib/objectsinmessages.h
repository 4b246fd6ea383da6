// Objects in the messages of a conversation: those of this end get a number there, those of the other end
// become proxies. Only some travel (servedobjects.h).
#pragma once

#include "conversation.h"
#include "distrib/servedobjects.h"
#include "objmgr/names.h"
#include "values.h"

namespace distrib {

// Classes of a server that the session knows by proxies of other names: these, by the names that the server
// has.
struct proxied_classes {
    // A signature as the server has it, where classes stand as "Cname.".
    std::u16string told(std::u16string signature) const;

    objmgr::name_map<std::u16string> all;
};

class objects_in_messages final : public object_exchange {
  public:
    objects_in_messages(conversation& where, COB_THIS* session) : where_(where), session_(session) {}

    COB_THIS* session() override { return session_; }
    connection_trace& trace() override { return where_.link().trace(); }
    std::uint32_t hand_out(OB_OBJECT* object) override;
    OB_OBJECT* take_in(std::uint32_t number, const std::u16string& class_name,
                       const std::u16string& declared_class) override;

  private:
    OB_RUNTIME_CLASS* find_class(const std::u16string& name) const;

    conversation& where_;
    COB_THIS* session_;
};

}  // namespace distrib
