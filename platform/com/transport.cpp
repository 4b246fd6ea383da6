/*
 * Gives callers the transport from `combus.dll`, or the one that `use_transport` set instead.
 */
#include "com/transport.h"

#include "win/latepart.h"

namespace com {

namespace {

constinit win::late_part<transport> part(u"combus.dll", "ov_open_transport");

}  // namespace

transport* open_transport() { return part.get(); }

void use_transport(transport* other) { part.use(other); }

}  // namespace com
