// Each trace line is written when it ends, so that a crash loses no finished line. Threads that share a
// context don't mix their lines, as long as a line comes in one call.
#include "shr/trace.h"

#include <cstdio>
#include <memory>
#include <mutex>
#include <new>
#include <string>

#include "shr/format.h"
#include "shr/text.h"
#include "win/guard.h"

std::atomic<std::uint32_t> shr_trace_forced_flag{0};

static std::string narrow(std::u16string_view text) {
    std::string bytes(text.size() * 3, '\0');
    bytes.resize(shr_wide_to_utf8(bytes.data(), bytes.size(), text.data(), text.size()));
    return bytes;
}

struct shr_trace_sink {
    std::FILE* file = nullptr;
    void (*line)(const char16_t* text, void* context) = nullptr;
    void* context = nullptr;
    std::mutex lock;
    std::u16string begun;

    // Indents the first line. Others are indented by the %I with which they begin.
    void add(std::u16string_view text, std::uint32_t columns = 0) {
        std::lock_guard guard(lock);
        if (begun.empty()) begun.append(columns, u' ');
        for (;;) {
            std::size_t end = text.find(u'\n');
            begun += text.substr(0, end);
            if (end == text.npos) return;
            write();
            text.remove_prefix(end + 1);
        }
    }

    void write() {
        if (line) {
            line(begun.c_str(), context);
        } else if (file) {
            std::string bytes = narrow(begun) + '\n';
            std::fwrite(bytes.data(), 1, bytes.size(), file);
            std::fflush(file);
        }
        begun.clear();
    }

    void write_to(std::FILE* other) {
        std::lock_guard guard(lock);
        if (!begun.empty()) write();
        if (file && file != stderr) std::fclose(file);
        file = other;
        line = nullptr;
    }

    ~shr_trace_sink() { write_to(nullptr); }
};

// Writes to standard error: faults of our own, and while tracing is forced, the lines of threads without a
// context.
static shr_trace_sink& standard_sink() {
    static auto* sink = new shr_trace_sink{stderr};
    return *sink;
}

static thread_local shr_trace_context* selected_context;

static shr_trace_context* make_context(std::unique_ptr<shr_trace_sink> sink) {
    auto* context = new (std::nothrow) shr_trace_context{};
    if (context) context->sink = sink.release();
    return context;
}

shr_trace_context* shr_trace_context_create(const char16_t* path) {
    std::FILE* file = path ? std::fopen(narrow(path).c_str(), "we") : stderr;
    if (!file) return nullptr;
    return make_context(std::unique_ptr<shr_trace_sink>(new shr_trace_sink{file}));
}

shr_trace_context* shr_trace_context_create_callback(void (*line)(const char16_t* text, void* context),
                                                     void* context) {
    return make_context(std::unique_ptr<shr_trace_sink>(new shr_trace_sink{nullptr, line, context}));
}

void shr_trace_context_destroy(shr_trace_context* context) {
    if (!context) return;
    if (selected_context == context) selected_context = nullptr;
    delete context->sink;
    delete context;
}

bool shr_trace_redirect(shr_trace_context* context, const char16_t* path) {
    std::FILE* file = std::fopen(narrow(path).c_str(), "we");
    if (file) context->sink->write_to(file);
    return file != nullptr;
}

static void set_category(shr_trace_context* context, std::uint32_t category, bool on) {
    if (!context || category >= 128) return;
    std::uint32_t& word = context->categories[category / 32];
    std::uint32_t bit = 1u << category % 32;
    if (((word & bit) != 0) == on) return;
    word ^= bit;
    context->selected += on ? 1 : -1u;
    context->on = context->selected != 0;
}

void shr_trace_category_enable(shr_trace_context* context, std::uint32_t category) {
    set_category(context, category, true);
}
void shr_trace_category_disable(shr_trace_context* context, std::uint32_t category) {
    set_category(context, category, false);
}

void shr_trace_force(bool on) { shr_trace_forced_flag.store(on, std::memory_order_relaxed); }

bool shr_trace_category_on(const shr_trace_context* context, std::uint32_t category) {
    if (shr_trace_forced()) return true;
    if (!context || !context->on) return false;
    return category == 0 || (category < 128 && context->categories[category / 32] >> category % 32 & 1);
}

static std::uint32_t columns(const shr_trace_context* context) { return context ? context->indent * 2 : 0; }

static void write(const shr_trace_context* context, std::u16string_view text) {
    (context ? *context->sink : standard_sink()).add(text, columns(context));
}

void shr_trace_enter(shr_trace_context* context, std::uint32_t category, const char* function) {
    if (!shr_trace_category_on(context, category)) return;
    write(context, shr::format("Enter %S\n", function));
    shr_trace_indent(context);
}

void shr_trace_leave(shr_trace_context* context, std::uint32_t category, const char* function) {
    if (!shr_trace_category_on(context, category)) return;
    shr_trace_outdent(context);
    write(context, shr::format("Leave %S\n", function));
}

void shr_trace_select(shr_trace_context* context) { selected_context = context; }

void shr_trace_printf(std::uint32_t category, const char* format, ...) {
    if (!shr_trace_category_on(selected_context, category)) return;
    va_list arguments;
    va_start(arguments, format);
    write(selected_context, shr::format_list(format, arguments, columns(selected_context)));
    va_end(arguments);
}

void shr_trace_indent(shr_trace_context* context) {
    if (context) ++context->indent;
}
void shr_trace_outdent(shr_trace_context* context) {
    if (context && context->indent > 0) --context->indent;
}

// Faults go to standard error, and also to the thread's trace when that goes elsewhere.
static void report(const std::u16string& text) {
    standard_sink().add(text);
    shr_trace_context* context = selected_context;
    if (shr_trace_active(context) && context && context->sink->file != stderr) context->sink->add(text);
}

void shr_internal_error(const char* message, const char* source, std::uint32_t line) {
    report(shr::format("Internal error: %S (%S, line %u)\n", message, source, line));
}

void shr_log_exception(const win_exception* exception, const char* place) {
    if (!exception) return report(shr::format("Exception in %S\n", place));
    report(shr::format("Exception %08X in %S at %p, memory %p %S\n", exception->code, place,
                       exception->address, exception->accessed, exception->message));
}
