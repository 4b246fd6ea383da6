// The functions by which native libraries make and use dispatchers.
#include "automation/dispatcher.h"
#include "automation/threads.h"
#include "connectresult.h"
#include "memberlists.h"
#include "objmgr/arrays.h"
#include "olethreads.h"
#include "systemtypes/ole.h"

using namespace automation;

namespace {

constexpr std::int16_t failed = -9, of_control = -1;
constexpr std::uint32_t none = packed(outcome::no_dispatcher, failed);

std::uint32_t told(outcome done) { return packed(done, failed); }

// Runs one way of connecting and packs its outcome with the number from `connect_result`. The
// reference keeps the dispatcher alive until the outcome is known, even if code that runs
// meanwhile releases it.
template <typename Connect>
std::uint32_t connect(dispatcher* own, Connect connect_it) {
    if (!own) return none;
    const com::reference kept(own);
    const outcome done = connect_it();
    return packed(done, connect_result(done));
}

// 0, or why the thread can't use components.
std::uint32_t begin_use() { return com::thread_use::current() ? 0 : OVROI_Init(); }

// Counts arrive as signed 16-bit numbers. A negative one becomes 0, since a plain cast of -1 would
// give a huge length.
std::size_t count_of(std::int16_t told) { return static_cast<std::size_t>(std::max<std::int16_t>(told, 0)); }
// The span only borrows the caller's numbers, so at least `count` of them have to be there until
// the call is over.
std::span<const std::int32_t> subscripts_of(const ole_property_request& request) {
    return {request.subscripts, count_of(request.count)};
}

}  // namespace

// The caller owns the reference it gets and gives it back through OVROI_DispatcherRelease or
// OVROI_DispatcherDestroy. After a failure the pointer is null, never left as it was.
std::uint32_t OVROI_DispatcherCreate(dispatcher** created) {
    *created = nullptr;
    if (const std::uint32_t failure = begin_use()) return failure;
    *created = dispatcher::create(nullptr, nullptr).release();
    return 0;
}

std::uint32_t OVROI_DispatcherRelease(dispatcher* own) { return own ? own->Release() : none; }

std::uint32_t OVROI_DispatcherDestroy(dispatcher* own) {
    if (own) own->Release();
    return 0;
}

// The new object's dispatcher is assigned the interface that `source` holds now; a later
// reconnection of `source` doesn't carry over.
std::uint32_t OVROI_DispatcherCreateObInst(dispatcher* source, COB_THIS* session, OB_OBJECT** object) {
    if (!source) return none;
    const com::reference kept(source);
    if (!ob_instantiate_system_object(session, system_type::oleobject::id, object)) *object = nullptr;
    dispatcher* const made = dispatcher_of(session, *object);
    return made ? told(made->assign(source->interface())) : 0;
}

// A dispatcher with an owner belongs to a control. It is refused only when `not_of_control` is
// set, and then with the bare outcome, whereas OVROI_DispatcherClear always refuses it and packs
// -1 for the script into the answer.
std::uint32_t OVROI_DispatcherDisconnect(dispatcher* own, std::uint32_t not_of_control) {
    if (!own) return none;
    if (not_of_control && own->owner) return static_cast<std::uint32_t>(outcome::belongs_to_control);
    own->disconnect();
    return 0;
}

std::uint32_t OVROI_DispatcherClear(dispatcher* own) {
    if (!own) return none;
    if (own->owner) return packed(outcome::belongs_to_control, of_control);
    own->disconnect();
    return 0;
}

// The interface is lent without a reference for the caller, who has to add one to keep it beyond
// the dispatcher's connection.
std::uint32_t OVROI_DispatcherGetInterface(dispatcher* own, IDispatch** lent) {
    if (!own) return none;
    *lent = own->interface();
    return 0;
}

std::uint32_t OVROI_DispatcherAssign(dispatcher* own, IDispatch* interface) {
    return own ? told(own->assign(interface)) : none;
}

std::uint32_t OVROI_DispatcherOpenNew(dispatcher* own, const char16_t* class_name) {
    return connect(own, [&] { return own->open_new(class_name); });
}
std::uint32_t OVROI_DispatcherOpen(dispatcher* own, const ole_connect_request* request) {
    return connect(own, [&] { return own->open(*request); });
}
std::uint32_t OVROI_DispatcherOpenNewRemote(dispatcher* own, const ole_connect_request* request) {
    return connect(own, [&] { return own->open_new_remote(*request); });
}
std::uint32_t OVROI_DispatcherOpenRemote(dispatcher* own, const ole_connect_request* request) {
    return connect(own, [&] { return own->open_remote(*request); });
}

std::uint32_t OVROI_DispatcherCallMethod(dispatcher* own, const ole_call_request* request) {
    if (!own) return none;
    if (!request) return told(outcome::no_record);
    // Carries the session and the name into `call`, which adds the object, the member's id and
    // what the component tells about a failure.
    member_use member{request->session, request->name};
    return told(own->call(member, items_of(request->arguments, count_of(request->count))));
}

std::uint32_t OVROI_DispatcherGetProperty(dispatcher* own, const ole_property_request* request) {
    if (!own) return none;
    if (!request) return told(outcome::no_record);
    member_use member{request->session, request->name};
    return told(own->read(member, subscripts_of(*request)));
}

std::uint32_t OVROI_DispatcherSetProperty(dispatcher* own, const ole_property_request* request) {
    if (!own) return none;
    if (!request) return told(outcome::no_record);
    member_use member{request->session, request->name};
    return told(own->write(member, subscripts_of(*request), *request->value));
}

std::uint32_t OVROI_DispatcherListBox(dispatcher* own, const ole_members_request* request) {
    if (!own) return none;
    return told(list_members(*own, request));
}

std::uint32_t OVROI_DispatcherClassNameListBox(HWND box, std::uint32_t is_drop_down) {
    // There is no dispatcher here whose creation would have prepared the thread, so this function
    // has to do it.
    if (const std::uint32_t failure = begin_use()) return failure;
    return told(list_class_names(box, is_drop_down));
}
