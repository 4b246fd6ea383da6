// Functions for hosts, on a control that shows a graph.
#pragma once

#include "objmgr/session.h"

OV_EXPORT std::uint32_t GR_IsGraphTypeScatter(COB_THIS* session, OB_OBJECT* control);
// Returns the control's gridlet::graph, valid until its attributes change; null for other controls.
OV_EXPORT const void* GR_GetPGraph(COB_THIS* session, OB_OBJECT* control);
