// Which text engine an application asks for.
#pragma once

#include "export.h"
#include "objmgr/session.h"
#include "richtext.h"

// Our own engine serves all of them. Without a session nothing is filled in.
OV_EXPORT void fnGetTextControlInfo(COB_THIS* session, rich_text::engine_choice* choice);
