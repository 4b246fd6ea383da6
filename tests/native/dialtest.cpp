// An extension with a window of its own: a dial that turns when it is clicked, or by the keys + and -.
#include <cstdlib>
#include <string>

#include "ovx.h"
#include "ovxwindows.h"

namespace {

constexpr OVColour black = 0x000000, white = 0xFFFFFF, blue = 0xC06020;

enum methods { turned_event, position, crash_next };  // in the order of the class's declaration
enum codes : std::uint16_t { turned, nameless, crashing };

void draw_dial(OVPainter on, std::int32_t width, std::int32_t height, std::int32_t value,
               const char16_t* text) {
    ovx_draw_rectangle(on, 0, 0, width, height, black, white);
    ovx_draw_rectangle(on, 4, 4, (width - 8) * value / 10, height / 2 - 4, ov_no_colour, blue);
    ovx_draw_line(on, 4, height / 2, width - 5, height / 2, black, 1);
    ovx_draw_text(on, 4, height / 2, width - 8, height / 2, text, black);
}

class dial final : public IOVX_VisualExtensionObject {
  public:
    OVStatus Invoke(IOV_Session*, OVObject, OVId method, OVCallInfo* call) override {
        if (method == position) return call->result->SetLong(position_);
        crashes_in_ = static_cast<std::uint32_t>(call->arguments->GetAt(0)->GetLong());
        ovx_repaint(window_);
        return ov_ok;
    }
    void Destroy() override { delete this; }

    void Reserved2() override {}
    const char16_t* GetWindowClass() override { return u"dial"; }
    void* CreateControl(std::uint32_t extended_style, const char16_t* text, std::uint32_t style,
                        std::int32_t x, std::int32_t y, std::int32_t width, std::int32_t height, void* parent,
                        void*) override {
        text_ = text;
        window_ = ovx_create_window(answer, this, extended_style, text, style, x, y, width, height, parent);
        if (text_ == u"broken") std::abort();
        return window_;
    }
    std::int32_t GetEventID(void*, std::uint32_t message, std::uintptr_t wparam, std::intptr_t) override {
        if (message != ov_message_command || wparam >> 16 == nameless) return -1;
        if (wparam >> 16 == crashing) std::abort();
        return ov_event_external01;
    }

  private:
    static std::intptr_t answer(void* owner, OVWindow window, std::uint32_t message, std::uintptr_t wparam,
                                std::intptr_t lparam) {
        dial& self = *static_cast<dial*>(owner);
        if (message == self.crashes_in_) std::abort();
        switch (message) {
            case ov_message_paint: self.paint(); return 0;
            case ov_message_button_down:
                ovx_take_focus(window);
                self.turn(1, turned);
                return 0;
            case ov_message_letter:
                if (wparam == u'+') self.turn(1, turned);
                if (wparam == u'-') self.turn(-1, nameless);
                if (wparam == u'!') self.turn(0, crashing);
                return 0;
            default: return ovx_default_answer(window, message, wparam, lparam);
        }
    }
    void paint() {
        std::int32_t width, height;
        ovx_get_size(window_, &width, &height);
        draw_dial(ovx_painter_of(window_), width, height, position_, text_.c_str());
    }
    void turn(std::int32_t steps, std::uint16_t code) {
        position_ += steps;
        ovx_repaint(window_);
        ovx_tell(window_, code);
        last_told_ = code;  // must do no harm when the script has destroyed the object
    }

    std::u16string text_;
    OVWindow window_ = nullptr;
    std::int32_t position_ = 3;
    std::uint32_t crashes_in_ = 0;
    std::uint16_t last_told_ = 0;
};

}  // namespace

OV_EXPORT std::uint32_t OVX_GetVersion() { return 0x10000; }

OV_EXPORT OVStatus OVX_CreateVisualObject(IOV_Session*, OVObject, const char16_t*,
                                          IOVX_ExtensionObject** made) {
    *made = new dial;
    return ov_ok;
}

OV_EXPORT void OVX_DrawVisualObject(void* device_context, const char16_t* class_name,
                                    const OVXDrawRecord* record) {
    draw_dial(device_context, record->place[2], record->place[3], 5, class_name);
}
