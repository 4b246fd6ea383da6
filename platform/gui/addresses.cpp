#include "gui/addresses.h"

#include <algorithm>
#include <iterator>
#include <string_view>

#include "gui/numbers.h"
#include "win/dde.h"
#include "win/message.h"
#include "win/window.h"

#include "gui/controls/numbers.def"

namespace gui {

namespace {

constexpr struct {
    std::uint32_t message;
    const char16_t* kind;
    leads_to what;
} addresses[]{
#define OV_ADDRESS(message, kind, what) {message, kind, leads_to::what},
#include "gui/addresses.def"
#undef OV_ADDRESS
};

}  // namespace

leads_to parameters_of(HWND window, std::uint32_t message) {
    char16_t kind[16]{};
    GetClassNameW(window, kind, static_cast<int>(std::size(kind)));
    const auto* const found = std::ranges::find_if(addresses, [&](const auto& each) {
        return each.message == message && (!each.kind || std::u16string_view(each.kind) == kind);
    });
    return found == std::end(addresses) ? leads_to::nothing : found->what;
}

}  // namespace gui
