// What this program has put on the clipboard stays here, and is handed out when somebody asks for it.
#include "gui/clipboard.h"

#include <mutex>

#include "gui/window/input.h"
#include "gui/window/parts.h"
#include "win/utf8.h"

namespace gui {

namespace {

constexpr const char* text_kind = "text/plain;charset=utf-8";

struct offered_text {
    std::mutex lock;
    std::string text;
};

// The screen's thread may ask while the process ends.
offered_text& own_text() {
    static offered_text& only = *new offered_text;
    return only;
}

std::vector<std::byte> give(std::string_view kind) {
    if (kind != text_kind) return {};
    offered_text& own = own_text();
    const std::scoped_lock guard(own.lock);
    const auto* const begin = reinterpret_cast<const std::byte*>(own.text.data());
    return {begin, begin + own.text.size()};
}

// Before any thread can ask.
const bool known = (clipboard_source = give) != nullptr;

}  // namespace

void put_text_on_clipboard(std::u16string_view text) {
    screen* const shown_on = open_screen();
    if (!shown_on) return;
    std::string plain = win::to_utf8(text);
    std::erase(plain, '\r');
    {
        offered_text& own = own_text();
        const std::scoped_lock guard(own.lock);
        own.text = std::move(plain);
    }
    shown_on->offer({text_kind});
}

bool clipboard_has_text() {
    screen* const shown_on = open_screen();
    if (!shown_on) return false;
    const std::vector<std::string> kinds = shown_on->offered();
    return std::ranges::find(kinds, text_kind) != kinds.end();
}

std::u16string text_on_clipboard() {
    screen* const shown_on = open_screen();
    const auto found = shown_on ? shown_on->fetch(text_kind) : std::nullopt;
    if (!found) return {};
    const std::u16string text = win::from_utf8({reinterpret_cast<const char*>(found->data()), found->size()});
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

}  // namespace gui
