// Calls of the methods, events and functions that extensions bring.
//
// Each object has an extension object, which the library makes when the object begins, and which ends with
// it. There is only one, even when several of the object's classes come from the library. Objects without a
// window also get their events `constructor` and `destructor` here, unless a script in an ancestor fires
// them.
#include "answer.h"
#include "engine/errornumbers.h"
#include "engine/pendingexception.h"
#include "objmgr/backing.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "systemtypes/windows.h"
#include "values/arguments.h"

using namespace extension;

namespace {

using kernobject = system_type::kernobject;
using nonvisualobject = system_type::nonvisualobject;

// The name is read from the pool of the group's own types, so the group must be the one that
// declares the prototype.
const char16_t* library_of(const ob_group* group, const ob_prototype& prototype) {
    return group->types->name_pool->text(prototype.external_name);
}
// run_native() takes each of these events that isn't `create` for `destroy`, so no other event may
// have a slot up to that of `destroy`.
bool is_lifetime_event(const ob_prototype& prototype) {
    return prototype.is_event() && prototype.slot <= kernobject::slot::destroy;
}

// Counts the methods of ancestors from the same library. Methods of one class mostly have the same path.
OVId count_inherited_methods(const std::shared_ptr<library>& its_library, const OB_RUNTIME_CLASS* its_class) {
    OVId all = 0;
    std::u16string_view asked;
    bool is_same = false;
    // Starts at the ancestor, because the class's own methods get their numbers behind the result.
    // With module indexes 0 to 2 in the grandparent and 0 to 1 in the parent, the result is 3 + 2
    // = 5.
    for (const OB_RUNTIME_CLASS* each = its_class->ancestor; each; each = each->ancestor) {
        OVId own = 0;
        for (const ob_prototype& method :
             std::span(each->record->prototypes, each->record->ext->prototype_count))
            if (method.kind() == routine_extension && !is_lifetime_event(method)) {
                const char16_t* const path = library_of(each->group, method);
                // The library is looked up again only when the path differs from the last one;
                // is_same keeps the answer meanwhile, also from one class to the next.
                if (path != asked) is_same = library::load(path) == its_library;
                asked = path;
                // A class takes up numbers to its highest index, not as many as it has methods:
                // indexes 0, 1 and 3 take up four.
                if (is_same) own = std::max(own, static_cast<OVId>(method.module_index + 1));
            }
        all = static_cast<OVId>(all + own);
    }
    return all;
}

// Makes the native class of a runtime class and publishes it without a lock. Several threads may
// get here for the same class at once, and all of them return the same record.
ob_native_class* make_class(COB_THIS* session, const ob_called_routine& routine,
                            OB_RUNTIME_CLASS* its_class) {
    const char16_t* path = library_of(routine.group, routine.prototype());
    std::shared_ptr<library> found = library::load(path);
    if (!found) {
        raise_failure(session, error::native_library_not_loaded, path, its_class->class_name,
                      objmgr::plain_name(routine.group, routine.prototype()));
        return nullptr;
    }
    // Has to be counted before `found` is moved into the new record.
    const OVId inherited = count_inherited_methods(found, its_class);
    // The name isn't copied, so the record relies on the text of the runtime class.
    auto* made = new ob_native_class{std::move(found), routine.group, its_class->class_name,
                                     its_class->descends_from(system_type::userobject::id), inherited};
    ob_native_class* present = nullptr;
    // Only the first thread gets its record into native_class. For the others the exchange puts
    // the winner's record into `present`, and they delete their own, which nobody else has seen.
    // The winner then pushes its record onto the group's list, from which release_native_classes()
    // deletes it; each failed try there refreshes made->next with the current head.
    if (!its_class->native_class.compare_exchange_strong(present, made)) {
        delete made;
        return present;
    }
    while (!routine.group->native_classes.compare_exchange_weak(made->next, made)) continue;
    return made;
}

// Runs for the events `create` and `destroy`, in place of a script.
class lifetime_event {
  public:
    lifetime_event(COV_Session& session, const ob_called_routine& routine, ob_native_class& its_class,
                   OB_OBJECT* object)
        : session_(session), routine_(routine), class_(its_class), object_(object) {
        OB_RUNTIME_CLASS* own = routine.record->runtime_class;
        ancestor_ = own->ancestor;
        // True only if the next version of this event above the class is the system's own. If an
        // ancestor has its own version, that one is responsible for `constructor` and
        // `destructor`, and firing them here too would run them twice.
        fires_events_ = !its_class.is_visual &&
                        objmgr::find_routine(session.session, ancestor_, routine.prototype().slot).group ==
                            session.session->system_typedef_group;
    }

    // The extension object comes first, so that the ancestors' events and `constructor` can
    // already call its methods. If an ancestor's `create` is an extension's too, it arrives here
    // again, finds `underlying` set and makes no second object. On failure none of the events run.
    bool begin() {
        if (!object_->underlying && !make_object()) return false;
        run(ancestor_, kernobject::slot::create);
        if (fires_events_) run(object_->runtime_class, nonvisualobject::slot::constructor);
        return true;
    }
    // Goes in the reverse order of begin(), so the extension object still exists while the events
    // run. An ancestor's end() may have ended it already; then the last step finds null and does
    // nothing.
    void end() {
        if (fires_events_) run(object_->runtime_class, nonvisualobject::slot::destructor);
        run(ancestor_, kernobject::slot::destroy);
        end_native_object(session_, class_, object_,
                          objmgr::plain_name(routine_.group, routine_.prototype()));
    }

  private:
    // The class passed in selects the version of the event: ancestor_ for `create` and `destroy`,
    // to go on upwards from this class, and the object's own class for `constructor` and
    // `destructor`.
    void run(OB_RUNTIME_CLASS* its_class, std::uint16_t slot) {
        value_record result{};
        // An exception stays pending.
        (void)ob_invoke_native_method(its_class, session_.session, object_, slot, 0, nullptr, &result);
    }
    bool make_object() {
        const library& its_library = *class_.library;
        // The session joins the library before any of its code is called for this object.
        if (!session_.join(class_.library)) return false;
        void* create = class_.is_visual ? its_library.create_visual_object : its_library.create_object;
        // Stays a failure if the library's function is missing or doesn't return.
        OVStatus status = ov_failed;
        void* made = nullptr;
        outward_call call(session_, its_library.is_wide);
        // A library without the needed function leaves this false, and so ends in the same error
        // as a crash. An 8-bit name is a temporary that lasts only until the lambda returns.
        const bool returned =
            create &&
            in_its_kind(session_, its_library, class_.name,
                        [&]<typename Session>(Session* its_session, typename Session::text name) {
                            // create_visual_object is called through this type as well, so both
                            // functions must take the same parameters.
                            const auto make =
                                reinterpret_cast<typename OVLibraryFunctions<Session>::create_object>(create);
                            return call.run("OVX_CreateObject", [&] {
                                OVExtensionObject<Session>* object = nullptr;
                                status = make(its_session, object_, name, &object);
                                made = object;
                            });
                        });
        // Needs all three: the code returned, its status isn't negative, and it delivered an
        // object.
        if (returned && status >= 0 && made) {
            object_->underlying = made;
            return true;
        }
        raise_failure(session_.session, error::native_object_not_made, its_library.path.c_str(), class_.name,
                      objmgr::plain_name(routine_.group, routine_.prototype()));
        return false;
    }

    COV_Session& session_;
    const ob_called_routine& routine_;
    ob_native_class& class_;
    OB_OBJECT* object_;
    OB_RUNTIME_CLASS* ancestor_;
    bool fires_events_;
};

// Takes the extension object by itself, since the callers have already detached it from its object
// or call. If Destroy() crashes, a runtime error is raised, and the extension object counts as
// ended all the same.
void end_extension(COV_Session& session, const ob_native_class& its_class, void* extension,
                   const char16_t* routine) {
    outward_call call(session, its_class.library->is_wide);
    // Destroy() has the same virtual slot in both kinds of extension objects.
    if (!call.run("Destroy", [&] { static_cast<IOVX_ExtensionObject*>(extension)->Destroy(); }))
        raise_failure(session.session, error::native_object_not_ended, its_class.library->path.c_str(),
                      its_class.name, routine);
}

OVStatus invoke_method(COV_Session& session, const ob_native_class& its_class, OB_OBJECT* object,
                       const ob_prototype& prototype, OVCallInfo* call) {
    // Behind 5 inherited methods, module index 1 becomes method 6. The class is the one that
    // declares the routine, not that of the object, so an ancestor's method keeps its number in
    // objects of descendants.
    const auto method = static_cast<OVId>(its_class.inherited_methods + prototype.module_index);
    if (its_class.library->is_wide)
        return static_cast<IOVX_ExtensionObject*>(object->underlying)->Invoke(&session, object, method, call);
    return static_cast<IOVX_ExtensionObjectA*>(object->underlying)
        ->Invoke(session.narrow(), object, method, call);
}

// Only the library that has made an extension object can run its methods.
bool run_method(COV_Session& session, const ob_called_routine& routine, const ob_native_class& its_class,
                OB_OBJECT* object, std::uint32_t count) {
    const library& its_library = *its_class.library;
    answered_call answer(session, its_library.is_wide, routine, count);
    if (object) {
        const ob_native_class* maker = objmgr::native_class_of(object);
        // Returning false without an exception lets run_native() raise method_failed.
        if (!object->underlying || !maker || maker->library != its_class.library) return false;
        // Has to live until the call has returned. If a script destroys the object meanwhile,
        // end_native_object() only notes that in the marked call, and this destructor then runs
        // Destroy().
        const extension_at_work at_work(session, object->underlying);
        return answer.run([&](OVCallInfo* call) {
            return invoke_method(session, its_class, object, routine.prototype(), call);
        });
    }
    // Without an object the routine is a global function, which is passed to the library by name
    // instead of by number.
    if (!its_library.invoke_global_function) return false;
    return in_its_kind(
        session, its_library, objmgr::plain_name(routine.group, routine.prototype()),
        [&]<typename Session>(Session* its_session, typename Session::text name) {
            const auto invoke =
                reinterpret_cast<typename OVLibraryFunctions<Session>::invoke_global_function>(
                    its_library.invoke_global_function);
            return answer.run([&](OVCallInfo* call) { return invoke(its_session, name, call); });
        });
}

ob_status run_native(COB_THIS* session, const ob_called_routine& routine, ob_native_class& its_class,
                     OB_OBJECT* object, std::uint32_t count) {
    COV_Session& seen = *ob_get_extension_session(session);
    const ob_prototype& prototype = routine.prototype();
    if (object && is_lifetime_event(prototype)) {
        lifetime_event event(seen, routine, its_class, object);
        // Only a failed `create` is reported through the status; `destroy` gives ok whatever
        // happens in it.
        if (prototype.slot == kernobject::slot::create) return event.begin() ? status::ok : status::fail;
        event.end();
        return status::ok;
    }
    // The caller gets a null of the declared return type in place of a result. An exception that
    // is already pending is kept, as it tells more than the general error. The status is ok even
    // so, and the failure shows as the exception.
    if (!run_method(seen, routine, its_class, object, count)) {
        ot_set_null_return_val(session, prototype.return_type);
        if (!session->pending_exception)
            raise_failure(session, error::method_failed, its_class.library->path.c_str(), its_class.name,
                          objmgr::plain_name(routine.group, prototype));
    }
    return status::ok;
}

}  // namespace

ob_native_class* extension::class_of_routine(COB_THIS* session, const ob_called_routine& routine) {
    OB_RUNTIME_CLASS* its_class = routine.record->runtime_class.load(std::memory_order_acquire);
    if (!its_class)
        its_class = ob_get_runtime_class(session, routine.group, routine.record->header->class_id);
    if (!its_class) return nullptr;
    // The acquire pairs with the exchange in make_class(), so a record seen here is completely
    // filled in.
    ob_native_class* known = its_class->native_class.load(std::memory_order_acquire);
    return known ? known : make_class(session, routine, its_class);
}

void extension::raise_failure(COB_THIS* session, std::uint32_t error, const char16_t* library,
                              const char16_t* its_class, const char16_t* routine) {
    rt_error_record* made = rt_build_error_struct(session, error);
    // Without a structure to fill in, the error is raised by its number alone.
    if (!made) return void(rt_error(session, error));
    // The names go into a copy, so that rt_free_error_struct() gets the structure as it was built,
    // without the texts borrowed from the caller.
    rt_error_record record = *made;
    record.class_name = its_class;
    record.routine_name = routine;
    rt_error_using_struct(session, &record, u"ovxruntimeerror");
    rt_free_error_struct(session, made);
    OB_OBJECT* raised = session->pending_exception;
    // The pending exception may be missing or of another class, which has no field for the path.
    if (raised && raised->runtime_class->descends_from(system_type::ovxruntimeerror::id))
        ob_set_ptr_field(session, raised, system_type::ovxruntimeerror::field::librarypath,
                         ob_dup_string(session, library));
}

void extension::end_native_object(COV_Session& session, const ob_native_class& its_class, OB_OBJECT* object,
                                  const char16_t* routine) {
    // Detached before anything else, so that code which runs during the end finds no extension
    // object, and a second end returns at the next line.
    void* ended = std::exchange(object->underlying, nullptr);
    if (!ended) return;
    if (its_class.is_visual) {
        objmgr::tell_end(session.session, object);  // the object's control ends before the window in it
        end_windows(ended);
    }
    // While one of its methods runs, the extension object must not be destroyed under it. The call
    // only notes the class here, and ~extension_at_work() does the rest.
    if (native_call* running = session.call_on(ended))
        running->ended_as = &its_class;
    else
        end_extension(session, its_class, ended, routine);
}

extension_at_work::~extension_at_work() {
    // Cleared before Destroy() runs, so that the call no longer counts as one on this extension
    // object.
    void* extension = std::exchange(call_.extension, nullptr);
    if (call_.ended_as) end_extension(session_, *call_.ended_as, extension, u"destroy");
    call_.ended_as = nullptr;
}

// Does nothing if the event `destroy` has already ended the extension object, since `underlying`
// is null then.
void extension::native_object_ends(COB_THIS* session, OB_OBJECT* object) {
    if (const ob_native_class* its_class = objmgr::native_class_of(object))
        end_native_object(*ob_get_extension_session(session), *its_class, object, u"destroy");
}

void extension::release_native_classes(ob_group* group) {
    // Takes the whole list off the group at once. `next` moves on before `ended` deletes its
    // record, and each deletion gives up one share of the library.
    for (ob_native_class* next = group->native_classes.exchange(nullptr); next;)
        std::unique_ptr<ob_native_class> ended(std::exchange(next, next->next));
}

ob_status extension::run_native_method(COB_THIS* session, const ob_called_routine& routine, OB_OBJECT* object,
                                       std::uint32_t count) {
    const ob_prototype& prototype = routine.prototype();
    // With any service flag set, the call is refused before a library is loaded or a native class
    // made.
    if (session->service_flags) {
        rt_formatted_error(session, error::secured_external_call,
                           objmgr::plain_name(routine.group, prototype));
        return status::fail;
    }
    ob_native_class* its_class = class_of_routine(session, routine);
    // An event without its native class counts as not run, while a function or method counts as
    // not found.
    if (!its_class) return prototype.is_event() ? status::nothing_ran : status::routine_not_found;
    // From here on the call has to be closed by end_call(), so the status is kept and returned
    // after it.
    if (!objmgr::begin_call(session, object)) return status::fail;
    const ob_status done = run_native(session, routine, *its_class, object, count);
    objmgr::end_call(session);
    return done;
}

// Runs a routine of an extension for machine code, with the current object and the topmost operands.
OV_EXPORT ob_status obHvppNormalBody(COB_THIS* session, std::uint32_t count, ob_group* group,
                                     ob_class_id class_id, std::uint32_t, std::uint16_t slot) {
    const OB_RUNTIME_CLASS* its_class = ob_get_runtime_class(session, group, class_id);
    const ob_called_routine routine =
        its_class ? objmgr::find_routine(session, its_class, slot) : ob_called_routine();
    // Routines of other kinds are refused, and each status but ok, including nothing_ran, becomes
    // fail for machine code.
    const bool is_done =
        routine && routine.prototype().kind() == routine_extension &&
        extension::run_native_method(session, routine, session->current_object, count) == status::ok;
    return is_done ? status::ok : status::fail;
}
