#include "rowfields.h"

#include <set>

#include "../document/texts.h"
#include "win/names.h"

namespace rich_text {

namespace {

// Returns null when nothing changes.
std::shared_ptr<paragraph> filled(const paragraph& of, const field_items& with) {
    std::shared_ptr<paragraph> changed;
    for (std::size_t number = 0; number < of.fields.size(); ++number) {
        const auto item = with.find(column_of(of.fields[number].name));
        if (item == with.end()) continue;
        const paragraph& now = changed ? *changed : of;
        const field& place = now.fields[number];
        if (std::u16string_view(now.text).substr(place.begin, place.end - place.begin) == item->second)
            continue;
        if (!changed) changed = std::make_shared<paragraph>(of);
        set_data(*changed, number, item->second);
    }
    return changed;
}

template <typename Replace>
void fill(const contents& of, const field_items& with, const Replace& replace) {
    for (const band each : all_bands)
        for (std::size_t number = 0; number < of.of(each).size(); ++number)
            if (const auto changed = filled(*of.of(each)[number], with)) replace(each, number, changed);
}

}  // namespace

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

void fill_fields(contents& of, const field_items& with) {
    fill(std::as_const(of), with,
         [&](band in, std::size_t number, const paragraph_pointer& made) { of.of(in)[number] = made; });
}

bool fill_fields(document& of, const field_items& with) {
    bool has_changed = false;
    fill(of.all(), with, [&](band in, std::size_t number, const paragraph_pointer& made) {
        of.replace(in, number, made);
        has_changed = true;
    });
    if (has_changed) of.forget_steps();
    return has_changed;
}

}  // namespace rich_text
