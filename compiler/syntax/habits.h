// Words of other programming languages, and what to write instead. They may be names here, so they are looked
// up only where a statement that begins with one is wrong.
#pragma once

#include <string_view>
#include <utility>

namespace quillon {

// Returns the foreign word and what to write in its place; both empty for other words.
inline std::pair<std::u16string_view, std::u16string_view> habit_behind(std::u16string_view word) {
    constexpr std::pair<std::u16string_view, std::u16string_view> habits[] = {
        {u"break", u"exit"},     {u"next", u"end for"},   {u"endif", u"end if"}, {u"do", u"while"},
        {u"loop", u"end while"}, {u"elif", u"elseif"},    {u"elsif", u"elseif"}, {u"switch", u"case"},
        {u"default", u"else"},   {u"raise", u"throw"},    {u"except", u"catch"}, {u"bool", u"boolean"},
        {u"float", u"double"},   {u"const", u"constant"}, {u"#", u"//"}};
    if (word.starts_with(u'#')) word = u"#";
    for (const auto& each : habits)
        if (each.first == word) return each;
    return {};
}

// Returns the word for a foreign value, such as `this` for `self`; empty for other words.
inline std::u16string_view own_value_for(std::u16string_view word) {
    constexpr std::pair<std::u16string_view, std::u16string_view> values[] = {
        {u"self", u"this"}, {u"me", u"this"}, {u"nil", u"null"}, {u"none", u"null"}};
    for (const auto& [foreign, own] : values)
        if (foreign == word) return own;
    return {};
}

}  // namespace quillon
