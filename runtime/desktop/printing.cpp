// Script functions for printing. Jobs are numbered in their session, and fonts in their job.
#include <algorithm>

#include "controls/controls.h"
#include "desktop/printers.h"
#include "engine/waitingscript.h"
#include "gridlets/gridlets.h"
#include "objmgr/attachments.h"
#include "objmgr/rtdata.h"
#include "printedjob.h"
#include "shr/ansi.h"
#include "sysfunc/arguments.h"
#include "sysfunc/units.h"
#include "systemtypes/gridlet.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

using namespace sysfunc;
using desktop::printed_job;

namespace {

// The printing state of one session, which owns its open jobs. Numbers start at 1 and go up, so
// the number of a closed job isn't given out again, and the last entry of the map is the job
// opened most recently.
struct printing {
    gui::printer_choice choice;  // for the next job
    std::map<std::int32_t, std::unique_ptr<printed_job>> jobs;
    std::int32_t last_number = 0;
};

printing& printing_of(COB_THIS* session) { return session->attached->get<printing>(); }

// Returns null for a number that isn't open. The map keeps the ownership, so the pointer is good
// until the job is closed or cancelled; look it up again after anything that may run script code.
printed_job* job_of(COB_THIS* session, std::int32_t number) {
    const printing& all = printing_of(session);
    const auto found = all.jobs.find(number);
    return found != all.jobs.end() ? found->second.get() : nullptr;
}

HWND active_window(COB_THIS* session) {
    const HWND active = FN_RtActiveWnd(session);
    // A window without a record counts as none. choose_usual_printer() then opens no dialog, while
    // desktop::choose_printer() passes the null on as the owner.
    return app::record_of(active) ? active : nullptr;
}

// Serves functions whose first argument is a job. `call` reads the other arguments and returns the result.
// Without such a job it gets null, and must still read them.
template <typename Call>
std::uint32_t with_job(COB_THIS* session, std::uint32_t count, const char16_t* name, Call call) {
    if (is_refused(session, name)) return 0;
    arguments given(session, count);
    const std::int32_t number = given.long_number();
    return call(given, job_of(session, number));
}

// `read` reads the other arguments and returns a function, which is called with the job.
template <typename Read>
std::uint32_t give_done(COB_THIS* session, std::uint32_t count, const char16_t* name, Read read) {
    return with_job(session, count, name, [&](arguments& given, printed_job* job) {
        // The arguments are read even without a job, since a null among them decides the result
        // first: null arguments give null, and a missing job or a failed step gives a failure. The
        // step runs after both checks, so it may change the job.
        const auto step = read(given);
        if (given.has_null()) return give_null(session, type_int);
        return give_success(session, job && step(*job));
    });
}

// Like give_done(), for functions that return a number: -1 when it doesn't fit in 16 bits.
template <typename Read>
std::uint32_t give_measure(COB_THIS* session, std::uint32_t count, const char16_t* name, Read read) {
    return with_job(session, count, name, [&](arguments& given, printed_job* job) {
        const auto ask = read(given);
        if (given.has_null()) return give_null(session, type_int);
        const std::int32_t number = job ? ask(*job) : -1;
        // The result is an int of 16 bits: 32767 is returned as it is, and 32768 becomes -1, the
        // same answer as for a missing job.
        return give_int(
            session, number < 0 || number > INT16_MAX ? std::int16_t{-1} : static_cast<std::int16_t>(number));
    });
}

printed_job::place read_place(arguments& given) {
    // Reading an argument moves on to the next one, so x has to be read in a statement or
    // initializer before y. read_box() depends on the same order for its corner and size.
    const std::int32_t x = given.int_number();
    return {x, given.int_number()};
}
printed_job::box read_box(arguments& given) {
    const printed_job::place corner = read_place(given), size = read_place(given);
    return {corner.x, corner.y, size.x, size.y};
}

std::uint32_t give_shape(COB_THIS* session, std::uint32_t count, const char16_t* name,
                         draw::shape_kind kind) {
    return give_done(session, count, name, [kind](arguments& given) {
        const printed_job::box where = read_box(given);
        // The corner is an argument of the rounded kind alone, and stands between the box and the
        // thickness. For the others nothing may be read here, or the thickness would be taken for
        // a corner.
        const printed_job::place corner =
            kind == draw::shape_kind::rounded ? read_place(given) : printed_job::place{};
        // The capture reads the thickness while the function is being made, thus before
        // give_done() checks for nulls. Reading it in the body would be too late.
        return [=, thickness = given.int_number()](printed_job& job) {
            return job.shape(kind, where, corner, thickness);
        };
    });
}

// Prints a text for Print(). Without a position the line ends after it.
std::uint32_t print_text(COB_THIS* session, std::uint32_t count, const value_record* (&given)[5]) {
    for (std::uint32_t i = 0; i < count; ++i)
        if (!given[i] || given[i]->is_null()) return give_null(session, type_int);
    // A number in second place is a column to move to before the text, which then comes third.
    // Print(job, 100, "a", 500) has its text at index 2 and its second column at index 3;
    // Print(job, "a", 500) has them at 1 and 2.
    const bool tab_first = is_number(*given[1]);
    const value_record* const text = given[tab_first ? 2 : 1];
    const std::uint32_t second_tab = tab_first ? 3 : 2;
    printed_job* const job = job_of(session, ot_get_long_value(session, given[0]));
    const char16_t* const letters =
        text && text->type == type_string ? ot_get_string_value(session, text) : nullptr;
    if (!job || !letters) return give_success(session, false);
    if (count == 2) return give_success(session, job->write_line(letters));
    // The steps run from left to right and stop at the first that fails. write() gets no place and
    // so begins at the cursor, where move_to() has left it; the second column is set after the
    // text, for the next output.
    bool done = !tab_first || job->move_to(ot_get_int_value(session, given[1]));
    done = done && job->write(letters);
    if (done && second_tab < count) done = job->move_to(ot_get_int_value(session, given[second_tab]));
    return give_success(session, done);
}

std::uint32_t print_window(COB_THIS* session, std::uint32_t count, const value_record* (&given)[5]) {
    for (std::uint32_t i = 0; i < count; ++i)
        if (!given[i] || given[i]->is_null()) return give_null(session, type_int);
    FN_CTLDATA* const record = app::record_of(session, session->current_object);
    printed_job* const job = job_of(session, ot_get_long_value(session, given[0]));
    RECT inner{};
    if (!job || !record || !GetClientRect(record->window, &inner)) return give_success(session, false);
    // Numbers that are left out stay 0, and a width or height of 0 means the window's own size.
    // Print(job, 10, 20) therefore prints the window unscaled at 10, 20.
    std::int32_t numbers[4]{};
    for (std::uint32_t i = 1; i < count; ++i) numbers[i - 1] = ot_get_int_value(session, given[i]);
    return give_success(
        session, job->put({inner.right, inner.bottom}, {numbers[0], numbers[1], numbers[2], numbers[3]},
                          [&](draw::painter& on) { controls::paint_on_paper(*record, on); }));
}

// Paints the session's own windows, the lowest first.
void paint_screen(COB_THIS* session, draw::painter& on) {
    const std::vector<HWND> own = app::list_windows(session);
    if (own.empty()) return;
    // GW_HWNDLAST is the bottom of the stacking order and GW_HWNDPREV the window above, so higher
    // windows paint over lower ones as on the screen.
    for (HWND each = GetWindow(GetAncestor(own[0], GA_ROOT), GW_HWNDLAST); each;
         each = GetWindow(each, GW_HWNDPREV)) {
        // The walk passes the windows of other programs too, so those outside the session's list
        // are left out, along with hidden and minimized ones.
        if (!std::ranges::count(own, each) || !IsWindowVisible(each) || IsIconic(each)) continue;
        POINT corner{};
        ClientToScreen(each, &corner);
        // The origin moves to where the window's client area lies on the screen, so that the
        // windows keep their distances on paper.
        const auto there = on.move_origin({corner.x, corner.y});
        if (FN_CTLDATA* const shown = app::record_of(each)) controls::paint_on_paper(*shown, on);
    }
}

// Returns one byte for each character, as scripts write printer codes. A text with characters above 255 is
// converted to the usual encoding.
std::string bytes_of(std::u16string_view text) {
    // One such character is enough to convert the whole text, including those from 128 to 255.
    // Without one, U+001B becomes the byte 1B and U+00E9 the byte E9. A failed conversion gives no
    // bytes.
    if (std::ranges::any_of(text, [](char16_t unit) { return unit > 0xFF; }))
        return shr::to_ansi(text).value_or(std::string());
    return {text.begin(), text.end()};
}

std::uint32_t choose_usual_printer(COB_THIS* session, const char16_t* name) {
    if (is_refused(session, name) || engine::is_in_formula(session, name)) return 0;
    gui::printer_choice& choice = printing_of(session).choice;
    const HWND owner = active_window(session);
    const auto chosen = owner ? gui::choose_printer(owner, choice) : std::nullopt;
    // The settings are kept for later jobs, but not the page range from the dialog, which lies
    // outside them. Jobs that are already open aren't affected.
    if (chosen) choice.settings = chosen->settings;
    return give_success(session, chosen.has_value());
}

}  // namespace

bool desktop::choose_printer(COB_THIS* session, bool asks, gui::printer_choice& choice) {
    // Copied first, because the next line replaces `choice` with the session's own. Of the
    // caller's wishes, the paper and the landscape format are then put back.
    const draw::print_settings wanted = choice.settings;
    choice = printing_of(session).choice;
    if (!wanted.paper.empty()) choice.settings.paper = wanted.paper;
    // A caller can ask for landscape but can't undo it: false leaves the session's setting as it
    // is.
    choice.settings.landscape |= wanted.landscape;
    if (!asks) return true;
    const auto chosen = gui::choose_printer(active_window(session), choice);
    // What the user chooses here goes to the caller alone; the session's choice for later jobs
    // stays the same. After a refusal `choice` still holds the values that were proposed.
    if (chosen) choice = *chosen;
    return chosen.has_value();
}

OV_EXPORT std::uint32_t fnPrintOpen(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"PrintOpen")) return 0;
    arguments given(session, count);
    const std::u16string title(given.has_more() ? given.text() : u"");
    const bool asks = given.has_more() && given.enumerated();
    if (given.has_null()) return give_null(session, type_long);
    gui::printer_choice choice;
    // A declined dialog and a job that can't be opened both give -1. The number is raised further
    // down, so neither uses one up.
    if (!desktop::choose_printer(session, asks, choice)) return give_long(session, -1);
    auto job = printed_job::open(title, choice);
    if (!job) return give_long(session, -1);
    printing& all = printing_of(session);
    all.jobs[++all.last_number] = std::move(job);
    return give_long(session, all.last_number);
}

OV_EXPORT std::uint32_t fnPrintClose(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"PrintClose")) return 0;
    arguments given(session, count);
    const std::int32_t number = given.long_number();
    if (given.has_null()) return give_null(session, type_int);
    if (!job_of(session, number)) return give_success(session, false);
    // The job leaves the map before it is closed, so its number is gone even when close() fails.
    // The extracted node owns the job and destroys it on return. mapped() needs a node that isn't
    // empty, hence the check above.
    const auto job = printing_of(session).jobs.extract(number);
    return give_success(session, job.mapped()->close());
}

OV_EXPORT std::uint32_t fnPrintCancel(COB_THIS* session, std::uint32_t count) {
    constexpr std::uint32_t stop_printing = 1351;
    if (is_refused(session, u"PrintCancel")) return 0;
    arguments given(session, count);
    const std::int32_t number = given.has_more() ? given.long_number() : 0;
    if (given.has_null()) return give_null(session, type_int);
    // The message goes out even when the number turns out to be unknown or no job is open. The
    // jobs are looked up after it, so changes made meanwhile are seen.
    FN_RtBroadcast(session, system_type::gridlet::id, stop_printing, 0, 0);
    if (count)
        return give_success(session, job_of(session, number) && printing_of(session).jobs.erase(number));
    // Without a number, the last open job is cancelled.
    auto& jobs = printing_of(session).jobs;
    if (jobs.empty()) return give_success(session, false);
    // The map is sorted by number, so its last entry is the job opened most recently.
    jobs.erase(std::prev(jobs.end()));
    return give_success(session, true);
}

OV_EXPORT std::uint32_t fnPrintPage(COB_THIS* session, std::uint32_t count) {
    return give_done(session, count, u"PrintPage",
                     [](arguments&) { return [](printed_job& job) { return job.next_page(); }; });
}

OV_EXPORT std::uint32_t fnPrint(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"Print")) return 0;
    arguments given(session, count);
    // The values are taken unconverted, since their types decide which form of Print was called.
    // Places without an argument stay null.
    const value_record* all[5]{};
    count = std::min<std::uint32_t>(count, std::size(all));
    for (std::uint32_t i = 0; i < count; ++i) all[i] = given.value();
    const auto is_text = [](const value_record* value) { return value && value->type == type_string; };
    // Neither of the two places that can hold a text has one, so the numbers are a position for
    // printing a window. Print(job, 10, 20) comes here, while Print(job, 10, "a") prints a text.
    if (count >= 3 && !is_text(all[1]) && !is_text(all[2])) return print_window(session, count, all);
    return print_text(session, std::min(count, 4u), all);
}

OV_EXPORT std::uint32_t fnPrintText(COB_THIS* session, std::uint32_t count) {
    return give_measure(session, count, u"PrintText", [](arguments& given) {
        const std::u16string_view text = given.text();
        const printed_job::place where = read_place(given);
        return [=, font = given.has_more() ? given.int_number() : -1](printed_job& job) {
            const std::int32_t before = job.font_in_use();
            // An unknown font ends the call before anything is written, and leaves the font in use
            // as it was.
            if (font >= 0 && !job.use_font(font)) return -1;
            const bool done = job.write(text, where);
            // The font applies to this text alone. The result is the cursor's column behind the
            // text, so a script can continue there.
            job.use_font(before);
            return done ? job.x() : -1;
        };
    });
}

OV_EXPORT std::uint32_t fnPrintWidth(COB_THIS* session, std::uint32_t count) {
    return give_measure(session, count, u"PrintWidth", [](arguments& given) {
        return [text = given.text()](printed_job& job) { return job.width_of(text); };
    });
}

OV_EXPORT std::uint32_t fnPrintX(COB_THIS* session, std::uint32_t count) {
    return give_measure(session, count, u"PrintX",
                        [](arguments&) { return [](printed_job& job) { return job.x(); }; });
}

OV_EXPORT std::uint32_t fnPrintY(COB_THIS* session, std::uint32_t count) {
    return give_measure(session, count, u"PrintY",
                        [](arguments&) { return [](printed_job& job) { return job.y(); }; });
}

OV_EXPORT std::uint32_t fnPrintLine(COB_THIS* session, std::uint32_t count) {
    return give_done(session, count, u"PrintLine", [](arguments& given) {
        const printed_job::place from = read_place(given), to = read_place(given);
        return
            [=, thickness = given.int_number()](printed_job& job) { return job.line(from, to, thickness); };
    });
}

OV_SYSTEM_FUNCTION(fnPrintRect, give_shape, u"PrintRect", draw::shape_kind::rectangle)
OV_SYSTEM_FUNCTION(fnPrintOval, give_shape, u"PrintOval", draw::shape_kind::oval)
OV_SYSTEM_FUNCTION(fnPrintRoundRect, give_shape, u"PrintRoundRect", draw::shape_kind::rounded)

OV_EXPORT std::uint32_t fnPrintBitmap(COB_THIS* session, std::uint32_t count) {
    return give_done(session, count, u"PrintBitmap", [session](arguments& given) {
        const std::u16string_view name = given.text();
        return [=, where = read_box(given)](printed_job& job) {
            // The picture is looked up when the step runs, so not for a call with a null argument
            // or without a job.
            const auto picture = windows::find_picture(session, name);
            return picture && job.put(*picture, where);
        };
    });
}

OV_EXPORT std::uint32_t fnPrintScreen(COB_THIS* session, std::uint32_t count) {
    return give_done(session, count, u"PrintScreen", [session](arguments& given) {
        // Without a size both numbers are 0, which prints the screen at its own size, 96 pixels to
        // the inch.
        const printed_job::place corner = read_place(given),
                                 size = given.has_more() ? read_place(given) : printed_job::place{0, 0};
        return [=](printed_job& job) {
            const FN_SCREEN screen = sysfunc::measure_screen();
            return screen.width > 0 &&
                   job.put({screen.width, screen.height}, {corner.x, corner.y, size.x, size.y},
                           [&](draw::painter& on) { paint_screen(session, on); });
        };
    });
}

OV_EXPORT std::uint32_t fnPrintGridlet(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"PrintGridlet")) return 0;
    arguments given(session, count);
    const std::int32_t number = given.long_number();
    const auto gridlet = gridlets::find(session, given.object());
    // Checked after both arguments have been read, and before a missing job or Gridlet counts as a
    // failure.
    if (given.has_null()) return give_null(session, type_int);
    printed_job* const job = job_of(session, number);
    if (!job || !gridlet || !gridlet->has_definition()) return give_success(session, false);
    // An event of the Gridlet may close the job between two pages.
    const auto put_page = [&](const auto& paint) {
        printed_job* const open = job_of(session, number);
        return open && open->put_page(paint);
    };
    // The size of a page is asked for once, before the first page; put_page() then answers false
    // as soon as the job is gone, so the pointer `job` isn't used again.
    return give_success(session, gridlet->print_on(job->pixels_on_page(), put_page) == gridlet::answer::done);
}

OV_EXPORT std::uint32_t fnPrintDefineFont(COB_THIS* session, std::uint32_t count) {
    return give_done(session, count, u"PrintDefineFont", [](arguments& given) {
        const std::int32_t number = given.int_number();
        draw::font_request request;
        request.face = given.text();
        const std::int32_t size = given.int_number();
        request.weight = given.int_number();
        const int pitch = given.enumerated(), family = given.enumerated();
        // The pitch takes the lowest two bits and the family bits 4 to 6; higher bits of either
        // are dropped. Pitch 1 and family 3 give 0x31, the value that font 0 has.
        request.pitch_and_family = static_cast<std::uint8_t>((pitch & 3) | (family & 7) << 4);
        request.italic = given.enumerated() != 0;
        request.underlined = given.enumerated() != 0;
        return [=](printed_job& job) {
            // Numbers below 1 are refused, so font 0 stays the one that the job began with. A
            // number that is already defined gets the new font, which takes effect at once if it
            // is in use.
            if (number < 1) return false;
            job.define_font(number, printed_job::find_font(request, size));
            return true;
        };
    });
}

OV_EXPORT std::uint32_t fnPrintSetFont(COB_THIS* session, std::uint32_t count) {
    return give_measure(session, count, u"PrintSetFont", [](arguments& given) {
        return [number = given.int_number()](printed_job& job) {
            // The font stays in use after this call, unlike the one given to PrintText. The result
            // is its line height in display units, without the spacing factor.
            return job.use_font(number) ? job.line_height() : -1;
        };
    });
}

OV_EXPORT std::uint32_t fnPrintSetSpacing(COB_THIS* session, std::uint32_t count) {
    return give_done(session, count, u"PrintSetSpacing", [](arguments& given) {
        return [factor = given.double_number()](printed_job& job) {
            // Written this way round, the test refuses not-a-number as well as 0 and values below
            // it.
            if (!(factor > 0)) return false;
            job.set_spacing(factor);
            return true;
        };
    });
}

OV_EXPORT std::uint32_t fnPrintSend(COB_THIS* session, std::uint32_t count) {
    return give_done(session, count, u"PrintSend", [](arguments& given) {
        const std::u16string_view text = given.text();
        // The number has no effect, but it is read so that a null there makes the result null.
        if (given.has_more()) given.int_number();
        return [text](printed_job& job) { return job.send(bytes_of(text)); };
    });
}

OV_EXPORT std::uint32_t fnPrintSetup(COB_THIS* session, std::uint32_t) {
    return choose_usual_printer(session, u"PrintSetup");
}
OV_EXPORT std::uint32_t fnSetupPrinter(COB_THIS* session, std::uint32_t) {
    return choose_usual_printer(session, u"SetupPrint");
}

OV_EXPORT std::uint32_t fnSetPrinter(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"SetPrinter")) return 0;
    arguments given(session, count);
    const std::u16string name(given.text());
    // A null name gives a failure here, where most functions in this file return null.
    if (given.has_null()) return give_success(session, false);
    const std::vector<draw::printer> printers = draw::find_printers();
    const bool found = std::ranges::count(printers, name, &draw::printer::name) > 0;
    // The name must match exactly, including upper and lower case. The other settings stay, and
    // jobs already open keep their printer.
    if (found) printing_of(session).choice.settings.printer = name;
    return give_success(session, found);
}

OV_EXPORT std::uint32_t fnGetPrinter(COB_THIS* session, std::uint32_t) {
    if (is_refused(session, u"GetPrinter")) return 0;
    // A printer chosen for the session comes before the system's usual one. With neither, the
    // result is an empty text.
    const std::u16string& chosen = printing_of(session).choice.settings.printer;
    if (!chosen.empty()) return give_text(session, chosen);
    const std::vector<draw::printer> printers = draw::find_printers();
    const auto usual = std::ranges::find(printers, true, &draw::printer::usual);
    return give_text(session, usual == printers.end() ? u"" : usual->name);
}

OV_EXPORT std::uint32_t fnGetPrinters(COB_THIS* session, std::uint32_t) {
    if (is_refused(session, u"GetPrinters")) return 0;
    std::u16string names;
    // A line break follows the last name too, so two printers give two line breaks, and none gives
    // an empty text.
    for (const draw::printer& each : draw::find_printers()) names.append(each.name).append(u"\r\n");
    return give_text(session, names);
}
