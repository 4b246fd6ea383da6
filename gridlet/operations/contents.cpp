#include "contents.h"

#include "gridlet/view/viewcontrol.h"

namespace gridlet {

// Views may have looked for changes while the script ran. The caller changes more after this, so they are
// asked to look again.
std::int32_t contents::notify(event happened, std::initializer_list<value> arguments) const {
    if (has_ended_) return 0;
    const std::int32_t answer = host_.notify(number_, happened, {arguments.begin(), arguments.size()});
    views_look_again();
    return answer;
}

contents::contents(gridlet::number number, gridlet::host& host)
    : number_(number), host_(host), data_(std::make_shared<row_data>(gridlet::rows({}))) {
    data_->owner = this;
    data_->users = {number};
}

void contents::use_data(std::shared_ptr<row_data> given) {
    calculator_.reset();
    std::erase(data_->users, number_);
    data_ = std::move(given);
    data_->users.push_back(number_);
}

void contents::definition_has_changed() {
    if (calculator_) calculator_->forget();
    ++definition_version_;
}

gridlet::rows contents::without_rows() const {
    gridlet::rows made(types_of(definition_));
    made.count_on_from(rows());
    return made;
}

void contents::use_definition(gridlet::definition given) {
    calculator_.reset();
    definition_ = std::move(given);
    has_definition_ = true;
    columns_.clear();
    for (const element_kind kind : {kinds::column, kinds::computed, kinds::document})
        for (std::size_t i = 0; i < definition_.elements.size(); ++i)
            if (definition_.elements[i].kind == kind) columns_.push_back(i);
    use_data(std::make_shared<row_data>(without_rows()));
    data_->owner = this;
    stored_ = rows().columns().size();
    ++definition_version_;
}

const element* contents::find_column(column_place column) const {
    const auto place = static_cast<std::uint32_t>(column.number) - 1;
    return place < columns_.size() ? &definition_.elements[columns_[place]] : nullptr;
}

std::optional<std::size_t> contents::stored_place(column_place column) const {
    const auto place = static_cast<std::uint32_t>(column.number) - 1;
    return place < stored_ ? std::optional<std::size_t>(place) : std::nullopt;
}

std::int32_t contents::column_number(std::u16string_view name) const {
    for (std::size_t i = 0; i < columns_.size(); ++i)
        if (same_name(definition_.elements[columns_[i]].name, name)) return static_cast<std::int32_t>(i + 1);
    return 0;
}

std::optional<std::size_t> contents::computed_element(column_place column) const {
    const auto place = static_cast<std::uint32_t>(column.number) - 1;
    if (place < stored_ || place >= columns_.size() || find_column(column)->kind != kinds::computed)
        return {};
    return columns_[place];
}

std::optional<type> contents::type_of(column_place column) {
    if (const auto place = stored_place(column)) return rows().columns()[*place].type().type;
    const auto computed = computed_element(column);
    if (!computed) return {};
    return compute([&](gridlet::calculator& by) { return by.type_of(*computed); });
}

bool contents::read_items(column_place column, bool runs_scripts, const calculator::taking& take) {
    const std::size_t end = rows().count(buffer::main);
    if (const auto computed = computed_element(column)) {
        const row_lock lock(data_);
        return calculator(definition_, rows(), &host_, !runs_scripts || is_from_outside_)
            .compute(*computed, property::value, 0, end, take);
    }
    const auto place = stored_place(column);
    if (!place) return false;
    items block(rows().columns()[*place].type().type, frame::block);
    const std::span<const rows::row> all = rows().list(buffer::main);
    for (std::size_t first = 0; first < end; first += frame::block) {
        const auto part = all.subspan(first, std::min(frame::block, end - first));
        block.load(rows().columns()[*place], part);
        take(block, part.size());
    }
    return true;
}

rows::row contents::find_row(std::int32_t row, buffer in) const {
    const auto place = static_cast<std::uint32_t>(row) - 1;
    return place < rows().count(in) ? rows().at(in, place) : rows::none;
}

std::int32_t contents::get_item(std::int32_t row, column_place column, buffer in, bool retrieved,
                                value& item) {
    const rows::row found = find_row(row, in);
    if (found == rows::none || !find_column(column)) return answer::not_there;
    if (const auto place = stored_place(column))
        item = retrieved ? rows().retrieved(found, *place) : rows().get(found, *place);
    else if (!computed_element(column))
        item = {type::text, true};  // documents are not retrieved with the row
    else
        item = compute([&](gridlet::calculator& by) {
            return by.compute(*computed_element(column), in, static_cast<std::size_t>(row) - 1);
        });
    return item.is_null ? answer::null : answer::done;
}

void contents::take_back_change(std::uint32_t row, column_place column) {
    const rows::row found = rows().find(row);
    const auto place = stored_place(column);
    if (found != rows::none && place) rows().take_back_change(found, *place);
}

std::int32_t contents::set_item_of(rows::row row, column_place column, const value& item) {
    const auto place = stored_place(column);
    if (row == rows::none || !place) return answer::not_there;
    value converted = item;  // converted as in an assignment
    return convert(converted, rows().columns()[*place].type().type) && rows().set(row, *place, converted)
               ? answer::done
               : answer::failed;
}

}  // namespace gridlet
