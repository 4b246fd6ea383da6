/*
 * Answers how many dimensions a variable has and what their bounds are. The bounds are objects
 * made once in the constructor, for bounded arrays only, and both component calls and script
 * access read the same ones. Component calls count dimensions from 1, while bounds_at counts from
 * 0.
 */
#include "cardinality.h"

#include "objmgr/interopobject.h"

using interop::give;

OVRESULT OVArrayBoundsLocal::getLowerbound(std::int32_t* bound) { return give(bound, bounds_.lower); }
OVRESULT OVArrayBoundsLocal::getUpperbound(std::int32_t* bound) { return give(bound, bounds_.upper); }
OVRESULT OVArrayBoundsLocal::setLowerbound(std::int32_t bound) { return give(&bounds_.lower, bound); }
OVRESULT OVArrayBoundsLocal::setUpperbound(std::int32_t bound) { return give(&bounds_.upper, bound); }

OVVariableCardinalityDefLocal::OVVariableCardinalityDefLocal(OVSession* session, std::uint16_t owner_group,
                                                             ov_cardinality cardinality,
                                                             const std::vector<ov_bounds>& bounds)
    : shown_definition(session, owner_group), cardinality_(cardinality) {
    if (cardinality != OV_BOUNDED_ARRAY) return;
    for (ov_bounds each : bounds) bounds_.emplace_back(slots::make<OVArrayBoundsLocal>(session, each));
}

OVRESULT OVVariableCardinalityDefLocal::GetCardinality(std::uint32_t* cardinality) {
    return give(cardinality, std::uint32_t{cardinality_});
}

// Gives the number of dimensions, not a bound: 2 for an array of 3 by 5, 1 for an unbounded array
// and -1 for a scalar.
OVRESULT OVVariableCardinalityDefLocal::UpperBound(std::int32_t* count) {
    switch (cardinality_) {
        case OV_SCALAR: return give(count, -1);
        case OV_UNBOUNDED_ARRAY: return give(count, 1);
        case OV_BOUNDED_ARRAY: break;
    }
    return give(count, bounds_.empty() ? -1 : static_cast<std::int32_t>(bounds_.size()));
}

template <typename Bound>
OVRESULT OVVariableCardinalityDefLocal::give_bound(std::int32_t dimension, std::int32_t* result,
                                                   Bound bound) {
    // Dimension 1 is index 0. Dimension 0 or a negative one turns into a huge unsigned index, so
    // the one comparison below refuses it too.
    auto index = static_cast<std::size_t>(dimension) - 1;
    OVArrayBoundsLocal* found = index < bounds_.size() ? bounds_[index].get() : nullptr;
    if (found) return (found->*bound)(result);
    // A missing dimension still sets the result to 0 before not_found is returned. If the result
    // can't be written, that status is returned instead.
    OVRESULT given = give(result, 0);
    return given == 0 ? reflection::not_found : given;
}

OVRESULT OVVariableCardinalityDefLocal::GetLowerBound(std::int32_t dimension, std::int32_t* bound) {
    return give_bound(dimension, bound, &OVArrayBoundsLocal::getLowerbound);
}
OVRESULT OVVariableCardinalityDefLocal::GetUpperBound(std::int32_t dimension, std::int32_t* bound) {
    return give_bound(dimension, bound, &OVArrayBoundsLocal::getUpperbound);
}

OVArrayBoundsLocal* OVVariableCardinalityDefLocal::bounds_at(std::int32_t index) {
    if (index < 0) return nullptr;
    // The constructor makes no bounds for an unbounded array, so its single definition is made on
    // first use and kept. Scripts may have changed it since, hence the reset.
    if (cardinality_ == OV_UNBOUNDED_ARRAY && index < 2) {
        if (bounds_.empty())
            bounds_.emplace_back(slots::make<OVArrayBoundsLocal>(session_.get(), ov_bounds{}));
        if (OVArrayBoundsLocal* only = bounds_[0].get()) {
            only->setLowerbound(0);
            only->setUpperbound(0);
        }
        index = 0;
    }
    return static_cast<std::size_t>(index) < bounds_.size() ? bounds_[index].get() : nullptr;
}
