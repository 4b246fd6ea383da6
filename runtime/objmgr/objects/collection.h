// The steps of a garbage collection, for one group or for all.
#pragma once

#include "objmgr/objects.h"

void ob_mark_group_instances_as_unused(COB_THIS* session, ob_group* group);
void ob_mark_used_group_instances(COB_THIS* session, ob_group* group);
void ob_sweep_unused_group_instances(COB_THIS* session, ob_group* group);
void ob_sweep_allgroup_instances(COB_THIS* session);
