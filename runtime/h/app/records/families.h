// The fields of visible objects, and what is special about a class of them.
//
// The class text names the function that gives its family, so a new control needs its own folder and its
// class alone:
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

// The fields of a visible object by the names of its attributes. What its class does not have, and what is
// null, reads as 0 or empty, and is not written. Writing changes the object alone, not what people see.
//
// Those of a record may outlive it, and its object: asking a control for what is to be written here may run
// scripts that destroy both. Nothing is read or written then.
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
    // The field as a number, also one that is a boolean or an item of an enumeration.
    std::int32_t number(attribute name) const { return number_at(its_class_->field_of(name)); }
    bool is_true(attribute name) const { return number(name) != 0; }
    double real(attribute name) const;
    std::u16string text(attribute name) const;
    OB_OBJECT* object(attribute name) const;
    // Texts of an array; a single empty text stands for none.
    std::vector<std::u16string> texts(attribute name) const;
    std::vector<std::int32_t> numbers(attribute name) const;
    std::optional<shr_datetime> date(attribute name) const;  // with its time
    void set(attribute name, std::int32_t number) const;
    void set(attribute name, std::u16string_view text) const;
    void set(attribute name, const shr_datetime& date) const;
    // A part of a text of that length. False when it is another one, or has to be copied.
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

// The window that is to be made for a control.
struct new_control {
    FN_CTLDATA& holder;
    const char16_t* window_class;
    std::u16string text;
    control_styles styles;
    draw::rectangle place;
    void* parameter = nullptr;  // for its creation

    HWND make() const;
};

class page_holder;

// What a class does beyond the steps of all controls. Any of these may be called for a control whose window
// is not made by the layer yet. A function that sends messages keeps the record (controldata.h).
class control_family {
  public:
    // Styles that depend on several fields.
    virtual void choose_styles(const visible_fields&, control_styles&) const {}
    // Makes its window. One of a class that the layer does not know shows its place and its name.
    virtual HWND make(const FN_CTLDATA&, const new_control&) const;
    // Its window has been made, with place, text, look and styles: items, pictures, pages, limits.
    virtual void made(FN_CTLDATA&) const {}
    // Whether what it holds is made with it. A page may wait until it is shown.
    virtual bool fills_at_once(FN_CTLDATA&) const { return true; }
    // What it holds has been made.
    virtual void filled(FN_CTLDATA&) const {}
    // The window that holds it has a new size, which its scripts have not heard of yet.
    virtual void holder_sized(FN_CTLDATA&) const {}
    // A field was assigned that has no common step, or whose step was not all; or an item of an array.
    virtual void assigned(FN_CTLDATA&, attribute) const {}
    // Whether a script may assign the field. Refused ones keep their value.
    virtual bool can_assign(const FN_CTLDATA&, attribute) const { return true; }
    // How it treats the user objects that it holds; pageholder.h.
    virtual const page_holder& pages() const;

    // A message to the control, before all other steps. An answer ends its way.
    virtual std::optional<LRESULT> take(FN_CTLDATA&, std::uint32_t, WPARAM, LPARAM) const { return {}; }
    // A key typed in its window, before the control with the focus gets it. True for a shortcut of this one.
    virtual bool takes_shortcut(FN_CTLDATA&, const MSG&) const { return false; }
    // Whether the control needs a key that would else move the focus or press a button, such as Enter.
    virtual bool wants_key(FN_CTLDATA&, std::uint32_t) const { return false; }
    // Whether the Tab key stops here, when place and state of the control allow it.
    virtual bool is_tab_stop(FN_CTLDATA&) const { return true; }
    // Letters are typed into it, or look for a row. In other controls they choose the one that has the letter
    // underlined.
    virtual bool takes_text(const FN_CTLDATA&) const { return false; }

    // The control tells its parent a code (code_row). First its new state goes into the object's fields; the
    // answer is the event to fire, no_event for none. Then what belongs behind the event.
    virtual std::uint16_t tells(FN_CTLDATA&, std::int32_t, std::uint16_t event, LPARAM) const {
        return event;
    }
    virtual void has_told(FN_CTLDATA&, std::int32_t, std::uint16_t, LPARAM, event_result&) const {}
    // An event that goes to a window and all that it holds, such as `constructor`: whether it is for this
    // one.
    virtual bool takes_event(FN_CTLDATA&, std::uint16_t) const { return true; }
    // Arguments of events (argument_source). Items count from 1; -1 for none.
    virtual std::int32_t chosen_item(FN_CTLDATA&) const { return -1; }
    virtual std::int32_t pointed_item(FN_CTLDATA&) const { return -1; }
    // Fills the values of the arguments that the notification tells; they have their declared types.
    virtual void tell_arguments(FN_CTLDATA&, std::uint16_t, LPARAM, std::span<value_record>) const {}
    // After the event: the same arguments with what it has put into those that are passed by reference.
    virtual void take_arguments(FN_CTLDATA&, std::uint16_t, LPARAM, std::span<const value_record>) const {}

  protected:
    ~control_family() = default;
};
// By the id of the system class; one without own steps for classes that have none.
const control_family& family_of(std::uint16_t class_id);

namespace app {
// A field of the application's object as text; empty when no application runs.
std::u16string text_of_application(COB_THIS* session, std::uint8_t field);
}  // namespace app
