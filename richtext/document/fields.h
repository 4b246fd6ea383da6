// Input fields: named ranges for data. Names ignore case.
#pragma once

#include "document.h"
#include "texts.h"

namespace rich_text {

bool is_same_name(std::u16string_view a, std::u16string_view b);

struct found_field {
    band in = band::body;
    std::size_t paragraph = 0, number = 0;  // `number` is the index in the paragraph's fields
};

const field& field_of(const contents& in, const found_field& which);
range range_of(const contents& in, const found_field& which);
std::u16string data_of(const contents& in, const found_field& which);  // LF ends a line

// Returns the field around a place, including its two ends.
std::optional<found_field> field_at(const contents& in, band which, place where);

enum class location : std::uint8_t { first, last, next, previous };
// Searches one band, for `next` and `previous` from `from`; with a name, only the fields of that name.
std::optional<found_field> locate(const contents& in, band which, location where, place from,
                                  std::u16string_view name = {});

// Returns the first field with this name, looking in the body first.
std::optional<found_field> find_field(const contents& in, std::u16string_view name);

// Returns the new data of a field with this name; null when it keeps its present data.
using data_source =
    std::function<const std::u16string*(std::u16string_view name, std::u16string_view present)>;
// Sets the data of fields, in a document or in a copy that is about to be printed. Returns their number.
std::size_t change_data(document& of, const data_source& data, std::span<const band> bands = all_bands);
std::size_t change_data(contents& of, const data_source& data, std::span<const band> bands = all_bands);
// Sets the data of all fields with this name. Line ends in the data stay.
template <class Document>
std::size_t change_data(Document& of, std::u16string_view name, std::u16string_view data,
                        std::span<const band> bands = all_bands) {
    const std::u16string made = with_line_ends(data);
    const auto source = [&](std::u16string_view each, std::u16string_view) {
        return is_same_name(each, name) ? &made : nullptr;
    };
    return change_data(of, source, bands);
}

// Replaces a range by a field, whose first data is the text of the range. Returns false where another field
// is, when the range covers several paragraphs, and without a name.
[[nodiscard]] bool insert_field(document& of, band in, range where, std::u16string_view name);
// Removes the field with its text.
void remove_field(document& of, const found_field& which);

}  // namespace rich_text
