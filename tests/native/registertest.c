// A control, as far as the registry is concerned. The environment says what comes of registering it.
#include <stdlib.h>
#include <unistd.h>

int DllRegisterServer(void) { return atoi(getenv("REGISTERTEST_RESULT")); }

// It is the only one there.
int DllUnregisterServer(void) { return unlink(getenv("ORVANT_REGISTRY")); }
