// The life of the sessions that extensions see, and what they keep.
#include "engine/errornumbers.h"
#include "extension/hostsession.h"
#include "objmgr/loader.h"
#include "objmgr/localsession.h"
#include "outwardcall.h"
#include "preparedcall.h"
#include "shr/ansi.h"
#include "shr/text.h"

using namespace extension;

// A text that can't be converted gives an empty one.
std::string extension::narrow_text(const char16_t* text) {
    return shr::to_ansi(text).value_or(std::string());
}

// Works on a copy, so the caller's name stays as it is. The name must not be null.
std::u16string extension::lower(const char16_t* name) {
    std::u16string copy = name;
    shr_text_lower(copy.data());
    return copy;
}

// The session is made on first use and then stays the same until ob_free_extension_sessions.
COV_Session* ob_get_extension_session(COB_THIS* session) {
    if (!session->extension_session) session->extension_session = new COV_Session(session);
    return session->extension_session;
}

IOV_Session* extension::session_of_host(COB_THIS* session) { return ob_get_extension_session(session); }

IOV_SessionA* extension::narrow_session_of_host(COB_THIS* session) {
    COV_Session* const made = ob_get_extension_session(session);
    // From here on, the values made by show() and keep() have narrow texts.
    made->texts_are_wide = false;
    return made->narrow();
}

void ob_free_extension_sessions(COB_THIS* session) {
    if (!session->extension_session) return;
    // end() runs while the pointer is still set, since scripts started by ending objects may ask
    // for the extension session and must get this one, not a new one.
    session->extension_session->end();
    delete std::exchange(session->extension_session, nullptr);
}

// The caller must make sure that there is an extension session, since the pointer is not tested.
void ob_mark_extension_session_references(COB_THIS* session) { session->extension_session->mark(); }

COV_Session::COV_Session(COB_THIS* its_session) : session(its_session), global_(its_session) {
    // There is a call from the start, so innermost_ can be used outside of all others. end() keeps
    // it and only clears it.
    innermost_ = calls_.emplace(calls_.end(), session);
}

COV_Session::~COV_Session() = default;

// Repeats all steps, since objects that end may run scripts, which may use extensions again.
void COV_Session::end() {
    // Libraries taken out of joined_ stay alive here until all steps are done.
    std::vector<std::shared_ptr<library>> left;
    do {
        while (!joined_.empty()) {
            // The library that joined last is told first. It is off the list before it is told, so
            // the loop moves on even if telling it fails.
            left.push_back(std::move(joined_.back()));
            joined_.pop_back();
            if (!tell(*left.back(), ov_session_ends))
                raise_failure(session, error::native_library_not_left, left.back()->path.c_str(), u"", u"");
        }
        while (!prepared_.empty()) {
            // The loop ends only because FreeCallInfo takes the call out of prepared_.
            OVCallInfo first = prepared_.front().info();
            FreeCallInfo(&first);
        }
        while (!kept_.empty()) drop(&kept_.front().shown);
        global_.clear();
        end_calls(1);
        call().clear();
    } while (!joined_.empty());
}

bool COV_Session::tell(const library& told, OVNotification event) {
    // A library without this function has nothing to refuse, which counts as success.
    if (!told.notify) return true;
    outward_call call(*this, told.is_wide);
    return in_its_kind(*this, told, u"", [&]<typename Session>(Session* its_session, typename Session::text) {
        // The function is stored untyped. Its signature depends on the kind of session that
        // in_its_kind chose for the library.
        const auto notify = reinterpret_cast<typename OVLibraryFunctions<Session>::notify>(told.notify);
        return call.run("OVX_Notify", [&] { notify(its_session, event); });
    });
}

bool COV_Session::join(const std::shared_ptr<library>& joined) {
    if (std::find(joined_.begin(), joined_.end(), joined) != joined_.end()) return true;
    // The library is listed before it is told, so that joining it again from within its own
    // notification returns at once instead of telling it twice.
    joined_.push_back(joined);
    if (tell(*joined, ov_session_begins)) return true;
    raise_failure(session, error::native_library_not_loaded, joined->path.c_str(), u"", u"");
    return false;
}

// Entries behind innermost_ are spare ones from ended calls, and a new one is made only if none is
// left. The result is the depth before the call, to be passed to end_calls: at depth 1 this
// returns 1 and goes to 2, and end_calls(1) goes back to 1.
std::size_t COV_Session::begin_call() {
    if (std::next(innermost_) == calls_.end()) calls_.emplace_back(session);
    ++innermost_;
    return depth_++;
}

void COV_Session::end_calls(std::size_t kept) {
    while (depth_ > kept) {
        // innermost_ and depth_ step back before anything is cleared, so that calls begun by
        // scripts meanwhile start from the outer call.
        const auto ended = innermost_--;
        --depth_;
        ended->extension = nullptr;
        ended->result = nullptr;
        ended->group = nullptr;
        ended->ended_as = nullptr;
        if (ended->is_empty()) continue;
        // The call is taken out of `calls_` first, since the objects that it held may run scripts when they
        // end, and scripts begin calls.
        std::list<native_call> clearing;
        // Splicing moves the list node itself, so `ended` stays valid and the cleared call returns
        // to the end of the list as a spare one.
        clearing.splice(clearing.end(), calls_, ended);
        ended->clear();
        calls_.splice(calls_.end(), clearing);
    }
}

// Ended calls have null as their extension, so they are not found by a real pointer.
native_call* COV_Session::call_on(const void* extension) {
    const auto found = std::find_if(calls_.begin(), calls_.end(), [extension](const native_call& each) {
        return each.extension == extension;
    });
    return found == calls_.end() ? nullptr : &*found;
}

void COV_Session::mark() {
    for (native_call& each : calls_) each.mark();
    for (owned_value& each : kept_) each.mark();
    for (prepared_call& each : prepared_) each.mark();
    // The table may be shorter than the list of groups given, and ids beyond it are skipped.
    const std::size_t groups = std::min<std::size_t>(given_groups_.size(), session->group_table_size);
    for (std::size_t id = 0; id < groups; ++id) {
        const OB_GroupReference* reference = given_groups_[id] ? session->group_table[id].reference : nullptr;
        // A group that is no longer loaded has null here and needs no mark.
        if (ob_group* group = reference ? reference->group.load() : nullptr)
            ob_mark_group_referenced(session, group);
    }
}

OVGroup COV_Session::give(OVGroup group) {
    // A group without an index in the table can't be recorded, and is returned as it is.
    if (!group || group->id == no_index) return group;
    // The list grows to the highest id given: id 7 in an empty list makes 8 entries.
    if (group->id >= given_groups_.size()) given_groups_.resize(group->id + 1);
    given_groups_[group->id] = true;
    return group;
}

OVClass COV_Session::give(OVClass its_class) {
    if (its_class) give(its_class->group);
    return its_class;
}

// Takes the value over in either case: the innermost frame owns it, or, without a frame, it is
// freed here and the result is null. The caller must not free it.
value_record* COV_Session::own(value_record value) {
    if (frame* innermost = call().innermost()) return innermost->own(value);
    ot_free_out_node(session, &value);
    return nullptr;
}

// As for values, the object passes to the frame or is destroyed. A null object gives null.
OB_OBJECT* COV_Session::own(OB_OBJECT* object) {
    frame* innermost = call().innermost();
    if (innermost && object) return innermost->hold(object), object;
    if (object) ob_destroy_obinst(session, object);
    return nullptr;
}

IOV_Value* COV_Session::show(const place& place) {
    frame* innermost = call().innermost();
    return innermost ? innermost->show(place, texts_are_wide) : nullptr;
}

// The value starts as a null that takes every type. It lives in a list, so the reference stays
// valid until drop(), whatever else is kept or dropped.
owned_value& COV_Session::keep(std::uint16_t group_id) {
    constexpr value_record null_any{0, value_word::inline32 | value_flag::null | value_flag::takes_any,
                                    type_any};
    return kept_.emplace_back(session, null_any, group_id, texts_are_wide);
}

bool COV_Session::drop(const IOV_Value* value) {
    const auto found = std::find_if(kept_.begin(), kept_.end(),
                                    [&](const owned_value& each) { return &each.shown == value; });
    if (found == kept_.end()) return false;
    // The value leaves kept_ before it ends, so that scripts started by its end find the list in
    // order when they keep or drop values.
    std::list<owned_value> dropped;
    dropped.splice(dropped.end(), kept_, found);
    return true;
}

// Releasing the local session may end this one.
std::uint32_t COV_Session::Release() {
    // The frame is renewed first, and no member is used after the local session is released.
    call().renew_frame();
    OB_ILOCAL_SESSION* local = ob_get_local_session(session);
    return local ? local->Release() : 0;
}

// Local references belong to the current call, while those in global_ last until they are removed
// or end() clears them.
void COV_Session::AddLocalRef(OVObject object) { call().local.add(object); }
void COV_Session::RemoveLocalRef(OVObject object) { call().local.remove(object); }
void COV_Session::AddGlobalRef(OVObject object) { global_.add(object); }
void COV_Session::RemoveGlobalRef(OVObject object) { global_.remove(object); }
void COV_Session::PushLocalFrame() { call().push_frame(); }
void COV_Session::PopLocalFrame() { call().pop_frame(); }
