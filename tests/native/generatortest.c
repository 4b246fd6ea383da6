// A library with one component generator, whose class id begins with 7.
#include <stdint.h>
#include <string.h>
#include <uchar.h>

struct id {
    uint32_t first;
    uint8_t rest[12];
};
static const struct id definition_id = {
    0x8B1E5C34, {0x0D, 0x2F, 0x7A, 0x4C, 0xA3, 0x5B, 0x71, 0xD2, 0x0E, 0x96, 0x4F, 0xC8}};

// The program that loads the library exports this function.
int32_t CreateOVIString(const char16_t* text, void** string);

// The generator, its definition and the factory are one object, which lasts as long as the library.
struct object {
    const void* const* operations;
};
static struct object generator, factory;

static uint32_t count(void* object) {
    (void)object;
    return 1;
}
static int32_t query(void* object, const struct id* asked, void** found) {
    if (memcmp(asked, &definition_id, sizeof *asked)) return (int32_t)0x80043C00;
    *found = object;
    return 0;
}
static int32_t object_type(void* object, uint32_t* type) {
    (void)object;
    *type = 5;
    return 0;
}
static int32_t name(void* object, void** text) {
    (void)object;
    return CreateOVIString(u"Tea", text);
}
static int32_t create(void* object, const struct id* asked, void** made) {
    (void)object;
    *made = asked->first == 7 ? &generator : NULL;
    return *made ? 0 : (int32_t)0x80043C00;
}

static const void* const generator_operations[] = {query, count, count, object_type, name};
static const void* const factory_operations[] = {query, count, count, create};

int32_t CreateOVIGeneratorFactory(void** made) {
    generator.operations = generator_operations;
    factory.operations = factory_operations;
    *made = &factory;
    return 0;
}
