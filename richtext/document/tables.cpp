#include "tables.h"

namespace rich_text {

namespace {

template <class Belongs>
paragraphs around(const story& in, std::size_t paragraph, Belongs belongs) {
    paragraphs found{paragraph, paragraph + 1};
    while (found.begin > 0 && belongs(*in[found.begin - 1])) --found.begin;
    while (found.end < in.size() && belongs(*in[found.end])) ++found.end;
    return found;
}

}  // namespace

paragraphs row_around(const story& in, std::size_t paragraph) {
    return around(in, paragraph, [&row = in[paragraph]->row](const auto& each) { return each.row == row; });
}

paragraphs cell_around(const story& in, std::size_t paragraph) {
    return around(in, paragraph, [&of = *in[paragraph]](const auto& each) {
        return each.row == of.row && each.cell == of.cell;
    });
}

paragraphs table_around(const story& in, std::size_t paragraph) {
    return around(in, paragraph, [](const auto& each) { return each.row != nullptr; });
}

bool is_joined_at(const table_row& row, std::int32_t left) {
    std::int32_t edge = row.left;
    for (const table_cell& each : row.cells) {
        if (edge == left) return each.joins_above;
        edge += each.width;
    }
    return false;
}

story with_own_rows(const story& of) {
    std::shared_ptr<const table_row> old, own;
    story made;
    made.reserve(of.size());
    for (const paragraph_pointer& each : of) {
        if (!each->row) {
            made.push_back(each);
            continue;
        }
        if (each->row != old) own = std::make_shared<const table_row>(*each->row);
        old = each->row;
        auto copy = std::make_shared<paragraph>(*each);
        copy->row = own;
        made.push_back(std::move(copy));
    }
    return made;
}

}  // namespace rich_text
