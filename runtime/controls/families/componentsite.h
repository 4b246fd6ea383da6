// The site of a component's control in a form: it connects the control's events, and answers its questions
// about the form. All calls to the control are guarded against crashes.
#pragma once

#include "controlevents.h"
#include "heldobjects.h"

namespace controls {

class component_site : public window_site, public embed::control_host {
  public:
    using window_site::window_site;
    ~component_site() override;

    void object_changes(embed::held_object* object) override;
    void repaint() override { window_site::repaint(); }

    HRESULT ambient(DISPID which, com::variant& value) override;
    HRESULT form_value(std::u16string_view name, std::int32_t& value) override;
    HRESULT set_form_value(std::u16string_view name, std::int32_t value) override;
    HRESULT form_property(std::u16string_view name, com::variant& value) override;
    bool may_change(std::u16string_view property) override;
    void has_changed(std::u16string_view property) override;
    std::vector<com::reference<IUnknown>> objects_around() override;

  private:
    void disconnect();

    com::reference<embed::window_control> control_;
    std::unique_ptr<event_connection> events_;
};

}  // namespace controls
