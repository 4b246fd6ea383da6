#include "rowfields.h"

#include <map>

#include "../document/fields.h"
#include "../document/texts.h"
#include "win/names.h"

namespace rich_text {

namespace {

using field_items = std::map<std::u16string, std::optional<std::u16string>>;

// Computing an item may run a script, which may change the document: so they are all asked for first.
field_items items_for(const contents& of, rows& from, std::int32_t row) {
    std::vector<std::u16string> names;
    for (const story& each : of.stories)
        for (const paragraph_pointer& paragraph : each)
            for (const field& field : paragraph->fields) names.push_back(field.name);
    field_items items;
    for (const std::u16string& name : names) {
        const auto [item, is_new] = items.try_emplace(win::folded(name));
        if (!is_new) continue;
        item->second = from.text(row, name);
        if (item->second) item->second = with_line_ends(*item->second);
    }
    return items;
}

// Null when it has all of them.
std::shared_ptr<paragraph> filled(const paragraph& of, const field_items& items) {
    std::shared_ptr<paragraph> changed;
    for (std::size_t number = 0; number < of.fields.size(); ++number) {
        const auto item = items.find(win::folded(of.fields[number].name));
        if (item == items.end() || !item->second) continue;
        const field& now = (changed ? *changed : of).fields[number];
        const std::u16string_view data = (changed ? *changed : of).text;
        if (data.substr(now.begin, now.end - now.begin) == *item->second) continue;
        if (!changed) changed = std::make_shared<paragraph>(of);
        set_data(*changed, number, *item->second);
    }
    return changed;
}

template <typename Replace>
void fill(const contents& of, const field_items& items, const Replace& replace) {
    for (const band each : all_bands)
        for (std::size_t number = 0; number < of.of(each).size(); ++number)
            if (const auto changed = filled(*of.of(each)[number], items)) replace(each, number, changed);
}

}  // namespace

bool comes_from(rows& given, std::u16string_view field) {
    return given.text(std::max(given.current(), 1), field).has_value();
}

void fill_fields(contents& of, rows& from, std::int32_t row) {
    fill(std::as_const(of), items_for(of, from, row),
         [&](band in, std::size_t number, const paragraph_pointer& made) { of.of(in)[number] = made; });
}

bool fill_fields(document& of, rows& from, std::int32_t row) {
    const field_items items = items_for(of.all(), from, row);
    bool has_changed = false;
    fill(of.all(), items, [&](band in, std::size_t number, const paragraph_pointer& made) {
        of.replace(in, number, made);
        has_changed = true;
    });
    if (has_changed) of.forget_steps();
    return has_changed;
}

}  // namespace rich_text
