#include "rowfields.h"

#include <set>

#include "win/names.h"

namespace rich_text {

std::u16string column_of(std::u16string_view field) { return win::folded(field); }

// Collects the names first: a computed item may run a script, which may change the document.
field_items items_of(const contents& fields, rows& from, std::int32_t row) {
    std::set<std::u16string> names;
    for (const story& each : fields.stories)
        for (const paragraph_pointer& paragraph : each)
            for (const field& field : paragraph->fields) names.insert(field.name);
    field_items items;
    for (const std::u16string& name : names)
        if (const auto item = from.text(row, name)) items[column_of(name)] = with_line_ends(*item);
    return items;
}

data_source data_of_items(field_items items) {
    return [items = std::move(items)](std::u16string_view name, std::u16string_view present) {
        const auto item = items.find(column_of(name));
        return item == items.end() || item->second == present ? nullptr : &item->second;
    };
}

}  // namespace rich_text
