// What the bus is told of an object of this program.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "com/description.h"

namespace combus {

// Objects of such a class belong to whoever asks for them: `New` gives one more.
inline constexpr std::string_view class_interface = "org.orvant.Class";
// What was handed out is kept until `Release`, as often as it was.
inline constexpr std::string_view object_interface = "org.orvant.Object";

// The members that the bus can carry, under names that it allows, in small letters. Those that are hidden are
// left out.
std::shared_ptr<const com::type_description> announced(const com::type_description& type,
                                                       const std::string& interface);
// The interface of an object that is not the one under its class's name.
std::string interface_of(std::u16string_view class_name);

std::string introspection_of(const com::type_description& type, bool is_class);
// Of a path that only leads to others.
std::string introspection_of(const std::vector<std::string>& children);

}  // namespace combus
