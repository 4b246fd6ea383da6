// Connects the object and the window of a ribbon bar, runs its events, and imports and exports its items.
#include <set>

#include "bars.h"
#include "controls/controls.h"
#include "engine/routineexec.h"
#include "menus/shortcuts.h"
#include "objmgr/backing.h"
#include "objmgr/callscopes.h"
#include "objmgr/classes.h"
#include "objmgr/prototypes.h"
#include "objmgr/sessionwindows.h"
#include "records.h"
#include "shr/text.h"
#include "sysfunc/nativepart.h"
#include "sysfunc/programfiles.h"
#include "sysfunc/units.h"
#include "systemtypes/events.h"
#include "systemtypes/ribbon.h"
#include "win/utf8.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

using sysfunc::arguments;

namespace {

using field = system_type::ribbonbar::field;
namespace gr = gui::ribbon;

std::vector<value_record> arguments_of(std::span<const int> numbers) {
    std::vector<value_record> given;
    for (const int each : numbers)
        given.push_back({static_cast<std::uint32_t>(each), value_word::inline32, type_long});
    return given;
}

// Updates the field `minimized`, unless an event of minimising has destroyed the object.
void tell_minimized(COB_THIS* session, OB_OBJECT* object, const gr::bar& bar) {
    if (object) ob_set_int_field(session, object, field::minimized, bar.minimized());
}

// Runs the scripts of one ribbon bar. When the bar's object has been destroyed, it does nothing.
class scripts final : public gr::program {
  public:
    scripts(COB_THIS* session, OB_OBJECT* object) : session_(session), object_(object) {}
    void end() { object_ = nullptr; }
    std::weak_ptr<gr::bar> bar;

    std::shared_ptr<const draw::picture> picture(const std::u16string& name) override {
        return windows::find_picture(session_, name);
    }
    std::uint32_t shortcut(const std::u16string& text) override { return FN_ShortcutFromText(text.c_str()); }
    draw::size pixels(draw::size units) override {
        return {FN_ConvertUnits(units.width, x_units_to_pixels),
                FN_ConvertUnits(units.height, y_units_to_pixels)};
    }

    // Runs the event that an item names, if it has this number of arguments.
    void call(const std::u16string& event, std::span<const int> numbers) override {
        const objmgr::object_in_use object(session_, object_);
        const std::uint16_t slot = find(event);
        if (slot == no_index) return complain(event, numbers.size());
        const rt_call_target target{0, object_, target_object, 0};
        rt_routine_info info{};
        if (!rtRoutineInfo(session_, &target, slot, &info)) return;
        const bool fits = info.argument_count == numbers.size();
        rtRoutineInfoFree(session_, &info);
        if (!fits) return complain(event, numbers.size());
        if (FN_RtSuspended(session_)) return;
        std::vector<value_record> given = arguments_of(numbers);
        rtRoutineExec(session_, &target, given.data(), static_cast<std::uint16_t>(given.size()), slot, 1, 0);
        rtReturnValFree(session_);
    }
    bool category_changing(int from, int to) override {
        const int both[]{from, to};
        return fire(ovm_rincategoryselectionchanging, both) == 0;
    }
    void category_changed(int from, int to) override {
        const int both[]{from, to};
        fire(ovm_rincategoryselectionchanged, both);
    }
    void page_shown(int category) override { tell_page(ovm_rincategoryexpanded, category); }
    void page_hidden(int category) override { tell_page(ovm_rincategorycollapsed, category); }
    void item_unselected() override { fire(ovm_rinitemunselected, {}); }

  private:
    // Tells the developer on the terminal, once for each event, why nothing happens.
    void complain(const std::u16string& event, std::size_t arguments) {
        if (!object_ || event.empty() || !missing_.insert(event).second) return;
        std::fprintf(
            stderr,
            "An item of the ribbon bar %s calls its event %s, which it doesn't have with %zu arguments "
            "of the type long\n",
            win::to_utf8(ob_get_obinst_record(object_)->class_name).c_str(), win::to_utf8(event).c_str(),
            arguments);
    }

    std::uint16_t find(std::u16string name) const {
        if (!object_ || name.empty()) return no_index;
        const OB_RUNTIME_CLASS* const its_class = ob_get_obinst_record(object_);
        std::uint16_t slot = no_index;
        shr_text_lower(name.data());
        ob_get_event_token_id(session_, class_handle(its_class->group->id, its_class->class_id), name.c_str(),
                              &slot);
        return slot;
    }
    // Updates the field `minimized` before the event. `height` has changed with the window already.
    void tell_page(std::uint16_t event, int category) {
        const auto shown = bar.lock();
        if (shown) tell_minimized(session_, object_, *shown);
        fire(event, {&category, 1});
    }
    std::int32_t fire(std::uint16_t event, std::span<const int> numbers) {
        if (!object_) return 0;
        std::vector<value_record> given = arguments_of(numbers);
        return app::fire_with(session_, object_, event, given).answer;
    }

    COB_THIS* session_;
    OB_OBJECT* object_;
    std::set<std::u16string> missing_;
};

// The part that belongs to the object of a ribbon bar, even if that has no window.
struct bar_part {
    std::shared_ptr<scripts> program;
    std::shared_ptr<gr::bar> bar;

    ~bar_part() {
        if (program) program->end();
        if (bar) bar->leave_window();
    }
};

struct handles_of_session {
    std::shared_ptr<gr::handles> all = std::make_shared<gr::handles>();
};

bar_part& make_part(COB_THIS* session, OB_OBJECT* object) {
    bar_part& made = sysfunc::parts_of<bar_part>(session).make(session, object, field::interface);
    const std::int64_t number = ob_get_longptr_field(session, object, field::interface);
    for (const std::uint32_t each : {field::delegate, field::trigger, field::shortcutdelegate})
        ob_set_longptr_field(session, object, each, number);
    made.program = std::make_shared<scripts>(session, object);
    made.bar = std::make_shared<gr::bar>(session->attached->get<handles_of_session>().all, made.program);
    made.program->bar = made.bar;
    return made;
}

void end_part(COB_THIS* session, OB_OBJECT* object) {
    if (!ob_get_longptr_field(session, object, field::interface)) return;
    sysfunc::parts_of<bar_part>(session).end(session, object, field::interface);
    for (const std::uint32_t each : {field::delegate, field::trigger, field::shortcutdelegate})
        ob_set_longptr_field(session, object, each, 0);
}

void take_settings(const FN_CTLDATA& record, gr::bar& bar) {
    constexpr attribute names[]{attribute::setting30, attribute::setting31, attribute::setting32};
    for (std::size_t i = 0; i < std::size(names); ++i)
        if (const std::int32_t wanted = visible_fields(record).number(names[i]);
            wanted >= 0 || gr::items::may_be_negative(i))
            bar.items.settings[i] = wanted;
}

// Sets the field `height` back: the bar chooses its height itself.
void tell_height(const FN_CTLDATA& record) {
    RECT area{};
    if (GetWindowRect(record.window, &area))
        visible_fields(record).set(attribute::height,
                                   FN_ConvertUnits(area.bottom - area.top, y_pixels_to_units));
}

const struct : control_family {
    void made(FN_CTLDATA& record) const override {
        const kept_control control(&record);
        const visible_fields fields(record);
        auto bar = ribbon::bar_of(record.session, record.object);
        if (!bar) bar = make_part(record.session, record.object).bar;
        take_settings(record, *bar);
        const bool minimized = fields.is_true(attribute::minimized);
        bar->keep_height(fields.is_true(attribute::autoheight));
        bar->minimize(minimized);
        if (control) bar->show_in(record.window);
    }
    void assigned(FN_CTLDATA& record, attribute changed) const override {
        const kept_control control(&record);
        const auto bar = ribbon::bar_of(record.session, record.object);
        if (!bar) return;
        const visible_fields fields(record);
        switch (changed) {
            case attribute::minimized:
                bar->minimize(fields.is_true(changed));
                if (control) tell_minimized(record.session, record.object, *bar);
                return;
            // An invalid value is replaced by the present one.
            case attribute::setting31:
                if (fields.number(changed) < 0) fields.set(changed, bar->items.settings[1]);
                return take_settings(record, *bar);
            case attribute::setting30:
            case attribute::setting32: return take_settings(record, *bar);
            default: break;  // another font, for example, changes the bar's height
        }
        bar->keep_height(fields.is_true(attribute::autoheight));
        if (control && bar->keeps_height()) tell_height(record);
    }
    bool takes_shortcut(FN_CTLDATA& record, const MSG& message) const override {
        const auto bar = record.object ? ribbon::bar_of(record.session, record.object) : nullptr;
        return bar && bar->take_shortcut(message);
    }
    bool is_tab_stop(FN_CTLDATA&) const override { return false; }
} family;

const struct : object_backing {
    void ends(COB_THIS* session, OB_OBJECT* object) const override { end_part(session, object); }
} bar_objects;

std::shared_ptr<gr::bar> current_bar(COB_THIS* session) {
    return ribbon::bar_of(session, session->current_object);
}

// An imported description also contains the bar's settings, which go into the object's fields.
void tell_settings(COB_THIS* session, const gr::bar& bar) {
    constexpr std::uint32_t fields[]{field::setting30, field::setting31, field::setting32};
    for (std::size_t i = 0; i < std::size(fields); ++i)
        ob_set_int_field(session, session->current_object, fields[i],
                         static_cast<std::int16_t>(bar.items.settings[i]));
}

template <class Read>
std::uint32_t import(COB_THIS* session, std::uint32_t count, const Read& read) {
    arguments given(session, count);
    const std::u16string text(given.text());
    const auto bar = current_bar(session);
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    if (!bar || !read(bar->items, text)) return sysfunc::give_success(session, false);
    tell_settings(session, *bar);
    return sysfunc::give_success(session, true);
}

std::uint32_t save(COB_THIS* session, std::uint32_t count, gr::items::format how) {
    arguments given(session, count);
    const std::u16string path(given.text());
    const auto bytes =
        given.has_more() ? static_cast<shr::encoding>(given.enumerated()) : shr::encoding::utf8;
    const auto bar = current_bar(session);
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    return sysfunc::give_success(session,
                                 bar && bytes <= shr::encoding::utf16be && bar->items.save(how, path, bytes));
}

std::uint32_t describe(COB_THIS* session, gr::items::format how) {
    const auto bar = current_bar(session);
    return sysfunc::give_text(session, bar ? bar->items.description(how) : std::u16string());
}

}  // namespace

std::shared_ptr<gr::bar> ribbon::bar_of(COB_THIS* session, OB_OBJECT* object) {
    const bar_part* const part = sysfunc::part_of<bar_part>(session, object, field::interface);
    return part ? part->bar : nullptr;
}

gr::items* ribbon::items_with(COB_THIS* session, int handle) {
    return session->attached->get<handles_of_session>().all->owner_of(handle);
}

const control_family& ribbon_bars() { return family; }

namespace backing {

const object_backing& ribbon_objects() { return bar_objects; }

}  // namespace backing

OV_EXPORT std::uint32_t fnRibbonBarCreateObject(COB_THIS* session, std::uint32_t) {
    OB_OBJECT* const object = session->current_object;
    if (object) make_part(session, object);
    // A ribbon bar that has a window shows the new bar at once.
    if (FN_CTLDATA* const record = object ? app::record_of(session, object) : nullptr;
        record && record->window)
        family.made(*record);
    return sysfunc::give_ulong(session, object ? 1 : UINT32_MAX);
}
OV_EXPORT std::uint32_t fnRibbonBarDestroyObject(COB_THIS* session, std::uint32_t) {
    if (OB_OBJECT* const object = session->current_object) end_part(session, object);
    ot_no_return_val(session);
    return 1;
}
// Returns, for native libraries, the number that the object of a window has for its bar.
OV_EXPORT std::int64_t fnRibbonBarGetObject(HWND window) {
    const FN_CTLDATA* const record = app::record_of(window);
    return record && record->object && record->class_id() == system_type::ribbonbar::id
               ? ob_get_longptr_field(record->session, record->object, field::interface)
               : 0;
}

OV_EXPORT std::uint32_t fnRibbonBarGetBestHeight(COB_THIS* session, std::uint32_t) {
    const auto bar = current_bar(session);
    const FN_CTLDATA* const record = app::record_of(session, session->current_object);
    const int pixels =
        bar && record && record->window ? bar->best_height(gui::look_of(record->window).font) : 0;
    return sysfunc::give_int(
        session,
        static_cast<std::int16_t>(session->current_object ? FN_ConvertUnits(pixels, y_pixels_to_units) : -1));
}
OV_EXPORT std::uint32_t fnRibbonBarIsMinimized(COB_THIS* session, std::uint32_t) {
    const auto bar = current_bar(session);
    return sysfunc::give_boolean(session, bar && bar->minimized());
}
OV_EXPORT std::uint32_t fnRibbonBarSetMinimized(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const bool minimized = given.enumerated() != 0;
    const auto bar = current_bar(session);
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    if (!bar) return sysfunc::give_success(session, false);
    const objmgr::object_in_use object(session, session->current_object);
    bar->minimize(minimized);
    tell_minimized(session, object, *bar);
    return sysfunc::give_success(session, true);
}

#define OV_FORMAT(name, how)                                                                            \
    OV_EXPORT std::uint32_t fnRibbonBarImport##name(COB_THIS* session, std::uint32_t count) {           \
        return import(session, count, [](gr::items& to, const std::u16string& text) {                   \
            return to.describe(gr::items::format::how, text);                                           \
        });                                                                                             \
    }                                                                                                   \
    OV_EXPORT std::uint32_t fnRibbonBarImportFrom##name##File(COB_THIS* session, std::uint32_t count) { \
        return import(session, count, [session](gr::items& to, const std::u16string& name) {            \
            const auto path = sysfunc::find_file(session, name);                                        \
            return path && to.load(gr::items::format::how, *path);                                      \
        });                                                                                             \
    }                                                                                                   \
    OV_EXPORT std::uint32_t fnRibbonBarExport##name(COB_THIS* session, std::uint32_t) {                 \
        return describe(session, gr::items::format::how);                                               \
    }                                                                                                   \
    OV_EXPORT std::uint32_t fnRibbonBarExportTo##name##File(COB_THIS* session, std::uint32_t count) {   \
        return save(session, count, gr::items::format::how);                                            \
    }
OV_FORMAT(XML, xml)
OV_FORMAT(JSON, json)
#undef OV_FORMAT
