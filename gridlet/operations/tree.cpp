// Functions by which scripts open, close and choose groups.
#include "object.h"

namespace gridlet {

std::int32_t object::expand(std::int32_t row, std::int32_t level) {
    return groups_.open_or_close(row, level, false);
}
std::int32_t object::collapse(std::int32_t row, std::int32_t level) {
    return groups_.open_or_close(row, level, true);
}
std::int32_t object::expand_all() { return groups_.open_or_close_all(false); }
std::int32_t object::collapse_all() { return groups_.open_or_close_all(true); }
std::int32_t object::expand_level(std::int32_t level) { return groups_.open_or_close_level(level, false); }
std::int32_t object::collapse_level(std::int32_t level) { return groups_.open_or_close_level(level, true); }
std::int32_t object::expand_all_children(std::int32_t row, std::int32_t level) {
    return groups_.open_or_close_children(row, level, false);
}
std::int32_t object::collapse_all_children(std::int32_t row, std::int32_t level) {
    return groups_.open_or_close_children(row, level, true);
}
bool object::is_expanded(std::int32_t row, std::int32_t level) { return groups_.is_open(row, level); }
std::int32_t object::select_tree_node(std::int32_t row, std::int32_t level, bool select) {
    return groups_.choose(row, level, select);
}

std::int32_t object::set_detail_height(std::int32_t first, std::int32_t last, std::int32_t height) {
    if (find_row(first) == rows::none || find_row(last) == rows::none || last < first || height < 0)
        return answer::not_there;
    layout().set_height(first, last, std::min(height, longest));
    return answer::done;
}

}  // namespace gridlet
