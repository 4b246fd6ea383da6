// An extension in C, which knows the runtime by the positions of its functions alone.
#include <stdint.h>
#include <stdlib.h>
#include <string.h>
#include <uchar.h>

typedef void* handle;  // a session, a value, an object, a class
typedef struct {
    handle arguments, result, result_class;
} call_info;

#define SLOT(object, number, result, ...) ((result(*)(handle, ##__VA_ARGS__))(*(void***)(object))[number])

// Values.
static int32_t get_long(handle value) { return SLOT(value, 11, int32_t)(value); }
static void set_long(handle value, int32_t number) { SLOT(value, 28, int32_t, int32_t)(value, number); }
static void set_text(handle value, const char16_t* text) {
    SLOT(value, 35, int32_t, const char16_t*)(value, text);
}
static handle at(handle arguments, int16_t index) {
    return SLOT(arguments, 1, handle, int16_t)(arguments, index);
}

// Sessions.
static handle class_of(handle session, handle object) {
    return SLOT(session, 1, handle, handle)(session, object);
}
static uint16_t find_method(handle session, handle its_class, const char16_t* name, int event,
                            const char16_t* signature) {
    return SLOT(session, 3, uint16_t, handle, const char16_t*, int, const char16_t*, uint16_t)(
        session, its_class, name, event, signature, 0);
}
static int32_t begin_call(handle session, handle its_class, uint16_t method, call_info* call) {
    return SLOT(session, 6, int32_t, handle, uint16_t, call_info*)(session, its_class, method, call);
}
static void end_call(handle session, call_info* call) { SLOT(session, 7, void, call_info*)(session, call); }
static int32_t invoke(handle session, handle object, uint16_t method, call_info* call) {
    return SLOT(session, 33, int32_t, handle, uint16_t, call_info*)(session, object, method, call);
}
static handle text_of(handle session, handle string) {
    return SLOT(session, 222, handle, handle)(session, string);
}
static void throw_object(handle session, handle object) { SLOT(session, 38, void, handle)(session, object); }
static handle new_object(handle session, const char16_t* name) {
    handle group = SLOT(session, 40, handle, const char16_t*, int)(session, name, 6);
    handle its_class = SLOT(session, 41, handle, handle, const char16_t*)(session, group, name);
    return SLOT(session, 47, handle, handle)(session, its_class);
}

// The native part of each object of a script.
typedef struct {
    void** functions;
    int32_t total;
} worker;
static int32_t workers;

static int32_t ask(handle session, handle object, const char16_t* name, int event, int32_t number,
                   int32_t* answer) {
    handle its_class = class_of(session, object);
    uint16_t method = find_method(session, its_class, name, event, u"");
    call_info call;
    int32_t failed = begin_call(session, its_class, method, &call);
    if (failed) return failed;
    if (SLOT(call.arguments, 0, uint16_t)(call.arguments)) set_long(at(call.arguments, 0), number);
    failed = invoke(session, object, method, &call);
    *answer = failed ? 0 : get_long(call.result);
    end_call(session, &call);
    return failed;
}

static int use_up_stack(volatile char* outer) {
    volatile char room[4096];
    room[0] = outer ? *outer : 1;
    return room[0] ? use_up_stack(room) + room[0] : 0;
}

// Crashes if the test has named this function.
static void fail_if_wanted(const char* function) {
    const char* wanted = getenv("EXTENSION_FAILS_IN");
    if (wanted && !strcmp(wanted, function)) abort();
}

static int32_t fail(const char16_t* how) {
    static int32_t* volatile nowhere = (int32_t*)16;
    switch (*how) {
        case u'c': return *nowhere;
        case u'a': abort();
        case u's': return use_up_stack(NULL);
        default: return -1;
    }
}

enum {
    add,
    twice,
    greet,
    ask_script,
    tell_script,
    throw_problem,
    catch_problem,
    fail_so,
    count_workers,
    remember,
    sum_of,
    work_hard,
    make_proxy
};

static int32_t sum_items(handle session, handle array) {
    int32_t sum = 0, count = SLOT(session, 180, int32_t, handle)(session, array);
    uint16_t is_null;
    for (int32_t i = 1; i <= count; ++i)
        sum += SLOT(session, 187, int32_t, handle, const int32_t*, uint16_t*)(session, array, &i, &is_null);
    return sum;
}

// Makes many objects and values, keeps some of them for a while, and leaves the rest to the frames.
static void make_and_leave(handle session, handle object, handle number) {
    int32_t answer;
    SLOT(session, 12, void)(session);
    handle made = new_object(session, u"problem"), kept = SLOT(session, 250, handle, handle)(session, number);
    for (int reference = 8; reference <= 10; reference += 2)
        SLOT(session, reference, void, handle)(session, made);
    SLOT(session, 219, handle, const char16_t*)(session, u"left to the frame");
    ask(session, object, u"answer", 0, 1, &answer);
    SLOT(session, 13, void)(session);
    SLOT(session, 252, void, handle, handle)(session, number, kept);
    SLOT(session, 254, void, handle)(session, kept);
    SLOT(session, 11, void, handle)(session, made);
}

// Gets the calls of proxies. It answers with the name of the method and the first argument.
static int32_t marshaler_invoke(handle self, handle session, handle proxy, const char16_t* method,
                                call_info* call) {
    char16_t text[64] = {0};
    size_t length = 0;
    (void)self, (void)proxy;
    for (; *method && length < 30; ++method) text[length++] = *method;
    text[length++] = u' ';
    const char16_t* given =
        text_of(session, SLOT(at(call->arguments, 0), 17, handle)(at(call->arguments, 0)));
    while (*given && length < 63) text[length++] = *given++;
    set_text(call->result, text);
    return 0;
}
static handle marshaler_module(handle self) {
    (void)self;
    return (handle)marshaler_module;
}
static void marshaler_destroy(handle self) {
    (void)self;
    --workers;
}

static handle new_proxy(handle session, const char16_t* name) {
    static void* functions[] = {(void*)marshaler_invoke, (void*)marshaler_module, (void*)marshaler_destroy};
    static void** marshaler = functions;
    ++workers;  // proxies are counted, too
    handle group = SLOT(session, 40, handle, const char16_t*, int)(session, name, 6);
    handle its_class = SLOT(session, 41, handle, handle, const char16_t*)(session, group, name);
    handle proxy = SLOT(session, 247, handle, handle)(session, its_class);
    return SLOT(session, 248, uint16_t, handle, handle)(session, proxy, &marshaler) ? proxy : NULL;
}

static int32_t worker_invoke(worker* self, handle session, handle object, uint16_t method, call_info* call) {
    handle first = at(call->arguments, 0);
    int32_t answer = 0;
    switch (method) {
        case add: set_long(call->result, get_long(first) + get_long(at(call->arguments, 1))); return 0;
        case twice: set_long(first, get_long(first) * 2); return 0;
        case greet: {
            char16_t text[64] = u"Grüß dich, ";
            const char16_t* name = text_of(session, SLOT(first, 17, handle)(first));
            size_t length = 11;
            while (*name && length < 63) text[length++] = *name++;
            set_text(call->result, text);
            return 0;
        }
        case ask_script:
            if (ask(session, object, u"answer", 0, get_long(first), &answer)) return -1;
            set_long(call->result, answer);
            return 0;
        case tell_script: return ask(session, object, u"told", 1, get_long(first), &answer);
        case throw_problem: throw_object(session, new_object(session, u"problem")); return 0;
        case catch_problem: {
            ask(session, object, u"fails", 0, 0, &answer);
            handle caught = SLOT(session, 36, handle)(session);
            SLOT(session, 37, void)(session);
            set_text(call->result,
                     caught ? SLOT(session, 43, const char16_t*, handle)(session, class_of(session, caught))
                            : u"nothing");
            return 0;
        }
        case fail_so: return fail(text_of(session, SLOT(first, 17, handle)(first)));
        case count_workers: set_long(call->result, workers); return 0;
        case remember:
            set_long(call->result, self->total);
            self->total += get_long(first);
            return 0;
        case sum_of: set_long(call->result, sum_items(session, SLOT(first, 19, handle)(first))); return 0;
        case work_hard:
            for (int32_t i = get_long(first); i > 0; --i) make_and_leave(session, object, first);
            set_long(call->result, get_long(first));
            return 0;
        case make_proxy:
            return SLOT(call->result, 42, int32_t, handle)(call->result, new_proxy(session, u"desk"));
        default: return -1;
    }
}

static void worker_destroy(worker* self) {
    free(self);
    fail_if_wanted("Destroy");
    --workers;
}

uint32_t OVX_GetVersion(void) {
    fail_if_wanted("OVX_GetVersion");
    return 0x10A00;
}

// Counts notifications by event. Each session that uses the library sends them on its own thread.
_Atomic int32_t told_events[3];
static _Thread_local int32_t sessions_here;
void OVX_Notify(handle session, int event) {
    (void)session;
    sessions_here += event == 1 ? 1 : -1;
    if (sessions_here < 0) abort();
    ++told_events[event];
    fail_if_wanted(event == 1 ? "OVX_Notify" : "OVX_Notify at the end");
}

const char16_t* OVX_GetDescription(void) {
    return u"class worker from nonvisualobject\n"
           u"function long add(long a, long b)\n"
           u"subroutine twice(ref long value)\n"
           u"function string greet(readonly string name)\n"
           u"function long ask(long value)\n"
           u"subroutine tell(long value)\n"
           u"subroutine throw_problem()\n"
           u"function string catch_problem()\n"
           u"function long fail(string how)\n"
           u"function long workers()\n"
           u"function long remember(long value)\n"
           u"function long sum_of(long values[])\n"
           u"function long work_hard(long times)\n"
           u"function desk make_proxy()\n"
           u"end class\n"
           u"globalfunctions\n"
           u"function long triple(long value)\n"
           u"end globalfunctions\n";
}

int32_t OVX_CreateNonVisualObject(handle session, handle object, const char16_t* name, worker** made) {
    static void* functions[] = {(void*)worker_invoke, (void*)worker_destroy};
    (void)session, (void)object;
    fail_if_wanted("OVX_CreateNonVisualObject");
    if (*name != u'w') return -1;
    *made = calloc(1, sizeof(worker));
    (*made)->functions = functions;
    ++workers;
    return 0;
}

// Objects with a window. Their results are made of the arguments, so that a test can check these.
static int32_t panel_invoke(worker* self, handle session, handle object, uint16_t method, call_info* call) {
    (void)session, (void)object, (void)method;
    set_long(call->result, ++self->total);
    return 0;
}
static const char16_t* panel_window_class(worker* self) {
    (void)self;
    return u"dial";
}
static handle panel_create(worker* self, uint32_t extended_style, const char16_t* text, uint32_t style,
                           int32_t x, int32_t y, int32_t width, int32_t height, handle parent,
                           handle module) {
    (void)self, (void)parent;
    if (*text == u'!') abort();
    return (char*)module + extended_style + style + x * 2 + y * 3 + width * 4 + height * 5;
}
static int32_t panel_event(worker* self, handle window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
    (void)self;
    if (!message) abort();
    return (int32_t)((uintptr_t)window + message + wparam + (uintptr_t)lparam);
}

int32_t OVX_CreateVisualObject(handle session, handle object, const char16_t* name, worker** made) {
    static void* functions[] = {(void*)panel_invoke,       (void*)worker_destroy, NULL,
                                (void*)panel_window_class, (void*)panel_create,   (void*)panel_event};
    const int32_t failed = OVX_CreateNonVisualObject(session, object, u"worker", made);
    if (!failed) (*made)->functions = functions;
    return *name == u'p' ? failed : -1;
}

// What was drawn last.
char16_t drawn_class[16];
int32_t drawn_record[12];
void OVX_DrawVisualObject(handle device_context, const char16_t* name, const int32_t* record) {
    if (!device_context) abort();
    for (int i = 0; i < 15 && *name; ++i) drawn_class[i] = *name++;
    memcpy(drawn_record, record, sizeof drawn_record);
}

int32_t OVX_InvokeGlobalFunction(handle session, const char16_t* name, call_info* call) {
    (void)session;
    fail_if_wanted("OVX_InvokeGlobalFunction");
    if (*name != u't') return -1;
    set_long(call->result, get_long(at(call->arguments, 0)) * 3);
    return 0;
}
