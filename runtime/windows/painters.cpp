// Functions for menu painters and resource libraries, which this system doesn't have. Hosts that bind them by
// name can load, but get empty results.
#include "toolbars.h"
#include "windows/resources/stocknames.h"

struct FN_MENU_RECORD;
struct OB_OBJECT;

OV_EXPORT ToolBarSet* FN_ToolBarInitForMenuPainter(HWND, shr_heap*) { return nullptr; }
// Converts an old number of a picture to the present one. Most are the same.
OV_EXPORT std::uint16_t FN_ToolItemMap(std::uint16_t picture) {
    using renumbered = std::pair<std::uint16_t, std::uint16_t>;
    constexpr renumbered all[]{{720, 4000}, {722, 4000}, {724, 4151}, {726, 4147},  {736, 4147},
                               {738, 1676}, {728, 4065}, {734, 4067}, {1066, 1684}, {1280, 4500}};
    const auto* const found = std::ranges::find(all, picture, &renumbered::first);
    return found == std::end(all) ? picture : found->second;
}
// Would make the picture of a menu item for a host's renderer.
OV_EXPORT std::uint32_t FN_FieldGetEnhancedMN(COB_THIS*, OB_OBJECT*, FN_MENU_RECORD*) { return 0; }

OV_EXPORT std::uint16_t FN_GetBmpIDFromResource(const char16_t*) { return 0; }
OV_EXPORT std::uint16_t FN_GetIconIDFromResource(const char16_t*) { return 0; }
// A second list of stock pictures is always empty.
OV_EXPORT std::uint16_t FN_ResGetRes2BmpID(const char16_t*) { return 0; }
OV_EXPORT std::uint16_t FN_ResGetRes2IconID(const char16_t*) { return 0; }
OV_EXPORT const FN_STOCKNAME* FN_ResGetRes2BmpTable(std::uint32_t* count) {
    *count = 0;
    return nullptr;
}
OV_EXPORT const FN_STOCKNAME* FN_ResGetRes2IconTable(std::uint32_t* count) {
    return FN_ResGetRes2BmpTable(count);
}
