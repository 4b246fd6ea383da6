/*
 * Sends and applies the null flags of a call. The sender calls set() and then write(). The
 * receiver calls expect() for each value it has read and then read(), which makes values null; the
 * order of the expect() calls decides which flag belongs to which part.
 */
#include "nullflags.h"

#include "values.h"

namespace appserver {

void null_flags::write(const std::vector<bool>& of_parts, recording& to) const {
    to.add_count(static_cast<std::uint32_t>(own_.size() + of_parts.size()));
    for (const std::vector<bool>* const flags : {&own_, &of_parts})
        for (const bool flag : *flags) to.add<&orb::stream::write_boolean>(flag);
}

// Keeps pointers to the value and its parts, so none of them may move or go away before read().
void null_flags::expect(std::size_t place, value_record& value) {
    values_.emplace_back(place, &value);
    for (value_record* const part : parts_of(session_, value)) parts_.push_back(part);
}

// A peer may leave out the flags of fields and items.
void null_flags::read(orb::stream& from) {
    const std::uint32_t count = from.read_count(1);
    std::vector<bool> flags;
    while (flags.size() < count && from.status() == orb::failure::none) flags.push_back(from.read_boolean());
    if (from.status() != orb::failure::none) return;
    // Flags that are missing at the end leave their places as they were, that is not null unless
    // set() was called.
    for (std::size_t i = 0; i < std::min(own_.size(), flags.size()); ++i) own_[i] = flags[i];
    const auto apply = [this](value_record& value, bool is_null) {
        value.flags &= ~value_flag::null;
        if (is_null) make_null(session_, value);
    };
    // Fields and items come first: a value that is null has none afterwards.
    if (count == own_.size() + parts_.size())
        for (std::size_t i = 0; i < parts_.size(); ++i) apply(*parts_[i], flags[own_.size() + i]);
    for (const auto& [place, value] : values_) apply(*value, own_[place]);
}

}  // namespace appserver
