#include "gui/controls/listview/listview.h"

#include "controls/controls.h"
#include "controls/toldvalues.h"
#include "ctlmethods/ctlmethods.h"
#include "gui/keys.h"

namespace {

// Attached to a list view when its first rows are there, so that they aren't added again.
struct has_rows {};

// Fills in the arguments that say what has changed in a row's state.
void tell_change(const gui::NMLISTVIEW& what, std::span<value_record> values) {
    const std::uint32_t changed = what.uNewState ^ what.uOldState;
    const std::int64_t told[]{what.iItem + 1,
                              (changed & gui::LVIS_FOCUSED) != 0,
                              (what.uNewState & gui::LVIS_FOCUSED) != 0,
                              (changed & gui::LVIS_SELECTED) != 0,
                              (what.uNewState & gui::LVIS_SELECTED) != 0,
                              (changed & ~(gui::LVIS_FOCUSED | gui::LVIS_SELECTED)) != 0};
    for (std::size_t i = 0; i < std::min(values.size(), std::size(told)); ++i) set(values[i], told[i]);
}

void set_extended_styles(FN_CTLDATA& view) {
    SendMessageW(view.window, LVM_SETEXTENDEDLISTVIEWSTYLE, 0,
                 controls::styles_of(visible_fields(view), view.family).flags);
}

const struct : control_family {
    void made(FN_CTLDATA& view) const override {
        const kept_control kept(&view);
        set_extended_styles(view);
        if (!kept || view.attached.find<has_rows>()) return;
        view.attached.get<has_rows>();
        ctlmethods::add_list_view_pictures(view);
        const std::vector<std::int32_t> pictures = visible_fields(view).numbers(attribute::itempictureindex);
        const std::vector<std::u16string> labels = visible_fields(view).texts(attribute::item);
        for (std::size_t i = 0; i < labels.size() && kept; ++i)
            ctlmethods::add_list_view_item(view, labels[i], i < pictures.size() ? pictures[i] : 0);
        if (kept) ctlmethods::sort_list_view(view);
    }
    void assigned(FN_CTLDATA& view, attribute changed) const override {
        const kept_control kept(&view);
        set_extended_styles(view);
        if (kept && (changed == attribute::sorttype || changed == attribute::view))
            ctlmethods::sort_list_view(view);
    }
    std::uint16_t tells(FN_CTLDATA& view, std::int32_t code, std::uint16_t event,
                        LPARAM lparam) const override {
        if (code == LVN_KEYDOWN && told_by<gui::NMLVKEYDOWN>(lparam).wVKey == VK_DELETE)
            ctlmethods::delete_selected_rows(view);
        return event;
    }
    void has_told(FN_CTLDATA&, std::int32_t code, std::uint16_t, LPARAM,
                  event_result& result) const override {
        // The control takes the new label when the answer isn't 0, but a script returns 1 to refuse it.
        if (code == LVN_ENDLABELEDITW) result.answer = !result.answer;
    }
    bool takes_text(const FN_CTLDATA&) const override { return true; }
    std::int32_t pointed_item(FN_CTLDATA& view) const override {
        return ctlmethods::list_view_item_at_cursor(view);
    }

    void tell_arguments(FN_CTLDATA& view, std::uint16_t event, LPARAM lparam,
                        std::span<value_record> values) const override {
        if (values.empty()) return;
        if (event == ovm_lvnkeydown) {
            tell_key(told_by<gui::NMLVKEYDOWN>(lparam), values);
        } else if (event == ovm_lvnbeginlabeledit || event == ovm_lvnendlabeledit) {
            const auto edited = told_by<gui::NMLVDISPINFOW>(lparam);
            set(values[0], edited.item.iItem + 1);
            if (values.size() > 1) set_text(view.session, values[1], edited.item.pszText);
        } else {
            const auto what = told_by<gui::NMLISTVIEW>(lparam);
            if (event == ovm_lvnitemchanged || event == ovm_lvnitemchanging)
                tell_change(what, values);
            else
                set(values[0], (event == ovm_lvncolumnclick ? what.iSubItem : what.iItem) + 1);
        }
    }
} family;

}  // namespace

const control_family& list_views() { return family; }
