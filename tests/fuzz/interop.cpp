// Components that use the interop interfaces in any order: each byte chooses an operation, or what it is
// given. Whatever they do, nothing harms the runtime, and all that they were given goes when they release it.
#include <string_view>
#include <tuple>

#include "../scripts/script.h"
#include "interopblob.h"
#include "interopdates.h"
#include "interopdecimal.h"
#include "interopdefinitions.h"
#include "interopsession.h"
#include "interopvalues.h"
#include "objmgr/interopobject.h"

namespace {

// A counted reference to an object. Here adopt is for a pointer whose reference is already ours,
// and the plain constructor is for a pointer that is only borrowed from a pool.
template <typename T>
using held = slots::counted<T>;

// Tells pointers to objects from pointers to plain values, so that the compiler picks the matching
// form of argument below.
template <typename T>
concept interface = std::derived_from<T, OVIUnknown>;

// Draws its decisions from the input and owns one reference for each object it was given, sorted
// by interface. The pools only grow while it lives; its destructor releases all of them at once.
class component {
  public:
    explicit component(std::string_view choices) : choices_(choices) {}

    // Takes one byte and reduces it to a number from 0 to count - 1: the byte 200 with a count of
    // 16 gives 8. When the bytes have run out it gives 0, so an operation that has begun can still
    // finish. The count must not be 0, and choices beyond the first 256 cannot be reached.
    std::size_t choose(std::size_t count) {
        if (choices_.empty()) return 0;
        // A plain char may be negative, so it becomes an unsigned byte before it is widened for
        // the remainder.
        const auto chosen = static_cast<std::uint8_t>(choices_.front());
        choices_.remove_prefix(1);
        return chosen % count;
    }
    bool has_choices() const { return !choices_.empty(); }

    // Chooses one of the component's objects, or none.
    template <interface Kind>
    Kind* any() {
        const std::vector<held<Kind>>& kept = all<Kind>();
        // The one choice more than there are objects stands for none. Counting goes back from the
        // newest: with three objects kept, 0 gives the last one added, 2 the first one and 3 gives
        // null. An empty pool still uses up a byte. The pointer is borrowed, as the pool keeps its
        // reference.
        const std::size_t chosen = choose(kept.size() + 1);
        return chosen < kept.size() ? kept[kept.size() - 1 - chosen].get() : nullptr;
    }
    template <interface Kind>
    void keep(Kind* given) {
        // Takes over the reference that came with the pointer and adds none. Null is ignored, so
        // callers can pass on whatever a failed call left.
        if (given) all<Kind>().push_back(held<Kind>::adopt(given));
    }
    const char16_t* name() {
        // Words to look up stand beside text in the form of a date, a time and a decimal, since
        // the same choice serves lookups and conversions. A remainder of 14 gives the empty text
        // and 15 gives null.
        constexpr const char16_t* names[] = {
            u"components", u"count", u"title",  u"takes",  u"double_it",       u"divide",
            u"look_into",  u"long",  u"window", u"border", u"nonvisualobject", u"2026-12-24",
            u"13:05:09",   u"-1.50", u"",       nullptr};
        return names[choose(std::size(names))];
    }

  private:
    template <typename Kind>
    std::vector<held<Kind>>& all() {
        // The pool is found by its type, so each interface must stand exactly once in the list of
        // objects_. One that is absent or listed twice does not compile.
        return std::get<std::vector<held<Kind>>>(objects_);
    }
    template <typename... Kinds>
    using pools = std::tuple<std::vector<held<Kinds>>...>;

    // The bytes not yet used. It is a view of the input, which must outlive the component.
    std::string_view choices_;
    pools<OVIString, OVIStringToBlob, OVIBlob, OVIDate, OVIDateToBlob, OVIDateToString, OVITime, OVIDateTime,
          OVIDateTimeToBlob, OVIDateTimeToString, OVIDecimal, OVIDecimalToBlob, OVIDecimalToString, OVIValue,
          OVIArgument, OVIArray, OVIArrayBounds, OVISession, OVISessionRuntime, OVIContext, OVIException,
          OVIInstance, OVITypeDef, OVIEnumerationDef, OVIClassDef, OVIVariableCardinalityDef, OVIVariableDef,
          OVIScriptDef, OVIStringList, OVIClassDefList, OVIVariableDefList, OVIScriptDefList,
          OVIArrayBoundsList>
        objects_;
};

// An argument of an operation; without one of the forms below it is a number.
template <typename T>
struct argument {
    explicit argument(component& by) {
        // Small counts, a negative number and the limits of the integer types. The cast wraps them
        // to the width of the parameter: INT64_MAX becomes -1 as a 32-bit number, and INT32_MIN
        // becomes 0 as a 16-bit one.
        constexpr std::int64_t numbers[] = {0, 1, 2, 3, 5, 13, 19, -1, 1000, INT32_MAX, INT32_MIN, INT64_MAX};
        value = static_cast<T>(numbers[by.choose(std::size(numbers))]);
    }
    // All forms of argument share three parts that run relies on: the constructor makes the
    // choices, get gives what is passed to the call, and take collects afterwards what the call
    // handed out.
    T get() { return value; }
    void take(component&) {}
    T value;
};
// An argument that is an object of the component, or null.
template <interface Kind>
struct argument<Kind*> {
    explicit argument(component& by) : value(by.any<Kind>()) {}
    Kind* get() { return value.get(); }
    void take(component&) {}
    // Holds a reference of its own until the argument is destroyed, after the call and after take.
    held<Kind> value;
};
// An argument through which the component gets an object.
template <interface Kind>
struct argument<Kind**> {
    // One choice in sixteen passes null in place of somewhere to put the result. With no bytes
    // left the choice is 0, which passes a real place.
    explicit argument(component& by) : is_null(by.choose(16) == 15) {}
    Kind** get() { return is_null ? nullptr : &value; }
    // The call gives a reference along with the object, and the pool becomes its one owner. A call
    // that wrote nothing leaves the null that value began with, and keep drops it.
    void take(component& by) { by.keep(std::exchange(value, nullptr)); }
    Kind* value = nullptr;
    bool is_null;
};
// An argument through which the component gets another value.
template <typename T>
struct argument<T*> {
    explicit argument(component& by) : is_null(by.choose(16) == 15) {}
    T* get() { return is_null ? nullptr : &value; }
    void take(component&) {}
    // Starts as zero, so the call never finds an uninitialized value behind the pointer.
    T value{};
    bool is_null;
};
// A pointer to constant text is something to read, not a place for a result. Without this form the
// one for T* would match and pass the same single zero character each time.
template <>
struct argument<const char16_t*> {
    explicit argument(component& by) : value(by.name()) {}
    const char16_t* get() { return value; }
    void take(component&) {}
    const char16_t* value;
};
// Also input rather than a result, so it gets a form of its own. It is never null and always has
// four numbers from 0 to 3: the bytes 5, 2, 7, 0 give 1, 2, 3, 0.
template <>
struct argument<const std::int32_t*> {
    explicit argument(component& by) {
        for (std::int32_t& each : value) each = static_cast<std::int32_t>(by.choose(4));
    }
    const std::int32_t* get() { return value; }
    void take(component&) {}
    std::int32_t value[4];
};

template <typename... Arguments, typename Call>
void run(component& by, Call call) {
    // The braces matter: they make the arguments draw their bytes from left to right. In
    // parentheses the order would be left to the compiler, and one input could mean different
    // calls in different builds.
    std::tuple<argument<Arguments>...> given{argument<Arguments>(by)...};
    // The arguments are visited by reference, so that get gives addresses inside given, where take
    // later finds the results.
    std::apply([&](auto&... each) { call(each.get()...); }, given);
    // Runs only after the call has returned. Of two objects of one interface, the later argument
    // becomes the newest in its pool.
    std::apply([&](auto&... each) { (each.take(by), ...); }, given);
}

using operation = void (*)(component& by);

// Makes an operation of a function or method known at compile time. The forms below read the
// parameter types from its type, so nothing has to be written by hand for each call. Only what
// returns OVRESULT matches.
template <auto called>
struct operation_of;
template <typename Kind, typename... Arguments, OVRESULT (Kind::*called)(Arguments...)>
struct operation_of<called> {
    static void run(component& by) {
        // The object is chosen before the arguments. Without one nothing is called, and only this
        // one byte has been used.
        const held<Kind> object(by.any<Kind>());
        // The leading colons name the function template above, which the member called run would
        // otherwise hide. The result of the call is dropped, because a refusal is as good an
        // outcome as success.
        if (object)
            ::run<Arguments...>(
                by, [&](Arguments... given) { static_cast<void>((object.get()->*called)(given...)); });
    }
};
template <typename... Arguments, OVRESULT (*called)(Arguments...)>
struct operation_of<called> {
    // A free function needs no object, so all the bytes it draws go to its arguments.
    static void run(component& by) {
        ::run<Arguments...>(by, [](Arguments... given) { static_cast<void>(called(given...)); });
    }
};

// Asks an object for another interface. Definitions return it without a reference.
template <typename From, typename To, const OVIID& id>
void ask(component& by) {
    void* found = nullptr;
    From* const asked = by.any<From>();
    // Being refused is normal, and then there is nothing to keep.
    if (!asked || asked->QueryInterface(id, &found) < 0 || !found) return;
    // The answer comes as a bare void pointer and is cast without a check, so To and id must name
    // the same interface wherever ask is used.
    auto* const answer = static_cast<To*>(found);
    // keep adopts a reference, and here none was given. Without this one the pool would release a
    // reference that it never had.
    if (std::derived_from<From, OVITypeDef>) answer->AddRef();
    by.keep(answer);
}

// Written by hand because the call takes an array of arguments together with its length, which the
// forms of argument cannot tie to each other.
void invoke(component& by) {
    const held<OVIInstance> object(by.any<OVIInstance>());
    const held<OVIString> name(by.any<OVIString>());
    const held<OVIArgument> first(by.any<OVIArgument>()), second(by.any<OVIArgument>());
    // Either place may be null. The count passed below is 0, 1 or 2, so it never goes beyond these
    // two.
    OVIArgument* given[] = {first.get(), second.get()};
    OVIValue* result = nullptr;
    OVIException* exception = nullptr;
    std::uint32_t failing;
    // Tested after four choices are made, so unlike in operation_of, a missing object still uses
    // up the bytes for the name and both arguments.
    if (!object) return;
    object->Invoke(name.get(), given, static_cast<std::uint32_t>(by.choose(3)), &result, &exception,
                   &failing);
    by.keep(result);
    by.keep(exception);
}

// By hand for the same reason as invoke: the array of types has one place, and the count chosen
// for it is 0 or 1.
void find_function(component& by) {
    const held<OVIClassDef> definition(by.any<OVIClassDef>());
    const held<OVIString> name(by.any<OVIString>()), type(by.any<OVIString>());
    OVIString* types[] = {type.get()};
    OVIScriptDef* found = nullptr;
    if (!definition) return;
    definition->FindMatchingFunction(name.get(), types, static_cast<std::uint32_t>(by.choose(2)), &found);
    by.keep(found);
}

// Builds the table at compile time, one operation for each name and in the order of the names.
template <auto... called>
constexpr std::array<operation, sizeof...(called)> all_of{operation_of<called>::run...};

// The list interfaces have the same method names, so these seven serve for each of them.
template <typename List>
constexpr auto of_list = all_of<&List::Add, &List::Remove, &List::GetCount, &List::GetFirst, &List::GetNext,
                                &List::GetLast, &List::GetPrevious>;

// These need no object to be called on, so together with the session they are where a run gets its
// first objects.
constexpr auto creators =
    all_of<CreateOVIString, CreateOVIDate, CreateOVITime, CreateOVIDateTime, CreateOVIDateToday,
           CreateOVITimeNow, CreateOVIDecimal, CreateOVIValue, CreateOVIArgument, CreateOVIArray,
           CreateOVIUnboundedArray, CreateOVIArrayOfObject, CreateOVIUnboundedArrayOfObject,
           CreateOVIArrayBounds, CreateOVIStringList, CreateOVIClassDefList, CreateOVIVariableDefList,
           CreateOVIScriptDefList, CreateOVIArrayBoundsList, CreateOVIInstanceByName, CreateOVIException,
           OVUtil_GetErrorInfo>;

// AddRef and Release are left out on purpose: the pools count on their references, and a stray
// Release would take one away. QueryInterface goes through ask. For a method added here, each
// interface among its parameters needs a pool in the component.
constexpr auto operations = all_of<
    &OVIString::GetString, &OVIString::GetLength, &OVIString::GetCharAt, &OVIString::Append,
    &OVIString::Insert, &OVIString::Substring, &OVIString::Clone, &OVIString::IsNull, &OVIString::Compare,
    &OVIStringToBlob::ToBlob, &OVIStringToBlob::FromBlob, &OVIBlob::GetLength, &OVIBlob::GetData,
    &OVIBlob::CopyFrom, &OVIBlob::GetSubBlob, &OVIBlob::Clone, &OVIBlob::IsNull, &OVIDate::GetYear,
    &OVIDate::GetMonth, &OVIDate::GetDay, &OVIDate::GetDayNumber, &OVIDate::DaysAfter, &OVIDate::RelativeDate,
    &OVIDate::Clone, &OVIDate::IsNull, &OVIDate::Compare, &OVIDateToBlob::ToBlob, &OVIDateToBlob::FromBlob,
    &OVIDateToString::ToString, &OVIDateToString::FromString, &OVIDateToString::GetDayName, &OVITime::GetHour,
    &OVITime::GetMinute, &OVITime::GetSecond, &OVITime::SecondsAfter, &OVITime::RelativeTime, &OVITime::Clone,
    &OVITime::IsNull, &OVITime::Compare, &OVITime::ToBlob, &OVITime::FromBlob, &OVITime::ToString,
    &OVITime::FromString, &OVIDateTime::GetDate, &OVIDateTime::GetTime, &OVIDateTime::Clone,
    &OVIDateTime::IsNull, &OVIDateTime::Compare, &OVIDateTimeToBlob::ToBlob, &OVIDateTimeToBlob::FromBlob,
    &OVIDateTimeToString::ToString, &OVIDateTimeToString::FromString, &OVIDecimal::Clone, &OVIDecimal::IsNull,
    &OVIDecimal::Compare, &OVIDecimal::ToDouble, &OVIDecimal::FromDouble, &OVIDecimalToBlob::ToBlob,
    &OVIDecimalToBlob::FromBlob, &OVIDecimalToString::ToString, &OVIDecimalToString::FromString,
    &OVIValue::IsNull, &OVIValue::SetNull, &OVIValue::GetType, &OVIValue::GetChar, &OVIValue::GetByte,
    &OVIValue::GetInt, &OVIValue::GetUint, &OVIValue::GetInt16, &OVIValue::GetUint16, &OVIValue::GetLong,
    &OVIValue::GetUlong, &OVIValue::GetLongLong, &OVIValue::GetDecimal, &OVIValue::GetReal,
    &OVIValue::GetDouble, &OVIValue::GetBoolean, &OVIValue::GetDate, &OVIValue::GetTime,
    &OVIValue::GetDateTime, &OVIValue::GetString, &OVIValue::GetBlob, &OVIValue::GetObject,
    &OVIValue::GetArray, &OVIValue::SetChar, &OVIValue::SetByte, &OVIValue::SetInt, &OVIValue::SetUint,
    &OVIValue::SetInt16, &OVIValue::SetUint16, &OVIValue::SetLong, &OVIValue::SetUlong,
    &OVIValue::SetLongLong, &OVIValue::SetDecimal, &OVIValue::SetReal, &OVIValue::SetDouble,
    &OVIValue::SetBoolean, &OVIValue::SetDate, &OVIValue::SetTime, &OVIValue::SetDateTime,
    &OVIValue::SetString, &OVIValue::SetBlob, &OVIValue::SetObject, &OVIValue::SetArray, &OVIValue::SetValue,
    &OVIValue::GetSession, &OVIValue::Clone, &OVIArgument::GetValue, &OVIArgument::SetValue,
    &OVIArgument::GetMode, &OVIArgument::GetSession, &OVIArgument::Clone, &OVIArray::GetItem,
    &OVIArray::SetItem, &OVIArray::GetNumDimensions, &OVIArray::GetBoundsList, &OVIArray::GetSession,
    &OVIArray::Clone, &OVIArray::IsNull, &OVIArray::SetNull, &OVISession::CreateInstance,
    &OVISession::FindClassDefinition, &OVISession::FindTypeDefinition, &OVISession::FindScriptDefinition,
    &OVISession::GetContext, &OVISession::GetLibraryList, &OVISessionRuntime::StartRuntime,
    &OVISessionRuntime::StopRuntime, &OVIContext::GetService, &OVIException::GetMessage,
    &OVIException::SetMessage, &OVIException::Clone, &OVIInstance::GetProperty, &OVIInstance::SetProperty,
    &OVIInstance::EnterCallLevel, &OVIInstance::LeaveCallLevel, &OVIInstance::GetPropertyByID,
    &OVIInstance::SetPropertyByID, &OVIInstance::GetSession, &OVIInstance::GetReserved,
    &OVIInstance::GetContext, &OVIInstance::Clone, &OVITypeDef::GetName, &OVITypeDef::GetLibraryName,
    &OVITypeDef::GetDataTypeOf, &OVITypeDef::GetCategory, &OVITypeDef::GetIsVariableLength,
    &OVITypeDef::GetIsSystemType, &OVITypeDef::GetIsVisualType, &OVITypeDef::GetIsStructure,
    &OVIEnumerationDef::GetItemValue, &OVIEnumerationDef::GetItemName, &OVIEnumerationDef::EnumUpperBound,
    &OVIArrayBounds::getLowerbound, &OVIArrayBounds::setLowerbound, &OVIArrayBounds::getUpperbound,
    &OVIArrayBounds::setUpperbound, &OVIVariableCardinalityDef::GetCardinality,
    &OVIVariableCardinalityDef::GetLowerBound, &OVIVariableCardinalityDef::GetUpperBound,
    &OVIVariableCardinalityDef::UpperBound, &OVIVariableDef::GetName, &OVIVariableDef::GetTypeDefinition,
    &OVIVariableDef::GetCardinalityType, &OVIVariableDef::GetCardinality, &OVIVariableDef::GetInitialValue,
    &OVIVariableDef::GetOverridesAncestorValue, &OVIVariableDef::GetReadAccess,
    &OVIVariableDef::GetWriteAccess, &OVIVariableDef::GetIsConstant, &OVIVariableDef::GetArgumentKind,
    &OVIVariableDef::GetKind, &OVIVariableDef::GetIsLocallyDefined, &OVIVariableDef::GetIsUserDefined,
    &OVIVariableDef::GetArrayDimensions, &OVIVariableDef::GetArrayBounds, &OVIVariableDef::GetPropertyName,
    &OVIVariableDef::GetPropertyValue, &OVIVariableDef::FindProperty, &OVIVariableDef::GetNumProperties,
    &OVIScriptDef::GetName, &OVIScriptDef::GetSignature, &OVIScriptDef::GetKind, &OVIScriptDef::GetReturnType,
    &OVIScriptDef::GetReturnCardinality, &OVIScriptDef::GetRoutineID, &OVIScriptDef::GetSource,
    &OVIScriptDef::GetIsScripted, &OVIScriptDef::GetIsLocallyDefined, &OVIScriptDef::GetIsLocallyScripted,
    &OVIScriptDef::GetExternalUserFunction, &OVIScriptDef::GetSystemFunction, &OVIScriptDef::GetAliasName,
    &OVIScriptDef::GetEventIdName, &OVIScriptDef::GetEventId, &OVIScriptDef::GetIsRPCFunction,
    &OVIScriptDef::GetIsExternalEvent, &OVIScriptDef::ArgsUpperBound, &OVIScriptDef::GetArgument,
    &OVIScriptDef::GetArgumentList, &OVIScriptDef::LocsUpperBound, &OVIScriptDef::GetLocalVariable,
    &OVIScriptDef::GetLocalVariableList, &OVIScriptDef::GetAccess, &OVIScriptDef::GetPropertyName,
    &OVIScriptDef::GetPropertyValue, &OVIScriptDef::FindProperty, &OVIScriptDef::GetNumProperties,
    &OVIScriptDef::GetThrownException, &OVIScriptDef::GetThrownExceptionCount, &OVIClassDef::GetAncestor,
    &OVIClassDef::GetWithInClass, &OVIClassDef::GetIsAutoinstantiate, &OVIClassDef::GetNestedClass,
    &OVIClassDef::GetNestedClassList, &OVIClassDef::GetVariable, &OVIClassDef::GetVariableList,
    &OVIClassDef::GetRoutine, &OVIClassDef::GetRoutineList, &OVIClassDef::GetBinEntryText,
    &OVIClassDef::GetNumNstClasses, &OVIClassDef::GetNumVariables, &OVIClassDef::GetNumScripts,
    &OVIClassDef::GetPropertyName, &OVIClassDef::GetPropertyValue, &OVIClassDef::FindProperty,
    &OVIClassDef::GetNumProperties>;

// The operations that all_of cannot make. In ask the first type names the pool to draw from, and
// the second the pool that gets the answer.
constexpr operation others[] = {invoke,
                                find_function,
                                ask<OVIString, OVIStringToBlob, OVIID_OVIStringToBlob>,
                                ask<OVIDate, OVIDateToBlob, OVIID_OVIDateToBlob>,
                                ask<OVIDate, OVIDateToString, OVIID_OVIDateToString>,
                                ask<OVIDateTime, OVIDateTimeToBlob, OVIID_OVIDateTimeToBlob>,
                                ask<OVIDateTime, OVIDateTimeToString, OVIID_OVIDateTimeToString>,
                                ask<OVIDecimal, OVIDecimalToBlob, OVIID_OVIDecimalToBlob>,
                                ask<OVIDecimal, OVIDecimalToString, OVIID_OVIDecimalToString>,
                                ask<OVISession, OVISessionRuntime, OVIID_OVISessionRuntime>,
                                ask<OVITypeDef, OVIClassDef, OVIID_OVIClassDef>,
                                ask<OVITypeDef, OVIEnumerationDef, OVIID_OVIEnumerationDef>,
                                ask<OVIString, OVIBlob, OVIID_OVIBlob>};

template <typename... Lists>
std::vector<operation> join(const Lists&... lists) {
    // Copies the lists one after another in the order given. std::begin and std::end let
    // std::array and the plain array of others be joined alike.
    std::vector<operation> all;
    (all.insert(all.end(), std::begin(lists), std::end(lists)), ...);
    return all;
}

held<OVISession> open_session() {
    // Made once and never freed, as the session that uses its library lasts as long as the
    // process.
    static const script_program& program = *new script_program("reflection/components");
    OVIString* library = nullptr;
    OVISession* session = nullptr;
    // Any result but zero is a failure. Without a session there is nothing to test, so it ends the
    // process rather than the run.
    if (CreateOVIString(program.library().u16string().c_str(), &library)) std::abort();
    // Releases the string when the function returns, which is after the session has been created
    // with it.
    const auto owner = held<OVIString>::adopt(library);
    if (CreateOVISession(nullptr, library, 1, nullptr, &session)) std::abort();
    return held<OVISession>::adopt(session);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // Built on the first run and then shared. An input chooses operations by their position, so
    // adding or moving an entry changes what saved inputs do.
    static const std::vector<operation> every =
        join(creators, operations, of_list<OVIStringList>, of_list<OVIClassDefList>,
             of_list<OVIVariableDefList>, of_list<OVIScriptDefList>, of_list<OVIArrayBoundsList>, others);
    // One session serves all runs. When a component has stopped its runtime, the session starts another one.
    static OVISession& session = *open_session().release();
    {
        // The component lives in a block of its own, so that its pools have released everything
        // before the count is checked below.
        component by({reinterpret_cast<const char*>(data), size});
        // The pool will release the session at the end of the block, so it needs a reference
        // besides the one that lasts.
        session.AddRef();
        by.keep(&session);
        // Looked at only between operations; one that begins with the last bytes goes on with
        // zeros.
        while (by.has_choices()) {
            const std::size_t high = by.choose(2);
            // There are more operations than one byte can tell apart, so the byte before it adds 0
            // or 256: the bytes 1 and 4 give 260. Numbers past the end wrap round to the start.
            every[(256 * high + by.choose(256)) % every.size()](by);
        }
    }
    // Release returns the count that remains, so a reference is added just to be given back. An
    // answer of 1 means that only the lasting reference is left; more would be a leak, and less a
    // release too many.
    session.AddRef();
    if (session.Release() != 1) std::abort();
    return 0;
}
