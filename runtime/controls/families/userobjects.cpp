// User objects: areas with controls of their own, which a tab uses as pages. A program may also declare one
// for a window class of a foreign library. Such libraries aren't supported: a white area appears. Extensions
// make the windows of their classes themselves.
#include "controls/drawobjects.h"
#include "controls/pageholder.h"
#include "draw/painter.h"
#include "extension/visualextensions.h"
#include "gui/window.h"
#include "gui/windowclass.h"
#include "innercontrols.h"
#include "systemtypes/enumerations.h"
#include "systemtypes/windows.h"
#include "windows/windows.h"

namespace {

// Attached to a user object whose window class is a foreign library's. Later assignments don't change that.
struct external {};

bool is_external(const FN_CTLDATA& area) { return area.attached.find<external>(); }

bool scrolls(const FN_CTLDATA& area) { return gui::style_of(area.window).style & (WS_HSCROLL | WS_VSCROLL); }

// The window's own procedure, called after control_procedure.
LRESULT area_procedure(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    FN_CTLDATA* area = message == WM_PAINT ? app::record_of(window) : nullptr;
    if (!area || !area->object) return DefWindowProcW(window, message, wparam, lparam);
    const gui::painting on(window);
    if (is_external(*area)) (*on).fill((*on).clipped(), draw::colour::of_number(0xFFFFFF));
    controls::paint_shapes(*area, *on);
    return 0;
}

const struct : control_family {
    void choose_styles(const visible_fields& fields, control_styles& styles) const override {
        if (fields.number(attribute::objecttype)) styles.style |= WS_BORDER;
    }
    HWND make(const FN_CTLDATA& area, const new_control& wanted) const override {
        void* const extension = extension::visual_part_of(area.object);
        if (!extension) return wanted.make();
        const HWND made =
            ObHvppCreateControl(extension, wanted.styles.extended_style, wanted.text.c_str(),
                                wanted.styles.style, wanted.place.left, wanted.place.top,
                                wanted.place.width(), wanted.place.height(), wanted.holder.window, nullptr);
        return IsWindow(made) ? made : nullptr;
    }
    void made(FN_CTLDATA& area) const override {
        if (visible_fields(area).number(attribute::objecttype)) area.attached.get<external>();
        page_holder_of(area).added(area);
    }
    bool fills_at_once(FN_CTLDATA& area) const override {
        return !is_external(area) && page_holder_of(area).fills_at_once(area);
    }
    void filled(FN_CTLDATA& area) const override {
        if (scrolls(area)) windows::update_scroll_ranges(area);
    }

    void assigned(FN_CTLDATA& area, attribute changed) const override {
        switch (changed) {
            case attribute::unitsperline:
            case attribute::linesperpage:
            case attribute::unitspercolumn:
            case attribute::columnsperpage:
            case attribute::hscrollbar:
            case attribute::vscrollbar: return filled(area);
            default: page_holder_of(area).assigned(area, changed);
        }
    }

    std::optional<LRESULT> take(FN_CTLDATA& area, std::uint32_t message, WPARAM wparam,
                                LPARAM lparam) const override {
        // Messages of the controls in an extension's window go to the extension.
        if (!extension::visual_part_of(area.object))
            if (const auto answer = hand_on(area, message, wparam, lparam)) return answer;
        switch (message) {
            case WM_HSCROLL:
            case WM_VSCROLL: windows::take_scroll(area, message, wparam); break;
            case WM_SIZE: filled(area); break;
            case WM_LBUTTONUP: app::fire(area.window, wparam, lparam, ovm_lbuttonclk); break;
            case WM_DESTROY: page_holder_of(area).leaves(area); break;
            default: break;
        }
        return {};
    }

    bool takes_text(const FN_CTLDATA& area) const override { return extension::visual_part_of(area.object); }
    bool takes_event(FN_CTLDATA& area, std::uint16_t event) const override {
        return page_holder_of(area).takes_event(area, event);
    }
} family;

}  // namespace

const control_family& user_objects() {
    static const bool is_known =
        (gui::register_kind(find_visible_class(system_type::userobject::id)->control, area_procedure), true);
    static_cast<void>(is_known);
    return family;
}
