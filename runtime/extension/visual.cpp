/*
 * Runs the calls into visual extension objects and their libraries: naming a window class,
 * creating a control, translating a message into an event number and drawing an object. Calls on
 * an existing object go through guarded(), which finds the object's library, marks the object as
 * at work and puts a fallback in place of the answer if the call crashes. Drawing needs no object:
 * it starts from a class and reaches the library through the routine that creates such objects.
 */
#include "extension/visualextensions.h"

#include "objmgr/loader.h"
#include "outwardcall.h"
#include "systemtypes/base.h"

using namespace extension;

namespace {

// All texts for a visual object are UTF-16, whatever its library uses.
IOVX_VisualExtensionObject* visual(void* extension) {
    // Two steps, because the pointer is that of the IOVX_ExtensionObject base. A direct cast from
    // void* would skip the adjustment to the derived class.
    return static_cast<IOVX_VisualExtensionObject*>(static_cast<IOVX_ExtensionObject*>(extension));
}

// Returns `otherwise` when the call crashes.
template <typename Result, typename Call>
Result guarded(void* extension, const char* place, Result otherwise, Call call) {
    COV_Session& seen = *ob_get_extension_session(rt_get_current_this());
    // The object begins with the pointer to its table of virtual functions. The first entry there
    // is an address inside the library's code, by which the library is found.
    const void* const its_code = **static_cast<void***>(extension);
    const std::shared_ptr<library> its_library = library::find(its_code);
    // An object whose library is not found is treated as one with UTF-16 texts.
    outward_call outward(seen, !its_library || its_library->is_wide);
    const extension_at_work at_work(seen, extension);
    Result result = otherwise;
    return outward.run(place, [&] { result = call(); }) ? result : otherwise;
}

}  // namespace

void* extension::visual_part_of(OB_OBJECT* object) {
    const ob_native_class* its_class = object ? objmgr::native_class_of(object) : nullptr;
    return its_class && its_class->is_visual ? object->underlying : nullptr;
}

// The name is copied inside the guarded call, so that reading the extension's text is covered as
// well. A null name and a crash both give an empty text.
std::u16string extension::window_class_of(void* extension) {
    return guarded(extension, "GetWindowClass", std::u16string(), [=] {
        const char16_t* name = visual(extension)->GetWindowClass();
        return std::u16string(name ? name : u"");
    });
}

HWND ObHvppCreateControl(void* extension, std::uint32_t extended_style, const char16_t* text,
                         std::uint32_t style, std::int32_t x, std::int32_t y, std::int32_t width,
                         std::int32_t height, HWND parent, HMODULE module) {
    const HWND made = guarded(extension, "ObHvppCreateControl", HWND{}, [=] {
        return static_cast<HWND>(visual(extension)->CreateControl(extended_style, text, style, x, y, width,
                                                                  height, parent, module));
    });
    // A failed or crashed creation may leave behind windows that the extension has already made,
    // so they are destroyed here.
    if (!made) end_windows(extension);
    return made;
}

std::int32_t ObHvppGetEventID(void* extension, HWND window, std::uint32_t message, std::uintptr_t wparam,
                              std::intptr_t lparam) {
    return guarded(extension, "ObHvppGetEventID", -1,
                   [=] { return visual(extension)->GetEventID(window, message, wparam, lparam); });
}

void DrawHvppObject(COB_THIS* session, void* device_context, std::int32_t x, std::int32_t y,
                    std::int32_t width, std::int32_t height, std::uint16_t group_id, std::uint16_t class_id,
                    std::uint64_t first, std::uint64_t second, std::uint32_t last, std::uint32_t flag,
                    std::uint32_t other_flag, std::uint32_t more) {
    ob_group* group = find_group(session, group_id);
    OB_RUNTIME_CLASS* its_class = group ? ob_get_runtime_class(session, group, class_id) : nullptr;
    // The create routine is looked up but not called: it merely leads to the native class and its
    // library. Classes whose create routine is no extension routine are not drawn.
    const ob_called_routine create =
        its_class ? objmgr::find_routine(session, its_class, system_type::kernobject::slot::create)
                  : ob_called_routine();
    if (!create || create.prototype().kind() != routine_extension) return;
    const ob_native_class* drawn = class_of_routine(session, create);
    if (!drawn || !drawn->library->draw_visual_object) return;
    // The order differs from that of the parameters: `more` comes before `last`. The two flags
    // become true for any number but 0.
    const OVXDrawRecord record{
        {x, y, width, height}, {first, second}, {flag != 0, other_flag != 0}, {more, last}};
    COV_Session& seen = *ob_get_extension_session(session);
    outward_call call(seen, drawn->library->is_wide);
    // The library's kind decides the text type of the name and, with it, the signature to which
    // the untyped function pointer is cast. The two must agree.
    in_its_kind(
        seen, *drawn->library, drawn->name, [&]<typename Session>(Session*, typename Session::text name) {
            const auto draw = reinterpret_cast<typename OVLibraryFunctions<Session>::draw_visual_object>(
                drawn->library->draw_visual_object);
            return call.run("OVX_DrawVisualObject", [&] { draw(device_context, name, &record); });
        });
}
