// Controls for native libraries: the requests of scripts, with their arguments in records.
#include <algorithm>

#include "ole/control.h"
#include "ole/controlcodes.h"
#include "olecontrols.h"

namespace {

using ole::control, ole::outcome;
namespace codes = ole::codes;

template <std::size_t count>
std::u16string_view text_of(const char16_t (&name)[count]) {
    return {name, static_cast<std::size_t>(std::find(name, name + count, u'\0') - name)};
}

// Its events may end it.
template <typename Step>
std::uint32_t tell(control* own, ole::outcome_codes special, Step step) {
    if (!own) return ole::told(outcome::no_control, {});
    const std::shared_ptr<control> kept = own->shared_from_this();
    return ole::told(step(*kept), special);
}

}  // namespace

std::uint32_t OVROI_ControlActivate(control* own, const ole_activation* how) {
    constexpr std::uint32_t given_verb = 6;
    return tell(own, codes::activating, [how](control& its) {
        return how->kind == given_verb ? its.run(how->verb) : its.activate(static_cast<int>(how->kind));
    });
}

std::uint32_t OVROI_ControlClear(control* own) {
    return tell(own, {}, [](control& its) {
        its.clear();
        return outcome::ok;
    });
}

std::uint32_t OVROI_ControlInsert(control* own, const ole_insertion* what) {
    return tell(own, codes::inserting, [what](control& its) {
        const std::u16string_view file = text_of(what->file);
        const ole::object_place at{what->within, text_of(what->member)};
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
        return what->within ? its.open({what->within, name}) : its.open(name, what->converts);
    });
}

std::uint32_t OVROI_ControlSaveAs(control* own, const ole_save_request* where) {
    return tell(own, codes::saving_elsewhere, [where](control& its) {
        const std::u16string_view name = text_of(where->name);
        return where->within ? its.save_as({where->within, name}) : its.save_as(name);
    });
}

#define OV_CONTROL_EXPORT(name, special, operation)                                     \
    std::uint32_t name(control* own) {                                                  \
        return tell(own, codes::special, [](control& its) { return its.operation(); }); \
    }
OV_CONTROL_EXPORT(OVROI_ControlSave, using_object, save)
OV_CONTROL_EXPORT(OVROI_ControlClipboardCut, copying, cut)
OV_CONTROL_EXPORT(OVROI_ControlClipboardCopy, copying, copy)
OV_CONTROL_EXPORT(OVROI_ControlClipboardPaste, pasting, paste)
OV_CONTROL_EXPORT(OVROI_ControlClipboardPasteLink, pasting, paste_link)
OV_CONTROL_EXPORT(OVROI_ControlDoDragDrop, dragging, drag)

std::uint32_t OVROI_ControlClipboardPasteSpecial(control* own, const void*) {
    return tell(own, codes::pasting, [](control& its) { return its.paste_special(); });
}

#define OV_CONTROL_QUESTION(name, question)                                         \
    std::uint32_t name(control* own, std::uint32_t* can) {                          \
        *can = own && (question);                                                   \
        return static_cast<std::uint32_t>(own ? outcome::ok : outcome::no_control); \
    }
OV_CONTROL_QUESTION(OVROI_ControlCanPaste, own->can_paste())
OV_CONTROL_QUESTION(OVROI_ControlCanPasteLink, own->can_paste_link())
OV_CONTROL_QUESTION(OVROI_ControlCanPasteSpecial, own->can_paste() || own->can_paste_link())
OV_CONTROL_QUESTION(OVROI_ControlHasBinary, own->has_object())
