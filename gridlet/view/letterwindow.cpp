#include "letterwindow.h"

#include "gui/controls/common.h"
#include "gui/theme/theme.h"
#include "gui/window.h"
#include "itemeditor.h"

namespace gridlet {

namespace {

bool scrolls(std::uint32_t message) {
    return message == WM_MOUSEWHEEL || message == WM_VSCROLL || message == WM_HSCROLL;
}

// Sends clicks to the view, and tells it when the text scrolls, so that its editor moves along.
LRESULT procedure(HWND letter, std::uint32_t message, WPARAM first, LPARAM second) {
    const HWND view = GetParent(letter);
    if (message >= WM_MOUSEMOVE && message <= WM_RBUTTONDBLCLK)
        return SendMessageW(view, message, first, place_in(view, letter, second));
    const LRESULT result = CallWindowProcW(usual_procedure(letter), letter, message, first, second);
    if (scrolls(message) && IsWindow(letter))
        SendMessageW(view, WM_COMMAND, 0, reinterpret_cast<LPARAM>(letter));
    return result;
}

}  // namespace

bool is_letter(const definition& given) { return given.whole[property::style] == u"letter"; }

void letter_window::follow(HWND view, contents& of, rich_text::engine::painting above) {
    const definition& wanted = of.shown_definition();
    if (window_ && (!is_letter(wanted) || wanted.document != shown_)) close();
    if (window_ || !is_letter(wanted)) return;
    engine_ = of.host().rich_text();
    if (!engine_) return;
    shown_ = wanted.document;
    window_ = engine_->open_letter(view, shown_, *of.share_rows(), std::move(above));
    if (window_) use_procedure(window_, procedure);
}

void letter_window::close() {
    const HWND ended = std::exchange(window_, nullptr);
    pressed_ = 0;
    if (IsWindow(ended)) DestroyWindow(ended);
}

void letter_window::place(const draw::rectangle& area) const {
    if (!window_) return;
    const gui::look around = gui::look_of(GetParent(window_));
    const gui::theme::palette& colours = around.colours ? *around.colours : gui::theme::program_colours();
    gui::look its = gui::look_of(window_);
    if (its.background != colours.window || its.text != colours.text) {
        its.background = colours.window;
        its.text = colours.text;
        gui::set_look(window_, its);
    }
    SetWindowPos(window_, HWND_BOTTOM, area.left, area.top, area.width(), area.height(), SWP_NOACTIVATE);
}

void letter_window::invalidate() const {
    if (window_) InvalidateRect(window_, nullptr, true);
}

void letter_window::scroll_to(std::u16string_view column) const { engine_->scroll_to_field(window_, column); }

std::u16string letter_window::document() const {
    const auto ask = [this](std::uint32_t message, std::size_t size, char16_t* to) {
        return SendMessageW(window_, message, size, reinterpret_cast<LPARAM>(to));
    };
    const auto length = static_cast<std::size_t>(ask(rich_text::message::document_length, 0, nullptr));
    std::u16string rtf(length + 1, u'\0');
    if (length) ask(rich_text::message::copy_document, rtf.size(), rtf.data());
    rtf.resize(length);
    return rtf;
}

std::vector<element_place> letter_window::items(const std::vector<element_place>& columns) const {
    constexpr int least_width = 24;  // so that an empty field can be pressed
    std::vector<element_place> found;
    const std::vector<rich_text::field_place> fields = engine_->fields(window_);
    for (std::size_t number = 0; number < fields.size(); ++number) {
        const auto column = std::ranges::find_if(columns, [&](const element_place& each) {
            return same_name(each.of->name, fields[number].name);
        });
        if (column == columns.end()) continue;
        auto known = std::ranges::find(found, column->column, &element_place::column);
        if (known != found.end() && number != pressed_) continue;
        if (known == found.end()) known = found.insert(known, *column);
        known->area = fields[number].area;
        known->area.right = std::max(known->area.right, known->area.left + least_width);
    }
    return found;
}

void letter_window::press(draw::point place) {
    const std::vector<rich_text::field_place> fields = engine_->fields(window_);
    for (std::size_t number = 0; number < fields.size(); ++number)
        if (fields[number].area.contains(place)) pressed_ = number;
}

}  // namespace gridlet
