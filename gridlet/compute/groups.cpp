#include "groups.h"

namespace gridlet {

computed_column::computed_column(const expression& given, const surroundings& sees,
                                 std::span<const rows::row> rows) {
    if (given.result->run == steps::read_column) {
        column_ = &sees.rows.columns()[given.result->source];
        return;
    }
    column_ = &own_.emplace(column_type{given.type()});
    if (rows.empty()) return;
    own_->resize(std::size_t{std::ranges::max(rows)} + 1);
    frame at(given, sees, rows.size());
    for (std::size_t first = 0; first < rows.size(); first += frame::block) {
        const auto part = rows.subspan(first, std::min(frame::block, rows.size() - first));
        const items& made = at.compute(part, first);
        // `set` can't fail: the column has the items' type.
        for (std::size_t i = 0; i < part.size(); ++i) (void)own_->set(part[i], made.get(i));
    }
    has_failed_ = at.has_failed();
}

std::span<const std::uint32_t> groups::starts(std::int32_t level) {
    static constexpr std::uint32_t whole[] = {0};
    if (level == 0) return whole;
    if (version_ != sees_.rows.version()) find();
    return levels_[static_cast<std::size_t>(level) - 1].starts;
}

groups::range groups::around(std::int32_t level, std::size_t place) {
    const auto all = starts(level);
    const auto next = std::ranges::upper_bound(all, place);
    return {*std::prev(next), next == all.end() ? sees_.rows.count(buffer::main) : *next};
}

void groups::find() {
    version_ = sees_.rows.version();
    const std::span<const rows::row> list = sees_.rows.list(buffer::main);
    std::vector<std::uint8_t> begins(list.size());
    if (!list.empty()) begins[0] = true;
    for (level& each : levels_) {
        computed_column(*each.field, sees_, list).get().mark_changes(list, begins);
        each.starts.clear();
        for (std::size_t i = 0; i < list.size(); ++i)
            if (begins[i]) each.starts.push_back(static_cast<std::uint32_t>(i));
    }
}

}  // namespace gridlet
