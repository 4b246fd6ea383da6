/*
 * Finds a routine by its name and a written list of argument types. The list is split at its
 * commas, each piece is parsed into a type name, flags and array bounds, and the name is resolved
 * to a type. Once all pieces are added, the search runs over them together and yields the slot of
 * the routine, or `no_index` when a piece is invalid or nothing matches.
 */
#include "argumenttypes.h"

#include "lookup.h"
#include "objmgr/fields.h"
#include "objmgr/objects.h"
#include "reflect/reflection.h"
#include "shr/text.h"
#include "shr/textview.h"

namespace reflection {

namespace {

// Consumes the text from the front. Each step also skips the blanks behind what it took, so the
// next one starts at a visible character.
class type_reader {
  public:
    explicit type_reader(std::u16string_view text) : rest_(text) { skip_space(); }

    // From "ref integer[1 to 5]" it reads a reference, the type "integer" and one bound from 1 to
    // 5. Empty brackets give an array without bounds, and text left at the end makes it fail.
    std::optional<argument_text> run() {
        argument_text read;
        // "readonly" is accepted but not recorded. Either word needs a blank behind it, so "ref"
        // alone is read as a type name.
        if (!take_word(u"readonly")) read.by_reference = take_word(u"ref");
        std::size_t end = std::min(rest_.find(u'['), rest_.size());
        read.type = rest_.substr(0, end);
        while (!read.type.empty() && shr::is_blank(read.type.back())) read.type.pop_back();
        rest_.remove_prefix(end);
        read.is_array = take(u'[');
        if (read.is_array && !take(u']') && !read_bounds(read.bounds)) return std::nullopt;
        return rest_.empty() && !read.type.empty() ? std::optional(std::move(read)) : std::nullopt;
    }

  private:
    void skip_space() {
        while (!rest_.empty() && shr::is_blank(rest_.front())) rest_.remove_prefix(1);
    }
    bool take(char16_t unit) {
        if (rest_.empty() || rest_.front() != unit) return false;
        rest_.remove_prefix(1);
        skip_space();
        return true;
    }
    // Takes a word that has a space behind it.
    bool take_word(std::u16string_view word) {
        if (!rest_.starts_with(word) || rest_.size() == word.size() || !shr::is_blank(rest_[word.size()]))
            return false;
        rest_.remove_prefix(word.size());
        skip_space();
        return true;
    }

    bool read_number(std::int32_t& number) {
        const bool is_negative = take(u'-');
        std::int64_t value = 0;
        bool has_digits = false;
        for (; !rest_.empty() && rest_.front() >= u'0' && rest_.front() <= u'9'; rest_.remove_prefix(1)) {
            value = value * 10 + (rest_.front() - u'0');
            // Allows one more than INT32_MAX so that -2147483648 can be read, and stops long digit
            // strings before `value` overflows.
            if (value > std::int64_t{INT32_MAX} + 1) return false;
            has_digits = true;
        }
        value = is_negative ? -value : value;
        number = static_cast<std::int32_t>(value);
        skip_space();
        // Without a minus, 2147483648 changes in the cast and no longer equals `value`, so it
        // fails.
        return has_digits && number == value;
    }

    // Reads the bounds and the closing bracket.
    bool read_bounds(std::vector<ob_array_bound>& bounds) {
        do {
            ob_array_bound each{1, 0};
            if (!read_number(each.upper)) return false;
            // A lone number is the upper bound; with "to" behind it, it becomes the lower one.
            if (take_word(u"to")) {
                each.lower = each.upper;
                if (!read_number(each.upper)) return false;
            }
            bounds.push_back(each);
        } while (take(u','));
        return take(u']');
    }

    std::u16string_view rest_;
};

}  // namespace

std::optional<argument_text> argument_text::read(std::u16string_view text) {
    // The reader only holds a view, so this copy must live until `run` has returned.
    const std::u16string small = shr::folded(text);
    return type_reader(small).run();
}

// The class's own entry is searched first, since it may have types that are not global.
bool argument_types_given::add(std::u16string_view text) {
    std::optional<argument_text> read = argument_text::read(text);
    if (!read) return false;
    std::uint16_t local = ob_type_reference(runtime_, described_.group, read->type.c_str());
    described_type type = local == no_class ? find_type(runtime_, read->type.c_str())
                                            : described_type{described_.group->id, local};
    if (type.is_none()) return false;
    // Bit 0 marks an array and bit 1 a reference, so an array by reference has 3.
    const auto flags = static_cast<std::uint16_t>(read->is_array | read->by_reference << 1);
    // The pointer to the bounds stays null here; `find` sets it. Their number is read before they
    // are moved, as braces evaluate from left to right.
    all_.push_back(
        {{type.type, type.group_id, flags, static_cast<std::uint32_t>(read->bounds.size()), nullptr},
         std::move(read->bounds)});
    return true;
}

std::optional<described_routine> argument_types_given::find(const char16_t* name, bool is_event) const {
    std::vector<ob_given_argument> arguments;
    for (const given& each : all_) {
        arguments.push_back(each.argument);
        // Points into `all_`, which must not change until the search is over.
        if (!each.bounds.empty()) arguments.back().bounds = each.bounds.data();
    }
    const ob_routine_search search{described_.group, described_.place().type, name, is_event, arguments};
    ob_found_routine found;
    if (!ob_find_called_routine(runtime_, &search, &found)) return std::nullopt;
    return described_routine{{found.group->id, found.class_id}, found.prototype, found.slot};
}

}  // namespace reflection

std::uint16_t reflection::find_routine_by_types(COB_THIS* session, OB_RUNTIME_CLASS* its_class,
                                                const char16_t* name, bool is_event,
                                                std::u16string_view types) {
    reflection::argument_types_given arguments(session, {its_class->group, its_class->record});
    // An empty list skips the loop and searches for a routine without arguments.
    for (bool is_more = !types.empty(); is_more;) {
        // Commas within brackets belong to the bounds.
        std::size_t end = 0;
        // "integer[1,2],string" is split into "integer[1,2]" and "string".
        for (bool is_inside = false; end < types.size() && (is_inside || types[end] != u','); ++end)
            is_inside = types[end] == u'[' || (is_inside && types[end] != u']');
        if (!arguments.add(types.substr(0, end))) return no_index;
        // True whenever a comma was found, so a comma at the end leads to one more, empty piece,
        // which `add` rejects.
        is_more = end < types.size();
        types.remove_prefix(end + is_more);
    }
    const std::optional<reflection::described_routine> found = arguments.find(name, is_event);
    return found ? found->slot : no_index;
}
