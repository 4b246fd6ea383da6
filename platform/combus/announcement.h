// Introspection texts, which tell the bus about objects of this program.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "com/description.h"

namespace combus {

// The interface of served classes. Each call of its method `New` makes an object for the caller.
inline constexpr std::string_view class_interface = "org.orvant.Class";
// The interface of objects that are handed out. A receiver holds such an object until it has called `Release`
// as often as it was given the object.
inline constexpr std::string_view object_interface = "org.orvant.Object";

// Returns the members that the bus can carry, without hidden ones. Members without a name on the bus get one
// in small letters.
std::shared_ptr<const com::type_description> announced(const com::type_description& type,
                                                       const std::string& interface);
// Makes an interface name of the class's name, for objects that are not served under that name.
std::string interface_of(std::u16string_view class_name);

std::string introspection_of(const com::type_description& type, bool is_class);
// Describes a path without an object, which has only paths below it.
std::string introspection_of(const std::vector<std::string>& children);

}  // namespace combus
