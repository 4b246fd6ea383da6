// Controls for native libraries: the requests of scripts, with their arguments in records, and what only
// hosts ask for.
#include <algorithm>

#include "automation/threads.h"
#include "com/registry.h"
#include "com/threaduse.h"
#include "controlrequests.h"
#include "embed/controlobject.h"
#include "hostsites.h"
#include "objmgr/linker.h"
#include "ole/classmembers.h"
#include "olecontrols.h"
#include "olethreads.h"
#include "systemtypes/ole.h"

namespace {

using ole::control, ole::outcome, ole::tell;
namespace codes = ole::codes;

// Lets native callers work a control through plain functions that take records and return a
// number. Most of them run a lambda in tell(), with a code from codes that fits the task. A
// control lives from OVROI_ControlCreate, which takes a hold for the host, until
// OVROI_ControlDestroy lets go of it. The dialog gives a record that can be inserted into a
// control and must then be freed. Names in records are fixed arrays, which text_of() reads up to
// the first null, or whole if there is none; the view is valid as long as the record.
template <std::size_t count>
std::u16string_view text_of(const char16_t (&name)[count]) {
    return {name, static_cast<std::size_t>(std::find(name, name + count, u'\0') - name)};
}

// Whether the object has the field in which members_for() makes an `oleobject`.
bool is_for_objects(COB_THIS* session, OB_OBJECT* object) {
    const ob_class_id id = object ? ob_get_obinst_system_class(session, object) : no_class;
    return id == system_type::olecontrol::id || id == system_type::olecustomcontrol::id;
}

}  // namespace

std::uint32_t OVROI_ControlCreate(const ole_control_request* request, control** created) {
    *created = nullptr;
    if (!request) return ole::told(outcome::no_record, {});
    // With a session, components are made ready for it. Without one, the thread is set up unless
    // that was done before, and a failure ends the call with created still null.
    if (request->session)
        automation::use_components(request->session);
    else if (const std::uint32_t failure = com::thread_use::current() ? 0 : OVROI_Init())
        return failure;
    OB_OBJECT* const object = request->session && request->object ? *request->object : nullptr;
    // Objects of other classes lack the field that members_for() fills, so they get a dispatcher
    // of their own without an object.
    auto members = is_for_objects(request->session, object)
                       ? ole::members_for(request->session, object)
                       : automation::dispatcher::create(request->session, nullptr);
    auto site = std::make_unique<ole::host_site>(request->site, request->session, object);
    // Taken before the site moves into the control, since belongs_to() needs the finished control.
    ole::host_site& its_site = *site;
    const auto made = std::make_shared<control>(std::move(site), std::move(members));
    its_site.belongs_to(*made);
    made->set_name(text_of(request->name));
    // The shared pointer here ends with the function. Without this hold the host would get a
    // pointer to a control that is gone.
    made->hold_for_host();
    *created = made.get();
    return OVROI_ControlSetNotify(made.get(), request->notify, request->notify_data);
}

std::uint32_t OVROI_ControlDestroy(control* own) {
    return tell(own, {}, [](control& its) {
        // The object is cleared first, because after let_go() the control may have no owner left.
        its.clear();
        its.let_go();
    });
}

std::uint32_t OVROI_ControlActivate(control* own, const ole_activation* how) {
    constexpr std::uint32_t given_verb = 6;
    return tell(own, codes::activating, [how](control& its) {
        if (!how) return outcome::no_control;
        // Kind 6 runs the verb in the record; other kinds go to activate() as they are.
        return how->kind == given_verb ? its.run(how->verb) : its.activate(static_cast<int>(how->kind));
    });
}

std::uint32_t OVROI_ControlDoVerb(control* own, std::int32_t verb) {
    return tell(own, {}, [verb](control& its) {
        // Reasons for a failure are folded into verb_not_run.
        return its.run(verb) == outcome::ok ? outcome::ok : outcome::verb_not_run;
    });
}

std::uint32_t OVROI_ControlInsert(control* own, const ole_insertion* what) {
    return tell(own, codes::inserting, [what](control& its) {
        const std::u16string_view file = text_of(what->file);
        const ole::object_place at{what->within, text_of(what->member)};
        // Without a file or link, insert_object() takes over. A link to an item inside a file is
        // refused, since link_to() gets a file alone.
        if (file.empty() && !what->is_link) return its.insert_object(at);
        if (!what->is_link) return its.insert_file(file, at);
        return what->item[0] ? outcome::no_link_source : its.link_to(file, at);
    });
}

std::uint32_t OVROI_ControlInsertClass(control* own, const ole_new_object* what) {
    return tell(own, codes::inserting_class, [what](control& its) {
        return its.insert_class(text_of(what->class_name), {what->within, text_of(what->member)});
    });
}

std::uint32_t OVROI_ControlOpen(control* own, const ole_open_request* what) {
    return tell(own, codes::opening, [what](control& its) {
        const std::u16string_view name = text_of(what->name);
        // With an object in within, the name is that of its member; otherwise it is what to open
        // by name, and only then does converts count.
        return what->within ? its.open({what->within, name}) : its.open(name, what->converts);
    });
}

std::uint32_t OVROI_ControlSaveAs(control* own, const ole_save_request* where) {
    return tell(own, codes::saving_elsewhere, [where](control& its) {
        const std::u16string_view name = text_of(where->name);
        return where->within ? its.save_as({where->within, name}) : its.save_as(name);
    });
}

std::uint32_t OVROI_ControlSaveAsDirect(control* own, const ole_save_request* where) {
    return tell(own, codes::saving_elsewhere, [where](control& its) {
        const std::u16string_view name = text_of(where->name);
        return where->within ? its.save_document({where->within, name}) : its.save_document(name);
    });
}

std::uint32_t OVROI_ControlSaveSameStorage(control* own, std::uint32_t) { return OVROI_ControlSave(own); }

// Each use defines one exported function. The second argument is a member of codes, the third a
// method of control without parameters.
#define OV_CONTROL_EXPORT(name, special, operation)                                     \
    std::uint32_t name(control* own) {                                                  \
        return tell(own, codes::special, [](control& its) { return its.operation(); }); \
    }
// Leaving the user interface and leaving work in place both come down to end_work().
OV_CONTROL_EXPORT(OVROI_ControlClear, none, clear)
OV_CONTROL_EXPORT(OVROI_ControlSave, saving, save)
OV_CONTROL_EXPORT(OVROI_ControlClipboardCut, copying, cut)
OV_CONTROL_EXPORT(OVROI_ControlClipboardCopy, copying, copy)
OV_CONTROL_EXPORT(OVROI_ControlClipboardPaste, pasting, paste)
OV_CONTROL_EXPORT(OVROI_ControlClipboardPasteLink, pasting, paste_link)
OV_CONTROL_EXPORT(OVROI_ControlDoDragDrop, dragging, drag)
OV_CONTROL_EXPORT(OVROI_ControlUIActivate, none, enter)
OV_CONTROL_EXPORT(OVROI_ControlUIDeactivate, none, end_work)
OV_CONTROL_EXPORT(OVROI_ControlInPlaceDeactivate, none, end_work)

std::uint32_t OVROI_ControlClipboardPasteSpecial(control* own, const void*) {
    return tell(own, codes::pasting, [](control& its) { return its.paste_special(); });
}

// Lets the user choose an object for the control.
std::uint32_t OVROI_ControlDialog(ole_dialog_request* request) {
    if (!com::thread_use::current())
        if (const std::uint32_t failure = OVROI_Init()) return failure;
    if (!gui::has_screen()) return ole::plain(outcome::dialog_failed);
    const auto chosen = embed::choose_object(request->owner, embed::contents::any, !request->as_content,
                                             embed::offered::components_too, ole::browse_classes);
    if (!chosen) return ole::plain(outcome::cancelled);
    using origin = embed::chosen_object::origin;
    // A chosen type may turn out to be a control. Then is_control is set in place of is_new, and
    // the class id goes along.
    const auto control = chosen->from == origin::type ? embed::control_named(chosen->name) : std::nullopt;
    // The caller owns this record and gives it back through OVROI_ControlFreeDialogResult. Fields
    // not named here start as zero.
    auto* const told = new ole_chosen_object{.size = sizeof(ole_chosen_object),
                                             .owner = request->owner,
                                             .file_room = 256,
                                             .is_new = chosen->from == origin::type && !control,
                                             .is_file = chosen->from != origin::type,
                                             .is_control = control.has_value(),
                                             .is_link = chosen->from == origin::link,
                                             .as_icon = chosen->as_icon};
    if (control) std::memcpy(told->class_id, &*control, sizeof told->class_id);
    // Copies at most 255 units of the name; the zeroed rest ends it. Longer names are cut.
    chosen->name.copy(told->name, told->file_room - 1);
    // Points into the record itself, so a copy of the record still refers to the first one.
    told->file = told->name;
    request->is_control = told->is_control;
    request->as_content = !told->as_icon;
    request->chosen = told;
    return 0;
}

std::uint32_t OVROI_ControlInsertFromDialogResult(control* own, const ole_chosen_object* chosen) {
    return tell(own, {}, [chosen](control& its) {
        using origin = embed::chosen_object::origin;
        // A link must be tested first, because the dialog sets is_file for links too.
        embed::chosen_object what{chosen->is_link   ? origin::link
                                  : chosen->is_file ? origin::file
                                                    : origin::type,
                                  chosen->file ? chosen->file : u"", chosen->as_icon != 0};
        CLSID id;
        std::memcpy(&id, chosen->class_id, sizeof id);
        // A record with only a class id gets its name from the registry. If none is found,
        // insert() receives an empty name.
        if (what.from == origin::type && id != GUID_NULL && what.name.empty())
            what.name = com::name_of(id).value_or(u"");
        return its.insert(what, {});
    });
}

// Returns null so that the caller can overwrite its pointer in the same statement. A null record
// is accepted.
ole_chosen_object* OVROI_ControlFreeDialogResult(ole_chosen_object* chosen) {
    delete chosen;
    return nullptr;
}
