#include "properties.h"

#include <algorithm>

namespace gridlet {

namespace {

using namespace kinds;

constexpr property_row rows[] = {
#define PROPERTY(name, takes, of, unset) {property::name, u## #name, property_value::takes, of, u##unset},
#include "properties.def"
#undef PROPERTY
};

constexpr std::u16string_view editors =
#define ITEM_KIND(word, made_by) u## #word u" "
#include "itemkinds.def"
#undef ITEM_KIND
    ;

}  // namespace

const property_row& row_of(property each) { return rows[static_cast<std::size_t>(each)]; }

const property_row* find_property(std::u16string_view name, element_kind of) {
    const property_row* found = std::ranges::find_if(
        rows, [&](const property_row& each) { return each.name == name && (each.of & of); });
    return found == std::end(rows) ? nullptr : found;
}

std::u16string_view words_of(property_value kind) {
    switch (kind) {
        case property_value::yes_or_no: return u"yes no ";
        case property_value::style: return u"grid form tree letter crosstab ";
        case property_value::editor: return editors;
        case property_value::alignment: return u"left center right ";
        default: return {};
    }
}

}  // namespace gridlet
