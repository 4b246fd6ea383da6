// The library that the tests of external functions call. Its structures are laid out by the C compiler.
#include <ctype.h>
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <uchar.h>
#include <unistd.h>

typedef struct {
    uint32_t microsecond;
    int16_t year;
    uint8_t month, day, hour, minute, second, spare;
} moment;

// Each adds 1: to its argument for the result, to a variable, or to every item.
#define NUMBER(name, type)                                         \
    type next_##name(type value) { return (type)(value + 1); }     \
    void step_##name(type* value) { *value = (type)(*value + 1); } \
    void steps_##name(type* items, int32_t count) {                \
        while (count--) step_##name(items++);                      \
    }
NUMBER(byte, uint8_t)
NUMBER(int, int16_t)
NUMBER(uint, uint16_t)
NUMBER(long, int32_t)
NUMBER(ulong, uint32_t)
NUMBER(longlong, int64_t)
NUMBER(real, float)
NUMBER(double, double)

int32_t add(int32_t a, int32_t b) { return a + b; }
int32_t MixedCase(void) { return 7; }
int32_t same_word(int32_t word) { return word; }
void* same_address(void* address) { return address; }
void put_word(int32_t* place, int32_t word) { *place = word; }
// Takes more whole and real numbers than there are registers for either.
double weigh(int16_t a, float b, int64_t c, double d, uint8_t e, float f, int32_t g, double h, int32_t i,
             double j, int32_t k, double l, int32_t m, double n, int16_t o, float p, uint32_t q, float r) {
    const double all[] = {a, b, (double)c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r};
    double sum = 0;
    for (int place = 0; place < 18; ++place) sum += all[place] * (place + 1);
    return sum;
}

static int32_t* remembered;
void remember(int32_t* place) { remembered = place; }
void fill_remembered(int32_t value) { *remembered = value; }
int32_t count_calls(void) {
    static int32_t calls;
    return ++calls;
}

int32_t units(const char16_t* text) {
    int32_t count = 0;
    while (text && text[count]) ++count;
    return text ? count : -1;
}
int32_t bytes(const char* text) { return text ? (int32_t)strlen(text) : -1; }
void copy_bytes(void* to, const void* from, int32_t count) { memcpy(to, from, (size_t)count); }
void fill_bytes(void* to, int32_t byte, int32_t count) { memset(to, byte, (size_t)count); }
void copy_units(char16_t* to, const char16_t* from) { copy_bytes(to, from, 2 * units(from) + 2); }
void copy_text(char* to, const char* from) { strcpy(to, from); }
const char* bad_text(void) { return "a\xFF\xC3z"; }
void put_bad_text(char* to) { strcpy(to, bad_text()); }
void swap_addresses(void** pair) {
    void* first = pair[0];
    pair[0] = pair[1];
    pair[1] = first;
}
int32_t SQLConfigDataSource(void* window, int32_t request, const char* driver, const char* attributes) {
    (void)window, (void)request, (void)driver;
    int32_t count = 0;
    for (; *attributes; attributes += strlen(attributes) + 1) ++count;
    return count;
}

const moment* eve(void) {
    static const moment it = {0, 126, 11, 24, 18, 30, 5, 0};
    return &it;
}
int32_t day_and_hour(const moment* given) { return given ? given->day * 100 + given->hour : -1; }
void step_moment(moment** variable) { (*variable)->day += (*variable)->day != 0, ++(*variable)->hour; }
void put_address(const void** variable, const void* address) { *variable = address; }
// Adds 1 to the lowest byte of the number without its sign.
void step_decimal(uint8_t** variable) { ++**variable; }

#define RECORDS(name, unit)                                                                               \
    typedef struct {                                                                                      \
        unit code[3];                                                                                     \
        double weight;                                                                                    \
        uint8_t mark;                                                                                     \
    } name##_part;                                                                                        \
    typedef struct {                                                                                      \
        uint8_t kind;                                                                                     \
        name##_part main;                                                                                 \
        int16_t is_open;                                                                                  \
        const unit* title;                                                                                \
        unit letter;                                                                                      \
        float ratio;                                                                                      \
        uint8_t key[3];                                                                                   \
        int64_t big;                                                                                      \
        int16_t counts[3];                                                                                \
        name##_part parts[2];                                                                             \
        double price;                                                                                     \
        moment* due;                                                                                      \
        char* data;                                                                                       \
        uint8_t last;                                                                                     \
    } name##_order;                                                                                       \
    const char* describe_##name(const name##_order* all, int32_t index) {                                 \
        static char text[200];                                                                            \
        const name##_order* it = all + index;                                                             \
        snprintf(text, sizeof text, "%d %c%c %g %d %d %c %c %g %.3s %ld %d %g %g %d %.2s %d", it->kind,   \
                 it->main.code[0], it->main.code[1], it->main.weight, it->main.mark, it->is_open,         \
                 it->title[1], it->letter, it->ratio, (const char*)it->key, (long)it->big, it->counts[2], \
                 it->parts[1].weight, it->price, it->due->day, it->data, it->last);                       \
        return text;                                                                                      \
    }                                                                                                     \
    void change_##name(name##_order* all, int32_t index) {                                                \
        static const unit title[] = {'n', 'e', 'w', 0};                                                   \
        name##_order* it = all + index;                                                                   \
        ++it->kind, ++it->main.code[1], ++it->main.weight, ++it->main.mark, it->is_open = -1;             \
        it->title = title, ++it->letter, ++it->ratio, ++it->key[2], ++it->big, ++it->counts[2];           \
        ++it->parts[1].weight, it->price += 0.126, ++it->due->day, ++it->data[1], ++it->last;             \
    }
RECORDS(wide, char16_t)
RECORDS(ansi, char)
#pragma pack(push, 1)
RECORDS(packed, char16_t)
#pragma pack(pop)

int32_t write_and_crash(int32_t* written, int32_t* missing) {
    *(volatile int32_t*)written = 5;
    return *missing;
}
int32_t divide(int32_t a, int32_t b) { return a / b; }
int32_t recurse(int32_t depth) {
    volatile char room[512];
    room[0] = (char)depth;
    return depth < 0 ? 0 : recurse(depth + 1) + room[0];
}

// The driver "Own" for connections: sockets without a file, named by the application.
static int open_socket(const char16_t* name, int (*use)(int, const struct sockaddr*, socklen_t)) {
    struct sockaddr_un address = {AF_UNIX, ""};
    for (size_t i = 1; *name && i < sizeof address.sun_path; ++i) address.sun_path[i] = (char)*name++;
    const int made = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (!use(made, (const struct sockaddr*)&address, sizeof address)) return made;
    close(made);
    return -1;
}
int GetConnection_Own(const char16_t* location, const char16_t* application, const char16_t* options) {
    return *location || *options ? -1 : open_socket(application, connect);
}
int GetListener_Own(const char16_t* location, const char16_t* application, const char16_t* options) {
    const int made = *location || *options ? -1 : open_socket(application, bind);
    if (made >= 0) listen(made, SOMAXCONN);
    return made;
}
