#include "windows/resources/stocknames.h"

#include <algorithm>
#include <array>
#include <span>

#include "shr/text.h"

namespace {

constexpr FN_STOCKNAME icons[] = {
#define OV_ICON(name, id) {name, id},
#include "../../resources/stocknames.def"
};

constexpr FN_STOCKNAME pointers[] = {
#define OV_POINTER(name, id) {name, id},
#include "../../resources/stocknames.def"
};

constexpr auto pictures = [] {
    constexpr const char16_t* names[] = {
#define OV_PICTURE(name) name,
#include "../../resources/stocknames.def"
    };
    // The id of "NotFound!", the first name.
    constexpr std::uint16_t first = 2568;
    std::array<FN_STOCKNAME, std::size(names)> all{};
    for (std::size_t i = 0; i < all.size(); ++i) all[i] = {names[i], static_cast<std::uint16_t>(first + i)};
    return all;
}();

std::uint16_t id_of(const char16_t* name, std::span<const FN_STOCKNAME> rows) {
    if (!name) return 0;
    const auto found = std::ranges::find_if(
        rows, [name](const FN_STOCKNAME& row) { return shr_text_same_name(row.name, name); });
    return found == rows.end() ? 0 : found->id;
}

const FN_STOCKNAME* give(std::span<const FN_STOCKNAME> rows, std::uint32_t* count) {
    *count = static_cast<std::uint32_t>(rows.size());
    return rows.data();
}

}  // namespace

std::uint16_t FN_ResGetBitmapID(const char16_t* name) { return id_of(name, pictures); }
std::uint16_t FN_ResGetIconID(const char16_t* name) { return id_of(name, icons); }
std::uint16_t FN_ResGetCursorID(const char16_t* name) { return id_of(name, pointers); }
const char16_t* FN_ResGetBitmapName(std::uint32_t row) {
    return row < pictures.size() ? pictures[row].name : nullptr;
}
const FN_STOCKNAME* FN_ResGetBitmapTable(std::uint32_t* count) { return give(pictures, count); }
const FN_STOCKNAME* FN_ResGetIconTable(std::uint32_t* count) { return give(icons, count); }
const FN_STOCKNAME* FN_ResGetCursorTable(std::uint32_t* count) { return give(pointers, count); }
