// What makes a class of a library known as a component: the text that registers it, and its type library.
// Numbers are the answers that hosts know; 0 is success.
#pragma once

#include <cstdint>
#include <string>

#include "com/description.h"

namespace comserver {

struct registration {
    std::u16string id, class_name, prog_id;
    std::uint16_t major = 0;
    std::int16_t minor = 0;  // none below 1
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
// Adds the registration of the library to the text that write_registration made.
std::int32_t write_type_library(const library_request& wanted, com::type_description type);

}  // namespace comserver
