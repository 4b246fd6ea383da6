#include "embed/controlobject.h"

#include <cstring>

#include "com/classes.h"
#include "com/registry.h"
#include "embed/builtincontrols.h"
#include "embed/controlcall.h"
#include "embed/propertydialog.h"
#include "embed/storedpicture.h"
#include "gui/theme/theme.h"
#include "win/registry.h"

namespace embed {

namespace {

constexpr std::u16string_view state_stream = u"\3OVOCXSTREAM";

// GUID_NULL when the folder has no control.
CLSID class_in(const shr::compound_member& place) {
    CLSID id = GUID_NULL;
    const auto control = control_folder(place);
    static_assert(sizeof id == sizeof control->class_id);
    if (control) std::memcpy(&id, control->class_id.data(), sizeof id);
    return id;
}

void put_class(const shr::compound_member& place, const CLSID& id) {
    if (const auto control = control_folder(place)) std::memcpy(control->class_id.data(), &id, sizeof id);
}

bool is_registered(const CLSID& id) {
    return RegOpenKeyExW(HKEY_CLASSES_ROOT, com::class_key(id) + u"\\Control").has_value();
}

// A class may name a successor, which reads what controls of the class have stored.
CLSID successor_of(const CLSID& id) {
    const auto named = com::id_of(com::registered_text(com::class_key(id) + u"\\AutoConvertTo"));
    return named && (is_registered(*named) || built_in_control(*named)) ? *named : id;
}

HRESULT create(const CLSID& id, com::reference<window_control>& made) {
    const control_class* const built_in = is_registered(id) ? nullptr : built_in_control(id);
    if (!built_in)
        return CoCreateInstance(id, nullptr, CLSCTX_INPROC_SERVER, window_control::id, made.receive());
    com::reference<IClassFactory> factory;
    const HRESULT found = give_factory(*built_in, id, IClassFactory::id, factory.receive());
    return FAILED(found) ? found : factory->CreateInstance(nullptr, window_control::id, made.receive());
}

}  // namespace

control_object::control_object(folder place, com::reference<window_control> control)
    : place_(std::move(place)), control_(std::move(control)) {
    const bool returned = guarded([this] {
        in_place_ = control_.as<in_place_object>();
        if (in_place_ && !in_place_->works_in_place()) in_place_ = nullptr;
    });
    if (!returned) (void)in_place_.release();  // not released, since the crash may have broken it
}

control_object::~control_object() {
    // The members are emptied before Release is called: after a crash they must not call it again.
    if (in_place_) (void)guarded([held = in_place_.release()] { held->Release(); });
    (void)guarded([held = control_.release()] { held->Release(); });
}

// A control that users don't work on in the form shows its properties.
HRESULT control_object::run(int verb) {
    if (verb == verb_hide || verb == verb_discard_undo) return E_NOTIMPL;
    com::reference<IDispatch> members;
    const bool has_members = guarded([&] { members = control_.as<IDispatch>(); });
    return has_members && show_properties(type_name(), members) ? S_OK : OLEOBJ_E_NOVERBS;
}

// The state stays as it was when the control can't tell it.
bool control_object::settle() {
    std::string state;
    if (!guarded([&] { state = control_->state(); })) return false;
    const auto kept = place_->find(state_stream);
    const bool lacks_picture = seen_ && !has_picture(*place_);
    if (kept && kept->bytes == state && !lacks_picture) return false;
    put_stream(*place_, state_stream, std::move(state));
    store_picture();
    return true;
}

// Null when it crashes.
std::shared_ptr<const draw::picture> control_object::picture(const view& as) const {
    const auto shown = std::make_shared<draw::picture>(as.area, draw::white);
    draw::painter on(*shown);
    const bool is_painted = guarded([&] {
        control_->paint(on, {0, 0, as.area.width, as.area.height}, as.look);
    });
    return is_painted ? shown : nullptr;
}

// Stores a picture for machines without the control.
void control_object::store_picture() {
    constexpr int inch = 2540, pixels = 96;
    const auto shown = seen_ ? picture(*seen_) : nullptr;
    if (!shown) return;
    const auto [width, height] = shown->area();
    (void)put_picture(  // one that is too large is left out
        *place_, {shown, width * inch / pixels, height * inch / pixels, false});
}

std::optional<std::string> control_object::data(const std::string& media_type) {
    if (!media_type.starts_with("image/")) return {};
    const view unseen{{200, 100}, {gui::theme::usual_font(), {}, draw::white}};
    const auto shown = picture(seen_.value_or(unseen));
    return shown ? picture_file(*shown, media_type) : std::nullopt;
}

void control_object::paint(draw::painter& on, const draw::rectangle& area, const gui::look& its_look,
                           const wanted_view&) {
    gui::look look = its_look;
    if (!look.font) look.font = gui::theme::usual_font();
    const draw::size size{area.right - area.left, area.bottom - area.top};
    if (size.width > 0 && size.height > 0) seen_ = {size, look};
    (void)guarded([&] { control_->paint(on, area, look); });  // after a crash a part is missing
}

std::u16string control_object::type_name() const {
    const CLSID id = class_in(*place_);
    const std::u16string registered = com::registered_text(com::class_key(id));
    const control_class* const built_in = registered.empty() ? built_in_control(id) : nullptr;
    return built_in ? std::u16string(built_in->prog_id) : registered;
}

CLSID control_object::class_id() const { return class_in(*place_); }

std::optional<CLSID> control_named(const std::u16string& prog_id) {
    if (const auto registered = com::id_of(com::registered_text(prog_id + u"\\CLSID"))) {
        const CLSID id = successor_of(*registered);
        if (is_registered(id) || built_in_control(id)) return id;
    }
    const control_class* const built_in = built_in_control(prog_id);
    return built_in ? com::id_of(built_in->class_id) : std::nullopt;
}

folder folder_of_control(const CLSID& id) {
    auto made = std::make_shared<shr::compound_member>(), control = std::make_shared<shr::compound_member>();
    made->is_folder = control->is_folder = true;
    control->name = control_folder_name;
    made->members.push_back(std::move(control));
    put_class(*made, id);
    return made;
}

bool is_control(const shr::compound_member& place) {
    const CLSID id = successor_of(class_in(place));
    return id != GUID_NULL && (is_registered(id) || built_in_control(id));
}

// A control that can't read its state is not made: an empty state would replace the stored one.
std::unique_ptr<control_object> control_in(const folder& place) {
    const CLSID id = successor_of(class_in(*place));
    com::reference<window_control> made;
    bool is_ready = false;
    const auto state = place->find(state_stream);
    const bool returned =
        guarded([&] { is_ready = SUCCEEDED(create(id, made)) && (!state || made->set_state(state->bytes)); });
    if (!returned) (void)made.release();  // not released, since the crash may have broken it
    if (!returned || !is_ready) return nullptr;
    put_class(*place, id);
    return std::make_unique<control_object>(place, std::move(made));
}

}  // namespace embed
