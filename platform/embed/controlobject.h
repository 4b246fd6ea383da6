// Controls that forms hold. They come from shared objects or are built in.
#pragma once

#include "embed/heldobject.h"
#include "embed/windowcontrol.h"

namespace embed {

// Calls of `control()` must be guarded (controlcall.h).
class control_object : public held_object {
  public:
    control_object(folder place, com::reference<window_control> control);
    ~control_object() override;

    window_control& control() const { return *control_; }
    CLSID class_id() const;

    HRESULT run(int verb) override;
    bool take_back() override { return false; }
    bool settle() override;
    news take_news() override { return {}; }
    void moves_to(folder place) override { place_ = std::move(place); }
    void paint(draw::painter& on, const draw::rectangle& area, const gui::look& look,
               const wanted_view& how) override;
    std::u16string type_name() const override;
    std::u16string short_type_name() const override { return type_name(); }
    std::u16string name() const override { return type_name(); }
    std::optional<stored_file> file() const override { return {}; }
    IUnknown* identity() const override { return control_.get(); }
    in_place_object* in_place() const override { return in_place_.get(); }
    // Gives pictures of what the control shows. All other data come from the control itself.
    std::optional<std::string> data(const std::string& media_type) override;
    bool set_data(const std::string&, std::string) override { return false; }

  private:
    struct view {
        draw::size area;
        gui::look look;
    };
    std::shared_ptr<const draw::picture> picture(const view& as) const;
    void store_picture();

    folder place_;
    com::reference<window_control> control_;
    com::reference<in_place_object> in_place_;
    std::optional<view> seen_;  // as it was painted last
};

// Nothing for a name that is neither a registered nor a built-in control's.
std::optional<CLSID> control_named(const std::u16string& prog_id);
folder folder_of_control(const CLSID& id);
// Whether the folder holds a control that can be made here.
bool is_control(const shr::compound_member& place);
// Null when it can't be made.
std::unique_ptr<control_object> control_in(const folder& place);

}  // namespace embed
