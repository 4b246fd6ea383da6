// Methods of controls. Most of them are a line and a short function, the body:
//
//     std::int32_t find(HWND list, std::u16string_view text, item_place start) {
//         return send(list, LB_FINDSTRING, start.place, text);
//     }
//     OV_METHOD(fnLISTFindItem, place, find)
//
// OV_METHOD reads an argument for each parameter of the body, from left to right, and returns the result to
// the script. When an argument is null, the body isn't called and the result is null; when there is no
// control, the method fails. If the body runs scripts, they may destroy the control: it must check that
// before it goes on. The record stays in memory until the body returns, but then has no window, object,
// holder or parts.
//
// The first parameter of a body is the control's window or its record, or a kept_control if the method also
// serves drawing objects, which have no window. The others are:
//
//     item_place             counts from 1 for scripts, from 0 here
//     std::u16string_view    borrowed; a 0 follows its end
//     blob                   borrowed
//     std::int32_t, bool, an enumeration from runtime/classes, shr_datetime
//     passed_object          becomes null when a script destroys the object
//     sysfunc::variable      passed by reference
//     std::optional<...>     may be left out
//     text_or_place          a text or an item_place
#pragma once

#include <optional>
#include <tuple>
#include <type_traits>

#include "app/records/controldata.h"
#include "objmgr/session.h"
#include "sysfunc/arguments.h"
#include "win/message.h"

namespace ctlmethods {

struct item_place {
    std::int32_t place = -1;
};

using blob = std::span<const std::byte>;

class passed_object {
  public:
    explicit passed_object(const value_record* argument) : argument_(argument) {}
    operator OB_OBJECT*() const { return argument_ ? argument_->pointer<OB_OBJECT>() : nullptr; }

  private:
    const value_record* argument_;
};

struct text_or_place {
    std::optional<std::u16string_view> text;
    item_place place;
};

// The type of a method's result. For a failure, a number below 0 or false, the script gets -1.
enum class answer {
    place,         // long, from 1 on
    number,        // long
    count,         // long; 0 for a failure
    small_place,   // int, from 1 on
    small_number,  // int
    success,       // int: 1 or -1
    success_long,
    truth,  // boolean
    text    // string
};

template <typename Type>
Type read([[maybe_unused]] COB_THIS* session, sysfunc::arguments& given) {
    const auto place_of = [](std::int32_t number) {
        return item_place{static_cast<std::int32_t>(static_cast<std::uint32_t>(number) - 1)};
    };
    if constexpr (std::is_same_v<Type, item_place>) {
        return place_of(given.long_number());
    } else if constexpr (std::is_same_v<Type, std::u16string_view>) {
        return given.text();
    } else if constexpr (std::is_same_v<Type, blob>) {
        return given.blob();
    } else if constexpr (std::is_same_v<Type, std::int32_t>) {
        return given.long_number();
    } else if constexpr (std::is_same_v<Type, bool>) {
        return given.enumerated() != 0;
    } else if constexpr (std::is_enum_v<Type>) {
        return static_cast<Type>(given.enumerated());
    } else if constexpr (std::is_same_v<Type, shr_datetime>) {
        return given.datetime();
    } else if constexpr (std::is_same_v<Type, passed_object>) {
        return passed_object(given.value());
    } else if constexpr (std::is_same_v<Type, sysfunc::variable>) {
        return given.reference();
    } else if constexpr (std::is_same_v<Type, text_or_place>) {
        value_record* argument = given.value();
        if (!argument || argument->is_null()) return {};
        if (argument->type != type_string) return {{}, place_of(ot_get_long_value(session, argument))};
        const auto* text = static_cast<const char16_t*>(ot_get_valptr(session, argument));
        return {text ? text : u"", {}};
    } else {
        return given.has_more() ? Type(read<typename Type::value_type>(session, given)) : Type();
    }
}

inline std::uint32_t give(COB_THIS* session, answer kind, std::int64_t result) {
    const bool counts = kind == answer::place || kind == answer::small_place;
    const auto told = static_cast<std::int32_t>(result < 0 ? -1 : result + counts);
    switch (kind) {
        case answer::success: return sysfunc::give_success(session, result > 0);
        case answer::success_long: return sysfunc::give_long(session, result > 0 ? 1 : -1);
        case answer::truth: return sysfunc::give_boolean(session, result > 0);
        case answer::count: return sysfunc::give_long(session, std::max(told, 0));
        case answer::small_place:
        case answer::small_number: return sysfunc::give_int(session, static_cast<std::int16_t>(told));
        default: return sysfunc::give_long(session, told);
    }
}
inline std::uint32_t give(COB_THIS* session, answer, const std::u16string& result) {
    return sysfunc::give_text(session, result);
}

constexpr std::uint16_t type_of(answer kind) {
    return kind == answer::text    ? type_string
           : kind == answer::truth ? type_boolean
           : kind == answer::place || kind == answer::number || kind == answer::count ||
                   kind == answer::success_long
               ? type_long
               : type_int;
}

template <typename Result, typename Control, typename... Parameters>
std::uint32_t call(COB_THIS* session, std::uint32_t count, answer kind,
                   Result (*body)(Control, Parameters...)) {
    OB_OBJECT* const object = session->current_object;
    sysfunc::arguments given(session, count);
    std::tuple<Parameters...> values{read<Parameters>(session, given)...};
    if (!object || given.has_null()) return sysfunc::give_null(session, type_of(kind));
    FN_CTLDATA* const record = app::record_of(session, object);
    using told = std::conditional_t<std::is_same_v<Result, std::u16string>, std::u16string, std::int64_t>;
    constexpr bool serves_shapes = std::is_same_v<Control, kept_control>;
    if (!record || (!record->window && !serves_shapes)) {
        if constexpr (std::is_same_v<told, std::u16string>)
            return give(session, kind, told());
        else
            return give(session, kind, told(-1));
    }
    const kept_control kept(record);
    const told result = std::apply(
        [&](Parameters&... each) -> told {
            if constexpr (std::is_same_v<Control, HWND>)
                return body(record->window, each...);
            else if constexpr (serves_shapes)
                return body(kept, each...);
            else
                return body(*record, each...);
        },
        values);
    return give(session, kind, result);
}

#define OV_METHOD(name, kind, body) OV_SYSTEM_FUNCTION(name, ctlmethods::call, ctlmethods::answer::kind, body)

// What a method with several error codes returns without a control, and for a null argument.
struct failures {
    std::int16_t without_control, with_null;
};

template <typename... Parameters>
std::uint32_t call_coded(COB_THIS* session, std::uint32_t count, failures failed,
                         int (*body)(FN_CTLDATA&, Parameters...)) {
    FN_CTLDATA* const record = app::record_of(session, session->current_object);
    sysfunc::arguments given(session, count);
    std::tuple<Parameters...> values{read<Parameters>(session, given)...};
    if (!record || !record->window) return sysfunc::give_int(session, failed.without_control);
    if (given.has_null()) return sysfunc::give_int(session, failed.with_null);
    const kept_control kept(record);
    const int result = std::apply([&](Parameters&... each) { return body(*record, each...); }, values);
    return sysfunc::give_int(session, static_cast<std::int16_t>(result));
}

#define OV_CODED_METHOD(name, without_control, with_null, body) \
    OV_SYSTEM_FUNCTION(name, ctlmethods::call_coded, {without_control, with_null}, body)

inline std::int64_t send(HWND control, std::uint32_t message, std::int64_t first = 0,
                         std::int64_t second = 0) {
    return SendMessageW(control, message, static_cast<WPARAM>(first), second);
}
inline std::int64_t send(HWND control, std::uint32_t message, std::int64_t first, std::u16string_view text) {
    return send(control, message, first, reinterpret_cast<std::intptr_t>(text.data()));
}
// Sends a hit-test message for the pointer's position.
template <typename Found>
std::int64_t hit_at_cursor(HWND control, std::uint32_t message) {
    Found found{};
    GetCursorPos(&found.pt);
    ScreenToClient(control, &found.pt);
    return send(control, message, 0, reinterpret_cast<std::intptr_t>(&found));
}

}  // namespace ctlmethods
