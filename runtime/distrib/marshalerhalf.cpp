#include "distrib/marshalerhalf.h"

#include "objmgr/objects.h"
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
