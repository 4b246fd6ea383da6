// Writes the files that make a class known as a component: its registration and its type library. The
// functions return 0, or an error number that hosts know.
#pragma once

#include <cstdint>
#include <string>

#include "com/description.h"

namespace comserver {

struct registration {
    std::u16string id, class_name, prog_id;
    std::uint16_t major = 0;
    std::int16_t minor = 0;  // left out when below 1
    std::u16string description, file;
    std::u16string libraries;
    bool machine_code = false;
};
std::int32_t write_registration(const registration& wanted);

struct library_request {
    std::u16string class_id, class_name, prog_id;
    std::int32_t locale = 0;
    std::int16_t major = 0, minor = 0;
    std::u16string description, id, file, registration_file, help_file = {};
    std::uint32_t help_context = 0;
};
// Writes the type library to `file`, and adds its registration to `registration_file`, which
// write_registration() has made.
std::int32_t write_type_library(const library_request& wanted, com::type_description type);

}  // namespace comserver
