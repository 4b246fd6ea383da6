/*
 * Does for controls what is the same in all of them, driven by the tables of properties, functions
 * and events in their control_class. The factory makes a control, calls begin and only then hands
 * it out. Invoke looks up a member by number and either calls the function, reads the property or
 * passes the new value to set, which asks the host, stores the value and reports it. The same
 * property table serves to save and restore the state and to describe the type, and the class's
 * ids serve to register it.
 */
#include "embed/controlbase.h"

#include <algorithm>
#include <charconv>

#include "com/registrationtext.h"
#include "com/registry.h"
#include "embed/records.h"
#include "gui/theme/theme.h"
#include "win/module.h"
#include "win/utf8.h"

namespace embed {

namespace {

// The id of the events is made of the class's.
IID events_of(const control_class& its_class) {
    IID id = com::id_of(its_class.class_id).value_or(GUID_NULL);
    // Flips the lowest bit of the last byte, while describe flips the next one: a class id ending
    // in 40 gives 41 for the events and 42 for the members. Other classes must not use these
    // neighbours.
    id.Data4[7] ^= 1;
    return id;
}

std::vector<com::parameter> parameters_of(std::span<const VARTYPE> types) {
    std::vector<com::parameter> all;
    for (const VARTYPE each : types) {
        // VT_EMPTY ends the list, so a table may have unused places at its end.
        if (each == VT_EMPTY) break;
        // A type with VT_BYREF is a parameter that the callee may change. The bit moves into the
        // flags: VT_BYREF | VT_BOOL becomes VT_BOOL, in and out.
        const bool is_variable = each & VT_BYREF;
        const auto flags = static_cast<std::uint16_t>(PARAMFLAG_FIN | (is_variable ? PARAMFLAG_FOUT : 0));
        all.push_back({u"", static_cast<VARTYPE>(each & ~VT_BYREF), flags});
    }
    return all;
}

// Writes a float or a double with all its digits, and also NaN. False for any other type.
bool write_fraction(const com::variant& value, std::u16string& text) {
    // Without a precision, to_chars writes the shortest digits that read back as the same number,
    // such as 0.1 for the float 0.1f; 32 places are enough for any double.
    char digits[32];
    char* const end = std::end(digits);
    // For other types `last` stays at the start, which gives an empty text and the result false.
    const char* const last = value.vt == VT_R8   ? std::to_chars(digits, end, value.dblVal).ptr
                             : value.vt == VT_R4 ? std::to_chars(digits, end, value.fltVal).ptr
                                                 : digits;
    text = win::from_utf8({digits, last});
    return last != digits;
}

// Reads what write_fraction has written. Texts of other types are converted as everywhere.
HRESULT read_value(std::u16string_view text, VARTYPE type, com::variant& value) {
    const std::string digits = win::to_utf8(text);
    const char* const end = digits.data() + digits.size();
    const auto reads = [&](auto& number) {
        const auto [last, failure] = std::from_chars(digits.data(), end, number);
        // The whole text must be a number. One with anything after the digits is left to the
        // general conversion below.
        return failure == std::errc() && last == end;
    };
    double wide = 0;
    float narrow = 0;
    if (type == VT_R8 && reads(wide))
        value = com::variant(wide);
    else if (type == VT_R4 && reads(narrow))
        value = com::variant(narrow);
    else
        value = com::variant(text);
    return value.change_type(type);
}

template <class Table>
auto row_of(const Table& table, DISPID id) {
    // When two rows have the same number, the first one counts.
    const auto found = std::ranges::find(table, id, [](const auto& each) { return each.id; });
    return found == table.end() ? nullptr : &*found;
}

}  // namespace

control_base::control_base() = default;
control_base::~control_base() = default;

// Must run before any other method: class_ and points_ are set here, and the others use them
// without a check.
void control_base::begin(const control_class& its_class) {
    class_ = &its_class;
    const IID events[] = {events_of(its_class)};
    points_ = std::make_unique<com::connection_points>(*this, events);
}

HWND control_base::add_button(HWND tools, const std::u16string& text, std::uint16_t number) {
    constexpr int between = 2, beside_text = 12;
    RECT area{};
    GetClientRect(tools, &area);
    // Buttons stand in a row from left to right. The first starts at 4; after one that ends at 60,
    // the next starts at 62.
    int left = 2 * between;
    for (HWND each = GetWindow(tools, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT)) {
        RECT place{};
        GetWindowRect(each, &place);
        // GetWindowRect answers in places on the screen, but a child is positioned within its
        // parent. The two points are the corners of the rectangle.
        MapWindowPoints(nullptr, tools, reinterpret_cast<POINT*>(&place), 2);
        left = std::max(left, static_cast<int>(place.right) + between);
    }
    const int width =
        draw::measure(*gui::theme::usual_font(), text, {.marks = draw::ampersands::underlined}).width;
    // For a child window the menu argument is its number, which its parent gets with each click.
    return CreateWindowExW(0, u"button", text.c_str(), WS_CHILD | WS_VISIBLE, left, between,
                           width + 2 * beside_text, std::max(0, static_cast<int>(area.bottom) - 2 * between),
                           tools, reinterpret_cast<void*>(std::uintptr_t{number}), nullptr, nullptr);
}

void control_base::repaint() {
    if (host_) host_->repaint();
}

// A refused change is no error: the script that refused it knows.
HRESULT control_base::set(DISPID id, const com::variant& value) {
    const property* const found = row_of(class_->properties, id);
    if (!found) return DISP_E_MEMBERNOTFOUND;
    // The host's answers may run a script that drops the last reference to this control; this one
    // keeps it alive until the end. Invoke and fire_with do the same.
    const com::reference<control_base> kept(this);
    const bool tells = found->flags & bindable;
    if (tells && host_ && !host_->may_change(found->name)) return S_OK;
    // After a failed setter nothing is repainted or reported.
    if (const HRESULT done = found->set(*this, value); FAILED(done)) return done;
    changed(id);
    repaint();
    // The host hears of the change last, when the control already shows the new value. It is
    // tested again because it may have left during the calls above.
    if (tells && host_) host_->has_changed(found->name);
    return S_OK;
}

void control_base::fire_with(DISPID event, std::span<com::variant> values, const bool* is_variable) {
    const com::reference<control_base> kept(this);
    std::vector<com::variant> arguments;
    // A variable argument points into `values`, so the caller finds there what a handler has
    // written. Other arguments are copies, which handlers can't change for the caller.
    for (std::size_t i = 0; i < values.size(); ++i)
        arguments.push_back(is_variable[i]
                                ? com::variant::taken(com::variant_to(values[i].vt, &values[i].llVal))
                                : values[i]);
    points_->fire(events_of(*class_), event, arguments);
}

void control_base::describe(com::type_description& type) {
    type.id = com::id_of(class_->class_id).value_or(GUID_NULL);
    type.id.Data4[7] ^= 2;
    // Takes what follows the last dot, so Sample.Picture gives Picture. Without a dot, rfind
    // returns npos, and adding 1 makes it 0: the whole name.
    type.name = class_->prog_id.substr(class_->prog_id.rfind(u'.') + 1);
    for (const property& each : class_->properties)
        type.members.push_back(
            {each.id, std::u16string(each.name), INVOKE_PROPERTYGET | INVOKE_PROPERTYPUT, each.type});
    for (const function& each : class_->functions)
        type.members.push_back(
            {each.id, std::u16string(each.name), INVOKE_FUNC, each.type, "", parameters_of(each.parameters)});
}

std::shared_ptr<const com::type_description> control_base::described() {
    const auto type = std::make_shared<com::type_description>();
    describe(*type);
    return type;
}

// Describes the class: its members and its events.
HRESULT control_base::GetClassInfo(ITypeInfo** info) {
    const auto events = std::make_shared<com::type_description>();
    events->id = events_of(*class_);
    events->name = u"Events";
    for (const event& each : class_->events)
        events->members.push_back(
            {each.id, std::u16string(each.name), INVOKE_FUNC, VT_VOID, "", parameters_of(each.parameters)});
    const auto type = std::make_shared<com::type_description>();
    type->id = com::id_of(class_->class_id).value_or(GUID_NULL);
    type->name = class_->prog_id;
    type->kind = TKIND_COCLASS;
    // The source flag marks the events as an interface that the control calls on others, not one
    // that it offers itself.
    type->interfaces = {{described(), IMPLTYPEFLAG_FDEFAULT},
                        {events, IMPLTYPEFLAG_FDEFAULT | IMPLTYPEFLAG_FSOURCE}};
    *info = com::type_info(type).release();
    return S_OK;
}

HRESULT control_base::Invoke(DISPID member, const IID&, LCID, std::uint16_t flags, DISPPARAMS* given,
                             VARIANT* result, EXCEPINFO*, std::uint32_t*) {
    const com::reference<control_base> kept(this);
    // Callers pass arguments last to first; the function's own come out in the usual order below.
    const std::span<const VARIANT> reversed(given->rgvarg, given->cArgs);
    com::variant value;
    // Functions are searched first, so a number that is in both tables means the function.
    if (const function* const called = row_of(class_->functions, member)) {
        if (!(flags & DISPATCH_METHOD)) return DISP_E_MEMBERNOTFOUND;
        // Only functions refuse named arguments: setting a property regularly names its value with
        // DISPID_PROPERTYPUT.
        if (given->cNamedArgs > 0) return DISP_E_NONAMEDARGS;
        if (reversed.size() != called->parameters.size()) return DISP_E_BADPARAMCOUNT;
        // These are plain copies of the structures. The texts and objects in them still belong to
        // the caller and are not released here.
        const std::vector<VARIANT> arguments(reversed.rbegin(), reversed.rend());
        if (const HRESULT done = called->call(*this, arguments, value); FAILED(done)) return done;
    } else if (const property* const used = row_of(class_->properties, member)) {
        // A call that asks for both setting and reading counts as setting.
        const bool sets = flags & (DISPATCH_PROPERTYPUT | DISPATCH_PROPERTYPUTREF);
        if (!sets && !(flags & DISPATCH_PROPERTYGET)) return DISP_E_MEMBERNOTFOUND;
        // Properties have no index: setting takes just the value, and reading takes nothing.
        if (reversed.size() != (sets ? 1 : 0)) return DISP_E_BADPARAMCOUNT;
        if (sets) {
            com::variant wanted;
            // Scripts may pass a variable by reference; this copies what it refers to, so that the
            // setter sees the plain value.
            const HRESULT copied = VariantCopyInd(&wanted, &reversed[0]);
            return FAILED(copied) ? copied : set(member, wanted);
        }
        value = used->get(*this);
    } else {
        return DISP_E_MEMBERNOTFOUND;
    }
    // A caller that wants no result passes null; then `value` frees what it holds.
    if (result) *result = value.release();
    return S_OK;
}

HRESULT control_base::EnumConnectionPoints(IEnumConnectionPoints** points) {
    return points_->enumerate(points);
}
HRESULT control_base::FindConnectionPoint(const IID& interface, IConnectionPoint** point) {
    return points_->find(interface, point);
}

// Each property is its number and its value as a text.
std::string control_base::state() {
    std::string all;
    for (const property& each : class_->properties) {
        com::variant value = each.get(*this);
        std::u16string text;
        // Fractions go first through their own conversion, since a general one to text could lose
        // digits.
        if (!write_fraction(value, text)) {
            if (FAILED(value.change_type(VT_BSTR))) continue;  // every value of a property becomes a text
            text = com::view(value.bstrVal);
        }
        put_number(all, static_cast<std::uint32_t>(each.id));
        put_wide_text(all, text);
    }
    return all;
}

// Properties of other versions are left out, and so are those whose values can't be read.
bool control_base::set_state(std::string_view bytes) {
    struct kept_value {
        const property* whose;
        com::variant value;
    };
    // All values are read before the first is set, so that data which ends too early leaves the
    // control unchanged.
    std::vector<kept_value> read;
    for (record_reader from(bytes); !from.rest().empty();) {
        const property* const found = row_of(class_->properties, static_cast<DISPID>(from.number()));
        // The text is read for unknown numbers too; otherwise the next number would be sought in
        // the middle of it.
        const std::u16string text = from.wide_text();
        com::variant value;
        if (from.failed()) return false;
        if (found && SUCCEEDED(read_value(text, found->type, value)))
            read.push_back({found, std::move(value)});
    }
    // A setter returns E_INVALIDARG for damaged data, such as ink that can't be read. After any other
    // failure, such as a missing file, the control can still be used.
    for (const kept_value& each : read)
        if (each.whose->set(*this, each.value) == E_INVALIDARG) return false;
    // One notice stands for all the properties. The host is not asked about each, as set would do.
    changed(all_properties);
    repaint();
    return true;
}

namespace {

class control_factory : public com::object<IClassFactory> {
  public:
    explicit control_factory(const control_class& its_class) : class_(its_class) {}

    HRESULT CreateInstance(IUnknown* outer, const IID& interface, void** object) override {
        *object = nullptr;
        if (outer) return CLASS_E_NOAGGREGATION;
        const com::reference<control_base> made = class_.make();
        // The tables must be in place before the caller gets a pointer, as any call may need them.
        made->begin(class_);
        // The caller gets a reference of its own. If the interface is not there, `made` holds the
        // last one and the control is deleted on return.
        return made->QueryInterface(interface, object);
    }
    HRESULT LockServer(std::int32_t) override { return S_OK; }  // the shared object stays loaded

  private:
    // Only a reference, so the class must outlive each factory made for it.
    const control_class& class_;
};

com::registration_text registration(const control_class& its_class, const void* address) {
    // Adding and removing both use this one list, so they deal with the same keys. The name leads
    // to the id and the id back to the name.
    const std::u16string prog_id(its_class.prog_id), id(its_class.class_id), key = u"CLSID\\" + id;
    com::registration_text text;
    text.lines = {{prog_id, u"", prog_id},
                  {prog_id + u"\\CLSID", u"", id},
                  {key, u"", prog_id},
                  {key + u"\\ProgID", u"", prog_id},
                  {key + u"\\Control", u"", u""},
                  {key + u"\\InProcServer32", u"", win::module_path(win::module_of(address))}};
    return text;
}

}  // namespace

HRESULT give_factory(const control_class& its_class, const CLSID& id, const IID& interface, void** factory) {
    *factory = nullptr;
    // An id that can't be read from the class's text is an empty optional, which equals no id, so
    // it ends here too.
    if (com::id_of(its_class.class_id) != id) return CLASS_E_CLASSNOTAVAILABLE;
    return com::make<control_factory>(its_class)->QueryInterface(interface, factory);
}

HRESULT register_control(const control_class& its_class, const void* address) {
    // The address tells which shared object to enter as the server, so it must lie in the one that
    // contains the control.
    return registration(its_class, address).add() ? S_OK : E_FAIL;
}

HRESULT unregister_control(const control_class& its_class, const void* address) {
    return registration(its_class, address).remove() ? S_OK : E_FAIL;
}

}  // namespace embed
