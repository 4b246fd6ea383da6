// Tree views. Before an item opens for the first time, the event `itempopulate` can add its children.
#include "gui/controls/treeview/treeview.h"

#include "controls/controls.h"
#include "controls/toldvalues.h"
#include "ctlmethods/ctlmethods.h"
#include "gui/keys.h"
#include "sysfunc/units.h"

namespace {

// Attached to a tree when its first pictures are there, so that they aren't added again.
struct has_pictures {};

// Sets the indent. If the attribute isn't set, it gets the control's own indent.
void set_indent(FN_CTLDATA& record) {
    const kept_control tree(&record);
    const std::int32_t units = visible_fields(*tree).number(attribute::indent);
    if (units > 0) {
        SendMessageW(tree->window, TVM_SETINDENT,
                     static_cast<WPARAM>(FN_ConvertUnits(units, x_units_to_pixels)), 0);
        return;
    }
    const LRESULT pixels = SendMessageW(tree->window, TVM_GETINDENT, 0, 0);
    if (tree)
        visible_fields(*tree).set(attribute::indent,
                                  FN_ConvertUnits(static_cast<std::int32_t>(pixels), x_pixels_to_units));
}

// Returns the event for an item that opens or closes: the control has the same codes for both.
std::uint16_t event_of_opening(FN_CTLDATA& tree, std::uint16_t event, LPARAM lparam) {
    const auto what = told_by<gui::NMTREEVIEW>(lparam);
    const bool is_asked = event == ovm_tvnitemexpanding;
    if (what.action == gui::TVE_COLLAPSE) return is_asked ? ovm_tvnitemcollapsing : ovm_tvnitemcollapsed;
    if (is_asked && !(what.state & gui::TVIS_EXPANDEDONCE))
        app::fire(tree.session, tree.object, 0, lparam, ovm_tvnitempopulate);
    return event;
}

const struct : control_family {
    void made(FN_CTLDATA& tree) const override {
        const kept_control kept(&tree);
        set_indent(tree);
        if (!kept || tree.attached.find<has_pictures>()) return;
        tree.attached.get<has_pictures>();
        ctlmethods::add_tree_pictures(tree);
    }
    void assigned(FN_CTLDATA& tree, attribute changed) const override {
        if (changed == attribute::indent) set_indent(tree);
        if (changed == attribute::sorttype) ctlmethods::sort_tree(tree);
    }
    bool takes_text(const FN_CTLDATA&) const override { return true; }

    std::uint16_t tells(FN_CTLDATA& tree, std::int32_t code, std::uint16_t event,
                        LPARAM lparam) const override {
        switch (code) {
            case TVN_ITEMEXPANDINGW:
            case TVN_ITEMEXPANDEDW: return event_of_opening(tree, event, lparam);
            case TVN_KEYDOWN:
                if (told_by<gui::NMTVKEYDOWN>(lparam).wVKey == VK_DELETE)
                    ctlmethods::delete_selected_item(tree);
                return event;
            case TVN_BEGINDRAGW:
            case TVN_BEGINRDRAGW:
                SendMessageW(tree.window, TVM_SELECTITEM, gui::TVGN_CARET,
                             told_by<gui::NMTREEVIEW>(lparam).new_item);
                return event;
            default: return event;
        }
    }
    void has_told(FN_CTLDATA& tree, std::int32_t code, std::uint16_t, LPARAM lparam,
                  event_result& result) const override {
        // The control takes the new label when the answer isn't 0, but a script returns 1 to refuse it.
        if (code == TVN_ENDLABELEDITW) result.answer = !result.answer;
        if (code == TVN_DELETEITEMW)
            ctlmethods::forget_tree_data(tree, told_by<gui::NMTREEVIEW>(lparam).data);
    }
    std::int32_t pointed_item(FN_CTLDATA& tree) const override {
        return ctlmethods::tree_item_at_cursor(tree);
    }

    void tell_arguments(FN_CTLDATA& tree, std::uint16_t event, LPARAM lparam,
                        std::span<value_record> values) const override {
        if (values.empty()) return;
        if (event == ovm_tvnkeydown) {
            tell_key(told_by<gui::NMTVKEYDOWN>(lparam), values);
        } else if (event == ovm_tvnbeginlabeledit || event == ovm_tvnendlabeledit) {
            const auto edited = told_by<gui::NMTVLABEL>(lparam);
            set(values[0], edited.item);
            if (values.size() > 1) set_text(tree.session, values[1], edited.text);
        } else {
            const auto what = told_by<gui::NMTREEVIEW>(lparam);
            const bool is_of_old = values.size() > 1 || event == ovm_tvndeleteitem;
            set(values[0], is_of_old ? what.old_item : what.new_item);
            if (values.size() > 1) set(values[1], what.new_item);
        }
    }
} family;

}  // namespace

const control_family& tree_views() { return family; }
