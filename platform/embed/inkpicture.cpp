#include <algorithm>

#include "embed/builtincontrols.h"
#include "gui/controls/common.h"
#include "gui/controls/ink/penhold.h"
#include "ink/files.h"
#include "ink/sheet.h"
#include "win/file.h"
#include "win/utf8.h"

namespace embed {

namespace {

// Null when it can't be read.
std::shared_ptr<const draw::picture> picture_in(const std::u16string& path) {
    const auto bytes = win::read_plain_file(path);
    return bytes ? draw::read_picture(std::as_bytes(std::span(*bytes))) : nullptr;
}

struct ink_picture : control_base {
    std::u16string picture;  // its file
    bool takes_pen = true, smooth = true, ignores_pressure = false, always_readable = false;
    std::int16_t mode = 0, eraser = 0, tip = 0, transparency = 0;
    std::int32_t colour = 0, width = 53, height = 1, eraser_width = 212;  // 0x00BBGGRR, 0.01 mm

    static com::variant get_ink(const control_base& control) {
        const auto& its = static_cast<const ink_picture&>(control);
        return com::variant(std::u16string_view(win::from_utf8(ink::save(its.sheet_.strokes()))));
    }
    static HRESULT set_ink(control_base& control, const VARIANT& value) {
        std::u16string text;
        if (const HRESULT done = read(value, text); FAILED(done)) return done;
        auto strokes = ink::load(win::to_utf8(text));
        if (!strokes) return E_INVALIDARG;
        static_cast<ink_picture&>(control).sheet_.replace(std::move(*strokes));
        return S_OK;
    }
    // The name stays when the file can't be read: it may be there when the form is opened next.
    static HRESULT set_picture(control_base& control, const VARIANT& value) {
        auto& its = static_cast<ink_picture&>(control);
        if (const HRESULT done = read(value, its.picture); FAILED(done)) return done;
        its.shown_ = its.picture.empty() ? nullptr : picture_in(its.picture);
        its.repaint();
        return its.picture.empty() || its.shown_ ? S_OK : MK_E_CANTOPENFILE;
    }

    static constexpr property properties[] = {
        {1, u"Ink", bindable, VT_BSTR, get_ink, set_ink},
        {2, u"Picture", 0, VT_BSTR, member_of<&ink_picture::picture>::get, set_picture},
        field<&ink_picture::takes_pen>(3, u"InkEnabled"),
        field<&ink_picture::mode>(4, u"EditingMode"),
        field<&ink_picture::eraser>(5, u"EraserMode"),
        field<&ink_picture::eraser_width>(6, u"EraserWidth"),
        field<&ink_picture::colour>(7, u"InkColor"),
        field<&ink_picture::width>(8, u"InkWidth"),
        field<&ink_picture::height>(9, u"InkHeight"),
        field<&ink_picture::tip>(10, u"PenTip"),
        field<&ink_picture::transparency>(11, u"InkTransparency"),
        field<&ink_picture::smooth>(12, u"InkAntiAliased"),
        field<&ink_picture::ignores_pressure>(13, u"IgnorePressure"),
        field<&ink_picture::always_readable>(14, u"SupportHighContrastInk")};

    void changed(DISPID) override {
        for (std::int32_t* const length : {&width, &height, &eraser_width}) *length = std::max(*length, 1);
        for (std::int16_t* const choice : {&mode, &eraser, &tip})
            if (*choice != 1) *choice = 0;
        transparency = std::clamp<std::int16_t>(transparency, 0, 255);
    }

    void paint(draw::painter& on, const draw::rectangle& area, const gui::look& look) override {
        on.fill(area, look.background);
        const auto inside = on.clip(area);
        const auto from_corner = on.move_origin(area.corner());
        if (shown_) on.put({}, *shown_);
        const ink::sheet& seen = eraser_at_ ? wanted_ : sheet_;
        gui::paint_ink(on, seen.strokes(), look.background, always_readable);
        if (hand_) gui::paint_ink(on, {&*hand_.stroke(), 1}, look.background, always_readable);
    }

    // All of them go on: the window has the focus and the pointer by its own means.
    bool take(const window_message& told, LRESULT&) override {
        const auto points = [&] { return gui::points_in_hand(told.window, gui::place_in(told.lparam)); };
        switch (told.message) {
            case WM_LBUTTONDOWN:
            case WM_LBUTTONDBLCLK:
                if (takes_pen) press(points());
                break;
            case WM_MOUSEMOVE: follow(points()); break;
            case WM_LBUTTONUP: follow(points()); [[fallthrough]];
            case WM_CAPTURECHANGED: lift(); break;
            default: break;
        }
        return false;
    }

  private:
    void press(const std::vector<ink::point>& points) {
        wanted_ = sheet_;
        if (mode == 1) {
            eraser_at_ = points.back();
            return follow({points.back()});
        }
        ink::pen with;
        with.colour = draw::colour::of_number(static_cast<std::uint32_t>(colour));
        with.width = width;
        with.height = height;
        with.tip = static_cast<ink::pen_tip>(tip);
        with.transparency = static_cast<std::uint8_t>(transparency);
        with.smooth = smooth;
        with.ignores_pressure = ignores_pressure;
        hand_.begin(points, with);
        repaint();
    }
    void follow(const std::vector<ink::point>& points) {
        if (!hand_ && !eraser_at_) return;
        if (hand_) hand_.go_on(points);
        if (eraser_at_)
            for (const ink::point& each : points)
                wanted_.erase(std::exchange(*eraser_at_, each), each, eraser_width,
                              static_cast<ink::eraser>(eraser));
        repaint();
    }
    // Scripts hear of it, and may refuse it, as if the ink had been set.
    void lift() {
        if (!hand_ && !eraser_at_) return;
        if (hand_) wanted_.add(hand_.end());
        eraser_at_.reset();
        const com::reference<control_base> kept(this);
        ink::sheet next = std::move(wanted_);
        const bool stays = host() && !host()->may_change(u"Ink");
        if (!stays) sheet_ = std::move(next);
        repaint();
        if (!stays && host()) host()->has_changed(u"Ink");
    }

    ink::sheet sheet_, wanted_;  // what it holds, and what it will after the pen is lifted
    std::shared_ptr<const draw::picture> shown_;
    gui::pen_hold hand_;
    std::optional<ink::point> eraser_at_;
};

}  // namespace

control_class ink_picture_control() {
    return class_of<ink_picture>(u"Orvant.InkPicture", u"{04A1E553-FE36-4FDE-865E-344194E69424}");
}

}  // namespace embed
