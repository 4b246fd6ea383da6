// Functions that describe the machine and the running program, and start other programs.
#include <sys/utsname.h>

#include <cstdio>

#include "engine/errornumbers.h"
#include "objmgr/names.h"
#include "objmgr/objects.h"
#include "objmgr/rtdata.h"
#include "shr/process.h"
#include "sysfunc/arguments.h"
#include "sysfunc/units.h"
#include "sysfunc/version.h"
#include "systemtypes/base.h"
#include "win/module.h"
#include "win/sync.h"

using namespace sysfunc;

namespace {

using field = system_type::environment::field;

// The name comes from the program's own message text own_language, so that text decides the
// language number. It has to match an entry by the rules of name_equal; a name that is not in the
// table gives 9.
std::int16_t resource_language() {
    constexpr std::int16_t english = 9;
    constexpr std::pair<std::u16string_view, std::int16_t> languages[] = {
        {u"French", 1036},  {u"Danish", 1030}, {u"German", 1031},  {u"Dutch", 1043},   {u"Italian", 1040},
        {u"Norwegian", 20}, {u"Spanish", 10},  {u"Swedish", 1053}, {u"Japanese", 1041}};
    for (auto [name, code] : languages)
        if (objmgr::name_equal()(name, win::find_string(error::own_language))) return code;
    return english;
}

// Major and minor number of the kernel.
std::pair<std::int16_t, std::int16_t> system_version() {
    // The pair starts as 0 and 0, which stay if uname fails or the release does not begin with
    // numbers.
    std::pair<std::int16_t, std::int16_t> numbers;
    if (utsname system; uname(&system) == 0)
        std::sscanf(system.release, "%hd.%hd", &numbers.first, &numbers.second);
    return numbers;
}

void describe_screen(COB_THIS* session, OB_OBJECT* environment) {
    FN_SCREEN screen = sysfunc::measure_screen();
    ob_set_long_field(session, environment, field::screenwidth, screen.width);
    ob_set_long_field(session, environment, field::screenheight, screen.height);
    // 24 bits give 16777216 colors, and 0 bits give 0 instead of 1. The remainder is taken before
    // the shift and keeps its count below 64, as a larger one is undefined for this type.
    std::int64_t colors = screen.color_bits ? std::int64_t{1} << screen.color_bits % 64 : 0;
    // This field is set by pointer, unlike the width and height above, so it gets what
    // ob_dup_longlong returns and not the address of the local variable.
    ob_set_ptr_field(session, environment, field::colors, ob_dup_longlong(session, &colors));
}

// System and processor have the number 0: scripts have none for Linux on x86-64.
void describe(COB_THIS* session, OB_OBJECT* environment) {
    // A session without runtime data counts as development, just like one whose flag is not set.
    bool is_program = session->rtdata && session->rtdata->start_flags & run_from_executable;
    auto [system_major, system_minor] = system_version();
    // Each row is written by the same call for int fields, so a value has to fit in 16 bits. Wider
    // ones are set in describe_screen.
    const std::pair<std::uint32_t, std::int16_t> numbers[] = {
        {field::fromdevelopment, !is_program},
        {field::majorversion, version::major},
        {field::minorversion, version::minor},
        {field::fixversion, version::fix},
        {field::buildnumber, version::build},
        {field::ostype, 0},
        {field::osmajorversion, system_major},
        {field::osminorversion, system_minor},
        {field::osfixversion, 0},
        {field::processorkind, 0},
        {field::setting10, 0},
        {field::machinecode, session->native_code_app != 0},
        {field::language, resource_language()},
        {field::setting16, 1},
        {field::processbits, 64}};
    for (auto [number, value] : numbers) ob_set_int_field(session, environment, number, value);
    describe_screen(session, environment);
}

}  // namespace

// The object is filled in place through the reference. A null reference gives a null result, and
// one without an object reports failure and sets no field.
OV_EXPORT std::uint32_t fnGetEnvironment(COB_THIS* session, std::uint32_t count) {
    value_record held = arguments(session, count).reference().look();
    if (held.is_null()) return give_null(session, type_int);
    if (held.bits) describe(session, held.pointer<OB_OBJECT>());
    return give_success(session, held.bits != 0);
}

// Without runtime data or a command line the result is an empty text, not null.
OV_EXPORT std::uint32_t fnCommandParm(COB_THIS* session, std::uint32_t) {
    const char16_t* line = session->rtdata ? session->rtdata->command_line : nullptr;
    return give_text(session, line ? line : u"");
}

OV_EXPORT std::uint32_t fnCPU(COB_THIS* session, std::uint32_t) {
    std::uint32_t start = session->rtdata ? session->rtdata->start_tick : 0;
    // The subtraction is unsigned, so it stays right when the tick counter wraps: a start of
    // 0xFFFFFFF0 and a present value of 0x10 give 32. Without runtime data the start is 0 and the
    // result is the bare counter.
    return give_long(session, static_cast<std::int32_t>(GetTickCount() - start));
}

// Only programs made with this system can be told how to show their window.
OV_EXPORT std::uint32_t fnRun(COB_THIS* session, std::uint32_t count) {
    // A refused call ends before its arguments are read, and returns 0 without giving a result.
    if (is_refused(session, u"Run")) return 0;
    arguments given(session, count);
    std::u16string_view command_line = given.text();
    // windowstate counts from 0, SW_ numbers count from 1. Unknown numbers are passed on as they are.
    std::int32_t state = given.has_more() ? given.enumerated() : 0;
    // 0, 1 and 2 become 1, 2 and 3, while -1 or 7 stay unchanged.
    if (state >= 0 && state <= 2) ++state;
    // Asked after both arguments are read and before the program starts, so a null in either
    // starts nothing.
    if (given.has_null()) return give_null(session, type_int);
    return give_success(session, shr_run_program(command_line, state));
}

// Always fails: there is no language for such scripts on this system.
OV_EXPORT std::uint32_t fnDoScript(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"DoScript")) return 0;
    arguments given(session, count);
    // The script text is not used, but has to be read so that the next argument is the reference.
    given.text();
    // The caller's text is emptied even if the script is null, so no old message is left in it.
    given.reference().set_text(u"");
    return given.has_null() ? give_null(session, type_int) : give_int(session, -1);
}
