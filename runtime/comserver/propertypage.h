// The page for what the product itself has of a control, which stands beside the control's own.
#pragma once

#include "com/unknown.h"

class IPropertyPage;

namespace comserver {

com::reference<IPropertyPage> make_property_page();

}  // namespace comserver
