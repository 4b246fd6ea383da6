/*
 * Translates key codes into key numbers and text with xkbcommon. prepare builds the layout when it
 * is first needed, and handle throws keys_ away when the layout changes, so the next key builds it
 * again. Each lookup first loads the modifiers and layout number from its own event with
 * set_state. Only the compose state lasts from one key to the next, so pressed must see each press
 * once and in order.
 */
#include "screenx11/keyboard.h"

#include <xkbcommon/xkbcommon-x11.h>
#define explicit explicit_  // a struct in the header has a member of this name
#include <xcb/xkb.h>
#undef explicit

#include "gui/keys.h"
#include "win/utf8.h"

namespace x11 {

namespace {

constexpr std::uint16_t wanted_events =
    XCB_XKB_EVENT_TYPE_NEW_KEYBOARD_NOTIFY | XCB_XKB_EVENT_TYPE_MAP_NOTIFY | XCB_XKB_EVENT_TYPE_STATE_NOTIFY;
constexpr std::uint16_t map_parts = XCB_XKB_MAP_PART_KEY_TYPES | XCB_XKB_MAP_PART_KEY_SYMS |
                                    XCB_XKB_MAP_PART_MODIFIER_MAP | XCB_XKB_MAP_PART_EXPLICIT_COMPONENTS |
                                    XCB_XKB_MAP_PART_KEY_ACTIONS | XCB_XKB_MAP_PART_VIRTUAL_MODS |
                                    XCB_XKB_MAP_PART_VIRTUAL_MOD_MAP;
constexpr int group_shift = 13;  // the layout's number in an event's state

// Follows the C library's order, and a variable that is set but empty counts as unset. With LC_ALL
// empty, LC_CTYPE unset and LANG "de_DE.UTF-8", the last one is used.
const char* text_locale() {
    for (const char* name : {"LC_ALL", "LC_CTYPE", "LANG"})
        if (const char* value = std::getenv(name); value && *value) return value;
    return "C";
}

xkb_compose_table* compose_table(xkb_context* context) {
    xkb_compose_table* table =
        xkb_compose_table_new_from_locale(context, text_locale(), XKB_COMPOSE_COMPILE_NO_FLAGS);
    // A locale without a compose table of its own gets the common one. If that is missing too, the
    // result is null, and keys work without compose sequences.
    if (!table)
        table = xkb_compose_table_new_from_locale(context, "en_US.UTF-8", XKB_COMPOSE_COMPILE_NO_FLAGS);
    return table;
}

}  // namespace

keyboard::keyboard(const connection& display) : connection_(display) {
    context_.reset(xkb_context_new(XKB_CONTEXT_NO_FLAGS));
    if (!context_) throw std::bad_alloc();
    // Messages about oddities in a keyboard layout don't belong on the user's terminal.
    xkb_context_set_log_level(context_.get(), XKB_LOG_LEVEL_CRITICAL);

    // If this fails, first_event_ stays 0 and device_ stays -1. Then handle turns down all events,
    // and prepare takes the default layout.
    if (xkb_x11_setup_xkb_extension(display, XKB_X11_MIN_MAJOR_XKB_VERSION, XKB_X11_MIN_MINOR_XKB_VERSION,
                                    XKB_X11_SETUP_XKB_EXTENSION_NO_FLAGS, nullptr, nullptr, &first_event_,
                                    nullptr)) {
        device_ = xkb_x11_get_core_keyboard_device_id(display);
        xcb_xkb_select_events(display, XCB_XKB_ID_USE_CORE_KBD, wanted_events, 0, wanted_events, map_parts,
                              map_parts, nullptr);
        // A key that is held down is pressed again and again, without being released between.
        xcb_xkb_per_client_flags(display, XCB_XKB_ID_USE_CORE_KBD,
                                 XCB_XKB_PER_CLIENT_FLAG_DETECTABLE_AUTO_REPEAT,
                                 XCB_XKB_PER_CLIENT_FLAG_DETECTABLE_AUTO_REPEAT, 0, 0, 0);
    }
}

// keys_ marks that everything is ready. The compose state comes from the locale and not from the
// layout, so it is made once and outlives a change of layout.
bool keyboard::prepare() {
    if (keys_) return true;
    if (!compose_)
        if (xkb_compose_table* const table = compose_table(context_.get())) {
            // The compose state holds its own reference to the table, so ours is released at once.
            compose_.reset(xkb_compose_state_new(table, XKB_COMPOSE_STATE_NO_FLAGS));
            xkb_compose_table_unref(table);
        }
    if (device_ >= 0)
        map_.reset(xkb_x11_keymap_new_from_device(context_.get(), connection_, device_,
                                                  XKB_KEYMAP_COMPILE_NO_FLAGS));
    // Displays without the extension have the keys of a usual keyboard, at best.
    if (!map_) map_.reset(xkb_keymap_new_from_names(context_.get(), nullptr, XKB_KEYMAP_COMPILE_NO_FLAGS));
    keys_.reset(map_ ? xkb_state_new(map_.get()) : nullptr);
    return keys_ != nullptr;
}

bool keyboard::handle(const xcb_generic_event_t& event) {
    if (!first_event_ || (event.response_type & 0x7F) != first_event_) return false;
    const auto& state = reinterpret_cast<const xcb_xkb_state_notify_event_t&>(event);  // events begin alike
    // All events of the extension share one event code and differ in xkbType. The state is packed
    // like the state field of a key event: Shift (1) with layout 1 gives 1 | 1 << 13 = 0x2001.
    if (state.xkbType == XCB_XKB_STATE_NOTIFY)
        state_ = static_cast<std::uint16_t>(state.mods | state.ptrBtnState | state.group << group_shift);
    else
        keys_.reset();  // the layout has changed
    return true;
}

// Replaces the whole state, so nothing remains from an earlier key. 0x2001 is split into modifiers
// 1 and layout 1. keys_ must exist, so callers run prepare first.
void keyboard::set_state(std::uint16_t state) {
    xkb_state_update_mask(keys_.get(), state & 0xFF, 0, 0, 0, 0, state >> group_shift & 3);
}

std::uint16_t keyboard::key_of(std::uint8_t code, std::uint16_t state) {
    if (!prepare()) return 0;
    set_state(state);
    return virtual_key(map_.get(), keys_.get(), code);
}

gui::display_key keyboard::as_display_has(const xcb_key_press_event_t& event) {
    gui::display_key key{(event.response_type & 0x7F) == XCB_KEY_PRESS};
    key.code = event.detail;
    key.modifiers = event.state & 0xFF;
    key.time = event.time;
    // What the event itself tells is filled in already, so it is returned even without a layout.
    if (!prepare()) return key;
    set_state(event.state);
    key.symbol = xkb_state_key_get_one_sym(keys_.get(), event.detail);
    const char32_t letter = xkb_keysym_to_utf32(key.symbol);
    // A visible character is its own name, as "a"; space, control keys and keys without a
    // character get the symbol's name, as "space" or "Return". Space still counts as text below.
    const bool is_seen = letter > U' ' && letter != 0x7F;
    key.is_text =
        letter >= U' ' && letter != 0x7F && !(event.state & (XCB_MOD_MASK_CONTROL | XCB_MOD_MASK_1));
    char text[64]{};
    is_seen ? xkb_keysym_to_utf8(key.symbol, text, sizeof text)
            : xkb_keysym_get_name(key.symbol, text, sizeof text);
    key.name = text;
    return key;
}

// Gives a press its key number and text. The text is empty while a sequence is unfinished: a dead
// acute gives none, and the e behind it gives "é".
key_meaning keyboard::pressed(std::uint8_t code, std::uint16_t state) {
    key_meaning result;
    if (!prepare()) return result;
    // This also sets the modifiers and the layout for the lookups below.
    result.key = key_of(code, state);
    const xkb_keysym_t symbol = xkb_state_key_get_one_sym(keys_.get(), code);
    const bool control = (state & XCB_MOD_MASK_CONTROL) != 0;
    char text[64];
    if (control || state & XCB_MOD_MASK_1) {
        forget_compose();  // a shortcut, no letter
    } else if (compose_ && xkb_compose_state_feed(compose_.get(), symbol) == XKB_COMPOSE_FEED_ACCEPTED) {
        // Modifier keys aren't accepted by the compose state, so pressing Shift between an accent
        // and its letter doesn't end the sequence.
        switch (xkb_compose_state_get_status(compose_.get())) {
            case XKB_COMPOSE_COMPOSING: return result;
            case XKB_COMPOSE_COMPOSED:
                xkb_compose_state_get_utf8(compose_.get(), text, sizeof text);
                result.text = win::from_utf8(text);
                return result;
            case XKB_COMPOSE_CANCELLED:
                // Backspace and Escape behind an accent take back the accent alone.
                if (result.key == VK_BACK || result.key == VK_ESCAPE) return {};
                // Other keys that don't fit the sequence lose the accent and type their own text
                // below.
                break;
            default: break;  // the key types its own text
        }
    }
    xkb_state_key_get_utf8(keys_.get(), code, text, sizeof text);
    result.text = win::from_utf8(text);
    // Programs expect no text from Delete, and 0x7F from Ctrl+Backspace.
    if (result.key == VK_DELETE) result.text.clear();
    // Shift+Tab usually has a symbol of its own that types nothing, so the key number decides
    // here.
    if (result.key == VK_TAB && !control) result.text = u"\t";  // also with Shift
    // The 0x7F set here is spared when text with Ctrl is cleared below. As an example for letters,
    // Ctrl+C gives 0x43 & 0x1F = 3.
    if (result.key == VK_BACK) result.text = control ? u"\x7F" : u"\b";
    // With Ctrl only A to Z give text, a control character. The layout may have no Latin letter there.
    if (control && result.key >= 'A' && result.key <= 'Z')
        result.text = static_cast<char16_t>(result.key & 0x1F);
    else if (control && !result.text.empty() && result.text[0] >= u' ' && result.text[0] != u'\x7F')
        result.text.clear();
    return result;
}

// The two sides number their bits differently: 0x105, which is button 1, Control and Shift,
// becomes 1 | 8 | 4 = 13. Bits without a pair, such as the layout's number, are dropped.
std::uint8_t keyboard::modifiers(std::uint16_t state) {
    struct pair {
        std::uint32_t display, program;
    };
    static constexpr pair pairs[]{
        {XCB_KEY_BUT_MASK_BUTTON_1, MK_LBUTTON},          {XCB_KEY_BUT_MASK_BUTTON_2, MK_MBUTTON},
        {XCB_KEY_BUT_MASK_BUTTON_3, MK_RBUTTON},          {XCB_KEY_BUT_MASK_SHIFT, MK_SHIFT},
        {XCB_KEY_BUT_MASK_CONTROL, MK_CONTROL},           {XCB_KEY_BUT_MASK_MOD_1, gui::modifier_alt},
        {XCB_KEY_BUT_MASK_LOCK, gui::modifier_caps_lock}, {XCB_KEY_BUT_MASK_MOD_2, gui::modifier_num_lock},
    };
    std::uint32_t result = 0;
    for (const pair& one : pairs)
        if (state & one.display) result |= one.program;
    return static_cast<std::uint8_t>(result);
}

}  // namespace x11
