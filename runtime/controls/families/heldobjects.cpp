#include "heldobjects.h"

#include "embed/records.h"
#include "windows/windows.h"

void controls::load_first(const FN_CTLDATA& record, ole::control& held) {
    const visible_fields fields(record);
    const std::u16string name = fields.text(attribute::entryname);
    if (name.empty()) return;
    const std::string all = windows::find_bytes(record.session, name.substr(0, name.rfind(u'.')) + u".bin");
    embed::record_reader objects(all);
    std::string_view object;
    for (std::int32_t i = 0; i <= fields.number(attribute::entryindex) && !objects.failed(); ++i)
        object = objects.take(objects.number());
    (void)held.load(object);  // there is nothing that it could cost
}
