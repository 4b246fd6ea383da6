// The properties of a group, read from any bytes; what passes is walked.
#include "properties.h"

#include "openentry.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static shr_heap* heap = shr_heap_create(0);
    COB_THIS session{};
    session.heap = heap;
    ob_open_entry open{};
    session.entry = &open;
    std::vector<std::byte> entry(reinterpret_cast<const std::byte*>(data),
                                 reinterpret_cast<const std::byte*>(data) + size);
    open.buffer = entry.data();
    open.size = static_cast<std::uint32_t>(size);
    ob_group group{};
    group.subpool = shr_subpool_create(heap);
    group.pool = ob_init_conpool(&session, 50, group.subpool);
    if (ob_group_properties* properties = ob_read_group_properties(&session, &group)) {
        for (const auto& each : properties->classes) {
            ob_property_iterator iterator{&each->properties, 0};
            ob_property_pair pair;
            while (ob_property_iter_next(&iterator, &pair) == status::ok)
                if (!each->properties.find(pair.name)) __builtin_trap();
        }
        ob_free_group_property_list(properties);
    }
    shr_subpool_free(heap, group.subpool);
    return 0;
}
