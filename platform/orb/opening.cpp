/*
 * Both functions share one part, which is initialised before the constructor of any static object
 * runs.
 */
#include "orb/orb.h"
#include "win/latepart.h"

namespace orb {

namespace {

constinit win::late_part<adapter> part(u"orb.dll", "ov_open_orb");

}  // namespace

adapter* open_adapter() { return part.get(); }

void use_adapter(adapter* other) { part.use(other); }

}  // namespace orb
