#include "distrib/marshalerhalf.h"

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/objects.h"
#include "values/any.h"
#include "values/assign.h"

namespace distrib {

ob_status describing_half::getResult(value_record* result) {
    *result = result_;
    if (holds_object(result_)) ob_clear_instance_ref_no_del(session_, &result_);
    result_ = {};
    return status::ok;
}

void describing_half::free_result() {
    ot_free_out_node(session_, &result_);
    result_ = {};
}

// Returns false, and leaves the value as it is, when it can't be converted.
static bool convert_to(COB_THIS* session, const objmgr::declared_place& place, value_record& value) {
    const std::uint16_t group =
        is_system_class(place.type) ? session->system_typedef_group_id : place.group->id;
    value_record made{0, objmgr::flags_of_received(session, class_handle(group, place.type)), place.type};
    if (value.is_null() && !value.is_array()) {
        made.flags |= value_flag::null;
        if (!objmgr::fits_place(session, place, made)) return false;
        ot_free_out_node(session, &value);
    } else if (place.is_array || value.is_array() || is_class_type(place.type) ||
               (ot_type_attr(place.type) == 1 && ot_type_attr(value.type) != 1) ||
               !ot_set_lvalue(session, group, &made, &value, 0)) {
        return false;
    }
    value = made;
    return true;
}

ob_status describing_half::fit_substitute(const objmgr::declared_place& place) {
    if (place.type == type_void) free_result();
    if (result_.type == type_void || (place.type == type_any && !place.is_array)) return status::ok;
    result_.flags &= ~value_flag::takes_any;
    if (objmgr::fit_into_place(session_, place, result_) || convert_to(session_, place, result_))
        return status::ok;
    const char16_t* const wanted = ot_get_class_name(session_, place.group, place.type);
    rt_formatted_error(session_, error::cannot_convert, values::type_name(session_, result_),
                       wanted ? wanted : u"");
    free_result();
    return status::fail;
}

answering_half::~answering_half() {
    for (std::uint16_t i = 0; arguments_ && i < count_; ++i)
        if (!arguments_[i].is_packet()) ot_free_out_node(session_, &arguments_[i]);
    shr_delete(arguments_);
}

bool answering_half::make_arguments(std::size_t count) {
    arguments_ = static_cast<value_record*>(shr_new(count * sizeof(value_record) + 1));
    if (!arguments_) return false;
    std::fill_n(arguments_, count, value_record{});
    count_ = static_cast<std::uint16_t>(count);
    return true;
}

ob_status answering_half::getTargetReference(OB_IREMOTE_REFERENCE** reference) {
    *reference = target_;
    target_->AddRef();
    return status::ok;
}

}  // namespace distrib
