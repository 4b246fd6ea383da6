// Calls from windows to components: controls that come from shared libraries or are built in.
#include <algorithm>

#include "automation/outsidecall.h"
#include "embed/controlobject.h"
#include "ole/control.h"

namespace ole {

using automation::call_outside;

// Puts questions to the component inside a control and answers those that it asks. component()
// finds it and is empty for other objects; ask() then makes the call through call_outside(), and a
// missing component or failed call gives a zero, false or empty answer. In the other direction
// ambient() supplies values of the surroundings, and ambient_changed() announces that one of them
// is new. show_as_default(), set_name() and field_changed() lead there.
com::reference<embed::window_control> control::component() const {
    const auto* const its = dynamic_cast<embed::control_object*>(object_.get());
    return com::reference(its ? &its->control() : nullptr);
}

// The failed call returns a fresh value, so nothing that the question had already stored gets out.
template <class Answer, class Question>
static Answer ask(COB_THIS* session, const com::reference<embed::window_control>& its, Question question) {
    Answer answer{};
    if (its && !call_outside(session, [&] { answer = question(*its); })) return {};
    return answer;
}

// A component without this interface has 0, which means that no flag is set.
std::uint32_t control::manners() const {
    return ask<std::uint32_t>(site_->session(), component(), [](embed::window_control& its) {
        const auto mannered = com::reference(&its).as<embed::mannered_control>();
        return mannered ? mannered->manners() : 0;
    });
}

static com::reference<ITypeInfo> type_of(embed::window_control& its) {
    com::reference<ITypeInfo> type;
    const auto called = com::reference(&its).as<IDispatch>();
    const bool is_told = called && SUCCEEDED(called->GetTypeInfo(0, LOCALE_SYSTEM_DEFAULT, type.receive()));
    return is_told ? type : nullptr;
}

static bool is_of(ITypeInfo& type, const VARDESC& variable, const GUID& wanted) {
    const TYPEDESC& told = variable.elemdescVar.tdesc;
    com::reference<ITypeInfo> named;
    // Filled by the last call of the chain, so a failure before it leaves nothing to release.
    TYPEATTR* attributes;
    if (variable.varkind != VAR_PERINSTANCE || told.vt != VT_USERDEFINED ||
        FAILED(type.GetRefTypeInfo(told.hreftype, named.receive())) || !named ||
        FAILED(named->GetTypeAttr(&attributes)))
        return false;
    const bool is_wanted = attributes->guid == wanted;
    named->ReleaseTypeAttr(attributes);
    return is_wanted;
}

bool control::has_property_of(const GUID& wanted) const {
    return ask<bool>(site_->session(), component(), [&wanted](embed::window_control& its) {
        const auto type = type_of(its);
        VARDESC* variable;
        // No count is asked for: the first index that fails ends the search, and a null type ends
        // it at once.
        for (std::uint32_t i = 0; type && SUCCEEDED(type->GetVarDesc(i, &variable)); ++i) {
            const bool is_wanted = is_of(*type, *variable, wanted);
            // Released before the return, so the description is freed on both paths.
            type->ReleaseVarDesc(variable);
            if (is_wanted) return true;
        }
        return false;
    });
}

std::optional<CLSID> control::class_id() const {
    const auto* const its = dynamic_cast<embed::control_object*>(object_.get());
    return its ? std::optional(its->class_id()) : std::nullopt;
}

bool control::wants_key(std::uint32_t key) const {
    return ask<bool>(site_->session(), component(),
                     [key](embed::window_control& its) { return its.wants_key(key); });
}

bool control::takes_text() const {
    return ask<bool>(site_->session(), component(),
                     [](embed::window_control& its) { return its.takes_text(); });
}

std::optional<LRESULT> control::take(const embed::window_message& message) const {
    LRESULT answer = 0;
    const bool is_taken = ask<bool>(site_->session(), component(),
                                    [&](embed::window_control& its) { return its.take(message, answer); });
    // Keeps an answer of 0 apart from a message that wasn't taken.
    return is_taken ? std::optional(answer) : std::nullopt;
}

HRESULT control::ambient(DISPID which, com::variant& value) const {
    switch (which) {
        case embed::ambient_display_name:
            // An empty name counts as not provided, and value stays untouched.
            if (name_.empty()) return DISP_E_MEMBERNOTFOUND;
            value = com::variant(std::u16string_view(name_));
            return S_OK;
        case embed::ambient_locale:
            value = com::variant(static_cast<std::int32_t>(members() ? members()->locale : 0));
            return S_OK;
        case embed::ambient_is_default: value = com::variant(is_default_); return S_OK;
        case embed::ambient_reflects_messages:
        case embed::ambient_letters:
        case embed::ambient_auto_clip: value = com::variant(true); return S_OK;
        case embed::ambient_ui_dead:
        case embed::ambient_grab_handles:
        case embed::ambient_hatching: value = com::variant(false); return S_OK;
        default: return DISP_E_MEMBERNOTFOUND;
    }
}

void control::ambient_changed(DISPID which) const {
    const bool is_told = ask<bool>(site_->session(), component(), [which](embed::window_control& its) {
        const auto mannered = com::reference(&its).as<embed::mannered_control>();
        if (mannered) mannered->ambient_changed(which);
        return mannered.get() != nullptr;
    });
    // A component that couldn't be told is at least drawn again in the new surroundings. Objects
    // of other sorts need nothing.
    if (!is_told && is_component()) site_->repaint();
}

void control::field_changed(std::uint32_t field, bool is_of_window) const {
    constexpr struct {
        std::uint32_t first, last;
        DISPID which;
    } of_control[] = {{20, 20, embed::ambient_back_colour},
                      {29, 36, embed::ambient_font},
                      {37, 37, embed::ambient_text_colour},
                      {38, 38, embed::ambient_text_alignment}},
      of_window[] = {{12, 12, embed::ambient_display_name}, {25, 25, embed::ambient_back_colour}};
    // Generic because the tables differ in length. Ranges include both ends: field 31 of a control
    // lies in 29 to 36 and announces the font, while field 12 means something only for a window.
    const auto tell = [&](const auto& table) {
        for (const auto& each : table)
            if (field >= each.first && field <= each.last) ambient_changed(each.which);
    };
    is_of_window ? tell(of_window) : tell(of_control);
}

void control::show_as_default(bool is_default) {
    if (std::exchange(is_default_, is_default) != is_default) ambient_changed(embed::ambient_is_default);
}

void control::set_name(std::u16string_view name) {
    // An unchanged name isn't announced again.
    if (name_ == name) return;
    name_ = name;
    ambient_changed(embed::ambient_display_name);
}

// Counts nested freezes: two begins need two ends. An end without a begin stays at 0, so the next
// begin still freezes.
void control::freeze_events(bool begins) { frozen_ = std::max(frozen_ + (begins ? 1 : -1), 0); }

}  // namespace ole
