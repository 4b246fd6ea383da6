// What the windows around documents and around controls of others have in common.
#pragma once

#include "controls/controls.h"
#include "objmgr/objects.h"
#include "ole/control.h"
#include "systemtypes.h"

namespace controls {

using held_control = std::shared_ptr<ole::control>;

class window_site : public ole::control_site {
  public:
    static constexpr std::uint32_t has_news = 0x501;

    explicit window_site(HWND window) : window_(window) {}

    void tell(ole::notice what) override { FN_CtlNotifyParent(window_, static_cast<std::int32_t>(what)); }
    void repaint() override { InvalidateRect(window_, nullptr, true); }
    void leaves_storage() override {
        const FN_CTLDATA* const record = FN_CtlDataFromHwnd(window_);
        if (record && record->object && record->class_id() == system_type::olecontrol::id)
            ob_set_obinst_field(record->session, record->object, system_type::olecontrol::field::storage,
                                nullptr);
    }
    void wake() override { PostMessageW(window_, has_news, 0, 0); }
    HWND window() const override { return window_; }

  protected:
    const HWND window_;
};

// The object that a control begins with is one of those in an entry of the program: each stands behind its
// length. One that can't be read leaves the control empty.
void load_first(const FN_CTLDATA& record, ole::control& held);

}  // namespace controls
