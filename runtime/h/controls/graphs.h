// What hosts ask of a control that shows a graph.
#pragma once

#include "objmgr/session.h"

OV_EXPORT std::uint32_t GR_IsGraphTypeScatter(COB_THIS* session, OB_OBJECT* control);
// The gridlet::graph that it shows, until it shows another one.
OV_EXPORT const void* GR_GetPGraph(COB_THIS* session, OB_OBJECT* control);
