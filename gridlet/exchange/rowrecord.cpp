#include "rowrecord.h"

namespace gridlet {

row_record take_record(const rows& from, rows::row row) {
    row_record taken{from.status_of(row)};
    for (std::size_t i = 0; i < from.columns().size(); ++i) {
        taken.items.push_back(from.columns()[i].get_whole(row));
        taken.marked.push_back(from.status_of(row, i) == status::changed);
        taken.retrieved.push_back(from.in_table(row, i));
    }
    return taken;
}

bool put_record(rows& to, rows::row row, const row_record& record) {
    const bool is_new = record.status >= status::new_;
    if (record.items.size() != to.columns().size()) return false;
    to.set_status(row, is_new ? status::new_ : status::unchanged);
    for (std::size_t i = 0; i < record.items.size(); ++i)
        if (!to.fill(row, i, record.marked[i] && !is_new ? record.retrieved[i] : record.items[i]))
            return false;
    for (std::size_t i = 0; i < record.items.size(); ++i)
        if (record.marked[i] && !to.set(row, i, record.items[i])) return false;
    if (to.status_of(row) == record.status) return true;
    // A changed row may have no marked item left, so the status is set first.
    to.set_status(row, record.status);
    for (std::size_t i = 0; i < record.marked.size(); ++i)
        if (!record.marked[i]) (void)to.set_status(row, i, status::unchanged);
    return true;
}

bool insert_record(rows& to, buffer in, std::size_t place, const row_record& record) {
    const rows::row added = to.insert(in, place, status::unchanged);
    if (put_record(to, added, record)) return true;
    to.discard(in, place);
    return false;
}

}  // namespace gridlet
