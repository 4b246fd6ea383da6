// Keeps what this program offers on the clipboard, and makes the data when a program asks for it.
#include "gui/clipboard.h"

#include "gui/clipboard/offeredkinds.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"
#include "win/utf8.h"

namespace gui {

namespace {

constexpr const char* text_kind = "text/plain;charset=utf-8";

// Never destroyed: the screen's thread may ask while the process ends.
offered_kinds& own_kinds() {
    static offered_kinds& only = *new offered_kinds;
    return only;
}

std::vector<std::byte> give(std::string_view media_type) { return own_kinds().give(media_type); }

std::string with_plain_line_ends(std::u16string_view text) {
    const std::string given = win::to_utf8(text);
    std::string plain;
    plain.reserve(given.size());
    for (std::size_t at = 0; at < given.size(); ++at)
        if (given[at] != '\r')
            plain += given[at];
        else if (at + 1 == given.size() || given[at + 1] != '\n')
            plain += '\n';
    return plain;
}
std::u16string with_own_line_ends(std::string_view plain) {
    const std::u16string text = win::from_utf8(plain);
    std::u16string result;
    result.reserve(text.size());
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (text[at] == u'\r' || text[at] == u'\n') {
            result += u"\r\n";
            if (text[at] == u'\r' && at + 1 < text.size() && text[at + 1] == u'\n') ++at;
        } else if (text[at]) {
            result += text[at];
        }
    }
    return result;
}

std::u16string text_in(const std::vector<std::byte>& bytes) {
    return with_own_line_ends({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

// Set before any thread can ask.
const bool known = (clipboard_source = give) != nullptr;

}  // namespace

void put_on_clipboard(std::vector<clipboard_kind> offered) {
    screen* const shown_on = open_screen();
    if (shown_on) shown_on->offer(own_kinds().replace(std::move(offered)));
}

std::vector<std::string> kinds_on_clipboard() {
    screen* const shown_on = open_screen();
    return shown_on ? shown_on->offered() : std::vector<std::string>{};
}

std::optional<std::vector<std::byte>> fetch_from_clipboard(const std::string& media_type) {
    screen* const shown_on = open_screen();
    return shown_on ? shown_on->fetch(media_type) : std::nullopt;
}

clipboard_kind text_for_clipboard(std::u16string_view text) {
    return {text_kind, [plain = with_plain_line_ends(text)] {
                const auto* const begin = reinterpret_cast<const std::byte*>(plain.data());
                return std::vector<std::byte>(begin, begin + plain.size());
            }};
}

void put_text_on_clipboard(std::u16string_view text) { put_on_clipboard({text_for_clipboard(text)}); }

bool clipboard_has_text() {
    const std::vector<std::string> offered = kinds_on_clipboard();
    return std::ranges::find(offered, text_kind) != offered.end();
}

void choose_text(std::u16string_view text) {
    screen* const shown_on = open_screen();
    if (shown_on) shown_on->choose(with_plain_line_ends(text));
}

std::u16string chosen_text() {
    screen* const shown_on = open_screen();
    return shown_on ? with_own_line_ends(shown_on->chosen()) : std::u16string();
}

std::u16string text_on_clipboard() {
    const auto found = fetch_from_clipboard(text_kind);
    return found ? text_in(*found) : std::u16string();
}

}  // namespace gui
