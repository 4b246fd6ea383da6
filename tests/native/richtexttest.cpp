// A rich-text library that does nothing: it writes down what it is asked, and answers what it was told to.
//
// Scripts `install` it, set the `answer` to an entry or a message, and read with `asked` what came since the
// last time: the name without RTC_ or the number of a message, then the arguments behind the window.
#include <cstdlib>
#include <map>
#include <string>
#include <utility>

#include "gui/window.h"
#include "gui/windowclass.h"
#include "richtext.h"
#include "win/module.h"

namespace {

using text = std::u16string;

text noted;
std::map<text, text> answers;
HWND shown = nullptr;
rich_text::properties its_properties;
union {
    rich_text::told_name name;
    rich_text::told_page page;
    rich_text::told_key key;
} told;
text told_text;

text digits(std::int64_t number) {
    const std::string all = std::to_string(number);
    return {all.begin(), all.end()};
}
std::int32_t answer_of(const text& name, std::int32_t usual) {
    const auto found = answers.find(name);
    if (found == answers.end()) return usual;
    return std::atoi(std::string(found->second.begin(), found->second.end()).c_str());  // 0 for a text
}
void note(const text& what) { noted += noted.empty() || noted.back() == u';' ? what : u' ' + what; }

// An argument as it arrives: in a whole register, or in a whole place on the stack.
using word = std::uint64_t;

// Takes the arguments of one call.
struct call {
    const text name;
    char16_t* buffer = nullptr;
    std::int32_t last = 0, pointers = 0;

    void take(HWND) {}
    void take(rich_text::creation_block*) {}
    void take(rich_text::rows* rows) { note(digits(rows->count())); }
    void take(const char16_t* given) { note(given ? given : u"null"); }
    void take(char16_t* given) { buffer = given; }
    void take(std::int32_t number) { note(digits(last = number)); }
    void take(std::int32_t* number) {
        note(digits(*number));
        *number = answer_of(name, 0) + pointers++;
    }
    // A buffer to be filled has its size as the last argument; a text that is passed has none.
    void end() const {
        if (buffer && !last) note(buffer);
        if (buffer && last) {
            const auto found = answers.find(name);
            const text filled = found == answers.end() ? u"" : found->second;
            buffer[filled.copy(buffer, static_cast<std::size_t>(last) - 1)] = 0;
        }
    }
};

template <typename Function>
struct entry;
template <typename Result, typename... Parameters>
struct entry<Result(Parameters...)> {
    static word answer(const char16_t* name, const word* given) {
        if constexpr (std::is_pointer_v<Result>) {
            return answer_of(name, 1) ? reinterpret_cast<word>(&its_properties) : 0;
        } else {
            if (!noted.empty()) noted += u';';
            note(name);
            call asked{name};
            (asked.take((Parameters)(*given++)), ...);
            asked.end();
            return static_cast<word>(answer_of(asked.buffer ? u"" : name, 7));
        }
    }
};

LRESULT procedure(HWND window, std::uint32_t number, WPARAM first, LPARAM second) {
    using namespace rich_text;
    shown = window;
    if (number == message::told_arguments) return reinterpret_cast<LRESULT>(&told);
    if (number < 0x0BB8 || number > 0x0CFF) return DefWindowProcW(window, number, first, second);
    const text name = digits(number);
    if (!noted.empty()) noted += u';';
    note(name);
    if (first) note(digits(static_cast<std::int64_t>(first)));
    if (number == message::print) {
        const auto& how = *reinterpret_cast<const print_block*>(second);
        for (const std::int32_t each :
             {std::int32_t{how.copies}, how.is_collated, how.has_no_dialog, how.unused78})
            note(digits(each));
        note(how.pages ? how.pages : u"null");
    }
    if (number == message::copy_document)
        call{name, reinterpret_cast<char16_t*>(second), static_cast<std::int32_t>(first)}.end();
    return answer_of(name, 0);
}

}  // namespace

// The entries have other names here, since richtext.h declares them with their arguments.
#define ENTRY(name, result, parameters)                                              \
    extern "C" __attribute__((visibility("default")))                                \
    word of_##name(word, word, word, word, word, word, word, word) asm(#name);       \
    word of_##name(word a, word b, word c, word d, word e, word f, word g, word h) { \
        const word given[]{a, b, c, d, e, f, g, h};                                  \
        return entry<result parameters>::answer(&(u"" #name)[4], given);             \
    }
#include "richtext.def"
#undef ENTRY

extern "C" void FN_RTCGTSetInstHandle(HMODULE module);
extern "C" void FN_RTCFreeLibrary();

// The window class of the real library, if that was loaded before.
static WNDCLASSEXW theirs{};

OV_EXPORT void install() {
    WNDCLASSEXW now{};
    if (GetClassInfoExW(nullptr, rich_text::control_kind, &now) && now.lpfnWndProc != procedure) {
        theirs = now;
        theirs.lpszClassName = rich_text::control_kind;
    }
    UnregisterClassW(rich_text::control_kind, nullptr);
    gui::register_kind(rich_text::control_kind, procedure);
    FN_RTCGTSetInstHandle(win::hold_module(win::module_of(&noted)));  // the runtime releases it
    answers.clear();
    noted.clear();
}
OV_EXPORT void install_empty() { FN_RTCGTSetInstHandle(LoadLibraryW(u"dialtest.dll")); }
OV_EXPORT void release() { FN_RTCFreeLibrary(); }
// Removes the window class, so that another library can register its own.
OV_EXPORT void leave() {
    UnregisterClassW(rich_text::control_kind, nullptr);
    if (theirs.lpfnWndProc) RegisterClassExW(&theirs);
}
OV_EXPORT void answer(const char16_t* name, const char16_t* what) { answers[name] = what; }
OV_EXPORT const char16_t* asked() {
    static text last;
    last = std::exchange(noted, {});
    return last.c_str();
}
// Sends a notification of the control to its parent.
OV_EXPORT std::int32_t tell(std::int32_t code, const char16_t* name, std::int32_t first,
                            std::int32_t second) {
    told_text = name;
    if (*name)
        told.name = {told_text.c_str()};
    else if (code == static_cast<std::int32_t>(rich_text::told::key))
        told.key = {static_cast<std::uint16_t>(first), 0, static_cast<std::uint32_t>(second)};
    else
        told.page = {first, second, first + second};
    const auto sent = static_cast<WPARAM>(GetDlgCtrlID(shown)) | static_cast<WPARAM>(code) << 16;
    return static_cast<std::int32_t>(
        SendMessageW(GetParent(shown), WM_COMMAND, sent, reinterpret_cast<LPARAM>(shown)));
}
