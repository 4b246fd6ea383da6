// Fields of visible objects, and control_family, which does what is special about a class of controls.
//
// The class text (runtime/classes/*.txt) names the function that returns its family, so a new control needs
// only a source of its own and its class text:
//
//     class tab 16579 < dragobject
//       family tabs
//
//     const control_family& tabs() { ... }
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/records/events.h"
#include "draw/geometry.h"
#include "shr/datetime.h"
#include "win/message.h"

// Reads and writes the fields of a visible object by the names of its attributes. A null field reads as 0 or
// empty, and so does one that the class doesn't have. Writing changes the object alone, not the control.
//
// Fields made from a record may outlive the record and its object, since scripts may destroy both. Then
// nothing is read or written.
class visible_fields {
  public:
    visible_fields(COB_THIS* session, OB_OBJECT* object, const visible_class& its_class)
        : session_(session), given_(object), its_class_(&its_class) {}
    explicit visible_fields(const FN_CTLDATA& record)
        : session_(record.session),
          record_(const_cast<FN_CTLDATA*>(&record)),
          its_class_(&record.its_class) {}

    const visible_class& its_class() const { return *its_class_; }
    bool has(attribute name) const { return owner() && its_class_->has(name); }
    // The field as a number, also when it is a boolean or an item of an enumeration.
    std::int32_t number(attribute name) const { return number_at(its_class_->field_of(name)); }
    bool is_true(attribute name) const { return number(name) != 0; }
    double real(attribute name) const;
    std::u16string text(attribute name) const;
    OB_OBJECT* object(attribute name) const;
    // The texts of an array; an array with a single empty text reads as an empty one.
    std::vector<std::u16string> texts(attribute name) const;
    std::vector<std::int32_t> numbers(attribute name) const;
    std::optional<shr_datetime> date(attribute name) const;  // with its time of day
    void set(attribute name, std::int32_t number) const;
    void set(attribute name, std::u16string_view text) const;
    void set(attribute name, const shr_datetime& date) const;
    // Replaces a part of a text that has `length` letters. Returns false, and changes nothing, when the text
    // has another length or must be copied first.
    bool replace(attribute name, std::size_t length, std::size_t place, std::size_t removed,
                 std::u16string_view text) const;

    std::int32_t number_at(std::uint8_t field) const;

  private:
    OB_OBJECT* owner() const { return record_.get() ? record_->object : given_; }

    COB_THIS* session_;
    kept_control record_;
    OB_OBJECT* given_ = nullptr;
    const visible_class* its_class_;
};

struct control_styles {
    std::uint32_t style = 0, extended_style = 0, flags = 0;
};

// The window to be made for a control.
struct new_control {
    FN_CTLDATA& holder;
    const char16_t* window_class;
    std::u16string text;
    control_styles styles;
    draw::rectangle place;
    void* parameter = nullptr;  // passed to the window with WM_CREATE

    HWND make() const;
};

class page_holder;

// What a class of controls does beyond the steps of all controls. Any of these functions may be called before
// the control has a window. One that sends messages keeps the record (controldata.h).
class control_family {
  public:
    // Sets styles that depend on several fields.
    virtual void choose_styles(const visible_fields&, control_styles&) const {}
    // Makes the control's window: a box with the control's name when its window class doesn't exist.
    virtual HWND make(const FN_CTLDATA&, const new_control&) const;
    // The window has been made, with place, text, look and styles. Adds items, pictures, pages and limits.
    virtual void made(FN_CTLDATA&) const {}
    // Whether the control's parts are made together with it. A page may wait until it is shown.
    virtual bool fills_at_once(FN_CTLDATA&) const { return true; }
    // Called when the control's parts have been made.
    virtual void filled(FN_CTLDATA&) const {}
    // Called when the parent window has a new size, before its scripts hear of it.
    virtual void holder_sized(FN_CTLDATA&) const {}
    // A script has assigned a field, or an item of an array, that the common steps don't handle completely.
    virtual void assigned(FN_CTLDATA&, attribute) const {}
    // Whether a script may assign the field. Otherwise it keeps its value.
    virtual bool can_assign(const FN_CTLDATA&, attribute) const { return true; }
    // How the control treats the user objects that it holds; pageholder.h.
    virtual const page_holder& pages() const;

    // Gets each message to the control before all other steps. A returned value ends its handling.
    virtual std::optional<LRESULT> take(FN_CTLDATA&, std::uint32_t, WPARAM, LPARAM) const { return {}; }
    // Gets a key that is typed in the control's window, before the control with the focus does. Returns true
    // when the key is a shortcut of this control.
    virtual bool takes_shortcut(FN_CTLDATA&, const MSG&) const { return false; }
    // Whether the control needs a key, such as Enter, that would otherwise move the focus or press a button.
    virtual bool wants_key(FN_CTLDATA&, std::uint32_t) const { return false; }
    // Whether the Tab key stops at the control, provided that it is visible and enabled.
    virtual bool is_tab_stop(FN_CTLDATA&) const { return true; }
    // Whether the control uses typed letters, as text or to look for a row. In other controls a letter
    // chooses the control in whose text it is underlined.
    virtual bool takes_text(const FN_CTLDATA&) const { return false; }

    // Fires the event `modified`, if the user has changed the text since the last time.
    virtual void tell_typed(FN_CTLDATA&) const {}

    // `tells` handles a notification code that the control sends its parent (code_row): it stores the new
    // state in the object's fields and returns the event to fire, or no_event. `has_told` runs after that.
    virtual std::uint16_t tells(FN_CTLDATA&, std::int32_t, std::uint16_t event, LPARAM) const {
        return event;
    }
    virtual void has_told(FN_CTLDATA&, std::int32_t, std::uint16_t, LPARAM, event_result&) const {}
    // Whether an event for a window and all its parts, such as `constructor`, is fired for this control.
    virtual bool takes_event(FN_CTLDATA&, std::uint16_t) const { return true; }
    // Values for arguments of events (argument_source): the number of an item from 1, or -1 for none.
    virtual std::int32_t chosen_item(FN_CTLDATA&) const { return -1; }
    virtual std::int32_t pointed_item(FN_CTLDATA&) const { return -1; }
    // Fills in the arguments that come from the notification. The values have their declared types.
    virtual void tell_arguments(FN_CTLDATA&, std::uint16_t, LPARAM, std::span<value_record>) const {}
    // Called after the event, with the values that it has given to its arguments by reference.
    virtual void take_arguments(FN_CTLDATA&, std::uint16_t, LPARAM, std::span<const value_record>) const {}

  protected:
    ~control_family() = default;
};
// Returns the family of a system class; a default one for classes without a family.
const control_family& family_of(std::uint16_t class_id);

// Returns a field of the application object as text, which the object keeps; null when no application runs.
OV_EXPORT const char16_t* FN_FieldGetAppString(COB_THIS* session, std::uint32_t field);

namespace app {
std::u16string text_of_application(COB_THIS* session, std::uint8_t field);
}  // namespace app
