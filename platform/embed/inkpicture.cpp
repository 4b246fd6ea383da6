/*
 * Provides a form control on which users draw ink, and whose ink scripts can read and set. The
 * public fields hold the property values; changed() brings them into range and gives them to the
 * drawing board as one settings object. Mouse and key messages go through take() to the board,
 * which reports back through the tell_ methods; these fire events or offer the new ink to the
 * host. The former ink must be in before_ before the board handles a press or a key, because
 * tell_change() compares with it and puts it back.
 */
#include <algorithm>

#include "embed/builtincontrols.h"
#include "gui/controls/common.h"
#include "gui/controls/ink/inkboard.h"
#include "gui/keys.h"
#include "ink/files.h"
#include "win/file.h"
#include "win/utf8.h"

namespace embed {

namespace {

// Null when it can't be read.
std::shared_ptr<const draw::picture> picture_in(const std::u16string& path) {
    const auto bytes = win::read_plain_file(path);
    return bytes ? draw::read_picture(std::as_bytes(std::span(*bytes))) : nullptr;
}

class ink_picture : public control_base, private gui::ink_board_window {
  public:
    std::u16string picture;  // its file
    bool takes_pen = true, smooth = true, ignores_pressure = false, always_readable = false,
         shows_while_drawn = true, auto_erase = false, enabled = true;
    std::int16_t mode = 0, eraser = 0, tip = 0, transparency = 0, collects = 0, fit = 2;
    // The colour is 0x00BBGGRR, the lengths are in 0.01 mm.
    std::int32_t colour = 0, width = 53, height = 1, eraser_width = 212;
    std::int32_t margin_x = 0, margin_y = 0;  // pixels
    std::int32_t background = -1;             // 0x00BBGGRR; below 0: the window's
    std::int32_t pointer = 0;  // 0 shows what the pen does, other values leave the pointer as it is

    static com::variant get_ink(const control_base& control) {
        const auto& its = static_cast<const ink_picture&>(control);
        return com::variant(std::u16string_view(win::from_utf8(ink::save(its.board_.sheet().strokes()))));
    }
    // The board is touched only after the text has been read and parsed, so after a failure it
    // keeps its ink.
    static HRESULT set_ink(control_base& control, const VARIANT& value) {
        std::u16string text;
        if (const HRESULT done = read(value, text); FAILED(done)) return done;
        auto strokes = ink::load(win::to_utf8(text));
        if (!strokes) return E_INVALIDARG;
        static_cast<ink_picture&>(control).board_.show(std::move(*strokes));
        return S_OK;
    }
    // The name stays when the file can't be read: it may be there when the form is opened next.
    static HRESULT set_picture(control_base& control, const VARIANT& value) {
        auto& its = static_cast<ink_picture&>(control);
        // The text goes straight into the field, so the name is stored before the file is tried.
        // An empty name removes the picture and succeeds; an unreadable file also leaves the board
        // without a picture, but returns MK_E_CANTOPENFILE.
        if (const HRESULT done = read(value, its.picture); FAILED(done)) return done;
        auto shown = its.picture.empty() ? nullptr : picture_in(its.picture);
        // Must be worked out before the move below, which leaves `shown` null.
        const bool is_there = its.picture.empty() || shown;
        its.board_.show_picture(std::move(shown));
        return is_there ? S_OK : MK_E_CANTOPENFILE;
    }

    // Ink and Picture have setters of their own because they must parse text or read a file; the
    // others are tied to a field and rely on changed() for their range. Ink alone is bindable,
    // which matches tell_change() asking the host about it.
    static constexpr property properties[] = {
        {ink_member::ink, u"Ink", bindable, VT_BSTR, get_ink, set_ink},
        {ink_member::picture, u"Picture", 0, VT_BSTR, member_of<&ink_picture::picture>::get, set_picture},
        field<&ink_picture::takes_pen>(ink_member::takes_pen, u"InkEnabled"),
        field<&ink_picture::mode>(ink_member::mode, u"EditingMode"),
        field<&ink_picture::eraser>(ink_member::eraser, u"EraserMode"),
        field<&ink_picture::eraser_width>(ink_member::eraser_width, u"EraserWidth"),
        field<&ink_picture::colour>(ink_member::colour, u"InkColor"),
        field<&ink_picture::width>(ink_member::width, u"InkWidth"),
        field<&ink_picture::height>(ink_member::height, u"InkHeight"),
        field<&ink_picture::tip>(ink_member::tip, u"PenTip"),
        field<&ink_picture::transparency>(ink_member::transparency, u"InkTransparency"),
        field<&ink_picture::smooth>(ink_member::smooth, u"InkAntiAliased"),
        field<&ink_picture::ignores_pressure>(ink_member::ignores_pressure, u"IgnorePressure"),
        field<&ink_picture::always_readable>(ink_member::always_readable, u"SupportHighContrastInk"),
        field<&ink_picture::collects>(ink_member::collects, u"CollectionMode"),
        field<&ink_picture::shows_while_drawn>(ink_member::shows_while_drawn, u"DynamicRendering"),
        field<&ink_picture::auto_erase>(ink_member::auto_erase, u"AutoErase"),
        field<&ink_picture::margin_x>(ink_member::margin_x, u"MarginX"),
        field<&ink_picture::margin_y>(ink_member::margin_y, u"MarginY"),
        field<&ink_picture::fit>(ink_member::fit, u"SizeMode"),
        field<&ink_picture::background>(ink_member::background, u"BackColor"),
        field<&ink_picture::enabled>(ink_member::enabled, u"Enabled"),
        field<&ink_picture::pointer>(ink_member::pointer, u"MousePointer")};

    enum events_of_it : DISPID { stroke_drawn = 1, gesture_made = 10, selection_changed = 16 };
    // The argument by reference is the `cancel` of tell_stroke() and tell_gesture(). It stays
    // false when no handler sets it.
    static constexpr event events[] = {{stroke_drawn, u"Stroke", {VT_BYREF | VT_BOOL}},
                                       {gesture_made, u"Gesture", {VT_I4, VT_BYREF | VT_BOOL}},
                                       {selection_changed, u"SelectionChanged", {}}};

    // Ignores which property changed and checks the limited values together, since its_settings()
    // casts them to enums and a byte without looking. A length of -5 becomes 1, a mode of 7
    // becomes 0, a fit of 4 becomes 2 and a transparency of 300 becomes 255.
    void changed(DISPID) override {
        for (std::int32_t* const length : {&width, &height, &eraser_width}) *length = std::max(*length, 1);
        for (std::int32_t* const margin : {&margin_x, &margin_y}) *margin = std::max(*margin, 0);
        for (std::int16_t* const choice : {&eraser, &tip})
            if (*choice != 1) *choice = 0;
        for (std::int16_t* const choice : {&mode, &collects})
            if (*choice < 0 || *choice > 2) *choice = 0;
        if (fit < 0 || fit > 3) fit = 2;
        transparency = std::clamp<std::int16_t>(transparency, 0, 255);
        board_.set(its_settings());
    }

    void paint(draw::painter& on, const draw::rectangle& area, const gui::look& look) override {
        // -1 takes the window's colour; 255, which is 0x000000FF, is red.
        const draw::colour ground = background < 0
                                        ? look.background
                                        : draw::colour::of_number(static_cast<std::uint32_t>(background));
        on.fill(area, ground);
        // The results of clip() and move_origin() are kept in variables so that they last until
        // the board has painted.
        const auto inside = on.clip(area);
        const auto from_corner = on.move_origin(area.corner());
        room_ = area.area();
        board_.paint(on, room_, ground);
    }

    void set_host(control_host* host) override {
        has_ended_ = !host;
        control_base::set_host(host);
    }

    // Only keys are taken. Other messages go on, since the window itself manages the focus and the pointer.
    bool take(const window_message& told, LRESULT&) override {
        // Events fired below run scripts, which may drop the last outside reference to the
        // control. This one keeps it alive until the message is done.
        const com::reference<control_base> kept(this);
        window_ = told.window;
        const draw::point place = gui::place_in(told.lparam);
        switch (told.message) {
            case WM_LBUTTONDOWN:
            case WM_LBUTTONDBLCLK:
                // Copied before the board sees the press, since tell_change() needs the ink as it
                // was. A double click counts as a press too, or the second of two quick strokes
                // would be lost.
                before_ = board_.sheet();
                board_.press({told.window, place});
                break;
            case WM_MOUSEMOVE: board_.move(place); break;
            case WM_LBUTTONUP: board_.lift(place); break;
            case WM_CAPTURECHANGED: board_.lose_pointer(); break;
            // A key can change the ink without a press, so the copy is taken here as well. The
            // board's answer decides whether the key counts as taken.
            case WM_KEYDOWN: before_ = board_.sheet(); return board_.press_key(told.wparam);
            default: break;
        }
        return false;
    }
    // Escape is claimed only while something is selected; otherwise it stays free for the window
    // around the control.
    bool wants_key(std::uint32_t key) override {
        return key == VK_ESCAPE && !board_.sheet().selected().empty();
    }

  private:
    gui::ink_picture::settings its_settings() const {
        gui::ink_picture::settings to;
        to.pen.colour = draw::colour::of_number(static_cast<std::uint32_t>(colour));
        to.pen.width = width;
        to.pen.height = height;
        to.pen.tip = static_cast<ink::pen_tip>(tip);
        to.pen.transparency = static_cast<std::uint8_t>(transparency);
        to.pen.smooth = smooth;
        to.pen.ignores_pressure = ignores_pressure;
        // A disabled control takes no pen, whatever InkEnabled says.
        to.takes_pen = takes_pen && enabled;
        to.shows_tool = pointer == 0;
        to.shows_while_drawn = shows_while_drawn;
        to.always_readable = always_readable;
        to.auto_erase = auto_erase;
        to.collects = static_cast<gui::ink_picture::collects>(collects);
        to.mode = static_cast<gui::ink_picture::mode>(mode);
        to.eraser = static_cast<ink::eraser>(eraser);
        to.eraser_width = eraser_width;
        to.margin = {margin_x, margin_y};
        to.fit = static_cast<gui::ink_picture::fit>(fit);
        return to;
    }

    HWND window() const override { return window_; }
    bool gone() const override { return has_ended_; }
    draw::size room() const override { return room_; }
    void redraw(const draw::rectangle&) override { repaint(); }
    void keep_pointer(bool) override {}
    bool tell_gesture(ink::tap kind) override {
        bool cancel = false;
        fire(gesture_made, static_cast<std::int32_t>(kind), &cancel);
        return cancel;
    }
    bool tell_stroke() override {
        bool cancel = false;
        fire(stroke_drawn, &cancel);
        return cancel;
    }
    void tell_selection() override { fire(selection_changed); }
    // Scripts may refuse the change, as when a script sets the ink. While they are asked, the board has the
    // former ink.
    void tell_change() override {
        ink::sheet next = board_.sheet();
        // Compares only the strokes, so a change of the selection alone isn't offered to the host.
        if (std::ranges::equal(next.strokes(), before_.strokes())) return;
        // The move uses up before_, which is filled again at the next press or key. A refusal just
        // returns, as the board has the former ink already.
        board_.put_back(std::move(before_));
        if (host() && !host()->may_change(u"Ink")) return;
        board_.put_back(std::move(next));
        // Told only after the new ink is back, so whoever reads Ink on this notice gets the new
        // strokes.
        if (host()) host()->has_changed(u"Ink");
    }

    HWND window_ = nullptr;
    bool has_ended_ = false;  // the window is gone
    draw::size room_;         // as it was painted last
    gui::ink_board board_{*this};
    ink::sheet before_;  // when the pen or the key came down
};

}  // namespace

control_class ink_picture_control() {
    return class_of<ink_picture>(u"Orvant.InkPicture", u"{04A1E553-FE36-4FDE-865E-344194E69424}");
}

}  // namespace embed
