// What an object on the bus has to offer. It is asked once for each service and path, and again when the
// service says that it has no such member. Members keep their numbers.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "com/description.h"
#include "combus/calls.h"

namespace combus {

class learned_type {
  public:
    using description = std::shared_ptr<const com::type_description>;

    // The same one for everybody who asks for this place.
    static std::shared_ptr<learned_type> of(const place& object);

    // These answer RPC_E_DISCONNECTED, RPC_E_CALL_CANCELED or E_ACCESSDENIED when nobody tells. An object
    // that has nothing to tell has no members.
    [[nodiscard]] HRESULT get(const place& object, description& known);
    [[nodiscard]] HRESULT learn_again(const place& object, description& known);
    // Some services announce no properties: their values tell the types. Asked once.
    [[nodiscard]] HRESULT learn_properties(const place& object, description& known);

    // Of those that were learnt. Without a name any counts but for those that every object has.
    bool has_interface(std::string_view name = {});

  private:
    description keep(com::type_description type);

    std::mutex lock_;
    description known_;
    std::vector<std::string> interfaces_;
    std::vector<com::member> properties_;  // that are not announced
    bool has_asked_for_properties_ = false;
    std::map<std::string, DISPID> ids_;
};

}  // namespace combus
