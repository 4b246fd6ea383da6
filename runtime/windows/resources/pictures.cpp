// Finds pictures, pointers and icons by name. A session reads a picture once and shares it while it is used.
#include <cctype>
#include <charconv>
#include <map>

#include "draw/fewerpixels.h"
#include "gui/drawings.h"
#include "gui/window.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/sessionwindows.h"
#include "shr/text.h"
#include "sysfunc/programfiles.h"
#include "win/file.h"
#include "windows/resources/namedpointer.h"
#include "windows/resources/resources.h"
#include "windows/resources/stocknames.h"

namespace {

using shared_picture = std::shared_ptr<const draw::picture>;

struct known_pictures {
    std::map<std::u16string, std::weak_ptr<const draw::picture>, std::less<>> by_name;
};

// Reduces a stock name to its word: "Debug5_icon_2!" and "Control Debug!" become "debug5" and "debug".
std::string word_of(std::u16string_view name) {
    std::string word;
    for (const char16_t letter : name) {
        if (letter >= 0x80) return {};
        if (letter != u'!') word += static_cast<char>(std::tolower(letter));
    }
    for (const std::string_view version : {"_2", "_icon"})
        if (word.ends_with(version)) word.erase(word.size() - version.size());
    if (constexpr std::string_view kind = "control "; word.starts_with(kind)) word.erase(0, kind.size());
    std::erase_if(word, [](unsigned char letter) { return !std::isalnum(letter); });
    return word;
}

shared_picture stock_picture(std::u16string_view name) {
    std::string word = word_of(name);
    const std::size_t end = word.find_last_not_of("0123456789") + 1;
    int number = 0;
    std::from_chars(word.data() + end, word.data() + word.size(), number);
    word.erase(end);
    return word == "custom" && number > 0 && number < 1000 ? gui::drawing_of(number) : gui::drawing_of(word);
}

std::string bytes_of_entry(COB_THIS* session, const std::u16string& name) {
    for (const std::u16string& each : objmgr::libraries_of(session)) {
        const libraries::open_library library = libraries::open(each.c_str(), SHR_LIB_READ);
        std::optional<std::string> bytes = libraries::bytes_of(library.get(), name.c_str());
        if (bytes && !bytes->empty()) return std::move(*bytes);
    }
    return {};
}

std::string bytes_of_file(COB_THIS* session, const std::u16string& name) {
    const std::optional<std::u16string> path = session ? sysfunc::find_file(session, name) : name;
    if (!path) return {};
    return win::read_file(*path).value_or("");
}

shared_picture read_picture(COB_THIS* session, const std::u16string& name, draw::size enough) {
    if (name.find(u'!') != name.npos)
        if (shared_picture found = stock_picture(name)) return found;
    const std::string bytes = windows::find_bytes(session, name);
    return draw::read_for_area(std::as_bytes(std::span(bytes)), enough);
}

bool is_name(std::u16string_view name, const char16_t* other) {
    return shr_text_same_name(std::u16string(name).c_str(), other);
}

}  // namespace

std::string windows::find_bytes(COB_THIS* session, const std::u16string& name) {
    const std::string bytes = session ? bytes_of_entry(session, name) : std::string();
    return bytes.empty() ? bytes_of_file(session, name) : bytes;
}

shared_picture windows::find_picture(COB_THIS* session, std::u16string_view name, draw::size enough) {
    if (name.empty()) return nullptr;
    session_windows* const windows = session ? windows_of(session) : nullptr;
    if (!windows) return read_picture(session, std::u16string(name), enough);
    auto& known = windows->attached.get<known_pictures>().by_name;
    if (const auto found = known.find(name); found != known.end())
        if (shared_picture picture = found->second.lock()) return picture;
    shared_picture picture = read_picture(session, std::u16string(name), enough);
    std::erase_if(known, [](const auto& each) { return each.second.expired(); });
    if (picture && enough.empty()) known.emplace(name, picture);
    return picture;
}

named_pointer windows::find_pointer(COB_THIS* session, std::u16string_view name) {
    constexpr std::uint16_t own_link = 301;
    if (const std::uint16_t id = FN_ResGetCursorID(std::u16string(name).c_str()))
        return {id == own_link ? IDC_HAND : id, nullptr};
    if (is_name(name, u"nosymbol!")) return {IDC_NO, nullptr};
    return {0, windows::find_picture(session, name)};
}

void windows::set_pointer(COB_THIS* session, HWND window, std::u16string_view name) {
    const named_pointer found = windows::find_pointer(session, name);
    if (found.picture)
        gui::set_pointer(window, found.picture, found.picture->hot_spot().value_or(draw::point()));
    else
        gui::set_pointer(window, found.stock);
}

void windows::set_icon(COB_THIS* session, HWND window, std::u16string_view name) {
    if (is_name(name, u"none!")) return gui::set_icon(window, {});
    shared_picture picture = windows::find_picture(session, name.empty() ? windows_of(session)->icon : name);
    if (!picture && name.empty()) picture = windows::find_picture(session, u"AppIcon!");
    gui::set_icon(window, std::move(picture));
}
