#include "gui/words.h"

#include <libintl.h>

#include <algorithm>
#include <optional>

#include "shr/textview.h"
#include "win/utf8.h"

namespace gui {

namespace {

constexpr char catalogue[] = "gtk30";
// The same word may have several translations in the catalogue; each context ends with \4.
constexpr std::string_view contexts[]{"", "Stock label\4", "printing option value\4",
                                      "print operation status\4"};

std::optional<std::string> find(const std::string& text) {
    const char* const found = dgettext(catalogue, text.c_str());
    return found == text.c_str() ? std::nullopt : std::optional<std::string>(found);
}

// Removes the mark of a button's letter. The letter may stand behind a word that doesn't have it: はい(_Y).
std::u16string without_letter(std::u16string text) {
    const std::size_t mark = text.find(u'_');
    if (mark == text.npos) return text;
    const bool is_behind = mark && text[mark - 1] == u'(' && text.find(u')', mark) == mark + 2;
    return is_behind ? text.erase(mark - 1, 4) : text.erase(mark, 1);
}

}  // namespace

namespace {

std::optional<std::u16string> find_word(std::u16string_view english) {
    // Under an empty text the catalogue has its own description.
    if (english.empty()) return std::u16string();
    [[maybe_unused]] static const char* const encoding = bind_textdomain_codeset(catalogue, "UTF-8");
    std::u16string as_there(english);
    std::ranges::replace(as_there, u'&', u'_');
    const std::string text = win::to_utf8(as_there);
    std::optional<std::string> found;
    std::string plain = text;
    std::erase(plain, '_');
    for (const std::string& each : {text, "_" + text, plain})
        for (const std::string_view context : contexts)
            if (!found) found = find(std::string(context) + each);
    if (!found) return std::nullopt;
    std::u16string made = win::from_utf8(*found);
    if (english.find(u'&') == english.npos) return without_letter(std::move(made));
    std::ranges::replace(made, u'_', u'&');
    return made;
}

bool speaks_english() { return word(u"Cancel") == u"Cancel"; }

// Returns the colon of the desktop's language: some write a blank before it, or have a sign of their own.
std::u16string colon() {
    const std::u16string name = word(u"Name:");
    return name.substr(name.find_last_not_of(u":\uFF1A \u00A0\u202F") + 1);
}

}  // namespace

std::u16string word(std::u16string_view english) {
    if (auto found = find_word(english)) return *found;
    if (english.ends_with(u':') && english != u"Name:")
        if (const auto found = find_word(english.substr(0, english.size() - 1))) return *found + colon();
    if (english.ends_with(u"..."))
        if (const auto found = find_word(english.substr(0, english.size() - 3))) return *found + u"...";
    return std::u16string(english);
}

std::u16string word_or_nothing(std::u16string_view english) {
    return speaks_english() ? std::u16string(english) : find_word(english).value_or(u"");
}

std::u16string numbered(std::u16string_view what, int number, int all) {
    const std::u16string first = shr::digits(number), last = shr::digits(all);
    if (speaks_english()) return std::u16string(what) + u' ' + first + u" of " + last;
    std::u16string text = find_word(std::u16string(what) + u" %u").value_or(u"%u");
    const std::size_t place = text.find(u"%u");
    return place == text.npos ? text : text.replace(place, 2, first + u'/' + last);
}

}  // namespace gui
