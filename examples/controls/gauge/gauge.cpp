// A gauge for forms, which shows a value up to a maximum. Users set it with a click or the arrow keys.
#include <algorithm>

#include "embed/controlbase.h"
#include "gui/keys.h"

namespace {

struct gauge : embed::control_base {
    std::int32_t value = 0, maximum = 100;

    void reset() { (void)set(value_id, 0); }  // never fails for a number

    enum members : DISPID { value_id = 1, maximum_id, reset_id };
    enum events_fired : DISPID { changed_event = 1, clicking_event };
    static constexpr embed::property properties[] = {
        embed::field<&gauge::value>(value_id, u"Value", embed::bindable),
        embed::field<&gauge::maximum>(maximum_id, u"Maximum")};
    static constexpr embed::function functions[] = {embed::method<&gauge::reset>(reset_id, u"Reset")};
    static constexpr embed::event events[] = {{changed_event, u"Changed", {VT_I4}},
                                              {clicking_event, u"Clicking", {VT_BYREF | VT_I4}}};

    void changed(DISPID) override {
        maximum = std::max(maximum, 1);
        value = std::clamp(value, 0, maximum);
        fire(changed_event, value);
    }

    void paint(draw::painter& on, const draw::rectangle& area, const gui::look& look) override {
        const int width = area.right - area.left;
        draw::rectangle filled = area;
        filled.right = area.left + static_cast<int>(std::int64_t{width} * value / maximum);
        on.shape(draw::shape_kind::rectangle, area, look.text, look.background);
        on.shape(draw::shape_kind::rectangle, filled, look.text, look.text);
    }

    bool take(const embed::window_message& told, LRESULT&) override {
        if (told.message == WM_KEYDOWN && wants_key(static_cast<std::uint32_t>(told.wparam))) {
            // Never fails for a number.
            (void)set(value_id, value + (told.wparam == VK_RIGHT ? 1 : -1));
            return true;
        }
        if (told.message == WM_LBUTTONDOWN) click(told);
        return false;  // the click also gives the control the focus
    }
    bool wants_key(std::uint32_t key) override { return key == VK_LEFT || key == VK_RIGHT; }

    // A script may choose another value than the one below the pointer.
    void click(const embed::window_message& told) {
        RECT area{};
        GetClientRect(told.window, &area);
        const int x = static_cast<std::int16_t>(told.lparam);
        std::int32_t wanted = static_cast<std::int32_t>(std::int64_t{x} * maximum / std::max(area.right, 1));
        fire(clicking_event, &wanted);
        (void)set(value_id, wanted);  // never fails for a number
    }
};

}  // namespace

EMBED_CONTROL(gauge, "Orvant.Gauge", "{33F5C0B6-7D1E-4A52-9C88-0E6B54D2A1F7}")
