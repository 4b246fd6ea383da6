// Windows of hosts around a control, and the window of a form as hosts see it (include/olecontrolsite.h).
#pragma once

#include "com/calls.h"
#include "ole/control.h"
#include "olecontrolsite.h"

namespace ole {

// Asks the host. Where it does not answer, or crashes, the control uses a default.
class host_site final : public control_site, public embed::control_host {
  public:
    host_site(IROIControlSite* site, COB_THIS* session, OB_OBJECT* object)
        : site_(site), session_(session), object_(object) {}
    ~host_site() override;

    void belongs_to(control& own) { own_ = own.weak_from_this(); }

    std::int32_t tell(notice what) override;
    void repaint() override;
    void object_changes(embed::held_object* object) override;
    void leaves_storage() override;
    void wake() override;
    HWND window() const override;
    COB_THIS* session() const override { return session_; }
    OB_OBJECT* form_object() const override { return object_; }

    HRESULT ambient(DISPID which, com::variant& value) override;
    HRESULT form_value(std::u16string_view, std::int32_t&) override { return DISP_E_MEMBERNOTFOUND; }
    HRESULT set_form_value(std::u16string_view, std::int32_t) override { return DISP_E_MEMBERNOTFOUND; }
    HRESULT form_property(std::u16string_view, com::variant&) override { return DISP_E_MEMBERNOTFOUND; }
    bool may_change(std::u16string_view) override { return true; }
    void has_changed(std::u16string_view property) override;
    std::vector<com::reference<IUnknown>> objects_around() override;
    bool take_ink(const ole_drawn_ink& drawn) override;

  private:
    // Returns the host's status, or nothing after a failure.
    template <class... Parameters, class... Given>
    std::optional<std::uint32_t> ask(OVRESULT (IROIControlSite::*question)(Parameters...),
                                     Given... given) const;

    com::reference<IROIControlSite> site_;
    COB_THIS* const session_;
    OB_OBJECT* const object_;
    std::weak_ptr<control> own_;
    const com::home thread_ = com::home::here();
    com::reference<embed::window_control> shown_;
};

// Returns how a control is painted in its window, with the background that the site tells.
gui::look look_at(control_site& site);

// The caller must release the result.
IROIControlSite* site_for_hosts(control& own);

}  // namespace ole
