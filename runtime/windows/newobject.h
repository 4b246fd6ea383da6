// Script functions that open a window or control store its new object in a variable.
#pragma once

#include "sysfunc/objectfields.h"

// The arguments of functions that open windows, sheets and controls: first the variable for the object, then
// perhaps a value for "message" and the name of the object's class.
struct opening {
    opening(COB_THIS* session, std::uint32_t count, bool has_parameter)
        : rest(session, count), target(rest.reference()) {
        if (has_parameter) parameter = *rest.value();
        rest = {session, count - 1 - has_parameter};  // unlike the parameter, these may not be null
        if (rest.next_type() == type_string) class_name = rest.text();
    }

    // Makes an object of the variable's class, or of the named one, which must inherit from it. Returns null
    // after a runtime error. A control's parent is the object that holds it.
    OB_OBJECT* make_object(COB_THIS* session, OB_OBJECT* parent = nullptr) const {
        ot_refpak* packet = target.packet();
        return class_name.empty()
                   ? ot_create_obinst_at_lval(session, &packet, 0, parent)
                   : ot_create_obinst_with_name(session, &packet, 0, class_name.c_str(), parent);
    }

    // Gives the function's result: 1, or -1 after a failure; null if the value for "message" is.
    std::uint32_t give(COB_THIS* session, bool is_open) const {
        return sysfunc::give_number<type_int>(session, is_open ? 1 : -1, parameter && parameter->is_null());
    }

    sysfunc::arguments rest;  // the arguments that follow
    sysfunc::variable target;
    std::optional<value_record> parameter;  // copied, since reading the next argument may reuse its memory
    std::u16string class_name;
};
