// A call that another program makes to an object of this one.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "combus/receivedmessage.h"
#include "combus/servedobject.h"

namespace combus {

inline constexpr std::string_view properties_interface = "org.freedesktop.DBus.Properties";

struct received_call {
    std::shared_ptr<const received_message> message;
    std::string interface, member;  // an empty interface means that of the object
    std::vector<com::variant> arguments;

    // Calls the object, on its own thread, and answers the message, also after a failure.
    void run(served_object& object);

  private:
    struct failure {
        std::string error;
        std::u16string text;
    };
    // The values to answer with; nothing after a failure, which `why` tells.
    using results = std::optional<std::vector<value>>;
    results invoke(IDispatch& called, DISPID id, std::uint16_t flags, DISPPARAMS& parameters,
                   com::variant& result, const std::function<results()>& take, failure& why) const;
    results call_method(IDispatch& called, const com::type_description& type, failure& why);
    results use_properties(IDispatch& called, const com::type_description& type, failure& why);
    results read(IDispatch& called, const com::member& property, failure& why) const;
    // Reads all readable properties, and leaves out those that fail; with `known_of` only those whose values
    // the caller doesn't know yet.
    results read_all(IDispatch& called, const com::type_description& type,
                     const served_object* known_of = nullptr,
                     const told_values::versions& versions = {}) const;
    void tell_changes(served_object& object) const;
    results write(IDispatch& called, const com::member& property, failure& why);

    static failure failure_of(HRESULT status, com::exception told = {});
    static bool to_value(const com::variant& given, const com::parameter& told, value& result, failure& why);
};

}  // namespace combus
