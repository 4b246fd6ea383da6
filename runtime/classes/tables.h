// The tables behind runtime/h/app/records/classtables.h, as text for the compiler. Numbers of the window
// layer stand in them by name.
#pragma once

#include "numbers.h"

namespace classes {

using numbered_classes = std::vector<std::unique_ptr<numbered_class>>;

std::string identifier(std::u16string_view name);  // a C++ keyword gets an underscore at the end

std::string attribute_header(const numbered_classes& numbered);
// Mistakes are added to the declarations.
std::string class_tables(declarations& all, const numbered_classes& numbered);
// Behind runtime/subsystems.cpp: the families of controls and the backings of objects that the classes name.
std::string subsystem_tables(const numbered_classes& numbered);

}  // namespace classes
