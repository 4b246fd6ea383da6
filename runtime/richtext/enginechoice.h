// Tells which text engine an application asks for.
#pragma once

#include "export.h"
#include "objmgr/session.h"
#include "richtext.h"

// Without a session, `choice` stays as it is. Whatever the choice, our own engine is used.
OV_EXPORT void fnGetTextControlInfo(COB_THIS* session, rich_text::engine_choice* choice);
