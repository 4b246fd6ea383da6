// Definitions of the bounds of arrays, and of whether a variable or result is an array at all.
#pragma once

#include <vector>

#include "definition.h"

class OVArrayBoundsLocal : public shown_definition<OVIArrayBounds, OVIID_OVIArrayBounds> {
  public:
    OVArrayBoundsLocal(OVSession* session, ov_bounds bounds)
        : shown_definition(session, no_index), bounds_(bounds) {}
    const char16_t* scriptClassName() override { return u"ArrayBounds"; }

    OVRESULT getLowerbound(std::int32_t* bound) override;
    OVRESULT setLowerbound(std::int32_t bound) override;
    OVRESULT getUpperbound(std::int32_t* bound) override;
    OVRESULT setUpperbound(std::int32_t bound) override;

  private:
    ov_bounds bounds_;
};

class OVVariableCardinalityDefLocal
    : public shown_definition<OVIVariableCardinalityDef, OVIID_OVIVariableCardinalityDef> {
  public:
    // Only bounded arrays have bounds, one for each dimension.
    OVVariableCardinalityDefLocal(OVSession* session, std::uint16_t owner_group, ov_cardinality cardinality,
                                  const std::vector<ov_bounds>& bounds);
    const char16_t* scriptClassName() override { return u"VariableCardinalityDefinition"; }

    OVRESULT GetCardinality(std::uint32_t* cardinality) override;
    OVRESULT GetLowerBound(std::int32_t dimension, std::int32_t* bound) override;
    OVRESULT GetUpperBound(std::int32_t dimension, std::int32_t* bound) override;
    OVRESULT UpperBound(std::int32_t* count) override;

    // Returns the bounds that scripts see, counted from 0; null when there are none. An unbounded array has
    // one definition for 0 and 1, which is set back to the bounds 0 and 0 each time.
    OVArrayBoundsLocal* bounds_at(std::int32_t index);

  private:
    template <typename Bound>
    OVRESULT give_bound(std::int32_t dimension, std::int32_t* result, Bound bound);

    ov_cardinality cardinality_;
    std::vector<slots::counted<OVArrayBoundsLocal>> bounds_;
};
