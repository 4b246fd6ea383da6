// Gridlets whose rows a column offers: the first column of them is stored, the second shown.
#include "gridlet/definition/shown.h"
#include "object.h"

namespace gridlet {

namespace {

std::u16string key_of(const element& column) {
    return column.name + u" " + std::u16string(column[property::child]);
}

// Equal for equal values: the columns of parent and child may have different types.
std::u16string comparable_text(value item) {
    const bool has_places = is_number(item.type) && convert(item, type::decimal);
    if (item.type == type::date) (void)convert(item, type::datetime);
    std::u16string text = text_of(item);
    if (has_places && text.find(u'.') != text.npos) {
        text.erase(text.find_last_not_of(u'0') + 1);
        if (text.back() == u'.') text.pop_back();
    }
    return text;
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
    child->database_.use_that_of(database_);
    children_[key_of(*of)] = made;
    return made;
}

std::shared_ptr<object> object::retrieved_child_of(std::u16string_view column) {
    std::shared_ptr<object> child = find_gridlet(child_of(column));
    if (child && !child->row_count() && !child->definition_.select.empty()) (void)child->retrieve({});
    return child;
}

// Once. Those that want arguments are left to scripts.
void object::retrieve_children() {
    if (has_children_ || !row_count() || !database_.is_connected()) return;
    has_children_ = true;
    std::vector<std::u16string> names;
    for (const element& each : definition_.elements)
        if (!each[property::child].empty()) names.push_back(each.name);
    for (const std::u16string& each : names) {
        const std::shared_ptr<object> child = find_gridlet(child_of(each));
        if (child && child->definition_.arguments.empty()) (void)retrieved_child_of(each);
    }
}

std::int32_t object::row_offering(const value& item) {
    const std::pair<const void*, std::uint64_t> now{data_.get(), rows().version()};
    if (offered_.version != now) {
        offered_ = {now};
        for (std::int32_t row = 1; row <= row_count(); ++row) {
            value offered;
            (void)get_item(row, {1}, buffer::main, false, offered);
            offered_.rows.emplace(comparable_text(offered), row);
        }
    }
    const auto found = offered_.rows.find(comparable_text(item));
    return found == offered_.rows.end() ? 0 : found->second;
}

std::u16string object::offered_text(std::int32_t row) {
    std::u16string text;
    (void)get_text_of(row, {type_of({2}) ? 2 : 1}, buffer::main, false, true, text);
    return text;
}

// By the child's rows, if the column has one that is there.
std::u16string object::shown_text_of(const element& column, const value& item) {
    const auto found = children_.empty() ? children_.end() : children_.find(key_of(column));
    const std::shared_ptr<object> child = found == children_.end() ? nullptr : find_gridlet(found->second);
    if (child && !item.is_null && child->type_of({2}))
        if (const std::int32_t row = child->row_offering(item)) return child->offered_text(row);
    return formats_.try_emplace(&column, column).first->second.text(item);
}

}  // namespace gridlet
