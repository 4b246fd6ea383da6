// An extension library whose description and version are set by tests.
static const void* text;
static unsigned version;

void describe(const void* given, unsigned given_version) {
    text = given;
    version = given_version;
}
unsigned OVX_GetVersion(void) { return version; }
const void* OVX_GetDescription(void) {
    if (!text) *(volatile int*)0 = 0;
    return text;
}
