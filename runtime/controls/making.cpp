// Makes and destroys controls.
#include <deque>

#include "app/app.h"
#include "app/records/controldata.h"
#include "controls/pageholder.h"
#include "elements.h"
#include "gui/controls/button/button.h"
#include "gui/tips.h"
#include "objmgr/arrays.h"
#include "objmgr/callscopes.h"
#include "objmgr/linker.h"
#include "objmgr/sessionwindows.h"
#include "windows/resources/resources.h"

namespace {

// Numbers the controls of a holder in the order in which they are made.
constexpr int first_number = 1000;

struct numbers_of_controls {
    int next = first_number;
};

// A control whose library is missing becomes a box with its class name, so that its form can open.
HWND make_substitute(const FN_CTLDATA& record, new_control wanted) {
    const std::uint32_t kept = WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS | WS_DISABLED;
    const char16_t* name = nullptr;
    record.object->getClassName(&name);
    wanted.window_class = u"button";
    wanted.text = name;
    wanted.styles = {(wanted.styles.style & kept) | WS_BORDER | BS_OWNERDRAW};
    const HWND made = wanted.make();
    if (made) gui::button::draw_as(made, gui::button::label{});
    return made;
}

HWND make_window(const FN_CTLDATA& record, FN_CTLDATA& holder) {
    const visible_fields fields(record);
    const attribute shown = fields.has(attribute::text) ? attribute::text : attribute::title;
    return record.family.make(
        record, {holder, record.its_class.control, fields.text(shown), styles_in(record, &holder),
                 controls::place_of(fields).moved(controls::origin_of(&holder))});
}

void give_number(FN_CTLDATA& record) {
    const int number = record.holder->attached.get<numbers_of_controls>().next++;
    SetWindowLongPtrW(record.window, GWLP_ID, number);
}

}  // namespace

HWND control_family::make(const FN_CTLDATA& record, const new_control& wanted) const {
    WNDCLASSEXW known{};
    return GetClassInfoExW(nullptr, wanted.window_class, &known) ? wanted.make()
                                                                 : make_substitute(record, wanted);
}

HWND new_control::make() const {
    return CreateWindowExW(styles.extended_style, window_class, text.c_str(), styles.style, place.left,
                           place.top, place.width(), place.height(), holder.window, nullptr, nullptr,
                           parameter);
}

FN_CTLDATA* controls::create(FN_CTLDATA& holder, OB_OBJECT* object) {
    COB_THIS* session = holder.session;
    const kept_control kept_holder(&holder);
    const kept_control record(app::make_record(session, object));
    if (!record) return nullptr;
    if (record->its_class.control) {
        // Making the window notifies its parent, which may run a script.
        const HWND window = make_window(*record, holder);
        if (!window || !kept_holder) {
            if (window) DestroyWindow(window);
            windows_of(session)->controls.end(record.get());
            return nullptr;
        }
        record->window = window;
    }
    record->holder = &holder;
    holder.parts.push_back(record.get());
    app::list_record(record.get());
    if (record->window) {
        give_number(*record);
        controls::set_look(*record);
        // Without a name, the control keeps its own pointer, such as the one over texts.
        if (const std::u16string name = visible_fields(*record).text(attribute::pointer); !name.empty())
            windows::set_pointer(session, record->window, name);
        if (const std::u16string tip = visible_fields(*record).text(attribute::tiptext); !tip.empty())
            gui::set_tip(record->window, tip);
        controls::stand_before(*record);
    }
    record->family.made(*record);
    if (record && record->family.fills_at_once(*record) && !controls::create_all(*record))
        controls::end_control(record.get());
    if (record) record->family.filled(*record);
    return record ? record.get() : nullptr;
}

bool controls::create_all(FN_CTLDATA& holder) {
    if (!holder.object || !holder.its_class.has(attribute::control)) return true;
    COB_THIS* session = holder.session;
    const kept_control kept_holder(&holder);
    std::uint32_t count;
    ob_array* list =
        ob_get_array_field(session, holder.object, holder.its_class.field_of(attribute::control), &count);
    std::deque<objmgr::object_in_use> objects;
    for (std::uint32_t i = 0; i < count; ++i)
        if (const value_record& item = *array_item(list, i); holds_object(item) && item.bits)
            objects.emplace_back(session, item.pointer<OB_OBJECT>());
    for (const objmgr::object_in_use& each : objects) {
        if (!kept_holder) return false;
        if (!each || controls::create(holder, each)) continue;
        while (kept_holder && !holder.parts.empty()) controls::end_control(holder.parts.back());
        return false;
    }
    return static_cast<bool>(kept_holder);
}

void controls::end_control(FN_CTLDATA* record) {
    const kept_control kept(record), holder(record->holder);
    if (record->window) DestroyWindow(record->window);
    if (kept) app::end_record(record);
    if (holder) holder->family.pages().has_lost_page(*holder);
}

void controls::stand_before(FN_CTLDATA& record) {
    if (record.replaced || !record.window) return;
    record.replaced = reinterpret_cast<WNDPROC>(SetWindowLongPtrW(
        record.window, GWLP_WNDPROC, reinterpret_cast<std::intptr_t>(app::control_procedure)));
}

void controls::tell_new_size(FN_CTLDATA& window) {
    const std::vector<kept_control> parts(window.parts.begin(), window.parts.end());
    for (const kept_control& each : parts)
        if (each) each->family.holder_sized(*each);
}

void controls::recreate(FN_CTLDATA& record) {
    if (!record.window || !record.object) return;
    const kept_control kept(&record);
    const control_styles styles = styles_in(record, record.holder);
    gui::set_style(record.window, {styles.style, styles.extended_style});
    if (kept) controls::set_look(record);
    if (kept) record.family.made(record);
}
