// Finds the element of a theme that applies to a control. The first name that the theme has decides:
//
//     w_order.u_address.sle_name        this control, by the classes around it
//     w_order.u_address.sle_name$singlelineedit
//     u_base                            if the control is itself a user object that inherits from u_base
//     w_order.u_base.sle_name           in any user object that inherits from u_base
//     w_order$singlelineedit            all of its kind in the window
//     singlelineedit                    all of its kind
#include "elements.h"

#include "controls/pageholder.h"
#include "objmgr/group.h"
#include "objmgr/names.h"
#include "objmgr/objects.h"
#include "systemtypes/drawing.h"
#include "systemtypes/lists.h"
#include "systemtypes/windows.h"

namespace {

using namespace system_type;
using gui::theme::element;

struct own_choice {
    bool built_in = false;  // keeps the built-in look, by a script's choice or while it is printed
};

std::u16string name_of(const FN_CTLDATA& control) {
    const char16_t* name = nullptr;
    control.object->getClassName(&name);
    return name ? name : u"";
}

const OB_RUNTIME_CLASS* system_class_of(const FN_CTLDATA& control) {
    const OB_RUNTIME_CLASS* each = ob_get_obinst_record(control.object);
    while (each->ancestor && each->class_id != control.class_id()) each = each->ancestor;
    return each;
}

bool is_page(const FN_CTLDATA& control) { return page_holder_of(control).shows_one(); }

// Returns the control whose element applies: the tab for a page, the frame for its area of sheets.
const FN_CTLDATA& looks_like(const FN_CTLDATA& control) {
    return is_page(control) || (control.class_id() == mdiclient::id && control.holder) ? *control.holder
                                                                                       : control;
}

// Returns the ancestors of a user object that is declared inside a window; nothing for other objects.
std::vector<std::u16string> ancestors_of(const FN_CTLDATA& area) {
    std::vector<std::u16string> names;
    const OB_RUNTIME_CLASS* each = ob_get_obinst_record(area.object);
    const std::u16string_view entry = objmgr::name_part(each->group->entry_name);
    if (area.class_id() != userobject::id ||
        objmgr::name_equal()(each->class_name, objmgr::without_namespace(entry)))
        return names;
    while (each->class_id != userobject::id && (each = each->ancestor)) names.emplace_back(each->class_name);
    return names;
}

class look_up {
  public:
    explicit look_up(const gui::theme::theme_file& in) : in_(in) {}

    const element* find(const FN_CTLDATA& control) const {
        const FN_CTLDATA& shown = looks_like(control);
        const std::u16string kind = system_class_of(shown)->class_name;
        std::vector<std::u16string> path;
        for (const FN_CTLDATA* each = &shown; each && each->object; each = each->holder)
            path.insert(path.begin(), name_of(*each));
        if (const element* found = by_name(join(path), kind)) return found;
        for (const std::u16string& each : ancestors_of(control))
            if (const element* found = by_name(each, kind)) return found;
        if (const element* found = by_area(shown, path, kind)) return found;
        if (const element* found = shown.as_window ? nullptr : by_name(path.front() + u"$" + kind, kind))
            return found;
        return in_.find(kind);
    }

  private:
    static std::u16string join(const std::vector<std::u16string>& path) {
        std::u16string joined;
        for (const std::u16string& each : path) joined.append(joined.empty() ? u"" : u".").append(each);
        return joined;
    }

    const element* by_name(const std::u16string& name, const std::u16string& kind) const {
        const element* const found = in_.find(name);
        return found ? found : in_.find(name + u"$" + kind);
    }

    // Looks for the control in the ancestors of the nearest user object around it that is no page.
    const element* by_area(const FN_CTLDATA& control, std::vector<std::u16string> path,
                           const std::u16string& kind) const {
        std::size_t place = path.size() - 1;
        const FN_CTLDATA* area = control.holder;
        while (area && (area->class_id() != userobject::id || is_page(*area))) {
            area = area->holder;
            --place;
        }
        if (!area) return nullptr;
        for (const std::u16string& each : ancestors_of(*area)) {
            path[place - 1] = each;
            if (const element* found = by_name(join(path), kind)) return found;
        }
        return nullptr;
    }

    const gui::theme::theme_file& in_;
};

}  // namespace

gui::theme::element theme_of(const FN_CTLDATA& control) {
    const auto theme = gui::theme::current();
    if (!theme) return {};
    const element built_in{.colours = &gui::theme::built_in_colours(), .applies = false};
    for (const FN_CTLDATA* each = &control; each; each = each->holder)
        if (const auto* const choice = each->attached.find<own_choice>(); choice && choice->built_in)
            return built_in;
    // A window or user object that keeps the built-in look does so for all that it holds.
    const look_up names(*theme);
    for (const FN_CTLDATA* each = control.holder; each && each->object; each = each->holder)
        if (const element* found = names.find(*each); found && !found->applies) return built_in;
    const element* const found = names.find(control);
    if (found && !found->applies) return built_in;
    return found ? *found : element{.colours = &theme->colours()};
}

void controls::take_colours(FN_CTLDATA& record) {
    const kept_control control(&record);
    controls::set_look(record);
    // Some families derive colours of their own from the background, and must do so again.
    const bool keeps_some = record.its_class.has(attribute::backcolor) || record.class_id() == graph::id ||
                            record.class_id() == richtextedit::id;
    if (control && keeps_some) record.family.assigned(record, attribute::backcolor);
    if (!control) return;
    const std::vector<kept_control> parts(record.parts.begin(), record.parts.end());
    for (const kept_control& each : parts)
        if (each && each->window) controls::take_colours(*each);
}

void controls::paint_on_paper(FN_CTLDATA& window, draw::painter& on) {
    const gui::theme::with_colours of_paper(&gui::theme::built_in_colours());
    if (!gui::theme::current()) return gui::paint_into(on, window.window);
    const kept_control kept(&window);
    bool& built_in = window.attached.get<own_choice>().built_in;
    const bool before = std::exchange(built_in, true);
    take_colours(window);
    if (kept) gui::paint_into(on, window.window);
    if (!kept) return;
    built_in = before;
    take_colours(window);
}

void controls::set_themed(FN_CTLDATA& record, bool themed) {
    record.attached.get<own_choice>().built_in = !themed;
    controls::take_colours(record);
}
