// Gridlets whose rows a column offers: the first column of them is stored, the second shown.
#include "gridlet/definition/shown.h"
#include "object.h"

namespace gridlet {

namespace {

std::u16string key_of(const element& column) {
    return column.name + u" " + std::u16string(column[property::child]);
}

}  // namespace

void object::end_children() {
    for (const auto& [column, child] : std::exchange(children_, {})) end_gridlet(child);
}

void object::end() {
    has_ended_ = true;
    database_.end();
    end_children();
}

// It begins with this one's connection, and is empty until somebody retrieves it.
number object::child_of(std::u16string_view column) {
    const element* of = definition_.find(column);
    if (has_ended_ || !of || (*of)[property::child].empty()) return 0;
    if (const auto found = children_.find(key_of(*of)); found != children_.end()) return found->second;
    std::u16string definition, mistakes;
    if (!host_.read_entry((*of)[property::child], definition)) return 0;
    const gridlet::number made = make_gridlet(host_);
    const std::shared_ptr<object> child = find_gridlet(made);
    if (!child->define(definition, mistakes, (*of)[property::child])) {
        end_gridlet(made);
        return 0;
    }
    if (connection_) child->use_connection(connection_);
    if (database_.login()) child->use_login(*database_.login());
    children_[key_of(*of)] = made;
    return made;
}

// By the child's rows, if the column has one that is there.
std::u16string object::shown_text_of(const element& column, const value& item) {
    const auto found = children_.empty() ? children_.end() : children_.find(key_of(column));
    const std::shared_ptr<object> child = found == children_.end() ? nullptr : find_gridlet(found->second);
    if (child && child->stored_ > 1 && !item.is_null) {
        const gridlet::rows& rows = child->rows();
        for (std::size_t i = 0; i < rows.count(buffer::main); ++i) {
            const rows::row row = rows.at(buffer::main, i);
            value offered = rows.get(row, 0);
            if (convert(offered, item.type) && is_equal(offered, item)) return text_of(rows.get(row, 1));
        }
    }
    return formats_.try_emplace(&column, column).first->second.text(item);
}

}  // namespace gridlet
