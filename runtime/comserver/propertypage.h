// Orvant's property page for a control, which is shown beside the control's own pages.
#pragma once

#include "com/unknown.h"

class IPropertyPage;

namespace comserver {

com::reference<IPropertyPage> make_property_page();

}  // namespace comserver
