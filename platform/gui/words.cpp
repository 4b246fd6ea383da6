#include "gui/words.h"

#include <libintl.h>

#include <algorithm>
#include <optional>

#include "win/utf8.h"

namespace gui {

namespace {

constexpr char catalogue[] = "gtk30", of_buttons[] = "Stock label\4";

// Where the desktop says the same in other words.
constexpr std::pair<std::u16string_view, const char*> others[]{{u"Select &all", "Select _All"},
                                                               {u"New &folder...", "Create Folder"},
                                                               {u"New folder", "Create Folder"},
                                                               {u"Changed", "Modified"},
                                                               {u"&Choose", "_Select"},
                                                               {u"Save as", "Save _As"},
                                                               {u"Mi&nimise", "Minimize"},
                                                               {u"Ma&ximise", "Maximize"},
                                                               {u"&Hidden files", "Show _Hidden Files"}};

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

std::u16string word(std::u16string_view english) {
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
    if (!found) return std::u16string(english);
    std::u16string made = win::from_utf8(*found);
    if (english.find(u'&') == english.npos) return without_letter(std::move(made));
    std::ranges::replace(made, u'_', u'&');
    return made;
}

}  // namespace gui
