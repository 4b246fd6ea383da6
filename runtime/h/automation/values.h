// Values of scripts as components take them, and back.
//
//     automation::conversion convert(session, objects);
//     com::variant sent;
//     if (auto done = convert.to_variant(value, sent); is_failure(done)) return done;
//
// Nothing is cut or lost on the way: what has no place in the other world is refused, and then nothing has
// changed. Only a text ends at its first zero, as all Quillon texts do. An array with a null among
// its items is one of any type.
//
// Objects get across by the caller's `object_gate`: dispatchers and published classes are unknown here.
#pragma once

#include "automation/outcomes.h"
#include "com/com.h"
#include "values/assign.h"

namespace automation {

class object_gate {
  public:
    // The object that components call in place of this one. Null when it can't be handed out.
    virtual com::reference<IDispatch> to_component(COB_THIS* session, OB_OBJECT* object) = 0;
    // The session's object that was handed out before, or one that stands for the component. It may have no
    // holder yet. `present` is the object in the variable that gets the result, or null: it may be connected
    // anew. Null after a runtime error.
    virtual OB_OBJECT* to_script(COB_THIS* session, IUnknown& object, OB_OBJECT* present) = 0;

  protected:
    ~object_gate() = default;
};

// A value that owns its data, as a variable of type any does. It can't be moved.
class own_value {
  public:
    explicit own_value(COB_THIS* session) : session_(session) {}
    ~own_value() { clear(); }
    own_value(const own_value&) = delete;
    own_value& operator=(const own_value&) = delete;

    value_record& record() { return record_; }
    const value_record& record() const { return record_; }
    // Frees the data, and leaves a null of type any.
    void clear();
    // Leaves a null without freeing the data, which belong elsewhere now.
    void forget() { record_ = nothing; }
    // Becomes the result of the running system function.
    void give_as_result();

  private:
    static constexpr value_record nothing{0, value_word::inline32 | value_flag::null | value_flag::takes_any,
                                          type_any};

    COB_THIS* session_;
    value_record record_ = nothing;
};

// What becomes of a value that the declared type does not take.
enum class misfit {
    refused,
    refused_but_null,  // but a null is passed on, since any variable can hold it
    passed_on          // any value goes as it is: the receiver tells what fits, as D-Bus does
};

// What becomes of items for which a bounded array has no room.
enum class surplus { refused, left_out };

// What a value may lose to fit a variable. Components round fractions and take dates for numbers; between
// scripts a value arrives whole, or is refused (com::change_exactly).
enum class losses { as_components, none };

// Most components expect a double where they take anything. .NET has decimals. Texts take all digits.
enum class decimals { as_doubles, kept, as_texts };

// Components get a single letter as the number of its code. D-Bus, .NET and callers of our own classes get it
// as a text; values tell their Quillon type there (com/declaredtype.h).
enum class letters { as_numbers, as_texts };

// Whether an array with one dimension keeps its bounds or becomes unbounded. Scripts may declare either.
enum class rows { bounded, open };

class conversion {
  public:
    conversion(COB_THIS* session, object_gate& objects, decimals undeclared = decimals::as_doubles,
               letters undeclared_letters = letters::as_numbers)
        : session_(session), objects_(objects), decimals_(undeclared), letters_(undeclared_letters) {}

    COB_THIS* session() const { return session_; }
    decimals how_decimals_go() const { return decimals_; }
    letters how_letters_go() const { return letters_; }

    // Converts a value, or the value behind a reference.
    outcome to_variant(const value_record& value, com::variant& result) const;
    // Converts to the type that a member declares. A text or an exact number gets all digits of a decimal.
    outcome to_variant(const value_record& value, VARTYPE declared, misfit otherwise,
                       com::variant& result) const;

    // An array of bytes with one dimension becomes a blob. Others keep their bounds, but see `rows`.
    outcome to_value(const VARIANT& given, own_value& result, rows with = rows::bounded) const;
    // Converts to the variable's type. A bounded array keeps those of its items for which `given` has none.
    outcome to_variable(const VARIANT& given, ot_refpak* variable, surplus items = surplus::refused,
                        losses may_lose = losses::as_components) const;
    // Makes the value the result of the running system function.
    outcome to_result(const VARIANT& given) const;

  private:
    COB_THIS* session_;
    object_gate& objects_;
    decimals decimals_;
    letters letters_;
};

// An argument for a component, which may change it. It must not be moved until the call is over.
class sent_argument {
  public:
    // Without a declaration a script's variable is passed by reference, everything else as a value. An
    // argument that only comes out is not converted before the call.
    outcome take(const conversion& convert, const value_record& given, const com::parameter* declared,
                 misfit otherwise);
    // Lets the component give back a null, whatever type is declared.
    void make_room_for_null() {
        if (way_ == way::reference) way_ = way::any_reference;
    }
    // What to pass to the call, which doesn't own it.
    VARIANT passed();
    // After a call that succeeded: assigns the argument's present value to the script's variable.
    outcome write_back(const conversion& convert);

  private:
    com::variant value_;
    ot_refpak* variable_ = nullptr;  // null for what is no reference
    enum class way { value, reference, any_reference } way_ = way::value;
};

// An argument from a component to a script's routine, which may change it.
class received_argument {
  public:
    explicit received_argument(COB_THIS* session) : session_(session), value_(session) {}
    ~received_argument();
    received_argument(const received_argument&) = delete;
    received_argument& operator=(const received_argument&) = delete;

    outcome take(const conversion& convert, const VARIANT& given, rows with = rows::bounded);
    // For one call of rtRoutineExec.
    value_record pass();
    // For a receiver that only reads it, and frees nothing.
    value_record look() const { return packet_.bits ? packet_ : value_.record(); }
    // The component's variable gets what the routine has left.
    outcome write_back(const conversion& convert);

  private:
    COB_THIS* session_;
    own_value value_;
    value_record packet_{};
    VARIANT given_{};
};

}  // namespace automation
