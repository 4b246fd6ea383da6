/*
 * Keeps the properties of a connection as a list of named texts, and reads texts such as `a=1,
 * b=2` into such a list. `set` finds an entry by `same_name` and replaces it, so a name occurs
 * once. `set_options` stores the whole text under one name and its parts under their own, so
 * `text` and `number` find an option like any other property. `connection_trace` uses the same
 * reader for its own options.
 */
#include "distrib/connectproperties.h"

#include <algorithm>

#include "connectiontrace.h"
#include "engine/errornumbers.h"
#include "shr/text.h"
#include "shr/textview.h"

namespace distrib {

namespace {

bool is_word(char16_t unit) {
    return (unit >= u'0' && unit <= u'9') || (unit >= u'A' && unit <= u'Z') ||
           (unit >= u'a' && unit <= u'z') || unit == u'_';
}

// Takes a value off the text; false when there is none or its quotes are not closed.
bool take_value(std::u16string_view& text, std::u16string& value) {
    if (!text.empty() && (text.front() == u'"' || text.front() == u'\'')) {
        // A quote cannot be escaped: the next one of the same kind ends the value, though the
        // other kind may stand inside. A quoted value may be empty, an unquoted one may not.
        const std::size_t end = text.find(text.front(), 1);
        if (end == text.npos) return false;
        value = text.substr(1, end - 1);
        text.remove_prefix(end + 1);
        return true;
    }
    value = text.substr(0, text.find_first_of(u" \t\r\n,"));
    text.remove_prefix(value.size());
    return !value.empty();
}

// Whether the property is the password, or a text of options that may set it.
bool holds_password(const named_text& one) {
    // The search ignores case, and a text that contains the word anywhere is hidden whole.
    return same_name(one.name, property::password) ||
           shr::folded(one.value).find(shr::folded(property::password)) != std::u16string::npos;
}

}  // namespace

std::int32_t leading_number(std::u16string_view text) {
    text = shr::trim_left(text, true);
    const bool negative = text.starts_with(u'-');
    if (negative || text.starts_with(u'+')) text.remove_prefix(1);
    // Unsigned arithmetic wraps on overflow instead of being undefined: 4294967297 gives 1. `-5x`
    // gives -5, and a text without digits gives 0.
    std::uint32_t number = 0;
    for (const char16_t digit : text) {
        if (digit < u'0' || digit > u'9') break;
        number = number * 10 + (digit - u'0');
    }
    return static_cast<std::int32_t>(negative ? 0 - number : number);
}

ob_status read_options(std::u16string_view text, std::vector<named_text>& options) {
    for (text = shr::trim_left(text, true); !text.empty(); text = shr::trim_left(text, true)) {
        named_text option;
        option.name =
            text.substr(0, static_cast<std::size_t>(std::ranges::find_if_not(text, is_word) - text.begin()));
        text = shr::trim_left(text.substr(option.name.size()), true);
        if (option.name.empty() || !text.starts_with(u'=')) return status::fail;
        text = shr::trim_left(text.substr(1), true);
        if (!take_value(text, option.value)) return status::fail;
        text = shr::trim_left(text, true);
        // An option is stored only once a comma or the end is known to follow, so `a=1 b=2` yields
        // none, while `a=1,` yields one.
        if (!text.empty() && text.front() != u',') return status::fail;
        options.push_back(std::move(option));
        if (!text.empty()) text.remove_prefix(1);
    }
    return status::ok;
}

const std::u16string* connect_properties::get(std::u16string_view name) const {
    const auto found =
        std::ranges::find_if(all_, [&](const named_text& one) { return same_name(one.name, name); });
    // The pointer leads into the list and is good only until the list changes.
    return found == all_.end() ? nullptr : &found->value;
}

std::u16string_view connect_properties::text(std::u16string_view name) const {
    const std::u16string* const value = get(name);
    return value ? *value : std::u16string_view();
}

std::int32_t connect_properties::number(std::u16string_view name, std::int32_t otherwise) const {
    const std::u16string* const value = get(name);
    // The default is for an absent property only; one that is present without digits gives 0.
    return value ? leading_number(*value) : otherwise;
}

void connect_properties::set(std::u16string_view name, std::optional<std::u16string_view> value) {
    const auto found =
        std::ranges::find_if(all_, [&](const named_text& one) { return same_name(one.name, name); });
    // No value removes the property, whereas an empty text is kept as its value.
    if (!value) {
        if (found != all_.end()) all_.erase(found);
    } else if (found != all_.end()) {
        found->value = *value;
    } else {
        all_.push_back({std::u16string(name), std::u16string(*value)});
    }
}

void connect_properties::set_options(std::u16string_view name, std::optional<std::u16string_view> value) {
    // Options after the first malformed one are ignored.
    std::vector<named_text> former, options;
    // The old text must be read before it is replaced, as it names the properties to remove: when
    // `b=3` replaces `a=1, b=2`, no `a` is left behind.
    static_cast<void>(read_options(text(name), former));
    for (const named_text& option : former) set(option.name, {});
    set(name, value);
    if (value) static_cast<void>(read_options(*value, options));
    for (const named_text& option : options) set(option.name, option.value);
}

void connect_properties::write_to(connection_trace& trace) const {
    for (const named_text& one : all_)
        trace.message(trace_properties, error::property_told,
                      {one.name, holds_password(one) ? std::u16string_view() : one.value});
}

}  // namespace distrib
