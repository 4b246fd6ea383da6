// Tracing. A trace context belongs to a session; each line has a category that can be switched on and off.
#pragma once

#include <atomic>
#include <cstdint>

// `on` is set while a category is enabled. The debugger also sets and clears it.
struct shr_trace_context {
    std::uint32_t indent;
    std::uint32_t selected;  // how many categories are enabled
    std::uint32_t on;
    std::uint32_t categories[4];  // one bit each, for 128 categories
    struct shr_trace_sink* sink;
};

// These write to a file, or to standard error for a null path, or pass the lines to a callback. Return null
// when the file can't be made. A context is on while a category is enabled; category 0 is then always
// written.
shr_trace_context* shr_trace_context_create(const char16_t* path);
shr_trace_context* shr_trace_context_create_callback(void (*line)(const char16_t* text, void* context),
                                                     void* context);
void shr_trace_context_destroy(shr_trace_context* context);
// Writes further lines to this file. Returns false and changes nothing when it can't be made.
bool shr_trace_redirect(shr_trace_context* context, const char16_t* path);
void shr_trace_category_enable(shr_trace_context* context, std::uint32_t category);
void shr_trace_category_disable(shr_trace_context* context, std::uint32_t category);

extern std::atomic<std::uint32_t> shr_trace_forced_flag;
inline std::uint32_t shr_trace_forced() { return shr_trace_forced_flag.load(std::memory_order_relaxed); }
void shr_trace_force(bool on);

inline bool shr_trace_active(const shr_trace_context* context) {
    return (context && context->on) || shr_trace_forced();
}
bool shr_trace_category_on(const shr_trace_context* context, std::uint32_t category);
void shr_trace_enter(shr_trace_context* context, std::uint32_t category, const char* function);
void shr_trace_leave(shr_trace_context* context, std::uint32_t category, const char* function);
// Selects the context for the calling thread's next shr_trace_printf lines. Without a context they go to
// standard error while tracing is forced.
void shr_trace_select(shr_trace_context* context);
// The format is that of shr_format: %s takes UTF-16 text, %ld 32 bits, %I indents.
void shr_trace_printf(std::uint32_t category, const char* format, ...);
void shr_trace_indent(shr_trace_context* context);
void shr_trace_outdent(shr_trace_context* context);

// Reports a fault of our own and returns.
void shr_internal_error(const char* message, const char* source, std::uint32_t line);
// Records an exception that a guard (win/guard.h) caught.
void shr_log_exception(const struct win_exception* exception, const char* place);

namespace shr {

// Writes entering and leaving lines under a function's name.
class trace_scope {
  public:
    trace_scope(shr_trace_context* context, std::uint32_t category, const char* function) {
        if (shr_trace_active(context)) [[unlikely]] {
            context_ = context;
            category_ = category;
            function_ = function;
            shr_trace_enter(context, category, function);
        }
    }
    ~trace_scope() {
        if (function_) [[unlikely]]
            shr_trace_leave(context_, category_, function_);
    }
    trace_scope(const trace_scope&) = delete;
    trace_scope& operator=(const trace_scope&) = delete;

  private:
    shr_trace_context* context_ = nullptr;
    const char* function_ = nullptr;
    std::uint32_t category_ = 0;
};

}  // namespace shr
