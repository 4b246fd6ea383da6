// What document controls and component controls have in common: a window that shows an embedded object.
#pragma once

#include "controls/controls.h"
#include "objmgr/objects.h"
#include "ole/control.h"
#include "systemtypes/ole.h"

namespace controls {

using held_control = std::shared_ptr<ole::control>;
// Returns null for other controls.
held_control held_by(const FN_CTLDATA& record);

class window_site : public ole::control_site {
  public:
    static constexpr std::uint32_t has_news = 0x501;

    explicit window_site(HWND window) : window_(window) {}

    std::int32_t tell(ole::notice what) override {
        return static_cast<std::int32_t>(app::notify_parent(window_, static_cast<std::int32_t>(what)));
    }
    void repaint() override { InvalidateRect(window_, nullptr, true); }
    void leaves_storage() override {
        const FN_CTLDATA* const record = app::record_of(window_);
        if (record && record->object && record->class_id() == system_type::olecontrol::id)
            ob_set_obinst_field(record->session, record->object, system_type::olecontrol::field::storage,
                                nullptr);
    }
    void wake() override { PostMessageW(window_, has_news, 0, 0); }
    bool show_drag_pointer() const override;
    void place_object(const draw::rectangle& place) override;
    int help_line_height() const override;
    HWND window() const override { return window_; }
    COB_THIS* session() const override {
        const FN_CTLDATA* const record = app::record_of(window_);
        return record ? record->session : nullptr;
    }
    OB_OBJECT* form_object() const override {
        const FN_CTLDATA* const record = app::record_of(window_);
        return record ? record->object : nullptr;
    }

  protected:
    const HWND window_;
};

// Makes the window paint the object that it holds.
void show_object(FN_CTLDATA& record);

// Loads the object that a control begins with, from an entry of the program in which each object is preceded
// by its length. When it can't be read, the control stays empty.
void load_first(const FN_CTLDATA& record, ole::control& held);

}  // namespace controls
