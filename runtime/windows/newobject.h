// Scripts open windows and controls by a variable, which gets the new object.
#pragma once

#include "sysfunc/objectfields.h"

// One of the variable's class, or of one that is named and descends from that. Null after the runtime error.
// Controls have what they stand in as their parent.
inline OB_OBJECT* make_object(COB_THIS* session, const sysfunc::variable& target,
                              const std::u16string& class_name, OB_OBJECT* parent = nullptr) {
    ot_refpak* packet = target.packet();
    return class_name.empty() ? ot_create_obinst_at_lval(session, &packet, 0, parent)
                              : ot_create_obinst_with_name(session, &packet, 0, class_name.c_str(), parent);
}

// What the functions that open windows and sheets have in common: the variable for the window, its class when
// that is not the variable's own, and the window that it is opened for, which is the frame of a sheet.
struct opening {
    sysfunc::variable target;
    std::u16string class_name;
    bool has_opener = false;
    OB_OBJECT* opener = nullptr;
};
