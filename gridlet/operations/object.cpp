#include "object.h"

#include "gridlet/rows/itemtext.h"
#include "shr/text.h"

namespace gridlet {

object::object(gridlet::number number, gridlet::host& host)
    : number_(number), host_(host), database_([this](event happened, std::initializer_list<value> arguments) {
          return notify(happened, arguments);
      }) {
    take_data(std::make_shared<row_data>(gridlet::rows({})));
    data_->owner = this;
}

void object::take_data(std::shared_ptr<row_data> taken) {
    calculator_.reset();
    data_ = std::move(taken);
    selected_.clear();
    keep_current_row();
}

bool object::define(std::u16string_view text, std::u16string& mistakes, std::u16string_view entry) {
    quillon::report found;
    definition made = read(text, found);
    if (found.is_empty()) check_expressions(made, &host_, found);
    mistakes = text_of(found);
    if (!mistakes.empty() || !is_movable()) return false;
    end_children();
    is_from_outside_ = false;
    entry_ = entry;
    take_definition(std::move(made));
    crosstab_.reset(definition_.crosstab ? new crosstab_source{definition_, without_rows()} : nullptr);
    return true;
}

rows object::without_rows() const {
    std::vector<column_type> types;
    for (const column& each : rows().columns()) types.push_back(each.type());
    return gridlet::rows(types);
}

// Without rows.
void object::take_definition(gridlet::definition given) {
    calculator_.reset();
    edited_.reset();
    formats_.clear();
    definition_ = std::move(given);
    has_definition_ = true;
    closed_ = {};
    has_children_ = false;
    chosen_groups_.clear();
    std::vector<column_type> types;
    columns_.clear();
    for (const element_kind kind : {kinds::column, kinds::computed})
        for (std::size_t i = 0; i < definition_.elements.size(); ++i)
            if (const element& each = definition_.elements[i]; each.kind == kind) {
                columns_.push_back(i);
                if (kind == kinds::column) types.push_back(each.type);
            }
    stored_ = types.size();
    take_data(std::make_shared<row_data>(gridlet::rows(types)));
    data_->owner = this;
    column_ = columns_.empty() ? 0 : 1;
    ++definition_version_;
}

element* object::find_column(column_place column) {
    const auto place = static_cast<std::uint32_t>(column.number) - 1;
    return place < columns_.size() ? &definition_.elements[columns_[place]] : nullptr;
}

std::optional<std::size_t> object::stored_place(column_place column) const {
    const auto place = static_cast<std::uint32_t>(column.number) - 1;
    return place < stored_ ? std::optional<std::size_t>(place) : std::nullopt;
}

std::int32_t object::column_number(std::u16string_view name) const {
    for (std::size_t i = 0; i < columns_.size(); ++i)
        if (same_name(definition_.elements[columns_[i]].name, name)) return static_cast<std::int32_t>(i + 1);
    return 0;
}

// The place in the definition's elements of a computed field; none for all others.
std::optional<std::size_t> object::computed_element(column_place column) const {
    const auto place = static_cast<std::uint32_t>(column.number) - 1;
    if (place < stored_ || place >= columns_.size()) return {};
    return columns_[place];
}

std::optional<type> object::type_of(column_place column) {
    if (const auto place = stored_place(column)) return rows().columns()[*place].type().type;
    const auto computed = computed_element(column);
    if (!computed) return {};
    return compute([&](gridlet::calculator& by) { return by.type_of(*computed); });
}

rows::row object::find_row(std::int32_t row, buffer in) const {
    const auto place = static_cast<std::uint32_t>(row) - 1;
    return place < rows().count(in) ? rows().at(in, place) : rows::none;
}

void object::keep_current_row() {
    const auto count = static_cast<std::int32_t>(rows().count(buffer::main));
    row_ = std::clamp(row_, std::min(count, 1), count);
}

std::int32_t object::get_item(std::int32_t row, column_place column, buffer in, bool retrieved, value& item) {
    const rows::row found = find_row(row, in);
    if (found == rows::none || !find_column(column)) return answer::not_there;
    if (const auto place = stored_place(column))
        item = retrieved ? rows().retrieved(found, *place) : rows().get(found, *place);
    else
        item = compute([&](gridlet::calculator& by) {
            return by.compute(*computed_element(column), in, static_cast<std::size_t>(row) - 1);
        });
    return item.is_null ? answer::null : answer::done;
}

std::int32_t object::get_text_of(std::int32_t row, column_place column, buffer in, bool retrieved,
                                 bool formatted, std::u16string& text) {
    value item;
    const std::int32_t found = get_item(row, column, in, retrieved, item);
    if (found != answer::not_there)
        text = formatted ? shown_text_of(*find_column(column), item) : text_of(item);
    return found;
}

std::int32_t object::set_item(std::int32_t row, column_place column, const value& item) {
    const rows::row found = find_row(row);
    const auto place = stored_place(column);
    if (found == rows::none || !place) return answer::not_there;
    value converted = item;  // as an assignment does it
    return convert(converted, rows().columns()[*place].type().type) && rows().set(found, *place, converted)
               ? answer::done
               : answer::failed;
}

}  // namespace gridlet
