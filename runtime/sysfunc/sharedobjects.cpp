// The functions with which scripts register and find shared objects. While a program is built they do
// nothing.
#include "objmgr/sharedobjects.h"

#include "sysfunc/arguments.h"
#include "systemtypes/enumerations.h"

namespace {

using outcome = system_type::tracestatus::item;

// Marks the number as a value of the enumeration tracestatus, so that the script receives an
// enumerated value and not a plain integer.
std::uint32_t give_outcome(COB_THIS* session, std::uint16_t value) {
    return sysfunc::give(
        session, {value, value_word::inline16 | value_flag::enumerated, system_type::tracestatus::id});
}

}  // namespace

OV_EXPORT std::uint32_t ob_SharedObjectRegister(COB_THIS* session, std::uint32_t count) {
    if (session->run_mode == mode_build) return 1;
    sysfunc::arguments given(session, count);
    // The arguments are taken in the order in which they are read, so the class name comes first
    // and the name second. The copies give c_str() a text that ends with 0.
    const std::u16string class_name(given.text()), name(given.text());
    if (class_name.empty() || name.empty()) return give_outcome(session, outcome::sharedobjectbadargument);
    ob_status result = ob_shared_object_register_entry(session, class_name.c_str(), name.c_str());
    // Any failure other than shared_name is told as sharedobjectnotmade.
    return give_outcome(session, result >= 0                     ? outcome::tracesuccess
                                 : result == status::shared_name ? outcome::sharedobjectexists
                                                                 : outcome::sharedobjectnotmade);
}

OV_EXPORT std::uint32_t ob_SharedObjectGet(COB_THIS* session, std::uint32_t count) {
    if (session->run_mode == mode_build) return 1;
    sysfunc::arguments given(session, count);
    const std::u16string name(given.text());
    const sysfunc::variable variable = given.reference();
    OB_OBJECT* object;
    ob_status result = objmgr::find_shared_object(session, name.c_str(), &object);
    // The same status that means a taken name when registering means here that no object has this
    // name. The variable is left as it was.
    if (result == status::shared_name) return give_outcome(session, outcome::sharedobjectmissing);
    variable.set_object(object);
    // An outcome without an object has already set the variable to null at this point, and is told
    // as a bad argument.
    return give_outcome(session, object ? outcome::tracesuccess : outcome::sharedobjectbadargument);
}

OV_EXPORT std::uint32_t ob_SharedObjectUnregister(COB_THIS* session, std::uint32_t count) {
    if (session->run_mode == mode_build) return 1;
    // The temporary arguments object is gone after this statement, so the name has to be a copy
    // and not a view.
    const std::u16string name(sysfunc::arguments(session, count).text());
    // Every failure to remove the entry is told as a missing object.
    bool is_removed = ob_shared_directory_remove(session, name.c_str()) >= 0;
    return give_outcome(session, is_removed ? outcome::tracesuccess : outcome::sharedobjectmissing);
}

OV_EXPORT std::uint32_t ob_SharedObjectDirectory(COB_THIS* session, std::uint32_t count) {
    if (session->run_mode == mode_build) return 1;
    sysfunc::arguments given(session, count);
    ob_shared_listing listing = objmgr::list_shared_objects(session);
    // Both arrays come from one listing, taken once, so a change between the two assignments can't
    // make them differ. The array for the class names is optional.
    given.reference().set_texts(listing.names);
    if (given.has_more()) given.reference().set_texts(listing.class_names);
    return give_outcome(session, outcome::tracesuccess);
}
