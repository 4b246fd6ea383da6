// Methods and attributes of an `olecontrol`, for the document that it holds. Its field `storage` refers to
// the script's storage in which the document lives.
#include "automation/outsidecall.h"
#include "method.h"
#include "ole/control.h"
#include "ole/controlcodes.h"
#include "ole/dataformat.h"
#include "shr/textfile.h"
#include "systemtypes/ole.h"
#include "win/utf8.h"

namespace {

using namespace sysfunc;
using ole::outcome;
namespace codes = ole::codes;

// Given by give_outcome() and give_placed() directly, without ole::told(), when the current object
// holds no control. give_placed() also gives it when a storage argument was passed but leads to no
// storage.
constexpr std::int16_t no_control = -99;

// Returns a shared pointer of its own, not a reference into the record, so the control lives until
// the caller is done with it even if the record goes away during the operation. The result is null
// when there is no current object, no record or nothing attached. Unlike call(), it doesn't ask
// whether the record has a window.
std::shared_ptr<ole::control> held_by(COB_THIS* session) {
    OB_OBJECT* const object = session->current_object;
    const FN_CTLDATA* const record = object ? app::record_of(session, object) : nullptr;
    const auto* const held = record ? record->attached.find<std::shared_ptr<ole::control>>() : nullptr;
    return held ? *held : nullptr;
}

// Views the bytes as characters without copying them, so the result is valid only as long as the
// bytes are.
template <class Bytes>
std::string_view text_of(const Bytes& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}
// The optional arguments for a storage and the name of a member in it.
struct chosen_place {
    // Takes up to two arguments from where `given` stands, first the storage and then the member,
    // so the operation's own arguments must have been read before this is constructed.
    chosen_place(COB_THIS* session, arguments& given)
        : is_given(given.has_more()), object(is_given ? given.object() : nullptr) {
        at.within = ole::storage_in(session, object);
        if (is_given) at.member = given.text();
    }
    // Leaving the storage out isn't an error; only an argument that was passed and leads to no
    // storage counts as missing.
    bool is_missing() const { return is_given && !at.within; }

    // Must stay declared before `object`: members are initialized in the order of declaration, and
    // the initializer of `object` reads this one.
    bool is_given;
    OB_OBJECT* object;
    ole::object_place at;
};

// Calls `read` with the arguments. It returns a function, which is called with the control.
template <typename Read>
std::uint32_t give_outcome(COB_THIS* session, std::uint32_t count, ole::outcome_codes special, Read read) {
    arguments given(session, count);
    // Only reads the arguments; the work waits in `step` until the checks below have passed. A
    // step may hold views of argument texts, so it must not outlive `given`.
    const auto step = read(given);
    // Null arguments are checked before the control, so a null argument gives null even when there
    // is no control. call_coded() checks in the opposite order.
    if (given.has_null()) return give_null(session, type_int);
    const std::shared_ptr<ole::control> control = held_by(session);
    if (!control) return give_int(session, no_control);
    return give_int(session, static_cast<std::int16_t>(ole::told(step(*control), special)));
}

// Like give_outcome(), for functions that may also store the document in a storage.
template <typename Read>
std::uint32_t give_placed(COB_THIS* session, std::uint32_t count, ole::outcome_codes special, Read read) {
    arguments given(session, count);
    // The operation's own arguments come before the place. For fnInsertFile with three arguments,
    // `read` takes the path, then chosen_place takes the storage and the member.
    const auto step = read(given);
    const chosen_place place(session, given);
    if (given.has_null()) return give_null(session, type_int);
    OB_OBJECT* const object = session->current_object;
    const std::shared_ptr<ole::control> control = held_by(session);
    if (!control || place.is_missing()) return give_int(session, no_control);
    // The field `storage` changes only after a success with a storage argument. After a failure,
    // or when no storage was passed, it keeps the value it had.
    const outcome result = step(*control, place.at);
    if (result == outcome::ok && place.is_given)
        ob_set_obinst_field(session, object, system_type::olecontrol::field::storage, place.object);
    return give_int(session, static_cast<std::int16_t>(ole::told(result, special)));
}

}  // namespace

OV_EXPORT std::uint32_t fnActivate(COB_THIS* session, std::uint32_t count) {
    return give_outcome(session, count, codes::activating, [](arguments& given) {
        // The number is read now, while the arguments are being taken, and kept by value for the
        // later call with the control.
        return [kind = given.enumerated()](ole::control& its) { return its.activate(kind); };
    });
}

OV_EXPORT std::uint32_t fnDoVerb(COB_THIS* session, std::uint32_t count) {
    return give_outcome(session, count, codes::activating, [](arguments& given) {
        return [verb = given.int_number()](ole::control& its) { return its.run(verb); };
    });
}

OV_EXPORT std::uint32_t fnOLEClear(COB_THIS* session, std::uint32_t count) {
    // Clearing reports ok whenever there is a control, so no special codes are needed and the
    // table stays empty.
    return give_outcome(session, count, {}, [](arguments&) {
        return [](ole::control& its) {
            its.clear();
            return outcome::ok;
        };
    });
}

OV_EXPORT std::uint32_t fnSelectObject(COB_THIS* session, std::uint32_t count) {
    return give_outcome(session, count, codes::using_object, [](arguments& given) {
        // Any number other than 0 selects the object; 0 removes the selection.
        return [is_selected = given.int_number() != 0](ole::control& its) { return its.select(is_selected); };
    });
}

// Defines a function for an operation without arguments. `special` names a table in ole::codes and
// `operation` a member function of ole::control, whose outcome is translated by that table.
#define OV_OLE_FUNCTION(name, special, operation)                                                          \
    OV_EXPORT std::uint32_t name(COB_THIS* session, std::uint32_t count) {                                 \
        return give_outcome(session, count, codes::special,                                                \
                            [](arguments&) { return [](ole::control& its) { return its.operation(); }; }); \
    }
OV_OLE_FUNCTION(fnOLECopy, copying, copy)
OV_OLE_FUNCTION(fnOLECut, copying, cut)
OV_OLE_FUNCTION(fnOLEPaste, pasting, paste)
OV_OLE_FUNCTION(fnPasteLink, pasting, paste_link)
OV_OLE_FUNCTION(fnPasteSpecial, pasting, paste_special)
OV_OLE_FUNCTION(fnOLESave, using_object, save)

OV_EXPORT std::uint32_t fnInsertClass(COB_THIS* session, std::uint32_t count) {
    return give_placed(session, count, codes::inserting_class, [](arguments& given) {
        // `name` is a borrowed view, captured without copying its text. That is enough because
        // give_placed() runs the step while its `given` still exists.
        return [name = given.text()](ole::control& its, const ole::object_place& at) {
            return its.insert_class(name, at);
        };
    });
}

OV_EXPORT std::uint32_t fnInsertObject(COB_THIS* session, std::uint32_t count) {
    // Nothing is read here, so the storage, if there is one, is the first argument.
    return give_placed(session, count, codes::inserting, [](arguments&) {
        return [](ole::control& its, const ole::object_place& at) { return its.insert_object(at); };
    });
}

OV_EXPORT std::uint32_t fnInsertFile(COB_THIS* session, std::uint32_t count) {
    return give_placed(session, count, codes::inserting, [](arguments& given) {
        return [path = given.text()](ole::control& its, const ole::object_place& at) {
            return its.insert_file(path, at);
        };
    });
}

OV_EXPORT std::uint32_t fnLinkTo(COB_THIS* session, std::uint32_t count) {
    return give_placed(session, count, codes::inserting, [](arguments& given) {
        const std::u16string_view path = given.text();
        // The item stands between the path and the storage, so a script that passes a storage must
        // pass an item too, and can use an empty text for it. A null item makes the whole result
        // null.
        const std::u16string_view item = given.has_more() ? given.text() : u"";
        return [=](ole::control& its, const ole::object_place& at) {
            // An empty item counts as one left out, and the link goes to the whole file. With any
            // other item the control isn't touched and the result is the code for no_link_source.
            return item.empty() ? its.link_to(path, at) : outcome::no_link_source;
        };
    });
}

// Reads either a file name, or a storage and the name of a member in it.
template <typename File, typename Place>
std::uint32_t give_stored(COB_THIS* session, std::uint32_t count, ole::outcome_codes special, File of_file,
                          Place of_place) {
    // The number of arguments alone decides: one is a file name, anything else goes the way of a
    // storage. With no arguments at all, is_given is false, so is_missing() is false too and
    // `of_place` is still called.
    if (count != 1) return give_placed(session, count, special, [&](arguments&) { return of_place; });
    // A file name never changes the field `storage`, because give_outcome() doesn't write it; a
    // successful call with a storage and a member does, through give_placed().
    return give_outcome(session, count, special, [&](arguments& given) {
        return [=, path = given.text()](ole::control& its) { return of_file(its, path); };
    });
}

OV_EXPORT std::uint32_t fnOpenOle(COB_THIS* session, std::uint32_t count) {
    return give_stored(
        session, count, codes::opening,
        [](ole::control& its, std::u16string_view path) { return its.open(path); },
        [](ole::control& its, const ole::object_place& at) { return its.open(at); });
}

OV_EXPORT std::uint32_t fnOLESaveAs(COB_THIS* session, std::uint32_t count) {
    // When the call is refused, the function returns before it reads an argument or touches the
    // control.
    if (is_refused(session, u"SaveAs")) return 0;
    return give_stored(
        session, count, codes::saving_elsewhere,
        [](ole::control& its, std::u16string_view path) { return its.save_as(path); },
        [](ole::control& its, const ole::object_place& at) { return its.save_as(at); });
}

OV_EXPORT std::uint32_t fnOLESaveAsDirect(COB_THIS* session, std::uint32_t count) {
    // Uses the same name as fnOLESaveAs, so both functions are refused under one name.
    if (is_refused(session, u"SaveAs")) return 0;
    return give_stored(
        session, count, codes::saving_elsewhere,
        [](ole::control& its, std::u16string_view path) { return its.save_document(path); },
        [](ole::control& its, const ole::object_place& at) { return its.save_document(at); });
}

// These functions read and write attributes.
template <typename Text>
std::uint32_t give_name(COB_THIS* session, Text text) {
    // The functions passed as `text` use object() without a check, so has_object() must be asked
    // first. With no control or an empty one the script gets an empty text, not null.
    const std::shared_ptr<ole::control> control = held_by(session);
    return give_text(session, control && control->has_object() ? text(*control) : u"");
}

OV_EXPORT std::uint32_t OVROI_ControlsysGetClassLongName(COB_THIS* session, std::uint32_t) {
    return give_name(session, [](ole::control& its) { return its.object()->type_name(); });
}
OV_EXPORT std::uint32_t OVROI_ControlsysGetClassShortName(COB_THIS* session, std::uint32_t) {
    return give_name(session, [](ole::control& its) { return its.object()->short_type_name(); });
}
OV_EXPORT std::uint32_t OVROI_ControlsysGetLinkItem(COB_THIS* session, std::uint32_t) {
    return give_name(session, [](ole::control& its) { return its.object()->source(); });
}
OV_EXPORT std::uint32_t OVROI_ControlsysGetDocFileName(COB_THIS* session, std::uint32_t) {
    return give_name(session, [](ole::control& its) { return its.document_name(); });
}

OV_EXPORT std::uint32_t OVROI_ControlsysGetObjectData(COB_THIS* session, std::uint32_t) {
    const std::shared_ptr<ole::control> control = held_by(session);
    // Without a control, or when the control has nothing stored, the script gets a null blob.
    // `bytes` owns the data that the span refers to, so it must last until give_blob() returns.
    const auto bytes = control ? control->stored() : std::nullopt;
    return bytes ? give_blob(session, std::as_bytes(std::span(*bytes))) : give_null(session, type_blob);
}

// Null empties the control, as empty data do.
OV_EXPORT std::uint32_t OVROI_ControlsysSetObjectData(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::string_view bytes = text_of(given.blob());
    const std::shared_ptr<ole::control> control = held_by(session);
    // Without a control the assignment is passed over silently and counts as done. Only a control
    // that can't load the data raises the runtime error.
    if (!control || control->load(bytes) == outcome::ok) return 1;
    return rt_error(session, error::no_object_data);
}

// Null and an empty name stand for text.
ole::data_format format_of(COB_THIS* session, const value_record* given) {
    if (!given || given->is_null()) return {};
    // Any type other than string is read as the number of a format; a string is taken as its name
    // and converted to UTF-8.
    if (given->type != type_string) return ole::data_format(ot_get_int_value(session, given));
    const auto* const name = static_cast<const char16_t*>(ot_get_valptr(session, given));
    return name && *name ? ole::data_format(win::to_utf8(name)) : ole::data_format();
}

template <typename Step>
std::uint32_t give_data(COB_THIS* session, std::uint32_t count, Step step) {
    // The format is read through an `arguments` of its own, for one argument, and the second one
    // covers the rest: with a count of 2, one each. This keeps a null format, which is allowed,
    // out of the has_null() that the steps ask for their data.
    const ole::data_format format = format_of(session, arguments(session, 1).value());
    arguments given(session, count - 1);
    const std::shared_ptr<ole::control> control = held_by(session);
    // The order matters: without a control or a known format the step doesn't run, so the script's
    // variable keeps its value. Every failure gives -1, a null argument included, where
    // give_outcome() would give null.
    return give_int(session, control && format.is_known() && step(given, format, *control) ? 0 : -1);
}

OV_EXPORT std::uint32_t OVROI_ControlsysGetDataBinary(COB_THIS* session, std::uint32_t count) {
    return give_data(session, count, [](arguments& given, const ole::data_format& format, ole::control& its) {
        const variable to = given.reference();
        const auto data = its.data(format.type);
        // The variable is written only when the control delivers data in this format; otherwise it
        // stays as it was.
        if (!data) return false;
        const std::string bytes = format.from_object(*data);
        to.set_blob(std::as_bytes(std::span(bytes)));
        return true;
    });
}
OV_EXPORT std::uint32_t OVROI_ControlsysGetDataString(COB_THIS* session, std::uint32_t count) {
    return give_data(session, count, [](arguments& given, const ole::data_format& format, ole::control& its) {
        const variable to = given.reference();
        const auto data = its.data(format.type);
        // The text is decoded in the same way for every format, while the binary variant converts
        // by the format with from_object().
        if (data) to.set_text(ole::data_format::text_in(*data));
        return data.has_value();
    });
}
OV_EXPORT std::uint32_t OVROI_ControlsysSetDataBinary(COB_THIS* session, std::uint32_t count) {
    return give_data(session, count, [](arguments& given, const ole::data_format& format, ole::control& its) {
        const std::string_view bytes = text_of(given.blob());
        // has_null() is asked after blob() has read the argument and before anything is sent, so
        // null data never reach the control; the script gets -1.
        return !given.has_null() && its.set_data(format.type, format.to_object(bytes)) == outcome::ok;
    });
}
OV_EXPORT std::uint32_t OVROI_ControlsysSetDataString(COB_THIS* session, std::uint32_t count) {
    return give_data(session, count, [](arguments& given, const ole::data_format& format, ole::control& its) {
        const std::u16string_view text = given.text();
        // The text is passed on as UTF-8, without the to_object() conversion that binary data go
        // through.
        return !given.has_null() && its.set_data(format.type, win::to_utf8(text)) == outcome::ok;
    });
}

// The caller must release the pointer by ReleaseNativePointer().
OV_EXPORT std::uint32_t OVROI_ControlsysGetNativePointer(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const variable pointer = given.reference();
    const std::shared_ptr<ole::control> control = held_by(session);
    com::reference<IUnknown> object = control ? control->identity() : nullptr;
    // On failure the variable isn't written, so the script must look at the result before it uses
    // the pointer.
    if (!object) return give_int(session, -1);
    // release() hands the counted reference over to the script's variable. If `object` kept it,
    // its destructor would give the reference up and the variable would hold a pointer that
    // nothing keeps alive.
    pointer.set({reinterpret_cast<std::uint64_t>(object.release()), value_word::inline64, type_longptr});
    return give_int(session, 0);
}

OV_EXPORT std::uint32_t OVROI_ControlsysReleaseNativePointer(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const variable pointer = given.reference();
    const value_record held = pointer.look();
    auto* const object = held.is_null() ? nullptr : held.pointer<IUnknown>();
    // A null or zero pointer counts as released. A second call with the same variable therefore
    // finds the 0 written below and returns 0 again.
    if (!object) return give_int(session, 0);
    // The variable is zeroed before Release() runs, so it no longer holds the pointer while
    // outside code is at work. It stays 0 even if the call fails and the result is -1.
    pointer.set({0, value_word::inline64, type_longptr});
    return give_int(session, automation::call_outside(session, [&] { object->Release(); }) ? 0 : -1);
}

// Returns 0 when the object is no link.
OV_EXPORT std::uint32_t OVROI_ControlsysUpdateLinksDialog(COB_THIS* session, std::uint32_t) {
    const std::shared_ptr<ole::control> control = held_by(session);
    // A missing control is an outcome here and gets its number from ole::told(), not from the
    // constant no_control.
    const outcome result = control ? control->check_link() : outcome::no_control;
    return give_int(session, static_cast<std::int16_t>(ole::told(result, codes::using_object)));
}
