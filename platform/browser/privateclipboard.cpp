// The clipboard of the private screen: texts that pages copy, and texts that are offered to them.
#include <algorithm>
#include <cstdlib>

#include "privatescreen.h"

namespace browser {

namespace {

constexpr std::size_t longest_text = std::size_t{256} << 20;

}  // namespace

std::vector<std::byte> private_screen::property(xcb_window_t window, xcb_atom_t name, bool takes,
                                                xcb_atom_t* type) {
    // The length is counted in units of four bytes, so this is the most whose size in bytes still
    // fits 32 bits: 1073741823 units are 4294967292 bytes.
    constexpr std::uint32_t most = UINT32_MAX / 4;
    const std::unique_ptr<xcb_get_property_reply_t, void (*)(void*)> answer(
        xcb_get_property_reply(
            connection_, xcb_get_property(connection_, takes, window, name, XCB_ATOM_ANY, 0, most), nullptr),
        std::free);
    if (type) *type = answer ? answer->type : xcb_atom_t{XCB_ATOM_NONE};
    if (!answer) return {};
    const auto* const bytes = static_cast<const std::byte*>(xcb_get_property_value(answer.get()));
    return {bytes, bytes + xcb_get_property_value_length(answer.get())};
}

void private_screen::ask_clipboard() {
    // A new question drops a text that is still arriving in pieces. The answer comes later as an
    // event, which take() hands to read_clipboard().
    arrives_in_pieces_ = false;
    xcb_convert_selection(connection_, own_, atom("CLIPBOARD"), atom("UTF8_STRING"), atom("ORVANT_TEXT"),
                          XCB_CURRENT_TIME);
}

void private_screen::read_clipboard(const xcb_selection_notify_event_t& event) {
    if (event.property == XCB_ATOM_NONE) return;  // the clipboard holds no text
    xcb_atom_t type;
    const std::vector<std::byte> bytes = property(own_, event.property, true, &type);
    arriving_.clear();
    // An answer of type INCR holds only a hint of the size. The text follows in pieces, each a new
    // value of the property, and deleting the property by the read above tells the owner to begin.
    arrives_in_pieces_ = type == atom("INCR");
    if (!arrives_in_pieces_) watcher_.copied({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

// Takes the next piece of a long text. An empty piece ends it.
void private_screen::read_clipboard_piece() {
    const std::vector<std::byte> bytes = property(own_, atom("ORVANT_TEXT"), true, nullptr);
    // Clearing the flag gives up the text: the return below then skips the watcher, and take()
    // passes no further pieces here.
    if (arriving_.size() + bytes.size() > longest_text) arrives_in_pieces_ = false;
    arriving_.append(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    if (!bytes.empty() || !arrives_in_pieces_) return;
    arrives_in_pieces_ = false;
    watcher_.copied(arriving_);
}

void private_screen::offer(std::string text) {
    offered_ = std::move(text);
    xcb_set_selection_owner(connection_, own_, atom("CLIPBOARD"), XCB_CURRENT_TIME);
    // Waits for an answer, so that the offer counts before any key that follows.
    std::free(xcb_get_input_focus_reply(connection_, xcb_get_input_focus(connection_), nullptr));
}

// Writes the text in pieces, since requests have a limited length.
void private_screen::put_text(xcb_window_t window, xcb_atom_t name, xcb_atom_t type) {
    constexpr std::size_t most = 1 << 16;
    // The loop runs at least once, so that an empty text still replaces what the property held. A
    // text of 150000 bytes goes out as 65536, 65536 and 18928, the first replacing and the others
    // appending.
    std::size_t done = 0;
    do {
        const std::size_t piece = std::min(most, offered_.size() - done);
        xcb_change_property(connection_, done ? XCB_PROP_MODE_APPEND : XCB_PROP_MODE_REPLACE, window, name,
                            type, 8, static_cast<std::uint32_t>(piece), offered_.data() + done);
        done += piece;
    } while (done < offered_.size());
}

void private_screen::answer_clipboard(const xcb_selection_request_event_t& event) {
    const xcb_atom_t texts[]{atom("UTF8_STRING"), atom("text/plain;charset=utf-8"), atom("STRING"),
                             atom("TEXT")};
    xcb_selection_notify_event_t answer{};
    answer.response_type = XCB_SELECTION_NOTIFY;
    answer.time = event.time;
    answer.requestor = event.requestor;
    answer.selection = event.selection;
    answer.target = event.target;
    // Older programs may name no property; by convention the target's name then serves as one.
    answer.property = event.property ? event.property : event.target;
    if (event.target == atom("TARGETS"))
        xcb_change_property(connection_, XCB_PROP_MODE_REPLACE, event.requestor, answer.property,
                            XCB_ATOM_ATOM, 32, std::size(texts), texts);
    else if (std::ranges::count(texts, event.target))
        put_text(event.requestor, answer.property, event.target);
    else
        answer.property = XCB_ATOM_NONE;
    // Sent after the property is written, because the other side reads it on this event.
    // XCB_ATOM_NONE as the property tells it that the request is refused.
    xcb_send_event(connection_, 0, event.requestor, 0, reinterpret_cast<const char*>(&answer));
    // A pasted text counts as received once it is asked for as text; a question for TARGETS is not
    // enough. The exchange reports each number once.
    if (typed_ && std::ranges::count(texts, event.target)) watcher_.caught_up(std::exchange(typed_, 0));
}

}  // namespace browser
