/*
 * Maps type strings of the bus to automation types and reshapes SAFEARRAYs to match. The bus nests
 * arrays where automation has several dimensions, so with_dimensions() merges an array of equal
 * arrays into one, while change_items() converts items one by one. Both build a new array first
 * and give up the old one only when that has succeeded.
 */
#include "combus/types.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <vector>

#include "com/signature.h"

namespace combus {

namespace {

std::vector<SAFEARRAYBOUND> bounds_of(const SAFEARRAY& array) {
    // A SAFEARRAY stores its bounds with the last dimension first, but SafeArrayCreate() wants the
    // first one first. A 2 by 3 array holds {3, 2} here, and the result is {2, 3}.
    const SAFEARRAYBOUND* const last_first = array.rgsabound;
    return {std::reverse_iterator(last_first + array.cDims), std::reverse_iterator(last_first)};
}

// Lower bounds may differ, since only the counts matter for copying.
bool is_alike(const SAFEARRAY& a, const SAFEARRAY& b) {
    return com::item_type(a) == com::item_type(b) && a.cDims == b.cDims &&
           std::equal(a.rgsabound, a.rgsabound + a.cDims, b.rgsabound,
                      [](const auto& one, const auto& other) { return one.cElements == other.cElements; });
}

// With no inner array to look at, the type string tells the dimensions: `ai` gives two and `aai`
// three, each with no items and the lower bound 1.
com::owned_array without_items(std::string_view items) {
    std::vector<SAFEARRAYBOUND> bounds{{0, 1}};
    for (; is_inner_array(items); items.remove_prefix(1)) bounds.push_back({0, 1});
    return com::owned_array(
        SafeArrayCreate(type_of_items(items), static_cast<std::uint32_t>(bounds.size()), bounds.data()));
}

}  // namespace

std::optional<number> number_type(std::string_view type) {
    constexpr std::string_view letters = "ybnqiuxtd";
    if (type.size() != 1 || letters.find(type[0]) == letters.npos) return std::nullopt;
    const VARTYPE known = com::type_of(type);
    // A truth value takes 4 bytes in a message but 2 as a VARIANT_BOOL, so item_size() doesn't fit
    // it.
    return number{known, known == VT_BOOL ? sizeof(std::uint32_t) : com::item_size(known)};
}

VARTYPE type_of_items(std::string_view type) {
    const VARTYPE own = com::type_of(type);
    return own & VT_ARRAY ? VARTYPE{VT_VARIANT} : own;
}

bool is_inner_array(std::string_view items) {
    return items.starts_with('a') && !items.starts_with("a{") && items != "ay";
}

bool change_items(com::variant& given, VARTYPE wanted) {
    if (!(given.vt & VT_ARRAY) || !given.parray) return false;
    const SAFEARRAY& items = *given.parray;
    if (com::item_type(items) == wanted) return true;
    com::owned_array made(SafeArrayCreate(wanted, items.cDims, bounds_of(items).data()));
    if (!made) return false;
    for (std::size_t i = 0; i < com::item_count(items); ++i) {
        const VARIANT item = com::item_at(items, i);
        com::variant changed;
        // Any item may fail to convert, so `given` is replaced only after the loop. `items` refers
        // to its old array and must not be used after that.
        if (FAILED(VariantChangeType(&changed, &item, 0, wanted))) return false;
        com::put_item(*made, i, std::move(changed));
    }
    given = com::variant::taken(made.release());
    return true;
}

com::owned_array with_dimensions(com::owned_array outer, std::string_view items) {
    const com::array_items<VARIANT> inner(*outer);
    const auto count = static_cast<std::uint32_t>(inner.size());
    if (count == 0) return without_items(items);
    const SAFEARRAY& first = *inner[0].parray;
    if (!std::all_of(inner.begin(), inner.end(),
                     [&](const VARIANT& each) { return is_alike(first, *each.parray); }))
        return outer;
    std::vector<SAFEARRAYBOUND> bounds = bounds_of(first);
    bounds.insert(bounds.begin(), {count, 1});
    com::owned_array whole(
        SafeArrayCreate(com::item_type(first), static_cast<std::uint32_t>(bounds.size()), bounds.data()));
    if (!whole) return outer;
    const std::size_t size = first.cbElements, items_in_each = com::item_count(first);
    for (std::size_t i = 0; i < count; ++i) {
        auto* const from = static_cast<std::byte*>(inner[i].parray->pvData);
        auto* const to = static_cast<std::byte*>(whole->pvData);
        // The first dimension varies fastest in memory. With 2 inner arrays of 3 items, item 2 of
        // array 1 goes to 1 + 2 * 2 = 5.
        for (std::size_t j = 0; j < items_in_each; ++j)
            std::memcpy(to + (i + j * count) * size, from + j * size, size);
        std::memset(from, 0, items_in_each * size);  // the new array owns the texts and objects now
    }
    return whole;
}

}  // namespace combus
