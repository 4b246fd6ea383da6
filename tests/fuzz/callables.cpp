// Components that use an object of a script in any way: each byte chooses a member, what is done with it, or
// what it is given. Whatever they do, private members stay as they are, and the object goes on.
#include <algorithm>
#include <cstdlib>

#include "../scripts/script.h"
#include "com/com.h"
#include "comserver/callables.h"

namespace {

using com::variant;

// Turns the input into choices of one byte each, so that an input can be repeated. It points into
// the caller's bytes and does not own them.
class caller {
  public:
    caller(const std::uint8_t* data, std::size_t size) : next_(data), end_(data + size) {}

    bool has_choices() const { return next_ != end_; }
    // Takes the next byte modulo count: 200 with a count of 64 gives 8. When no bytes are left it
    // gives 0, so a round that has begun can still be finished.
    std::size_t choose(std::size_t count) { return has_choices() ? *next_++ % count : 0; }

    // A number is chosen first, even where the kind of value doesn't use it. Narrow types cut it:
    // 300 becomes 44 in a byte, and 70,000 becomes 4464 in 16 bits. Choices 14 and 15 both give a
    // text.
    variant value(IDispatch& object, int depth = 0) {
        constexpr std::int64_t numbers[] = {0, 1, 2, -1, 255, 300, 70'000, INT32_MAX, INT32_MIN, INT64_MAX};
        constexpr const char16_t* texts[] = {u"", u"1", u"2026-12-28", u"07:36:00", u"some text"};
        const std::int64_t number = numbers[choose(std::size(numbers))];
        switch (choose(16)) {
            case 0: return {};
            case 1: return variant::null();
            case 2: return variant::missing();
            case 3: return variant(static_cast<std::uint8_t>(number));
            case 4: return variant(static_cast<std::int16_t>(number));
            case 5: return variant(static_cast<std::int32_t>(number));
            case 6: return variant(static_cast<std::uint32_t>(number));
            case 7: return variant(number);
            case 8: return variant(static_cast<double>(number) / 3);
            case 9: return variant(number > 1);
            case 10: return variant::of_date(static_cast<double>(number));
            case 11: return variant(&object);
            case 12: return variant(static_cast<IDispatch*>(nullptr));
            // Arrays nest three deep at most: at depth 3 an empty value ends the recursion.
            case 13: return depth < 3 ? array(object, depth) : variant();
            default: return variant(texts[choose(std::size(texts))]);
        }
    }

  private:
    variant array(IDispatch& object, int depth) {
        constexpr VARTYPE types[] = {VT_VARIANT, VT_I4, VT_UI1, VT_BSTR, VT_R8, VT_DISPATCH};
        // Each dimension has up to three items, or none. The second bound uses up a byte even if
        // the array gets only one dimension.
        const SAFEARRAYBOUND bounds[] = {{static_cast<std::uint32_t>(choose(4)), 0},
                                         {static_cast<std::uint32_t>(choose(4)), -1}};
        const VARTYPE type = types[choose(std::size(types))];
        com::owned_array made(SafeArrayCreate(type, 1 + static_cast<std::uint32_t>(choose(2)), bounds));
        // Arrays of other types keep the zeroed items that SafeArrayCreate makes. release hands
        // each value over to the array, which then has to free it.
        if (type == VT_VARIANT)
            for (VARIANT& each : com::array_items<VARIANT>(*made)) each = value(object, depth + 1).release();
        return variant::taken(made.release());
    }

    const std::uint8_t *next_, *end_;
};

// COM takes arguments from the last to the first, so {2, 3} calls add(3, 2). Anything but S_OK
// aborts, as the members asked for must exist and work.
std::int32_t call(IDispatch& object, const char16_t* name, std::vector<variant> arguments) {
    DISPID id;
    DISPPARAMS given{arguments.data(), nullptr, static_cast<std::uint32_t>(arguments.size()), 0};
    variant result;
    if (object.GetIDsOfNames(GUID_NULL, &name, 1, 0, &id) != S_OK ||
        object.Invoke(id, GUID_NULL, 0, DISPATCH_METHOD | DISPATCH_PROPERTYGET, &given, &result, nullptr,
                      nullptr))
        std::abort();
    return result.lVal;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // Both are made once and kept as long as the process lives, so what one input does to the
    // object is still there for the next.
    static const auto& program = *new script_program("served/order.sru");
    static auto& run = *new script_run(program);
    com::reference<IDispatch> object = comserver::callable_for(run.session(), run.object());
    caller by(data, size);
    // Each round takes at least one byte, so the loop ends.
    while (by.has_choices()) {
        const auto id = static_cast<DISPID>(by.choose(64)) | (by.choose(8) == 7 ? 1 << 30 : 0);
        // One of the four kinds of call: 1 is a method, 2 reads a property, 4 sets it and 8 sets
        // it by reference.
        const auto flags = static_cast<std::uint16_t>(1 << by.choose(4));
        std::vector<variant> values(by.choose(4));
        for (variant& each : values) each = by.value(*object);
        // These are plain copies that own nothing. The strings, arrays and objects belong to
        // values, which must outlive the call.
        std::vector<VARIANT> given(values.begin(), values.end());
        // For half of the choices, each argument refers to its value instead, so that the callee
        // can write into values.
        if (by.choose(2))
            for (std::size_t i = 0; i < given.size(); ++i)
                given[i] = com::variant_to(VT_VARIANT, static_cast<VARIANT*>(&values[i]));
        DISPPARAMS parameters{given.data(), nullptr, static_cast<std::uint32_t>(given.size()), 0};
        const auto type = com::describe(*object);
        // Looked up with the same id, flags and number of arguments as the call below, so that the
        // two members are recognised however they are reached.
        const com::member* const known = type->choose(id, flags, given.size());
        if (known && (known->name == u"wait" || known->name == u"stop")) continue;
        variant result;
        com::exception told;
        std::uint32_t wrong;
        // The result is not checked, since refusing a wrong call is a proper answer.
        object->Invoke(id, GUID_NULL, 0, flags, &parameters, &result, &told, &wrong);
    }
    // Whatever came before, in this input or an earlier one, the object must still answer, and
    // most must still give 99.
    if (call(*object, u"add", {2, 3}) != 5 || call(*object, u"most", {}) != 99) std::abort();
    return 0;
}
