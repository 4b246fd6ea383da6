// The members of an object on the bus. The service is asked once for each path, and again when it says that
// it has no such member. Members keep their numbers.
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

    // Returns the type of the object at this place, which all callers share.
    static std::shared_ptr<learned_type> of(const place& object);

    // These return RPC_E_DISCONNECTED, RPC_E_CALL_CANCELED or E_ACCESSDENIED when the service doesn't answer,
    // and E_FAIL when it can't be started. An object that describes no members has none.
    [[nodiscard]] HRESULT get(const place& object, description& known);
    [[nodiscard]] HRESULT learn_again(const place& object, description& known);
    // Adds properties that the service doesn't announce; their values tell the types. Asks it only once.
    [[nodiscard]] HRESULT learn_properties(const place& object, description& known);

    // Whether the object has this interface or, without a name, any besides those that every object has.
    bool has_interface(std::string_view name = {});

  private:
    description keep(com::type_description type);

    std::mutex lock_;
    description known_;
    std::vector<std::string> interfaces_;
    std::vector<com::member> properties_;  // that the service doesn't announce
    bool has_asked_for_properties_ = false;
    std::map<std::string, DISPID> ids_;
};

}  // namespace combus
