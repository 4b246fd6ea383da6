// A session's part in its thread's use of components (com/threaduse.h).
#pragma once

struct COB_THIS;

namespace automation {

// From now on the thread uses components, until the session's windows end.
void use_components(COB_THIS* session);
void end_use(COB_THIS* session);

}  // namespace automation
