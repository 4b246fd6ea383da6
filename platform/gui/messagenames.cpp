#include "gui/messagenames.h"

#include <algorithm>
#include <cstdio>

namespace gui {

namespace {

struct entry {
    std::uint32_t number;
    const char* name;
};
constexpr entry names[]{
#define OV_NUMBER(name, value) {value, #name},
#include "win/messages.def"
#undef OV_NUMBER
};

}  // namespace

std::string name_of_message(std::uint32_t message) {
    const auto* found = std::ranges::find(names, message, &entry::number);
    if (found != std::end(names)) return found->name;
    char digits[16];
    std::snprintf(digits, sizeof digits, "0x%X", message);
    return digits;
}

}  // namespace gui
