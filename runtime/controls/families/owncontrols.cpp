// Controls that others have written, in forms. Whatever they do is guarded: a crash ends no more than the
// call.
#include "automation/dispatcher.h"
#include "automation/outsidecall.h"
#include "controlevents.h"
#include "embed/controlobject.h"
#include "gui/controls/button/button.h"
#include "heldobjects.h"
#include "objmgr/backing.h"
#include "shr/compound.h"
#include "shr/textview.h"

namespace {

using automation::call_outside;
using controls::held_control;
using system_type::olecustomcontrol;

class own_site final : public controls::window_site,
                       public embed::control_host,
                       public automation::dispatcher_owner {
  public:
    own_site(HWND window, com::reference<automation::dispatcher> members)
        : window_site(window), members_(std::move(members)) {
        if (members_) members_->owner = this;
    }
    ~own_site() override {
        disconnect();
        if (members_) members_->owner = nullptr;
    }

    void object_changes(embed::held_object* object) override {
        disconnect();
        auto* const its = dynamic_cast<embed::control_object*>(object);
        if (!its) return;
        control_ = com::reference(&its->control());
        com::reference<IDispatch> called;
        (void)call_outside(session(), [&] {  // without events and members it can still be seen
            control_->set_host(this);
            called = control_.as<IDispatch>();
            events_ = std::make_unique<controls::event_connection>(window_, *control_);
        });
        if (members_ && called && is_failure(members_->assign(called.get()))) members_->disconnect();
    }

    void repaint() override { window_site::repaint(); }
    HRESULT ambient(DISPID which, com::variant& value) override;
    HRESULT form_value(std::u16string_view name, std::int32_t& value) override;
    HRESULT set_form_value(std::u16string_view name, std::int32_t value) override;
    bool may_change(std::u16string_view property) override {
        VARIANT_BOOL refuse = VARIANT_FALSE;
        tell_property(u"propertyrequestedit", property, com::variant_to(VT_BOOL, &refuse));
        return refuse == VARIANT_FALSE;
    }
    void has_changed(std::u16string_view property) override { tell_property(u"propertychanged", property); }

    bool connect_again(automation::dispatcher&) override { return false; }
    OB_OBJECT* object() override {
        const FN_CTLDATA* const record = FN_CtlDataFromHwnd(window_);
        return record ? record->object : nullptr;
    }

  private:
    COB_THIS* session() const {
        const FN_CTLDATA* const record = FN_CtlDataFromHwnd(window_);
        return record ? record->session : nullptr;
    }
    void disconnect() {
        if (!control_) return;
        (void)call_outside(session(), [&] {  // it is let go in any case
            control_->set_host(nullptr);
            events_.reset();
        });
        if (members_) members_->disconnect();
        (void)call_outside(session(), [held = control_.release()] { held->Release(); });  // likewise
    }
    template <class... More>
    void tell_property(const char16_t* event, std::u16string_view property, const More&... more) {
        const com::variant name(property);
        const VARIANT arguments[] = {name, more...};
        const FN_CTLDATA* const record = FN_CtlDataFromHwnd(window_);
        // Most programs have no such script.
        if (record && record->object) (void)controls::run_event(*record, event, arguments);
    }

    com::reference<automation::dispatcher> members_;
    com::reference<embed::window_control> control_;
    std::unique_ptr<controls::event_connection> events_;
};

HRESULT own_site::ambient(DISPID which, com::variant& value) {
    const FN_CTLDATA* const record = FN_CtlDataFromHwnd(window_);
    if (!record) return E_FAIL;
    const visible_fields fields(*record);
    const auto give = [&value](auto told) {
        value = com::variant(told);
        return S_OK;
    };
    switch (which) {
        case embed::ambient_back_colour:
            return give(static_cast<std::int32_t>(gui::look_of(window_).background.number()));
        case embed::ambient_text_colour:
            return give(static_cast<std::int32_t>(gui::look_of(window_).text.number()));
        case embed::ambient_display_name: {
            const std::u16string name = fields.text(attribute::displayname);
            return name.empty() ? DISP_E_MEMBERNOTFOUND : give(std::u16string_view(name));
        }
        case embed::ambient_locale: return give(static_cast<std::int32_t>(members_ ? members_->locale : 0));
        case embed::ambient_text_alignment: {
            const std::int32_t alignment = fields.number(attribute::alignment);
            return give(static_cast<std::int16_t>(alignment == 1 ? 2 : alignment == 2 ? 3 : 1));
        }
        case embed::ambient_user_mode: return give(true);
        default: return DISP_E_MEMBERNOTFOUND;
    }
}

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

// `none_` for a name that is not among them.
attribute form_attribute(std::u16string_view name) {
    const auto* const found = std::ranges::find_if(
        form_values, [name](const auto& each) { return shr::same_name(each.name, name); });
    return found == std::end(form_values) ? attribute::none_ : found->which;
}

HRESULT own_site::form_value(std::u16string_view name, std::int32_t& value) {
    const attribute which = form_attribute(name);
    const FN_CTLDATA* const record = FN_CtlDataFromHwnd(window_);
    if (!record || which == attribute::none_) return record ? DISP_E_UNKNOWNNAME : E_FAIL;
    value = visible_fields(*record).number(which);
    return S_OK;
}

HRESULT own_site::set_form_value(std::u16string_view name, std::int32_t value) {
    const attribute which = form_attribute(name);
    const FN_CTLDATA* const record = FN_CtlDataFromHwnd(window_);
    if (!record || which == attribute::none_) return record ? DISP_E_UNKNOWNNAME : E_FAIL;
    visible_fields(*record).set(which, value);
    FN_FieldUpdate(record->session, record->object, record->its_class.field_of(which), 0);
    return S_OK;
}

// Null when the place is empty.
com::reference<embed::window_control> control_of(const FN_CTLDATA& record) {
    const held_control* const held = record.attached.find<held_control>();
    const auto* const its =
        held && *held ? dynamic_cast<embed::control_object*>((*held)->object().get()) : nullptr;
    return com::reference(its ? &its->control() : nullptr);
}

void show(FN_CTLDATA& record) {
    const auto paint = [control = kept_control(&record)](draw::painter& on, const draw::rectangle& area) {
        const held_control* const held = control ? control->attached.find<held_control>() : nullptr;
        const auto object = held && *held ? (*held)->object() : nullptr;
        if (!object) return;
        const gui::look look = gui::look_of(control->window);
        // What has crashed lacks a part.
        (void)call_outside(control->session, [&] { object->paint(on, area, look, {}); });
    };
    const bool has_frame = visible_fields(record).is_true(attribute::focusrectangle);
    gui::button::draw_as(record.window, gui::button::drawing{paint, has_frame});
}

// `entryname` names a registered control, or the entry with a stored one.
void begin(const FN_CTLDATA& record, ole::control& held) {
    const auto id = embed::control_named(visible_fields(record).text(attribute::entryname));
    if (!id) return controls::load_first(record, held);
    const auto fresh = shr::write_compound(*embed::folder_of_control(*id));
    if (fresh) (void)held.load(*fresh);  // one that can't be made leaves the place empty
}

const struct : control_family {
    void made(FN_CTLDATA& record) const override {
        auto& held = record.attached.get<held_control>();
        const bool is_new = !held;
        if (is_new) {
            OB_OBJECT* object = nullptr;
            if (!ob_instantiate_child_object(record.session, record.object, system_type::oleobject::id,
                                             olecustomcontrol::field::object, &object))
                object = nullptr;
            const com::reference members(automation::dispatcher_of(record.session, object));
            held = std::make_shared<ole::control>(std::make_unique<own_site>(record.window, members));
        }
        ob_set_longptr_field(record.session, record.object, olecustomcontrol::field::site,
                             reinterpret_cast<std::intptr_t>(held.get()));
        show(record);
        const held_control kept = held;
        if (is_new) begin(record, *kept);
    }
    void assigned(FN_CTLDATA& record, attribute) const override { show(record); }

    std::optional<LRESULT> take(FN_CTLDATA& record, std::uint32_t message, WPARAM wparam,
                                LPARAM lparam) const override {
        const kept_control kept(&record);
        if (message == controls::window_site::has_news) {
            if (const held_control held = record.attached.get<held_control>()) held->take_news();
            return 0;
        }
        const auto control = control_of(record);
        if (!control) return {};
        LRESULT answer = 0;
        bool is_taken = false;
        (void)call_outside(record.session, [&] {  // then all goes on as if it had not taken it
            is_taken = control->take({record.window, message, wparam, lparam}, answer);
        });
        if (is_taken || !kept) return answer;
        return {};
    }
    bool wants_key(FN_CTLDATA& record, std::uint32_t key) const override {
        return ask(record, [key](embed::window_control& its) { return its.wants_key(key); });
    }
    bool takes_text(const FN_CTLDATA& record) const override {
        return ask(record, [](embed::window_control& its) { return its.takes_text(); });
    }

  private:
    template <class Question>
    static bool ask(const FN_CTLDATA& record, Question question) {
        const auto control = control_of(record);
        bool answer = false;
        if (control) (void)call_outside(record.session, [&] { answer = question(*control); });  // else no
        return answer;
    }
} family;

}  // namespace

const control_family& ole_custom_controls() { return family; }
