#include "gui/screen/memory.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>

#include "draw/painter.h"
#include "gui/clipboard/offeredkinds.h"
#include "gui/keyplaces.h"
#include "gui/numbers.h"
#include "gui/theme/theme.h"
#include "gui/window.h"
#include "win/thread.h"

namespace gui {

namespace {

constexpr draw::rectangle whole_screen{0, 0, 1280, 960};
std::atomic<memory_screen*> the_only{nullptr};

std::uint8_t modifier_of(std::uint16_t key) {
    return key == VK_SHIFT ? MK_SHIFT : key == VK_CONTROL ? MK_CONTROL : key == VK_MENU ? modifier_alt : 0;
}
std::uint8_t modifier_of_button(int button) {
    return button == 1 ? MK_LBUTTON : button == 2 ? MK_RBUTTON : MK_MBUTTON;
}

// Returns what a key types on an American keyboard, or 0.
char16_t character_of(std::uint16_t key, std::uint8_t modifiers) {
    const bool shift = modifiers & MK_SHIFT;
    if (modifiers & MK_CONTROL)
        return key >= 'A' && key <= 'Z' ? static_cast<char16_t>(key - 'A' + 1)
               : key == VK_TAB          ? u'\t'
               : key == VK_RETURN       ? u'\r'
                                        : u'\0';
    if (key >= 'A' && key <= 'Z')
        return static_cast<char16_t>(shift != ((modifiers & modifier_caps_lock) != 0) ? key : key + 32);
    if (key >= '0' && key <= '9') return shift ? u")!@#$%^&*("[key - '0'] : key;
    if (key >= VK_NUMPAD0 && key <= VK_NUMPAD9) return static_cast<char16_t>(key - VK_NUMPAD0 + '0');
    struct entry {
        std::uint16_t key;
        char16_t plain, shifted;
    };
    static constexpr entry others[]{
        {VK_SPACE, u' ', u' '},      {VK_RETURN, u'\r', u'\r'},  {VK_TAB, u'\t', u'\t'},
        {VK_BACK, u'\b', u'\b'},     {VK_ESCAPE, 27, 27},        {VK_OEM_1, u';', u':'},
        {VK_OEM_PLUS, u'=', u'+'},   {VK_OEM_COMMA, u',', u'<'}, {VK_OEM_MINUS, u'-', u'_'},
        {VK_OEM_PERIOD, u'.', u'>'}, {VK_OEM_2, u'/', u'?'},     {VK_OEM_3, u'`', u'~'},
        {VK_OEM_4, u'[', u'{'},      {VK_OEM_5, u'\\', u'|'},    {VK_OEM_6, u']', u'}'},
        {VK_OEM_7, u'\'', u'"'},     {VK_MULTIPLY, u'*', u'*'},  {VK_ADD, u'+', u'+'},
        {VK_SUBTRACT, u'-', u'-'},   {VK_DECIMAL, u'.', u'.'},   {VK_DIVIDE, u'/', u'/'},
    };
    const auto* const found = std::ranges::find(others, key, &entry::key);
    return found == std::end(others) ? u'\0' : shift ? found->shifted : found->plain;
}

}  // namespace

class memory_surface final : public surface {
  public:
    memory_surface(memory_screen& on, const surface_request& request) : on_(on), scale_(on.scale()) {
        what.window = request.window;
        what.kind = request.kind;
        what.pointer = IDC_ARROW;
        what.state = surface_state::hidden;
        for (auto* pixels : {&pixels_, &shown}) {
            std::scoped_lock guard(on.lock_);
            if (on.spare_pixels_.empty()) break;
            *pixels = std::move(on.spare_pixels_.back());
            on.spare_pixels_.pop_back();
        }
        place(request.place);
    }
    ~memory_surface() override { on_.remove(this); }

    std::span<std::uint32_t> pixels() override { return std::span(pixels_).first(pixel_count()); }
    draw::size area() const override { return area_; }
    double scale() const override { return scale_; }

    void present(const draw::region& changed) override {
        std::scoped_lock guard(on_.lock_);
        for (const draw::rectangle& part : changed.parts())
            for (int y = part.top; y < part.bottom; ++y) {
                const std::size_t first = static_cast<std::size_t>(y) * area_.width + part.left;
                std::copy_n(&pixels_[first], part.width(), &shown[first]);
            }
    }

    void place(draw::rectangle on_screen) override {
        std::scoped_lock guard(on_.lock_);
        what.place = on_screen;
        const draw::size area{std::max(1, static_cast<int>(std::lround(on_screen.width() * scale_))),
                              std::max(1, static_cast<int>(std::lround(on_screen.height() * scale_)))};
        if (area == area_) return;
        area_ = area;
        if (pixels_.size() < pixel_count()) pixels_.resize(pixel_count());
        if (shown.size() < pixel_count()) shown.resize(pixel_count());
    }

    void show(surface_state state, bool activate) override {
        std::scoped_lock guard(on_.lock_);
        const bool opens = what.state == surface_state::hidden && state != surface_state::hidden;
        what.state = state;
        if (opens) on_.stack(this, HWND_TOP);
        if (!visible() && on_.focused_ == what.window) on_.focus_next();
        if (state != surface_state::hidden && activate) on_.give_focus(this);
    }

    void activate() override {
        std::scoped_lock guard(on_.lock_);
        on_.give_focus(this);
    }

    void stack_behind(HWND other) override {
        change([&] { on_.stack(this, other); });
    }

    void title(std::u16string_view text) override {
        change([&] { what.title = text; });
    }
    void icon(std::shared_ptr<const draw::picture>) override {}
    void modal(bool is_modal) override {
        change([&] { what.modal = is_modal; });
    }
    void topmost(bool is_topmost) override {
        change([&] { highest = is_topmost; });
    }
    void least_size(draw::size) override {}
    void opacity(double part) override {
        change([&] { opaque = part; });
    }
    void pointer(int stock) override {
        change([&] { what.pointer = stock; });
    }
    void pointer(const draw::picture&, draw::point) override {
        change([&] { what.pointer = -1; });
    }
    void grab_pointer(bool grab) override {
        change([&] {
            if (grab)
                on_.grabbing_ = what.window;
            else if (on_.grabbing_ == what.window)
                on_.grabbing_ = nullptr;
        });
    }
    void text_place(std::optional<draw::rectangle>) override {}

    bool visible() const {
        return what.state != surface_state::hidden && what.state != surface_state::iconic;
    }
    int level() const { return what.kind == surface_kind::popup ? 2 : highest ? 1 : 0; }

    // Guarded by the lock of the screen.
    memory_screen::shown_window what{};
    std::vector<std::uint32_t> shown;  // as last presented
    double opaque = 1;
    bool highest = false;
    draw::size size_in_pixels() const { return area_; }
    std::size_t pixel_count() const { return static_cast<std::size_t>(area_.width) * area_.height; }

  private:
    friend class memory_screen;
    template <class Change>
    void change(Change change) {
        std::scoped_lock guard(on_.lock_);
        change();
    }

    memory_screen& on_;
    double scale_;
    draw::size area_;
    std::vector<std::uint32_t> pixels_;
};

memory_screen::memory_screen(input_sink& sink)
    : sink_(sink),
      monitors_{{whole_screen, whole_screen, true}},
      copied_(std::make_shared<offered_kinds>()) {}

memory_screen& memory_screen::make(input_sink& sink) {
    auto* const made = new memory_screen(sink);
    the_only = made;
    return *made;
}

memory_screen* memory_screen::get() { return the_only; }

memory_surface* memory_screen::find(HWND window) {
    const auto found =
        std::ranges::find(surfaces_, window, [](const memory_surface* each) { return each->what.window; });
    return found == surfaces_.end() ? nullptr : *found;
}

memory_surface* memory_screen::at(draw::point on_screen) {
    for (memory_surface* each : surfaces_)
        if (each->visible() && each->what.place.contains(on_screen)) return each;
    return nullptr;
}

void memory_screen::stack(memory_surface* which, HWND behind) {
    std::erase(surfaces_, which);
    auto place = std::ranges::find_if(
        surfaces_, [which](const memory_surface* each) { return each->level() <= which->level(); });
    if (behind == HWND_BOTTOM) place = surfaces_.end();
    if (memory_surface* const other = find(behind))
        place = std::max(place, std::ranges::find(surfaces_, other) + 1);
    surfaces_.insert(place, which);
}

void memory_screen::remove(memory_surface* gone) {
    std::scoped_lock guard(lock_);
    std::erase(surfaces_, gone);
    constexpr std::size_t most_spare = 8;
    for (auto* pixels : {&gone->pixels_, &gone->shown})
        if (spare_pixels_.size() < most_spare) spare_pixels_.push_back(std::move(*pixels));
    for (HWND* each : {&focused_, &under_pointer_, &pressed_in_, &grabbing_, &drag_.over})
        if (*each == gone->what.window) *each = nullptr;
}

void memory_screen::send(input_kind kind, HWND window, input what) {
    what.kind = kind;
    what.window = window;
    what.time = GetTickCount();
    what.on_screen = pointer_;
    if (pen_) what.way = {*pen_};
    what.device = device_;
    what.modifiers = modifiers_;
    sink_.take(std::move(what));
}

void memory_screen::give_focus(memory_surface* next, bool is_chosen) {
    if (next && next->what.kind == surface_kind::popup) return;
    const HWND window = next ? next->what.window : nullptr;
    const HWND old = std::exchange(focused_, window);
    if (old == window) return;
    if (old) send(input_kind::deactivated, old);
    if (window) send(input_kind::activated, window, {.is_chosen = is_chosen});
}

// Gives the focus to the next window, as window managers do when the window that had it goes.
void memory_screen::focus_next() {
    focused_ = nullptr;
    const auto next = std::ranges::find_if(surfaces_, [](const memory_surface* each) {
        return each->visible() && each->what.kind != surface_kind::popup;
    });
    if (next != surfaces_.end()) give_focus(*next);
}

void memory_screen::focus(HWND window) {
    std::scoped_lock guard(lock_);
    give_focus(window ? find(window) : nullptr, true);
}

HWND memory_screen::focused() {
    std::scoped_lock guard(lock_);
    return focused_;
}

void memory_screen::move(draw::point on_screen) {
    std::scoped_lock guard(lock_);
    pen_.reset();
    device_ = pointing::mouse;
    move_to(on_screen);
}

void memory_screen::move_pen(const pen_point& to, pointing end) {
    std::scoped_lock guard(lock_);
    pen_ = to;
    device_ = end;
    move_to({static_cast<int>(std::floor(to.x)), static_cast<int>(std::floor(to.y))});
}

void memory_screen::move_to(draw::point on_screen) {
    pointer_ = on_screen;
    const memory_surface* const over = at(on_screen);
    const HWND window = pressed_in_ ? pressed_in_ : over ? over->what.window : grabbing_;
    if (under_pointer_ && under_pointer_ != window) send(input_kind::pointer_left, under_pointer_);
    under_pointer_ = window;
    if (window) send(input_kind::pointer_moved, window);
    if (drag_.is_going_on) drag_over(over ? over->what.window : nullptr);
}

void memory_screen::press(int button) {
    std::scoped_lock guard(lock_);
    const memory_surface* const over = at(pointer_);
    if (!pressed_in_) pressed_in_ = over ? over->what.window : grabbing_;
    modifiers_ |= modifier_of_button(button);
    if (pressed_in_)
        send(input_kind::button_down, pressed_in_, {.button = static_cast<std::uint8_t>(button)});
}

void memory_screen::release(int button) {
    std::scoped_lock guard(lock_);
    modifiers_ &= static_cast<std::uint8_t>(~modifier_of_button(button));
    if (pressed_in_) send(input_kind::button_up, pressed_in_, {.button = static_cast<std::uint8_t>(button)});
    if (!(modifiers_ & (MK_LBUTTON | MK_RBUTTON | MK_MBUTTON))) pressed_in_ = nullptr;
    if (button == 1 && drag_.is_going_on) drop();
}

void memory_screen::drag_over(HWND window) {
    const HWND left = std::exchange(drag_.over, window);
    if (left != window) {
        drag_.answer = drop_effect::none;
        if (left) send(input_kind::dragged_away, left);
    }
    if (window) send(input_kind::dragged_over, window, {.effect = wanted_effect()});
}

void memory_screen::drop() {
    drag_.is_going_on = false;
    if (drag_.over && drag_.answer != drop_effect::none)
        return send(input_kind::dropped, drag_.over, {.effect = wanted_effect()});
    if (drag_.over) send(input_kind::dragged_away, drag_.over);
    end_drag(drop_effect::none);
}

void memory_screen::end_drag(drop_effect effect) {
    drag_.is_going_on = false;
    drag_.over = nullptr;
    drag_.answer = effect;
    if (const HWND from = std::exchange(drag_.from, nullptr))
        send(input_kind::drag_ended, from, {.effect = effect});
}

void memory_screen::drag_in(std::string kind, std::vector<std::byte> data, drop_effect wanted) {
    std::scoped_lock guard(lock_);
    drag_ = {.is_going_on = true, .wanted = wanted, .kinds = {std::move(kind)}, .data = std::move(data)};
}

drop_effect memory_screen::drag_answer() {
    std::scoped_lock guard(lock_);
    return drag_.answer;
}

std::vector<std::string> memory_screen::dragged() {
    std::scoped_lock guard(lock_);
    return drag_.kinds;
}

std::optional<std::vector<std::byte>> memory_screen::fetch_dragged(const std::string& kind) {
    {
        std::scoped_lock guard(lock_);
        if (std::ranges::find(drag_.kinds, kind) == drag_.kinds.end()) return std::nullopt;
        if (!drag_.from) return drag_.data;
    }
    return sink_.dragged_data(kind);
}

void memory_screen::answer_drag(HWND window, drop_effect effect, bool is_dropped) {
    std::scoped_lock guard(lock_);
    if (is_dropped) return end_drag(effect);
    if (window != drag_.over) return;
    drag_.answer = effect;
    if (drag_.from) send(input_kind::drag_answered, drag_.from, {.effect = effect});
}

void memory_screen::drag(HWND from, std::vector<std::string> kinds) {
    std::scoped_lock guard(lock_);
    drag_ = {.is_going_on = true, .from = from, .kinds = std::move(kinds)};
    if (!(modifiers_ & MK_LBUTTON)) end_drag(drop_effect::none);
}

void memory_screen::cancel_drag() {
    std::scoped_lock guard(lock_);
    if (!drag_.is_going_on) return;
    if (drag_.over) send(input_kind::dragged_away, drag_.over);
    end_drag(drop_effect::none);
}

void memory_screen::turn_wheel(int amount, bool across) {
    std::scoped_lock guard(lock_);
    if (const memory_surface* const over = at(pointer_))
        send(input_kind::wheel, over->what.window, {.wheel = amount, .wheel_across = across});
}

void memory_screen::send_key(input_kind kind, std::uint16_t key, bool repeated) {
    input what;
    what.key = key;
    const auto* const place = std::ranges::find(key_places, key);
    what.scan_code = static_cast<std::uint16_t>(place == std::end(key_places) ? 0 : place - key_places);
    what.repeated = repeated;
    if (kind == input_kind::key_down)
        if (const char16_t character = character_of(key, modifiers_)) what.text = character;
    if (focused_) send(kind, focused_, std::move(what));
}

void memory_screen::press_key(std::uint16_t key) {
    std::scoped_lock guard(lock_);
    const bool repeated = std::ranges::find(keys_down_, key) != keys_down_.end();
    if (!repeated) keys_down_.push_back(key);
    modifiers_ |= modifier_of(key);
    if (!repeated && key == VK_CAPITAL) modifiers_ ^= modifier_caps_lock;
    if (!repeated && key == VK_NUMLOCK) modifiers_ ^= modifier_num_lock;
    send_key(input_kind::key_down, key, repeated);
}

void memory_screen::release_key(std::uint16_t key) {
    std::scoped_lock guard(lock_);
    std::erase(keys_down_, key);
    modifiers_ &= static_cast<std::uint8_t>(~modifier_of(key));
    send_key(input_kind::key_up, key, false);
}

void memory_screen::type_letter(char16_t letter) {
    for (std::uint16_t key = 1; key < 0xFF; ++key)
        for (const bool shift : {false, true}) {
            const bool is_on_number_pad = key >= VK_NUMPAD0 && key <= VK_DIVIDE;
            if (is_on_number_pad || character_of(key, shift ? MK_SHIFT : 0) != letter) continue;
            if (shift) press_key(VK_SHIFT);
            press_key(key);
            release_key(key);
            if (shift) release_key(VK_SHIFT);
            return;
        }
    type(std::u16string_view(&letter, 1));
}

void memory_screen::type(std::u16string_view text) {
    std::scoped_lock guard(lock_);
    if (focused_) send(input_kind::text, focused_, {.text = std::u16string(text)});
}

void memory_screen::compose(std::u16string_view text) {
    std::scoped_lock guard(lock_);
    if (focused_) send(input_kind::composing, focused_, {.text = std::u16string(text)});
}

void memory_screen::place(HWND window, draw::rectangle inner) {
    std::scoped_lock guard(lock_);
    if (find(window)) send(input_kind::placed, window, {.place = inner});
}

void memory_screen::change_state(HWND window, surface_state state, draw::rectangle normal) {
    std::scoped_lock guard(lock_);
    if (find(window)) send(input_kind::state, window, {.place = normal, .new_state = state});
}

void memory_screen::close(HWND window) {
    std::scoped_lock guard(lock_);
    if (find(window)) send(input_kind::close, window);
}

void memory_screen::end_session() { sink_.take({input_kind::session_end}); }

void memory_screen::answer_session_end(bool may_end) {
    sink_.take({may_end ? input_kind::session_over : input_kind::session_goes_on});
}

std::vector<memory_screen::shown_window> memory_screen::windows() {
    std::vector<shown_window> found;
    std::scoped_lock guard(lock_);
    for (const memory_surface* each : surfaces_)
        if (each->what.state != surface_state::hidden) found.push_back(each->what);
    return found;
}

namespace {

draw::picture picture_of(const memory_surface& shown) {
    draw::picture copy(shown.size_in_pixels());
    std::copy_n(shown.shown.begin(), shown.pixel_count(), copy.pixels().begin());
    return copy;
}

// Draws the frame that a window manager would draw.
void paint_frame(draw::painter& on, const memory_surface& shown, bool active) {
    if (shown.what.kind == surface_kind::popup || shown.what.kind == surface_kind::bare) return;
    const draw::rectangle inner = shown.what.place;
    const draw::rectangle bar{inner.left, inner.top - 18, inner.right, inner.top};
    const theme::state state = theme::when(!active, theme::state::inactive);
    theme::paint(on, theme::part::window_frame, state, (inner | bar).shrunk(-4));
    theme::paint(on, theme::part::caption, state, bar);
    on.write(bar.shrunk(6, 0), shown.what.title, *theme::caption_font(),
             theme::text_colour(theme::part::caption, state), {.down = draw::level::middle});
}

}  // namespace

draw::picture memory_screen::picture() {
    std::scoped_lock guard(lock_);
    draw::picture all(whole_screen.area(), theme::colours().workspace);
    draw::painter on(all);
    for (auto each = surfaces_.rbegin(); each != surfaces_.rend(); ++each) {
        const memory_surface& shown = **each;
        if (!shown.visible()) continue;
        paint_frame(on, shown, shown.what.window == focused_);
        on.put(shown.what.place.corner(), picture_of(shown),
               {.area = shown.what.place.area(), .transparency = static_cast<int>(100 - shown.opaque * 100)});
    }
    return all;
}

draw::picture memory_screen::picture(HWND window) {
    std::scoped_lock guard(lock_);
    const memory_surface* const shown = find(window);
    return shown ? picture_of(*shown) : draw::picture({1, 1});
}

void memory_screen::set_scale(double scale) {
    std::scoped_lock guard(lock_);
    scale_ = scale;
}

void memory_screen::put_on_clipboard(std::string kind, std::vector<std::byte> data) {
    copied_->replace({{std::move(kind), [data = std::move(data)] { return data; }}});
}

std::unique_ptr<surface> memory_screen::open(const surface_request& request) {
    auto made = std::make_unique<memory_surface>(*this, request);
    std::scoped_lock guard(lock_);
    stack(made.get(), HWND_TOP);
    return made;
}

std::vector<monitor> memory_screen::monitors() {
    std::scoped_lock guard(lock_);
    return monitors_;
}

void memory_screen::set_monitors(std::vector<monitor> monitors) {
    std::scoped_lock guard(lock_);
    monitors_ = std::move(monitors);
}

double memory_screen::scale() const {
    std::scoped_lock guard(lock_);
    return scale_;
}

draw::point memory_screen::pointer_place() {
    std::scoped_lock guard(lock_);
    return pointer_;
}

std::uint8_t memory_screen::modifiers() {
    std::scoped_lock guard(lock_);
    return modifiers_;
}

void memory_screen::move_pointer(draw::point on_screen) { move(on_screen); }

void memory_screen::offer(std::vector<std::string> kinds) {
    std::vector<clipboard_kind> all;
    for (const std::string& each : kinds)
        all.push_back({each, [this, each] { return sink_.clipboard_data(each); }});
    copied_->replace(std::move(all));
}

void memory_screen::choose(std::string text) {
    std::scoped_lock guard(lock_);
    chosen_ = std::move(text);
}

std::string memory_screen::chosen() {
    std::scoped_lock guard(lock_);
    return chosen_;
}

std::vector<std::string> memory_screen::offered() { return copied_->names(); }

std::optional<std::vector<std::byte>> memory_screen::fetch(const std::string& kind) {
    return copied_->fetch(kind);
}

}  // namespace gui
