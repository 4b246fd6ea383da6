#include "componentsite.h"

#include "automation/outsidecall.h"
#include "embed/controlobject.h"
#include "objmgr/backing.h"
#include "shr/textview.h"

namespace controls {

using automation::call_outside;

namespace {

template <class... More>
void tell_property(HWND window, const char16_t* event, std::u16string_view property, const More&... more) {
    const com::variant name(property);
    const VARIANT arguments[] = {name, more...};
    const FN_CTLDATA* const record = app::record_of(window);
    // Most programs have no script for this event, so the result doesn't matter.
    if (record && record->object) (void)run_event(*record, event, arguments);
}

}  // namespace

component_site::~component_site() { disconnect(); }

void component_site::object_changes(embed::held_object* object) {
    disconnect();
    auto* const its = dynamic_cast<embed::control_object*>(object);
    if (!its) return;
    control_ = com::reference(&its->control());
    (void)call_outside(session(), [&] {  // a control without events can still be shown
        control_->set_host(this);
        events_ = std::make_unique<event_connection>(window_, *control_);
    });
}

void component_site::disconnect() {
    if (!control_) return;
    (void)call_outside(session(), [&] {  // failures don't matter, since the control is released anyway
        control_->set_host(nullptr);
        events_.reset();
    });
    // The component may fail here, too.
    (void)call_outside(session(), [held = control_.release()] { held->Release(); });
}

bool component_site::may_change(std::u16string_view property) {
    VARIANT_BOOL refuse = VARIANT_FALSE;
    tell_property(window_, u"propertyrequestedit", property, com::variant_to(VT_BOOL, &refuse));
    return refuse == VARIANT_FALSE;
}
void component_site::has_changed(std::u16string_view property) {
    tell_property(window_, u"propertychanged", property);
}

std::vector<com::reference<IUnknown>> component_site::objects_around() {
    std::vector<com::reference<IUnknown>> found;
    const FN_CTLDATA* const record = app::record_of(window_);
    for (const FN_CTLDATA* const each : record ? record->holder->parts : std::vector<FN_CTLDATA*>())
        if (const held_control held = held_by(*each); held && held->has_object())
            found.push_back(held->identity());
    return found;
}

HRESULT component_site::ambient(DISPID which, com::variant& value) {
    const FN_CTLDATA* const record = app::record_of(window_);
    if (!record) return E_FAIL;
    const visible_fields fields(*record);
    const held_control held = held_by(*record);
    const auto give = [&value](auto told) {
        value = com::variant(told);
        return S_OK;
    };
    switch (which) {
        case embed::ambient_back_colour:
            return give(static_cast<std::int32_t>(gui::look_of(window_).background.number()));
        case embed::ambient_text_colour:
            return give(static_cast<std::int32_t>(gui::look_of(window_).text.number()));
        case embed::ambient_text_alignment:
            return give(ole::told_alignment(fields.number(attribute::alignment)));
        case embed::ambient_user_mode: return give(true);
        default: return held ? held->ambient(which, value) : DISP_E_MEMBERNOTFOUND;
    }
}

namespace {

constexpr struct {
    std::u16string_view name;
    attribute which;
} form_values[] = {{u"x", attribute::x},
                   {u"y", attribute::y},
                   {u"left", attribute::x},
                   {u"top", attribute::y},
                   {u"width", attribute::width},
                   {u"height", attribute::height},
                   {u"visible", attribute::visible},
                   {u"default", attribute::default_},
                   {u"cancel", attribute::cancel}};

// Returns `none_` for an unknown name.
attribute form_attribute(std::u16string_view name) {
    const auto* const found = std::ranges::find_if(
        form_values, [name](const auto& each) { return shr::same_name(each.name, name); });
    return found == std::end(form_values) ? attribute::none_ : found->which;
}

}  // namespace

HRESULT component_site::form_value(std::u16string_view name, std::int32_t& value) {
    const attribute which = form_attribute(name);
    const FN_CTLDATA* const record = app::record_of(window_);
    if (!record || which == attribute::none_) return record ? DISP_E_UNKNOWNNAME : E_FAIL;
    value = visible_fields(*record).number(which);
    return S_OK;
}

HRESULT component_site::form_property(std::u16string_view name, com::variant& value) {
    const FN_CTLDATA* const record = app::record_of(window_);
    if (!record) return E_FAIL;
    if (shr::same_name(name, u"name")) {
        const OB_RUNTIME_CLASS* const its = record->object ? ob_get_obinst_record(record->object) : nullptr;
        const char16_t* const told =
            its ? ot_get_class_name(record->session, its->group, its->class_id) : nullptr;
        value = com::variant(std::u16string_view(told ? told : u""));
        return S_OK;
    }
    if (shr::same_name(name, u"parent")) {
        value = com::variant(static_cast<IDispatch*>(nullptr));
        return S_OK;
    }
    if (shr::same_name(name, u"hwnd")) {
        value = com::variant(static_cast<std::int32_t>(reinterpret_cast<std::intptr_t>(window_)));
        return S_OK;
    }
    std::int32_t number = 0;
    const HRESULT found = form_value(name, number);
    const attribute which = form_attribute(name);
    const bool is_truth =
        which == attribute::visible || which == attribute::default_ || which == attribute::cancel;
    if (SUCCEEDED(found))
        value = is_truth ? com::variant(number != 0) : com::variant(static_cast<float>(number));
    return found;
}

HRESULT component_site::set_form_value(std::u16string_view name, std::int32_t value) {
    const attribute which = form_attribute(name);
    const FN_CTLDATA* const record = app::record_of(window_);
    constexpr std::u16string_view only_read[] = {u"name", u"parent", u"hwnd"};
    if (record && std::ranges::any_of(only_read, [name](auto each) { return shr::same_name(each, name); }))
        return DISP_E_MEMBERNOTFOUND;
    if (!record || which == attribute::none_) return record ? DISP_E_UNKNOWNNAME : E_FAIL;
    visible_fields(*record).set(which, value);
    FN_FieldUpdate(record->session, record->object, record->its_class.field_of(which), 0);
    return S_OK;
}

}  // namespace controls
