// A control, as far as the registry is concerned. The environment sets the result of registering it.
#include <stdlib.h>
#include <unistd.h>

int DllRegisterServer(void) { return atoi(getenv("REGISTERTEST_RESULT")); }

// Deletes the whole registry, which has no other control.
int DllUnregisterServer(void) { return unlink(getenv("ORVANT_REGISTRY")); }
