// The properties of a group are read from any bytes. Each one that is listed must be found by its name.
#include "objmgr/properties.h"

#include "openedentry.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    opened_entry entry(data, size);
    ob_group group{};
    group.subpool = entry.subpool;
    group.pool = ob_init_conpool(&entry.session, 50, group.subpool);
    if (ob_group_properties* properties = objmgr::read_group_properties(&entry.session, &group)) {
        for (const auto& each : properties->classes) {
            ob_property_iterator iterator{&each->properties, 0};
            ob_property_pair pair;
            while (ob_property_iter_next(&iterator, &pair) == status::ok)
                if (!each->properties.find(pair.name)) __builtin_trap();
        }
        ob_free_group_property_list(properties);
    }
    return 0;
}
