// Members of the objects that test tools call. Each is made from a C++ function and the names of its
// arguments and results:
//
//     std::tuple<bool, std::int32_t> length_of(std::int32_t line);
//     tool_member::of<&text_tool::length_of>(u"GetLineLength", {u"Line", u"OK", u"Length"})
#pragma once

#include <span>
#include <string>
#include <tuple>
#include <vector>

#include "com/com.h"
#include "com/plainvalues.h"

namespace testing_tools {

using component = com::reference<IDispatch>;

template <class Value>
Value value_in(const VARIANT& given) {
    Value value{};
    (void)com::read(given, value);  // can't fail: the argument has been converted
    return value;
}
// An object goes out as its plain interface pointer. Both overloads must stand before
// `tool_member`: types such as `std::u16string` don't lead the lookup to this namespace later on.
inline com::variant variant_of(const component& value) { return com::variant(value.get()); }
template <class Value>
com::variant variant_of(const Value& value) {
    return com::variant(value);
}

struct tool_member {
    // Holds the arguments first and then the results, an order that `Invoke` relies on. The id is
    // still unset here; `tool_object::described` gives it.
    com::member told;
    // Calls the function with converted arguments, and returns its results.
    std::vector<com::variant> (*call)(void* object, std::span<const com::variant> given);

    template <auto function>
    static tool_member of(const char16_t* name, std::vector<std::u16string> names) {
        // The function is passed twice: as a template argument, to be called without being stored,
        // and as a value, from which the compiler deduces the class, results and arguments.
        return made<function>(name, std::move(names), function);
    }

  private:
    // Takes one name for each argument and then one for each result, in the order of the C++
    // types. For `line_length`, `Line` becomes an input, and `Length` and `OK` become outputs. A
    // shorter list would be read past its end.
    template <auto function, class Object, class... Results, class... Arguments>
    static tool_member made(const char16_t* name, std::vector<std::u16string> names,
                            std::tuple<Results...> (Object::*)(Arguments...)) {
        tool_member member;
        member.told.name = name;
        auto next = names.begin();
        (member.told.parameters.push_back({*next++, com::type_for<Arguments>(), PARAMFLAG_FIN}), ...);
        (member.told.parameters.push_back({*next++, com::type_for<Results>(), PARAMFLAG_FOUT}), ...);
        // Captures nothing, which lets it convert to the plain function pointer in `call`.
        member.call = [](void* object, std::span<const com::variant> given) {
            const auto results = call_with<function, Object, Arguments...>(
                *static_cast<Object*>(object), given, std::index_sequence_for<Arguments...>());
            return std::apply(
                [](const auto&... each) { return std::vector<com::variant>{variant_of(each)...}; }, results);
        };
        return member;
    }
    // Unpacks `given` by position, so it must hold at least as many values as the function has
    // arguments, already converted to their types.
    template <auto function, class Object, class... Arguments, std::size_t... places>
    static auto call_with(Object& object, [[maybe_unused]] std::span<const com::variant> given,
                          std::index_sequence<places...>) {
        return (object.*function)(value_in<Arguments>(given[places])...);
    }
};

// An object whose members are those of `Tool::members()`.
template <class Tool>
class tool_object : public com::described_object<> {
  public:
    explicit tool_object(Tool tool = {}) : tool_(std::move(tool)) {}

    HRESULT Invoke(DISPID id, const IID&, LCID, std::uint16_t flags, DISPPARAMS* given, VARIANT* result,
                   EXCEPINFO*, std::uint32_t* wrong_argument) override;

  private:
    static const std::vector<tool_member>& members() {
        static const std::vector<tool_member> all = Tool::members();
        return all;
    }
    // Built once for each tool class and shared by its objects. The id is the size after adding,
    // so the first member gets 1, and `Invoke` subtracts 1 to find it again.
    std::shared_ptr<const com::type_description> described() override {
        static const auto made = [] {
            auto told = std::make_shared<com::type_description>();
            told->name = Tool::name;
            for (const tool_member& each : members()) {
                told->members.push_back(each.told);
                told->members.back().id = static_cast<DISPID>(told->members.size());
            }
            return std::shared_ptr<const com::type_description>(std::move(told));
        }();
        return made;
    }

    // Lives as long as the object, so a window chosen in one call is still set in the next.
    Tool tool_;
};

// Results go to the variables after the arguments. Without any, the call returns the first result.
template <class Tool>
HRESULT tool_object<Tool>::Invoke(DISPID id, const IID&, LCID, std::uint16_t flags, DISPPARAMS* given,
                                  VARIANT* result, EXCEPINFO*, std::uint32_t* wrong_argument) {
    // An id of 0 or below wraps to a huge number, so the one comparison with the size refuses it
    // as well.
    const auto place = static_cast<std::size_t>(id) - 1;
    if (place >= members().size() || !(flags & DISPATCH_METHOD)) return DISP_E_MEMBERNOTFOUND;
    const tool_member& member = members()[place];
    // Keeps this object alive until the call ends, even if the client's last reference goes
    // meanwhile.
    const com::reference<IDispatch> kept(this);
    std::vector<com::variant> arguments;
    for (const com::parameter& each : member.told.parameters) {
        if (!(each.flags & PARAMFLAG_FIN)) break;
        if (arguments.size() == given->cArgs) return DISP_E_BADPARAMCOUNT;
        // Arguments arrive in reverse order: of three, the first is at index 2.
        const std::uint32_t at = given->cArgs - 1 - static_cast<std::uint32_t>(arguments.size());
        // Converts into a new variant and leaves the caller's own as it was. On failure the caller
        // learns the index in the reversed array.
        const HRESULT done = VariantChangeType(&arguments.emplace_back(), &given->rgvarg[at], 0, each.type);
        if (FAILED(done) && wrong_argument) *wrong_argument = at;
        if (FAILED(done)) return done;
    }
    const std::size_t count = arguments.size();
    std::vector<com::variant> results = member.call(&tool_, arguments);
    // `GetLineLength` called with just `Line` returns the length. Called with three arguments, it
    // writes the length to index 1 and `OK` to index 0 instead.
    if (given->cArgs == count && result && !results.empty()) *result = results[0].release();
    // A client may pass fewer variables than there are results; the rest are dropped. An argument
    // that isn't a reference is passed over.
    for (std::size_t i = 0; i < results.size() && count + i < given->cArgs; ++i) {
        const VARIANT& variable = given->rgvarg[given->cArgs - 1 - count - i];
        if (variable.vt & VT_BYREF) com::replace(variable, std::move(results[i]));
    }
    return S_OK;
}

}  // namespace testing_tools
