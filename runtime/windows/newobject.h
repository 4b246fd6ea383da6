// Script functions that open a window or control store its new object in a variable.
#pragma once

#include "sysfunc/objectfields.h"

// Makes an object of the variable's class, or of a named class that inherits from it. Returns null after a
// runtime error. A control's parent is the object that holds it.
inline OB_OBJECT* make_object(COB_THIS* session, const sysfunc::variable& target,
                              const std::u16string& class_name, OB_OBJECT* parent = nullptr) {
    ot_refpak* packet = target.packet();
    return class_name.empty() ? ot_create_obinst_at_lval(session, &packet, 0, parent)
                              : ot_create_obinst_with_name(session, &packet, 0, class_name.c_str(), parent);
}

// The common arguments of functions that open windows and sheets: the variable for the window, the name of
// its class if that isn't the variable's, and the opener, which for a sheet is the frame.
struct opening {
    sysfunc::variable target;
    std::u16string class_name;
    bool has_opener = false;
    OB_OBJECT* opener = nullptr;
};
