// Give a component what a definition lists, such as the variables of a class: one item, all or their number.
// `all` is null when the class is missing.
#pragma once

#include "definition.h"
#include "objmgr/interopobject.h"

namespace reflection {

// Items count from 0.
template <typename Definition, typename Interface>
OVRESULT give_item(const std::vector<slots::counted<Definition>>* all, std::int64_t index,
                   Interface** result) {
    bool is_there = all && index >= 0 && index < static_cast<std::int64_t>(all->size());
    return give_definition(result, is_there ? (*all)[static_cast<std::size_t>(index)].get() : nullptr);
}

template <typename Definition, typename List>
OVRESULT give_list(const std::vector<slots::counted<Definition>>* all, OVRESULT (*create)(List**),
                   List** result) {
    if (!all) return not_found;
    if (OVRESULT status = create(result)) return status;
    for (const auto& each : *all) (*result)->Add(each.get());
    return 0;
}

template <typename Definition>
OVRESULT give_count(const std::vector<slots::counted<Definition>>* all, std::uint32_t* count) {
    OVRESULT given = interop::give(count, static_cast<std::uint32_t>(all ? all->size() : 0));
    return given || all ? given : OVRESULT{not_found};
}

}  // namespace reflection
