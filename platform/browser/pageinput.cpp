// The user's input to a page. The pointer's input goes through the private screen, keys through the protocol.
#include <algorithm>
#include <cmath>

#include "gui/keys.h"
#include "program.h"
#include "win/utf8.h"

namespace browser {

namespace {

using win::to_utf8;

int engine_modifiers(const gui::input& what) {
    constexpr int alt = 1, control = 2, shift = 8;
    return (what.modifiers & gui::modifier_alt ? alt : 0) | (what.modifiers & MK_CONTROL ? control : 0) |
           (what.modifiers & MK_SHIFT ? shift : 0);
}

}  // namespace

void remote_page::place(const draw::rectangle& pixels) {
    place_ = pixels;
    if (state_ == state::open) program_.screen()->place(window_, place_);
}

void remote_page::focus(bool has_it) {
    // An open list or menu would take the next click.
    if (!has_it && program_.has_popup() && program_.screen())
        program_.screen()->press_key(VK_ESCAPE, false, false);
    if (state_ != state::open) return;
    call("Emulation.setFocusEmulationEnabled", {{"enabled", has_it}});
    if (has_it) program_.use(*this);
}

void remote_page::choose_files(const std::vector<std::u16string>& files) {
    json names = json::array();
    for (const std::u16string& each : files) names.push_back(to_utf8(each));
    if (!files.empty()) call("DOM.setFileInputFiles", {{"files", names}, {"backendNodeId", file_field_}});
}

// Dialogs and menus belong to the engine, and get none of the keys that are sent to pages. A key that has
// closed one is not sent to the page either.
void remote_page::press_key(const gui::input& what) {
    const bool down = what.kind == gui::input_kind::key_down;
    has_key_ = down;
    if (down) note_work();
    if (down) {
        const bool leaves = what.key == VK_ESCAPE && is_full_screen_,
                   opens_menu = what.key == VK_APPS || (what.key == VK_F10 && what.modifiers & MK_SHIFT);
        if (opens_menu && !settings_.has_menu) return;
        if (opens_menu) program_.expect_menu(true);
        is_key_outside_ = turn_outside();
        if (is_key_outside_)
            program_.screen()->press_key(what.key, what.modifiers & MK_SHIFT, what.modifiers & MK_CONTROL);
        else if (leaves)
            is_key_outside_ = true, evaluate("document.exitFullscreen()", [](const json&) {});
        last_key_ = what.key;
        keys_[what.key] = page_key_of(what);
    }
    if (is_key_outside_) return;
    if (is_for_window(what)) offer_key(what);
    send_key(down ? "rawKeyDown" : "keyUp", what, what.key);
    // The letter only triggers the page's access key, and types no text.
    const std::string letter = keys_[what.key].meaning;
    if (is_for_window(what) && (letter.size() == 1 || letter[0] & 0x80))
        call("Input.dispatchKeyEvent", {{"type", "char"},
                                        {"text", letter},
                                        {"unmodifiedText", letter},
                                        {"modifiers", engine_modifiers(what)},
                                        {"isSystemKey", true}});
}

// Waits for the page's answer, but not long: a busy page must not keep the user from the window's menu.
void remote_page::offer_key(const gui::input& what) {
    constexpr std::chrono::milliseconds longest(500);
    offered_key_ = what.key;
    program_.after(longest, [held = shared_from_this(), offer = ++offers_] {
        if (held->offers_ == offer) held->answer_key(held->keys_[held->offered_key_].place, false);
    });
}

void remote_page::answer_key(const std::string& place, bool is_used) {
    if (!offered_key_ || keys_[offered_key_].place != place) return;
    const std::uint16_t key = std::exchange(offered_key_, std::uint16_t{0});
    if (!is_used) told_->tell(key_unused{key});
}

void remote_page::send_key(const char* type, const gui::input& what, std::uint16_t number) {
    // A released key means what it meant when pressed, though Shift may have been released before it.
    const page_key& key = keys_.try_emplace(number, page_key_of(what)).first->second;
    const bool is_in_pad = key.side == 3;  // the engine knows only left and right as sides
    json told{{"type", type},
              {"windowsVirtualKeyCode", number},
              {"key", key.meaning},
              {"code", key.place},
              {"location", is_in_pad ? 0 : key.side},
              {"isKeypad", is_in_pad},
              {"autoRepeat", what.repeated},
              {"modifiers", engine_modifiers(what)}};
    if (what.kind == gui::input_kind::text) told["text"] = to_utf8(what.text);
    call("Input.dispatchKeyEvent", told);
}

bool remote_page::turn_outside() {
    const bool is_so = has_question() || program_.has_menu();
    if (is_so) program_.screen()->focus(window_);
    return is_so;
}

// Notes that the engine may ask whether to open another program. It tells neither the question nor the
// answer, but the page gets no input while it asks.
void remote_page::expect_question(std::chrono::steady_clock::time_point latest) {
    may_ask_ = true;
    call("Runtime.evaluate",
         {{"expression",
           "new Promise(go => ['keydown', 'pointerdown'].forEach(each => "
           "addEventListener(each, () => go(), {capture: true, once: true})))"},
          {"awaitPromise", true}},
         [this, latest](const json* heard) {
             may_ask_ = false;
             if (heard && std::chrono::steady_clock::now() < latest) expect_question(latest);
         });
}

// Reads the zoom after a turn of the wheel: the engine zooms when the page has not used the wheel.
void remote_page::learn_zoom() {
    constexpr std::chrono::milliseconds moment(300);
    constexpr double usual = 100;
    program_.after(moment, [held = shared_from_this()] {
        if (held->state_ != state::open) return;
        held->call_extension("zoomed", "", [told = held->told_](const json& zoomed) {
            if (zoomed.is_number())
                told->zoomed = static_cast<int>(std::lround(zoomed.get<double>() * usual));
        });
    });
}

void remote_page::take(const gui::input& what) {
    if (state_ != state::open) return is_for_window(what) ? told_->tell(key_unused{what.key}) : void();
    private_screen& screen = *program_.screen();
    const double scale = program_.scale();
    const draw::point place{static_cast<int>(std::lround(what.on_screen.x * scale)),
                            static_cast<int>(std::lround(what.on_screen.y * scale))};
    switch (what.kind) {
        case gui::input_kind::pointer_moved:
        case gui::input_kind::wheel:
        case gui::input_kind::button_down:
        case gui::input_kind::button_up:
            program_.use(*this);
            screen.hold(what.modifiers & MK_SHIFT, what.modifiers & MK_CONTROL,
                        what.modifiers & gui::modifier_alt);
            break;
        default: break;
    }
    constexpr int step = 120;
    constexpr int numbers[]{0, 1, 3, 2};
    switch (what.kind) {
        case gui::input_kind::pointer_moved: return screen.point_at(place);
        case gui::input_kind::pointer_left: return program_.has_popup() ? void() : screen.point_away();
        case gui::input_kind::wheel: {
            // With Shift the wheel scrolls across: down is to the right.
            const bool turns_across = what.modifiers & MK_SHIFT && !what.wheel_across;
            screen.point_at(place);
            screen.turn_wheel((turns_across ? -what.wheel : what.wheel) / step,
                              turns_across || what.wheel_across);
            return what.modifiers & MK_CONTROL ? learn_zoom() : void();
        }
        case gui::input_kind::button_down:
        case gui::input_kind::button_up: {
            const bool down = what.kind == gui::input_kind::button_down;
            screen.point_at(place);
            if (down) note_work();
            if (down && !program_.has_popup()) program_.expect_menu(what.button == 2);
            if (what.button == 2 && !settings_.has_menu) return;
            screen.press(numbers[std::min<std::size_t>(what.button, 3)], down);
            return program_.clicked(*this);
        }
        default: return program_.after_clicks([held = shared_from_this(), what] { held->take_key(what); });
    }
}

void remote_page::take_key(const gui::input& what) {
    if (state_ != state::open) return;
    switch (what.kind) {
        case gui::input_kind::key_down:
        case gui::input_kind::key_up: return press_key(what);
        case gui::input_kind::text: {
            // Text without a key is from an input method.
            const bool has_key = std::exchange(has_key_, false);
            if (!has_key) is_key_outside_ = turn_outside();
            if (is_key_outside_) {
                const bool is_key = has_key && (what.text == u" " || what.text == u"\r");
                return has_question() && !is_key ? program_.type(what.text) : void();
            }
            if (!has_key) return call("Input.insertText", {{"text", to_utf8(what.text)}});
            return send_key("char", what, last_key_);
        }
        case gui::input_kind::composing: {
            if (turn_outside()) return;  // a dialog gets the text when it is finished
            const auto length = what.text.size();
            return call("Input.imeSetComposition",
                        {{"text", to_utf8(what.text)}, {"selectionStart", length}, {"selectionEnd", length}});
        }
        default: return;
    }
}

}  // namespace browser
