// Calls of members by name.
//
// Nothing runs twice: a call is repeated in another way only when the component says that it has no such
// member of this kind, or when the event `externalexception` wants it.
#include "automation/dispatcher.h"
#include "automation/failures.h"
#include "automation/objectgate.h"
#include "automation/outsidecall.h"
#include "comserver/callables.h"
#include "memberarguments.h"
#include "net/instance.h"
#include "shr/textview.h"

namespace automation {

// The arguments stand in reverse order, a value to assign first.
struct invocation {
    // `call_in_some_way` sets the flags itself, which is why `call` passes 0.
    std::uint16_t flags;
    std::span<VARIANT> arguments;
    VARIANT* result;  // null when no result is wanted
};

namespace {

constexpr std::uint16_t assigns = DISPATCH_PROPERTYPUT | DISPATCH_PROPERTYPUTREF;
// With both bits set, the component decides whether the name means a function or a property.
constexpr std::uint16_t reads = DISPATCH_METHOD | DISPATCH_PROPERTYGET;

// With these two answers the member has not run under the given flags, so another kind of call may
// follow.
bool has_not_run(HRESULT done) { return done == DISP_E_MEMBERNOTFOUND || done == E_NOTIMPL; }

bool is_about_types(HRESULT failure) {
    return failure == DISP_E_TYPEMISMATCH || failure == DISP_E_BADVARTYPE || failure == DISP_E_OVERFLOW;
}
bool is_about_count(HRESULT failure) {
    return failure == DISP_E_BADPARAMCOUNT || failure == DISP_E_PARAMNOTOPTIONAL;
}

// Whether a call was refused, and has not run, because it wants a result that the member doesn't have.
bool wants_no_result(const EXCEPINFO& told) {
    constexpr std::uint16_t has_no_result = 5007;
    // Components number their errors as they like, so the code means this only together with the
    // source.
    return told.wCode == has_no_result && shr::same_name(com::view(told.bstrSource), u"Microsoft Word");
}

// Objects on D-Bus and of scripts get any value: they refuse themselves what does not fit.
misfit misfit_for(const std::string& signature, bool is_script, misfit otherwise) {
    return is_script || !signature.empty() ? misfit::passed_on : otherwise;
}

// Whether the object belongs to a script. Nothing when the component has crashed.
std::optional<bool> is_script(const member_use& member) {
    bool is_so = false;
    // `call_outside` tells only whether the code came back, so the answer itself leaves through
    // `is_so`.
    const bool has_answered =
        call_outside(member.session, [&] { is_so = comserver::session_behind(*member.object) != nullptr; });
    return has_answered ? std::optional(is_so) : std::nullopt;
}

// Whether the member is one on the bus: only those have signatures.
bool is_on_bus(const com::member& declared) {
    return !declared.signature.empty() ||
           std::ranges::any_of(declared.parameters,
                               [](const com::parameter& each) { return !each.signature.empty(); });
}

// The two choices are separate: a `net::instance` keeps its decimals even when the member's
// declaration is unknown, but its letters become texts only if a declaration with a signature is
// there or a script is behind it.
conversion conversion_for(const member_use& member, object_gate& objects, const com::member* declared,
                          bool is_script) {
    return {member.session, objects,
            is_script || member.object.as<net::instance>() ? decimals::kept : decimals::as_doubles,
            is_script || (declared && is_on_bus(*declared)) ? letters::as_texts : letters::as_numbers};
}

// The arguments of one call, in the order of the script.
class sent_arguments {
  public:
    // Both vectors get their full size here and don't grow, so the variants handed out stay in
    // place. `take` has to succeed before `passed` and `write_back` make sense, and the given
    // records have to outlive this object.
    sent_arguments(std::span<const value_record* const> given, const com::member* member, bool is_script)
        : given_(given), member_(member), is_script_(is_script), all_(given.size()), passed_(given.size()) {}

    outcome take(const conversion& convert) {
        for (std::size_t i = 0; i < all_.size(); ++i) {
            // A script may pass more arguments than are declared. The surplus ones are converted
            // without a declared type, and a misfit among them is refused even for a script's
            // object.
            const com::parameter* declared =
                member_ && i < member_->parameters.size() ? &member_->parameters[i] : nullptr;
            const misfit otherwise =
                declared ? misfit_for(declared->signature, is_script_, misfit::refused) : misfit::refused;
            if (is_failure(all_[i].take(convert, *given_[i], declared, otherwise)))
                return outcome::argument_unfit;
            // Classes written in Quillon take and give null, whatever type they declare.
            if (is_script_) all_[i].make_room_for_null();
        }
        return outcome::ok;
    }
    // What to pass, made anew for each call.
    std::span<VARIANT> passed() {
        // `Invoke` wants the last argument first: of three arguments, the script's first goes to
        // place 2 and its last to place 0.
        for (std::size_t i = 0; i < all_.size(); ++i) passed_[all_.size() - 1 - i] = all_[i].passed();
        return passed_;
    }
    // Returns the first failure; the other variables get their values all the same.
    outcome write_back(const conversion& convert) {
        outcome first = outcome::ok;
        // The write-back stands in the initializer of the `if`, so it runs for each argument; the
        // condition only guards the outcome to return.
        for (sent_argument& each : all_)
            if (const outcome done = each.write_back(convert); !is_failure(first)) first = done;
        return first;
    }

  private:
    std::span<const value_record* const> given_;
    const com::member* member_;
    const bool is_script_;
    std::vector<sent_argument> all_;
    std::vector<VARIANT> passed_;
};

std::vector<com::variant> subscript_variants(std::span<const std::int32_t> subscripts) {
    // Copies from the back, so subscripts 1, 2 become 2, 1, as `Invoke` expects.
    return {subscripts.rbegin(), subscripts.rend()};
}
// The copies own nothing.
std::vector<VARIANT> lent(std::span<const com::variant> all) { return {all.begin(), all.end()}; }

}  // namespace

std::vector<const value_record*> items_of(ob_array* array, std::size_t count) {
    std::vector<const value_record*> items;
    // A count of 5 with an array of 3 gives 3 items, and a null array gives none.
    count = std::min<std::size_t>(count, array ? array->size() : 0);
    for (std::uint32_t i = 0; i < count; ++i) items.push_back(array_item(array, i));
    return items;
}

// Asks the component itself, past the ids already known. The object asked is kept in `member`, so
// the later `invoke` goes to the one that gave the id, even if the dispatcher has changed its
// interface since.
HRESULT dispatcher::ask_for_id(member_use& member) {
    member.object = interface_;
    member.id = DISPID_UNKNOWN;
    HRESULT done = E_UNEXPECTED;
    const bool returned =
        member.object && call_outside(member.session, [&] {
            done = member.object->GetIDsOfNames(GUID_NULL, &member.name, 1, locale, &member.id);
        });
    return returned ? done : E_UNEXPECTED;
}

// Tries other locales, since a component may know its names in only one. The locale that has helped stays.
HRESULT dispatcher::find(member_use& member) {
    if (const auto known = ids_.find(std::u16string_view(member.name)); known != ids_.end()) {
        member.object = interface_;
        member.id = known->second;
        return S_OK;
    }
    HRESULT done = ask_for_id(member);
    // The object of a control may have lost its server. It is connected anew and asked once more,
    // which also puts the new interface into `member`.
    if (owner && (done == RPC_E_FAULT || done == OLE_E_NOTRUNNING)) {
        disconnect();
        if (reach()) done = ask_for_id(member);
    }
    constexpr LCID english = 9;
    const LCID wanted = locale;
    // If `locale` was 0 and only English names are known, the system default is asked, 0 is
    // skipped, and 9 finds the name. Any failure leads on to the next locale, not just an unknown
    // name.
    for (const LCID other : {LOCALE_SYSTEM_DEFAULT, LCID{0}, english}) {
        if (SUCCEEDED(done)) break;
        if (other == wanted) continue;
        locale = other;
        done = ask_for_id(member);
    }
    // After a failure the first locale returns, or the last one tried would stay. An id is
    // remembered only if the interface is still the one that gave it, since ids mean nothing to
    // another object.
    if (FAILED(done))
        locale = wanted;
    else if (member.object == interface_)
        ids_.emplace(member.name, member.id);
    return done;
}

// The component is asked once, and an empty answer is remembered too. After a crash, or when the
// interface was replaced during the question, nothing is stored and the next call asks again.
std::shared_ptr<const com::type_description> dispatcher::type() {
    if (is_described_ || !interface_) return type_;
    const com::reference<IDispatch> asked = interface_;
    std::shared_ptr<const com::type_description> told;
    const bool returned = call_outside(session_, [&] { told = com::describe(*asked); });
    if (!returned || asked != interface_) return nullptr;
    is_described_ = true;
    return type_ = std::move(told);
}

HRESULT dispatcher::invoke(member_use& member, const invocation& wanted) {
    DISPID assigned = DISPID_PROPERTYPUT;
    // An assignment has to pass its new value as a named argument with DISPID_PROPERTYPUT. The
    // flag doubles as the count of named arguments, 1 or 0, and the name applies to place 0.
    const bool names_one = wanted.flags & assigns;
    DISPPARAMS arguments{wanted.arguments.data(), names_one ? &assigned : nullptr,
                         static_cast<std::uint32_t>(wanted.arguments.size()), names_one};
    std::uint32_t wrong_argument = 0;
    HRESULT done = E_UNEXPECTED;
    // Cleared before each attempt, or `settle` could take the texts of an earlier failure for
    // those of this one.
    member.told = {};
    const bool returned = call_outside(member.session, [&] {
        comserver::expect_script(*member.object);
        done = member.object->Invoke(member.id, GUID_NULL, locale, wanted.flags, &arguments, wanted.result,
                                     &member.told, &wrong_argument);
    });
    // A crash is told as an exception, so the event `externalexception` can deal with it like any
    // other.
    if (!returned) {
        member.told = crashed();
        return DISP_E_EXCEPTION;
    }
    // A component may put off writing its texts until it is asked. They are fetched here, before
    // `complete` fills gaps with general ones.
    if (done == DISP_E_EXCEPTION && member.told.pfnDeferredFillIn)
        (void)call_outside(member.session, [&] {  // after a crash some texts are missing
            member.told.pfnDeferredFillIn(&member.told);
        });
    return done;
}

// Tries the member as a function, as a property that is read, and as one that is assigned.
HRESULT dispatcher::call_in_some_way(member_use& member, invocation wanted) {
    wanted.flags = DISPATCH_METHOD;
    HRESULT done = invoke(member, wanted);
    if (done == DISP_E_EXCEPTION && wanted.result && wants_no_result(member.told)) {
        // This also rules out the attempt to read below, which needs a place for the result.
        wanted.result = nullptr;
        done = invoke(member, wanted);
    }
    if (has_not_run(done) && wanted.result) {
        wanted.flags = reads;
        done = invoke(member, wanted);
    }
    // The assigned value is place 0, the script's last argument: with arguments 1 and 5, the
    // member gets 5 at subscript 1.
    if (has_not_run(done) && !wanted.arguments.empty()) {
        wanted.flags = DISPATCH_PROPERTYPUT;
        done = invoke(member, wanted);
    }
    return done;
}

// Repeats `call` until it succeeds, fails for good, or the script ends the matter. `ignore` and
// `substitute` both come back as S_OK with the second member true; after `ignore` the value is
// merely empty.
template <typename Call>
dispatcher::settled dispatcher::settle(member_use& member, own_value& substitute, Call call) {
    for (;;) {
        const HRESULT done = call();
        // A failure without a description goes back without asking the script, so callers can turn
        // a wrong type or count into an outcome of its own.
        const bool is_told = done == DISP_E_EXCEPTION || (FAILED(done) && member.told.bstrDescription);
        if (!is_told) return {done, false};
        complete(member.told);
        switch (tell_exception(member.session, told_object(), member.told, substitute)) {
            case action::fail: return {done, false};
            case action::retry: break;
            default: return {S_OK, true};
        }
        // The script may have disconnected or reconnected the object during the event, so a retry
        // needs a live interface and looks up the id again.
        if (!reach()) return {RPC_E_DISCONNECTED, false};
        if (const HRESULT found = find(member); FAILED(found)) return {found, false};
    }
}

outcome dispatcher::call(member_use& member, std::span<const value_record* const> given) {
    // The component or a script event may release the dispatcher during the call; this reference
    // keeps it alive to the end.
    const com::reference kept(this);
    if (!reach()) return outcome::not_connected;
    if (!member.name || !*member.name) return outcome::method_name_missing;
    if (FAILED(find(member))) return outcome::method_unknown;

    std::vector<const value_record*> arguments;
    std::ranges::copy_if(given, std::back_inserter(arguments),
                         [](auto* each) { return !is_call_type(*each); });
    // Sizes differ only if an `asstatement` was taken out: two arguments and the marker make 3
    // against 2, so no result is wanted.
    const bool wants_result = arguments.size() == given.size();
    // Without arguments the component isn't asked and counts as not of a script. An empty answer
    // means that it crashed, and the call ends.
    const std::optional<bool> of_script = arguments.empty() ? false : is_script(member);
    if (!of_script) return outcome::method_failed;
    if (*of_script)
        member.id = comserver::function_meant(member.session, *member.object, member.id, arguments);
    const auto known = arguments.empty() ? nullptr : type();
    const com::member* const declared = known ? known->choose(member.id, reads, arguments.size()) : nullptr;
    sent_arguments sent(arguments, declared, *of_script);
    component_objects objects(this);
    const conversion convert = conversion_for(member, objects, declared, *of_script);
    // All arguments are converted before the member runs, so an unfit one stops the call without
    // any effect of the member.
    if (const outcome done = sent.take(convert); is_failure(done)) return done;

    com::variant result;
    own_value substitute(member.session);
    const auto [done, has_substitute] = settle(member, substitute, [&] {
        return call_in_some_way(member, {0, sent.passed(), wants_result ? result.receive() : nullptr});
    });
    if (is_about_types(done)) return outcome::wrong_argument_type;
    if (is_about_count(done)) return outcome::wrong_argument_count;
    if (FAILED(done)) return outcome::method_failed;
    // A substitute skips the write-back, since the member gave no values for the script's
    // variables.
    if (has_substitute) {
        substitute.give_as_result();
        return outcome::ok;
    }
    if (const outcome changed = sent.write_back(convert); is_failure(changed)) return changed;
    if (wants_result) return convert.to_result(result);
    // Even a call as a statement leaves a return value, a null of type int.
    ot_set_null_return_val(member.session, type_int);
    return outcome::ok;
}

outcome dispatcher::read(member_use& member, std::span<const std::int32_t> subscripts) {
    const com::reference kept(this);
    if (!reach()) return outcome::not_connected;
    if (!member.name || !*member.name) return outcome::read_name_missing;
    // Without its type library a component may know the member all the same.
    if (const HRESULT found = find(member);
        FAILED(found) && (found != TYPE_E_LIBNOTREGISTERED || member.id == DISPID_UNKNOWN))
        return outcome::read_name_unknown;
    const std::vector<com::variant> places = subscript_variants(subscripts);
    // These are bare copies of the variants in `places`, which therefore has to live until the
    // last attempt is over.
    std::vector<VARIANT> arguments = lent(places);
    com::variant result;
    own_value substitute(member.session);
    const auto [done, has_substitute] = settle(member, substitute, [&] {
        return invoke(member, {reads, arguments, result.receive()});
    });
    if (is_about_count(done)) return outcome::wrong_read_subscripts;
    if (FAILED(done)) return outcome::reading_failed;
    if (has_substitute) {
        substitute.give_as_result();
        return outcome::ok;
    }
    component_objects objects(this);
    return conversion(member.session, objects).to_result(result);
}

outcome dispatcher::write(member_use& member, std::span<const std::int32_t> subscripts,
                          const value_record& value) {
    const com::reference kept(this);
    if (!reach()) return outcome::not_connected;
    if (!member.name || !*member.name) return outcome::written_name_missing;
    if (FAILED(find(member))) return outcome::written_name_unknown;
    std::vector<com::variant> sent = subscript_variants(subscripts);
    // Makes room for the value in front: subscripts 1, 2 give value, 2, 1. The later choice of a
    // declaration therefore counts the value as an argument too.
    sent.emplace(sent.begin());
    const auto known = type();
    const com::member* declared = known ? known->choose(member.id, assigns, sent.size()) : nullptr;
    component_objects objects;
    // A crash during this question counts as no script, whereas `call` gives up.
    const bool of_script = is_script(member).value_or(false);
    const conversion convert = conversion_for(member, objects, declared, of_script);
    const outcome converted =
        declared ? convert.to_variant(value, declared->type,
                                      misfit_for(declared->signature, of_script, misfit::refused_but_null),
                                      sent[0])
                 : convert.to_variant(value, sent[0]);
    if (is_failure(converted)) return declared ? outcome::wrong_written_type : converted;

    // Copied only now, because copies made before the conversion would lack the value in
    // `sent[0]`.
    std::vector<VARIANT> arguments = lent(sent);
    own_value substitute(member.session);
    const HRESULT done =
        settle(member, substitute, [&] {
            // An object is first assigned by reference, and by value only if the component has no
            // such member. For other values the starting code leads straight to the plain
            // assignment.
            HRESULT tried = DISP_E_MEMBERNOTFOUND;
            if (sent[0].vt == VT_DISPATCH)
                tried = invoke(member, {DISPATCH_PROPERTYPUTREF, arguments, nullptr});
            return has_not_run(tried) ? invoke(member, {DISPATCH_PROPERTYPUT, arguments, nullptr}) : tried;
        }).result;
    if (is_about_types(done)) return outcome::wrong_written_type;
    if (is_about_count(done)) return outcome::wrong_written_subscripts;
    // When the script ignores the failure or gives a substitute, `done` is S_OK and the write
    // counts as done; the substitute itself goes unused.
    return FAILED(done) ? outcome::writing_failed : outcome::ok;
}

}  // namespace automation
