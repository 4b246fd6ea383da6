// The window around a control that somebody has written: its members for scripts, its events, and what it
// asks of the form. Whatever it does is guarded.
#pragma once

#include "automation/dispatcher.h"
#include "controlevents.h"
#include "heldobjects.h"

namespace controls {

class component_site : public window_site, public embed::control_host, public automation::dispatcher_owner {
  public:
    // Scripts reach the members by the object in that field, which is made here.
    component_site(const FN_CTLDATA& record, std::uint32_t members_field);
    ~component_site() override;

    void object_changes(embed::held_object* object) override;
    void repaint() override { window_site::repaint(); }

    HRESULT ambient(DISPID which, com::variant& value) override;
    HRESULT form_value(std::u16string_view name, std::int32_t& value) override;
    HRESULT set_form_value(std::u16string_view name, std::int32_t value) override;
    bool may_change(std::u16string_view property) override;
    void has_changed(std::u16string_view property) override;

    bool connect_again(automation::dispatcher&) override { return false; }
    OB_OBJECT* object() override;

  private:
    COB_THIS* session() const;
    void disconnect();

    com::reference<automation::dispatcher> members_;
    com::reference<embed::window_control> control_;
    std::unique_ptr<event_connection> events_;
};

}  // namespace controls
