// The prototypes of a class in a compiled entry: the records as they are in memory.
#include "objmgr/prototypes.h"
#include "tables/create.h"
#include "tables/section.h"

using namespace objmgr;

ob_flag ob_protolist_read(COB_THIS* session, ob_class_entry* record, shr_subpool subpool) {
    std::uint32_t count = record->ext->prototype_count;
    record->prototypes = nullptr;
    record->prototype_slots = nullptr;
    if (count == 0) return 1;
    record->prototypes = entry_reader(session).refer<ob_prototype>(count, subpool);
    if (record->prototypes)
        record->prototype_slots = create_array<ob_prototype_slot>(session, count, subpool);
    if (!record->prototype_slots) return 0;
    for (std::uint32_t i = 0; i < count; ++i) record->prototype_slots[i] = {record->prototypes + i, nullptr};
    return 1;
}

std::uint32_t ob_protolist_write(COB_THIS* session, ob_class_entry* record) {
    return write_records(session, record->prototypes, record->ext->prototype_count);
}
