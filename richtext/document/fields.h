// Input fields: ranges with a name, for data. Case makes no difference in names.
#pragma once

#include "document.h"

namespace rich_text {

bool is_same_name(std::u16string_view a, std::u16string_view b);

struct found_field {
    band in = band::body;
    std::size_t paragraph = 0, number = 0;  // the latter among the fields of the paragraph
};

const field& field_of(const contents& in, const found_field& which);
range range_of(const contents& in, const found_field& which);
std::u16string data_of(const contents& in, const found_field& which);  // LF ends a line

// The field around a place, of which both ends count.
std::optional<found_field> field_at(const contents& in, band which, place where);

enum class location : std::uint8_t { first, last, next, previous };
// In one band; next and previous ones as seen from `from`. Only those of the name, if there is one.
std::optional<found_field> locate(const contents& in, band which, location where, place from,
                                  std::u16string_view name = {});

// The first of the name, with the body before other bands.
std::optional<found_field> find_field(const contents& in, std::u16string_view name);

// All fields of the name, in all bands or in those given, get the data; each line end in it stays one.
// Answers how many there are.
std::size_t change_data(document& of, std::u16string_view name, std::u16string_view data,
                        std::span<const band> bands = all_bands);
// The same for a copy that is about to be printed.
std::size_t change_data(contents& of, std::u16string_view name, std::u16string_view data,
                        std::span<const band> bands = all_bands);

// An empty field in place of a range; its text becomes the field's first data. False where another field is,
// or when the range goes over several paragraphs.
[[nodiscard]] bool insert_field(document& of, band in, range where, std::u16string_view name);
// The field goes, and its text with it.
void remove_field(document& of, const found_field& which);

}  // namespace rich_text
