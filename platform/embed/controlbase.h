// Writing controls: their properties, functions and events stand in three tables, and the rest is made of
// them.
//
//     struct gauge : embed::control_base {
//         std::int32_t value = 0;
//         void reset();
//         static constexpr embed::property properties[] = {embed::field<&gauge::value>(1, u"Value")};
//         static constexpr embed::function functions[] = {embed::method<&gauge::reset>(2, u"Reset")};
//         static constexpr embed::event events[] = {{1, u"Changed", {VT_I4}}};
//         void changed(DISPID) override { fire(1, value); }
//         void paint(draw::painter& on, const draw::rectangle& area, const gui::look& look) override;
//     };
//     EMBED_CONTROL(gauge, "Orvant.Gauge", "{33F5C0B6-...}")
//
// Numbers of members are above 0. A control keeps all its properties. docs/writingcontrols.md tells more.
#pragma once

#include <array>
#include <concepts>
#include <memory>
#include <span>
#include <type_traits>
#include <utility>

#include "com/com.h"
#include "com/plainvalues.h"
#include "embed/inplace.h"
#include "embed/propertypages.h"
#include "embed/windowcontrol.h"

namespace embed {

class control_base;

// Types of members: bool, numbers with a sign, and std::u16string.
using com::read, com::type_for;

// A flag of properties: scripts are told before and after the property changes.
inline constexpr unsigned bindable = 1;

struct property {
    DISPID id;
    std::u16string_view name;
    unsigned flags;
    VARTYPE type;
    com::variant (*get)(const control_base&);
    HRESULT (*set)(control_base&, const VARIANT&);
};

struct function {
    DISPID id;
    std::u16string_view name;
    VARTYPE type;
    std::span<const VARTYPE> parameters;
    // The arguments stand in the caller's order, as many as there are parameters.
    HRESULT (*call)(control_base&, std::span<const VARIANT> arguments, com::variant& result);
};

// At most eight parameters. VT_BYREF | VT_BOOL is a variable that scripts may change.
struct event {
    DISPID id;
    std::u16string_view name;
    std::array<VARTYPE, 8> parameters;
};

struct control_class {
    std::u16string_view prog_id, class_id;
    std::span<const property> properties;
    std::span<const function> functions;
    std::span<const event> events;
    com::reference<control_base> (*make)();
};

class control_base
    : public com::described_object<window_control, IProvideClassInfo, IConnectionPointContainer,
                                   in_place_object, ISpecifyPropertyPages, mannered_control> {
  public:
    control_base();
    ~control_base() override;

    void paint(draw::painter& on, const draw::rectangle& area, const gui::look& look) override = 0;
    bool take(const window_message&, LRESULT&) override { return false; }
    bool wants_key(std::uint32_t) override { return false; }
    bool takes_text() override { return false; }
    // The pages of the control's dialog of properties. Without pages it has a line for each property.
    HRESULT GetPages(CAUUID* pages) override {
        *pages = {};
        return S_OK;
    }

    std::uint32_t manners() override { return 0; }
    void ambient_changed(DISPID) override { repaint(); }

    // Called in an `olecontrol`; inplace.h tells more.
    bool works_in_place() override { return false; }
    void work_begins(work_place&) override {}
    bool may_end_work() override { return true; }
    void work_ends() override {}
    void command(std::uint16_t) override {}
    void window_activated(bool) override {}

    // Called when a property has been set from outside, or all of them by way of the state.
    virtual void changed(DISPID) {}
    static constexpr DISPID all_properties = DISPID_UNKNOWN;

    // Adds a button to a window made by `work_place::add_tools`, behind the others. Clicks come to `command`.
    static HWND add_button(HWND tools, const std::u16string& text, std::uint16_t number);

    // The functions below are for the control itself. A script that handles an event may destroy its window.
    void repaint();
    // Sets a property as scripts do: they are told, and may refuse it.
    HRESULT set(DISPID property, const com::variant& value);
    template <class... Values>
    void fire(DISPID event, Values... values) {
        com::variant held[] = {sent(values)..., com::variant()};
        const bool is_variable[] = {std::is_pointer_v<Values>..., false};
        fire_with(event, {held, sizeof...(values)}, is_variable);
        std::size_t at = 0;
        (take_back(values, held[at++]), ...);
    }
    // Null while the control has no window.
    control_host* host() const { return host_; }

    HRESULT Invoke(DISPID member, const IID& reserved, LCID locale, std::uint16_t flags,
                   DISPPARAMS* arguments, VARIANT* result, EXCEPINFO* exception,
                   std::uint32_t* wrong_argument) override;
    HRESULT GetClassInfo(ITypeInfo** info) override;
    HRESULT EnumConnectionPoints(IEnumConnectionPoints** points) override;
    HRESULT FindConnectionPoint(const IID& interface, IConnectionPoint** point) override;
    void describe(com::type_description& type) override;
    void set_host(control_host* host) override { host_ = host; }
    std::string state() override;
    bool set_state(std::string_view bytes) override;

    void begin(const control_class& its_class);

  private:
    template <class Value>
    static com::variant sent(const Value& value) {
        if constexpr (std::is_pointer_v<Value>)
            return com::variant(*value);
        else
            return com::variant(value);
    }
    template <class Value>
    static void take_back(Value& variable, const com::variant& left) {
        // can't fail: `left` has the variable's type
        if constexpr (std::is_pointer_v<Value>) (void)read(left, *variable);
    }
    void fire_with(DISPID event, std::span<com::variant> values, const bool* is_variable);
    std::shared_ptr<const com::type_description> described() override;

    const control_class* class_ = nullptr;
    std::unique_ptr<com::connection_points> points_;
    control_host* host_ = nullptr;
};

template <auto Member>
struct member_of;
template <class Class, class Value, Value Class::*Member>
struct member_of<Member> {
    static com::variant get(const control_base& control) {
        return com::variant(static_cast<const Class&>(control).*Member);
    }
    static HRESULT set(control_base& control, const VARIANT& value) {
        return read(value, static_cast<Class&>(control).*Member);
    }
    static constexpr VARTYPE type = type_for<Value>();
};

template <auto Member>
constexpr property field(DISPID id, std::u16string_view name, unsigned flags = 0) {
    using its = member_of<Member>;
    return {id, name, flags, its::type, its::get, its::set};
}

template <class Class, class Result, class... Values>
struct method_of {
    static constexpr std::array<VARTYPE, sizeof...(Values)> parameters{type_for<Values>()...};

    template <Result (Class::*Method)(Values...)>
    static HRESULT call(control_base& control, std::span<const VARIANT> arguments, com::variant& result) {
        return call_with<Method>(static_cast<Class&>(control), arguments, result,
                                 std::index_sequence_for<Values...>());
    }
    template <Result (Class::*Method)(Values...), std::size_t... place>
    static HRESULT call_with(Class& control, [[maybe_unused]] std::span<const VARIANT> arguments,
                             [[maybe_unused]] com::variant& result, std::index_sequence<place...>) {
        std::tuple<Values...> values;
        HRESULT done = S_OK;
        ((done = FAILED(done) ? done : read(arguments[place], std::get<place>(values))), ...);
        if (FAILED(done)) return done;
        if constexpr (std::same_as<Result, void>)
            (control.*Method)(std::move(std::get<place>(values))...);
        else
            result = com::variant((control.*Method)(std::move(std::get<place>(values))...));
        return S_OK;
    }
};

template <auto Method, class Class, class Result, class... Values>
constexpr function function_for(DISPID id, std::u16string_view name, Result (Class::*)(Values...)) {
    using its = method_of<Class, Result, Values...>;
    return {id, name, type_for<Result>(), its::parameters, its::template call<Method>};
}
// For a method whose parameters are values, not references.
template <auto Method>
constexpr function method(DISPID id, std::u16string_view name) {
    return function_for<Method>(id, name, Method);
}

template <class Control>
com::reference<control_base> make_control() {
    return com::make<Control>();
}
template <class Control>
control_class class_of(std::u16string_view prog_id, std::u16string_view class_id) {
    control_class its{prog_id, class_id, {}, {}, {}, make_control<Control>};
    if constexpr (requires { Control::properties; }) its.properties = Control::properties;
    if constexpr (requires { Control::functions; }) its.functions = Control::functions;
    if constexpr (requires { Control::events; }) its.events = Control::events;
    return its;
}

// Called by the exports of a control's shared object. `its_class` must last as long as the program.
[[nodiscard]] HRESULT give_factory(const control_class& its_class, const CLSID& id, const IID& interface,
                                   void** factory);
[[nodiscard]] HRESULT register_control(const control_class& its_class, const void* address);
[[nodiscard]] HRESULT unregister_control(const control_class& its_class, const void* address);

}  // namespace embed

#define EMBED_EXPORT extern "C" __attribute__((visibility("default")))
#define EMBED_CONTROL(control, prog_id, class_id)                                                           \
    static const embed::control_class& exported_class() {                                                   \
        static const auto its = embed::class_of<control>(u"" prog_id, u"" class_id);                        \
        return its;                                                                                         \
    }                                                                                                       \
    EMBED_EXPORT HRESULT DllGetClassObject(const CLSID& id, const IID& interface, void** factory) {         \
        return embed::give_factory(exported_class(), id, interface, factory);                               \
    }                                                                                                       \
    EMBED_EXPORT HRESULT DllRegisterServer() {                                                              \
        return embed::register_control(exported_class(), reinterpret_cast<const void*>(&exported_class));   \
    }                                                                                                       \
    EMBED_EXPORT HRESULT DllUnregisterServer() {                                                            \
        return embed::unregister_control(exported_class(), reinterpret_cast<const void*>(&exported_class)); \
    }                                                                                                       \
    EMBED_EXPORT void OLESelfRegister() {}
