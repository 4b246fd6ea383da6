#include "controlevents.h"

#include <cstdlib>
#include <deque>

#include "automation/failures.h"
#include "automation/objectgate.h"
#include "com/describedtype.h"
#include "engine/routineexec.h"
#include "heldobjects.h"
#include "objmgr/session.h"
#include "shr/textview.h"
#include "win/module.h"

namespace controls {

namespace {

constexpr std::uint32_t prefix_of_events = 8042;

// The names of a control's events by their numbers, from its type information.
struct told_events {
    IID interface {};
    std::map<DISPID, std::u16string> names;
};

told_events events_of(const com::reference<IUnknown>& control) {
    constexpr std::int32_t wanted = IMPLTYPEFLAG_FDEFAULT | IMPLTYPEFLAG_FSOURCE;
    com::reference<ITypeInfo> type;
    const auto telling = control.as<IProvideClassInfo>();
    if (!telling || FAILED(telling->GetClassInfo(type.receive()))) return {};
    const auto description = com::description_in(type);  // the loop alone would not keep it
    for (const auto& [events, flags] : description->interfaces) {
        if ((flags & wanted) != wanted) continue;
        told_events told{events->id};
        for (const com::member& each : events->members) told.names[each.id] = each.name;
        return told;
    }
    return {};
}

// The standard event by which controls report errors. Its last argument says whether the control leaves out
// its message; the script decides that by what it returns for the exception.
constexpr DISPID stock_error = -608;
HRESULT tell_error(const FN_CTLDATA& record, std::span<const VARIANT> reversed) {
    enum place : std::size_t { cancel, help_context, help_file, source, code, description, number, count };
    if (reversed.size() > count) return DISP_E_BADPARAMCOUNT;
    const auto value = [reversed](place which, VARTYPE type) {
        com::variant told;
        const VARIANT given = which < reversed.size() ? com::value_in(reversed[which]) : VARIANT{};
        const bool is_told = given.vt != VT_EMPTY && SUCCEEDED(VariantChangeType(&told, &given, 0, type));
        return is_told ? told : com::variant();
    };
    const auto whole = [&value](place which, std::int32_t otherwise) {
        const com::variant told = value(which, VT_I4);
        return told.vt == VT_I4 ? told.lVal : otherwise;
    };
    const auto text = [&value](place which) {
        const com::variant told = value(which, VT_BSTR);
        return told.vt == VT_BSTR ? com::new_bstr(com::view(told.bstrVal)) : com::new_bstr(u"");
    };
    constexpr std::int32_t untold = 0xFDA0;
    com::exception told;
    told.scode = whole(code, untold);
    told.wCode = static_cast<std::uint16_t>(whole(number, untold));
    told.bstrSource = text(source);
    told.bstrDescription = text(description);
    told.bstrHelpFile = text(help_file);
    told.dwHelpContext = static_cast<std::uint32_t>(whole(help_context, 0));

    automation::component_objects objects;
    automation::own_value substitute(record.session);
    const automation::conversion convert(record.session, objects);
    if (automation::tell_exception(record.session, record.object, told, substitute) !=
        automation::action::substitute)
        return DISP_E_EXCEPTION;
    com::variant chosen;
    std::int32_t leaves_out = 0;
    if (!is_failure(convert.to_variant(substitute.record(), chosen)) && SUCCEEDED(chosen.change_type(VT_I4)))
        leaves_out = std::abs(chosen.lVal);  // also for the boolean true, which is -1
    if (reversed.empty() || reversed[cancel].vt != (VT_BYREF | VT_BOOL)) return DISP_E_EXCEPTION;
    *reversed[cancel].pboolVal = leaves_out ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}

class event_receiver : public com::object<IDispatch> {
  public:
    event_receiver(HWND window, told_events events) : window_(window), events_(std::move(events)) {}

    HRESULT QueryInterface(const IID& id, void** object) override {
        return com::object<IDispatch>::QueryInterface(id == events_.interface ? IDispatch::id : id, object);
    }
    HRESULT GetTypeInfoCount(std::uint32_t* count) override {
        *count = 0;
        return E_NOTIMPL;
    }
    HRESULT GetTypeInfo(std::uint32_t, LCID, ITypeInfo** info) override {
        *info = nullptr;
        return E_NOTIMPL;
    }
    HRESULT GetIDsOfNames(const IID&, const char16_t* const*, std::uint32_t, LCID, DISPID*) override {
        return E_NOTIMPL;
    }
    HRESULT Invoke(DISPID event, const IID& reserved, LCID, std::uint16_t flags, DISPPARAMS* given,
                   VARIANT* result, EXCEPINFO* told, std::uint32_t*) override {
        if (reserved != GUID_NULL) return E_INVALIDARG;
        const FN_CTLDATA* const record = app::record_of(window_);
        if (!record || !record->object) return E_FAIL;
        if (!(flags & DISPATCH_METHOD)) return DISP_E_MEMBERNOTFOUND;
        if (const held_control held = held_by(*record); held && held->are_events_frozen()) return S_OK;
        const std::span<const VARIANT> reversed(given->rgvarg, given->cArgs);
        const auto found = events_.names.find(event);
        const std::vector<VARIANT> arguments(reversed.rbegin(), reversed.rend());
        const HRESULT done = found == events_.names.end()
                                 ? DISP_E_MEMBERNOTFOUND
                                 : run_event(*record, found->second, arguments, result, told);
        return done == DISP_E_MEMBERNOTFOUND && event == stock_error ? tell_error(*record, reversed) : done;
    }

  private:
    const HWND window_;
    const told_events events_;
};

// Converts the arguments of an event, and finds the script for them.
struct event_call {
    event_call(COB_THIS* in_session, std::span<const VARIANT> all) : session(in_session), given(all) {}

    // Returns DISP_E_MEMBERNOTFOUND when there is no such script.
    HRESULT find(const rt_call_target& target, const std::u16string& name,
                 const automation::conversion& convert, automation::rows with) {
        taken.clear();
        values.clear();
        for (const VARIANT& each : given) {
            if (is_failure(taken.emplace_back(session).take(convert, each, with))) return DISP_E_TYPEMISMATCH;
            values.push_back(taken.back().look());
        }
        const auto count = static_cast<std::uint32_t>(values.size());
        for (const std::u16string& each : {name, std::u16string(win::find_string(prefix_of_events)) + name})
            if (rtRoutineSearch(session, &target, each.c_str(), values.data(), count, 1, &slot)) return S_OK;
        return DISP_E_MEMBERNOTFOUND;
    }

    COB_THIS* session;
    std::span<const VARIANT> given;
    std::deque<automation::received_argument> taken;
    std::vector<value_record> values;
    std::uint16_t slot = no_index;
};

}  // namespace

HRESULT run_event(const FN_CTLDATA& record, std::u16string name, std::span<const VARIANT> arguments,
                  VARIANT* result, EXCEPINFO* told) {
    COB_THIS* const session = record.session;
    const rt_call_target target{0, record.object, target_object, 1};
    const auto count = static_cast<std::uint32_t>(arguments.size());
    automation::component_objects objects;
    const automation::conversion convert(session, objects);
    objmgr::nesting_scope nesting(session);
    event_call call(session, arguments);
    shr::make_lower(name);
    HRESULT found = call.find(target, name, convert, automation::rows::bounded);
    const auto is_array = [](const VARIANT& each) { return each.vt & VT_BYREF && each.vt & VT_ARRAY; };
    if (found == DISP_E_MEMBERNOTFOUND && std::ranges::any_of(arguments, is_array))
        found = call.find(target, name, convert, automation::rows::open);
    if (FAILED(found)) return found;
    for (std::size_t i = 0; i < call.values.size(); ++i) call.values[i] = call.taken[i].pass();
    const auto* const pending = session->pending_exception;
    const std::uint32_t ran = rtRoutineExec(session, &target, call.values.data(), count, call.slot, 1, 1);
    if (const expr_stack_slot* const left = rtReturnValGet(session); ran == routine_ran && left && result) {
        com::variant value;
        if (!is_failure(convert.to_variant(left->value, value))) *result = value.release();
    }
    rtReturnValFree(session);
    bool is_done = ran == routine_ran && session->pending_exception == pending;
    for (auto& each : call.taken) is_done &= !is_failure(each.write_back(convert));
    using automation::known_failure;
    const bool fits = ran != routine_absent && ran != routine_mismatch;
    return is_done ? S_OK
                   : automation::fail(told, nullptr,
                                      fits ? known_failure::failed_script : known_failure::no_such_function);
}

event_connection::event_connection(HWND window, IUnknown& control) {
    const com::reference<IUnknown> held(&control);
    told_events events = events_of(held);
    const auto points = held.as<IConnectionPointContainer>();
    if (events.interface == GUID_NULL || !points) return;
    if (FAILED(points->FindConnectionPoint(events.interface, point_.receive()))) return;
    const com::reference<IDispatch> receiver = com::make<event_receiver>(window, std::move(events));
    if (FAILED(point_->Advise(receiver.get(), &number_))) point_ = nullptr;
}

event_connection::~event_connection() {
    if (point_) (void)point_->Unadvise(number_);  // the control may have disconnected itself
}

}  // namespace controls
