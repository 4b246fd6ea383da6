#include "gui/words.h"

#include <libintl.h>

#include <algorithm>
#include <optional>

#include "shr/textview.h"
#include "win/utf8.h"

namespace gui {

namespace {

constexpr char catalogue[] = "gtk30", of_buttons[] = "Stock label\4";

// Where the desktop says the same in other words.
constexpr std::pair<std::u16string_view, const char*> others[]{
    {u"Select &all", "Select _All"},
    {u"New &folder...", "Create Folder"},
    {u"New folder", "Create Folder"},
    {u"Changed", "Modified"},
    {u"&Choose", "_Select"},
    {u"Save as", "Save _As"},
    {u"Mi&nimise", "Minimize"},
    {u"Ma&ximise", "Maximize"},
    {u"&Hidden files", "Show _Hidden Files"},
    {u"This folder can't be read.", "Could not read the contents of the folder"},
    {u"There is a file “%s” already. Replace it?",
     "A file named “%s” already exists.  Do you want to replace it?"},
    {u"Choose a colour", "Pick a Color"},
    {u"&Own colours", "Custom"},
    {u"Log on", "_Connect"},
    {u"&Details...", "Show Details"},
    {u"Underlined", "_Underline"},
    {u"Strikeout", "_Strikethrough"},
    {u"Text colour", "_Color"},
    {u"Centred", "_Center"},
    {u"Justified", "_Fill"},
    {u"&Direction:", "Or_ientation:"},
    {u"Upright", "Portrait"},
    {u"Across", "Landscape"},
    {u"A&ll", "_All Pages"},
    {u"&From", "Range"},
    {u"&Copies:", "Copie_s:"},
    {u"One &set after the other", "C_ollate"},
    {u"&Both sides:", "T_wo-sided:"},
    {u"Turned at the long edge", "printing option value\4Long Edge (Standard)"},
    {u"Turned at the short edge", "printing option value\4Short Edge (Flip)"},
    {u"In c&olour", "Color"},
    {u"Looking for printers...", "Getting printer information…"},
    {u"The usual one", "printing option value\4Printer Default"},
    {u"PDF file", "PDF"},
    {u"PDF files", "PDF"},
    {u"Write...", "_Save"},
    {u"Write a PDF file", "Print to File"},
    {u"Printing", "print operation status\4Printing"}};

std::optional<std::string> find(const std::string& text) {
    const char* const found = dgettext(catalogue, text.c_str());
    return found == text.c_str() ? std::nullopt : std::optional<std::string>(found);
}

// Letters of buttons may stand behind words that don't have them: はい(_Y).
std::u16string without_letter(std::u16string text) {
    const std::size_t mark = text.find(u'_');
    if (mark == text.npos) return text;
    const bool is_behind = mark && text[mark - 1] == u'(' && text.find(u')', mark) == mark + 2;
    return is_behind ? text.erase(mark - 1, 4) : text.erase(mark, 1);
}

}  // namespace

namespace {

std::optional<std::u16string> find_word(std::u16string_view english) {
    if (english.empty()) return std::u16string();  // catalogues say there who has translated them
    [[maybe_unused]] static const char* const encoding = bind_textdomain_codeset(catalogue, "UTF-8");
    std::u16string as_there(english);
    std::ranges::replace(as_there, u'&', u'_');
    std::string text = win::to_utf8(as_there);
    const auto other =
        std::ranges::find(others, english, &std::pair<std::u16string_view, const char*>::first);
    if (other != std::end(others)) text = other->second;
    std::optional<std::string> found = find(text);
    std::string plain = text;
    std::erase(plain, '_');
    for (const std::string& each : {of_buttons + text, "_" + text, of_buttons + ("_" + text), plain})
        if (!found) found = find(each);
    if (!found) return std::nullopt;
    std::u16string made = win::from_utf8(*found);
    if (english.find(u'&') == english.npos) return without_letter(std::move(made));
    std::ranges::replace(made, u'_', u'&');
    return made;
}

bool speaks_english() { return word(u"Cancel") == u"Cancel"; }

// Some languages write a blank before it, or a sign of their own.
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
