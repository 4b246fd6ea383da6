#include "layout.h"

#include "gridlet/operations/object.h"

namespace gridlet {

struct layout::state {
    object& of;
};

layout::layout(object& of) : state_(new state{of}) {}
layout::~layout() = default;

}  // namespace gridlet
