// Objects that synchronise data by another program. Their settings are stored in the registry, and passed on
// that program's command line.
#include <charconv>

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "engine/routineexec.h"
#include "objmgr/callscopes.h"
#include "objmgr/linker.h"
#include "shr/process.h"
#include "shr/textview.h"
#include "syncrun.h"
#include "sysfunc/nativepart.h"
#include "sysfunc/objectfields.h"
#include "sysfunc/programfiles.h"
#include "sysfunc/registry.h"
#include "systemtypes/services.h"
#include "win/module.h"
#include "win/path.h"
#include "win/utf8.h"

using sysfunc::arguments;

namespace {

using base = system_type::syncbase::field;
using client = system_type::qxsync::field;

// Unlike -1, which means that a function failed, this tells the script that calling it can never
// work for this class.
constexpr std::int16_t not_here = -100;  // the class lacks the function
constexpr char16_t program_name[] = u"dbqxsync";

// A setting, by the name of its field.
struct setting {
    std::uint32_t field;
    std::u16string_view name;
    enum class kind : unsigned char { text, number, secret } is;
    bool of_client = false;              // only the class qxsync has this setting
    // For a setting with 0 here, a 0 in the registry counts as found but does not overwrite the
    // field. The default has no effect of its own, since fits_field refuses 4294967295 anyway.
    std::uint32_t nothing = UINT32_MAX;  // a number in the registry that leaves the field as it is
};
// One table serves the command line and both directions of the registry, so a name here is at once
// the option and the name of the registry value. Renaming a row breaks stored settings. The order
// is that of the words on the command line. Rows of the kind secret are skipped in all these
// loops; environment() passes the secrets on instead.
constexpr setting settings[]{
    {base::text3, u"text3", setting::kind::text},
    {base::password, u"password", setting::kind::secret},
    {base::text5, u"text5", setting::kind::text},
    {base::text6, u"text6", setting::kind::secret},
    {base::text7, u"text7", setting::kind::text},
    {base::text8, u"text8", setting::kind::text},
    {base::value1, u"value1", setting::kind::number},
    {base::value2, u"value2", setting::kind::number},
    {base::text12, u"text12", setting::kind::text},
    {base::text13, u"text13", setting::kind::text},
    {base::programlevel, u"programlevel", setting::kind::number, false, 0},
    {base::value3, u"value3", setting::kind::number},
    {base::text16, u"text16", setting::kind::text},
    {base::text17, u"text17", setting::kind::text},
    {base::value4, u"value4", setting::kind::number, false, 0},
    {client::text21, u"text21", setting::kind::text, true},
    {client::text22, u"text22", setting::kind::text, true},
    {client::text23, u"text23", setting::kind::text, true},
    {client::text24, u"text24", setting::kind::text, true},
};

// An empty type used as a mark: create attaches it to the object under base::client, destroy ends
// it, and sync_call looks for it under the same key. The three must agree on that key.
struct sync_part {};  // the functions of an object without this part do nothing

// One call of a function. After a failure, the object's error text tells the reason.
class sync_call {
  public:
    // Holds the current object as it is at the start of the call, because a run handles events,
    // and their scripts may change or destroy things before the call is over.
    explicit sync_call(COB_THIS* session)
        : session_(session),
          object_(session, session->current_object),
          can_work_(sysfunc::part_of<sync_part>(session, object_, base::client)) {}

    bool can_work() const { return can_work_; }
    COB_THIS* session() const { return session_; }
    OB_OBJECT* object() const { return object_; }
    // The classes share these functions, but the fields text21 to text24 belong to qxsync alone.
    // They may be touched only when this is true.
    bool is_client() const {
        return ob_get_obinst_system_class(session_, object_) == system_type::qxsync::id;
    }

    std::u16string_view text(std::uint32_t field) const {
        return sysfunc::object_fields(session_, object_).text(field);
    }
    bool is_null(std::uint32_t field) const { return !ob_get_ptr_field(session_, object_, field); }
    // Does nothing once the object is gone, so an error can still be reported after a script has
    // destroyed it.
    void set_text(std::uint32_t field, std::u16string_view text) const {
        if (object_.exists()) sysfunc::object_fields(session_, object_).set_text(field, text);
    }
    // A null field counts as 0, but as 1 for value4. The difference shows on the command line,
    // where 0 is left out: a null value4 gives --value4=1, a value4 set to 0 gives no word.
    std::int32_t number(const setting& of) const {
        value_record value{};
        ob_get_field(session_, object_, of.field, &value);
        return !value.is_null() ? value.as_int() : of.field == base::value4 ? 1 : 0;
    }

    // Returns -1 so that a caller can set the text and leave in one statement. The text must be
    // set after answer() has cleared the old one.
    int fail(std::uint32_t message) {
        set_text(base::errortext, win::find_string(message));
        return -1;
    }

    // Returns the words of the command line, without the program.
    std::u16string command_line() const {
        // With text3 as "my db" and programlevel as 10, the line is "--text3=my db"
        // --programlevel=10. The quotes enclose the whole word with its name. Empty texts and
        // zeros are omitted, so the program cannot tell them from settings that were never made.
        std::u16string line;
        for (const setting& each : settings) {
            if (each.is == setting::kind::secret || (each.of_client && !is_client())) continue;
            std::u16string value;
            if (each.is == setting::kind::text)
                value = text(each.field);
            else if (const std::int32_t given = number(each))
                value = shr::digits(given);
            if (value.empty()) continue;
            line.append(line.empty() ? u"" : u" ")
                .append(quoted(u"--" + std::u16string(each.name) + u"=" + value));
        }
        return line;
    }

    // Returns the secrets, which must not be on the command line: every user of the machine can read that.
    std::vector<std::string> environment(const std::u16string& new_password) const {
        std::vector<std::string> all;
        // A value abc gives NAME=abc, while an empty value gives the bare name without an equals
        // sign. All three names are therefore in the list on each run, also when there is no new
        // password.
        const auto add = [&](const char* name, std::u16string_view value) {
            all.push_back(value.empty() ? name : std::string(name).append("=").append(win::to_utf8(value)));
        };
        add("ORVANT_SYNC_PASSWORD", text(base::password));
        add("ORVANT_SYNC_TEXT6", text(base::text6));
        add("ORVANT_SYNC_NEWPASSWORD", new_password);
        return all;
    }

    // Looks in the folders of the application's sources and library, then along PATH; empty if not found.
    std::u16string program() const {
        const std::u16string file = sysfunc::program_file(session_);
        const std::size_t slash = file.find_last_of(u"/\\");
        // For /app/main.cob the folders are /app/main and then /app. The maximum keeps a dot in a
        // folder's name from cutting the path there: /a.b/main gives /a.b/ first. Without any dot,
        // the whole name is taken as the first folder.
        if (slash != file.npos)
            for (const std::u16string& folder :
                 {file.substr(0, std::max(file.rfind(u'.'), slash + 1)), file.substr(0, slash)})
                if (const std::u16string path = folder + u"/" + program_name; win::is_plain_file(path))
                    return path;
        return win::from_utf8(shr::find_program(win::to_utf8(program_name)));
    }

    // Returns 1 for the program's status 0, -1 for its status 1 and for failures, else the status.
    int run(std::u16string line, const std::u16string& new_password, bool tells_line) {
        // Each pass makes a new sync_run, so a cancellation, an error or a told status of one run
        // does not reach the next. The line does carry over: what a script made of it is what the
        // event shows before the following run.
        int status = -1;
        for (bool runs_again = true; runs_again;) {
            services::sync_run run(session_, object_);
            if (tells_line) line = told_line(std::move(line));
            // The script of the command line event may have destroyed the object or left an
            // exception. In that case no program is started.
            if (!run.goes_on()) return -1;
            services::sync_run::request wanted{shr::split_command_line(win::to_utf8(line)),
                                               environment(new_password)};
            // The line holds only the options, so the program's path is put before them after the
            // split. A path with spaces thus needs no quoting.
            wanted.words.insert(wanted.words.begin(), win::to_utf8(program()));
            status = run.run(wanted);
            // Only runs that show their line can be repeated, so a change of password runs once.
            // This call may wait and handle messages, whose scripts can destroy the object; hence
            // the test for its existence comes after it.
            runs_again = tells_line && run.runs_again(pause());
            if (!object_.exists()) return -1;
            // Each text replaces the one before it: the program's own error wins over the general
            // one, and the notice of another run wins over both.
            if (!run.has_started()) fail(error::sync_not_started);
            if (!run.error().empty()) set_text(base::errortext, run.error());
            if (runs_again) fail(error::sync_runs_again);
        }
        return status == 0 ? 1 : status == 1 ? -1 : status;
    }

  private:
    // The milliseconds between two runs, which programs before level 10 need.
    std::uint32_t pause() const {
        // A result of 0 makes runs_again skip its wait, and the next run starts at once.
        return object_.exists() && ob_get_int_field(session_, object_, base::programlevel) < 10 ? 1000 : 0;
    }
    static std::u16string quoted(const std::u16string& word) {
        if (word.find_first_of(u" \t\"") == word.npos) return word;
        std::u16string made = u"\"";
        // The length of the run of backslashes directly before the current unit. They are already
        // copied when a quote comes, so slashes + 1 more double them and escape the quote: \"
        // becomes \\\".
        std::size_t slashes = 0;
        for (const char16_t unit : word) {
            // Before a quote, two backslashes make one.
            if (unit == u'"') made.append(slashes + 1, u'\\');
            slashes = unit == u'\\' ? slashes + 1 : 0;
            made += unit;
        }
        return made.append(slashes, u'\\') += u'"';
    }

    // Returns the command line as a script of the object's event has left it.
    std::u16string told_line(std::u16string line) {
        constexpr std::uint16_t command_line_event = 35;
        // The event gets a reference to this value, so the script can replace the text. If the
        // reference cannot be made, the event is not run and the line stays as it was.
        value_record text{reinterpret_cast<std::uint64_t>(sysfunc::copy_text(session_, line)),
                          value_word::heap, type_string},
            argument{};
        const rt_reference reference{0, &text};
        if (rtReferenceArgCreate(session_, &argument, &reference)) {
            const rt_call_target target{0, object_, target_object, 0};
            rtRoutineExec(session_, &target, &argument, 1, command_line_event, 1, 1);
            rtReturnValFree(session_);
        }
        // A script that leaves null does not empty the line; the old one is used. The text has to
        // be copied into the line before rtDataFree releases the value.
        if (const auto* const now = static_cast<const char16_t*>(ot_get_string_value(session_, &text)))
            line = now;
        rtDataFree(session_, &text);
        return line;
    }

    // The order of these members matters: they are initialised as declared, and can_work_ is
    // computed from object_.
    COB_THIS* session_;
    objmgr::object_in_use object_;
    bool can_work_;
};

// A program's status may be any number; cut to 16 bits, it could mean success.
std::uint32_t give(COB_THIS* session, int result) {
    // A told status of 65537 would be cut to 1, the value for success; clamped, it is 32767.
    return sysfunc::give_int(session, static_cast<std::int16_t>(std::clamp(result, INT16_MIN, INT16_MAX)));
}

// Clears the error text, then runs the function's work.
template <class Work>
std::uint32_t answer(COB_THIS* session, const Work& work) {
    sync_call call(session);
    // An object without the part gets -1 and keeps its old error text, because the text is cleared
    // only after this test.
    if (!call.can_work()) return give(session, -1);
    // Cleared before the work, so that any text found afterwards comes from this call.
    // fnQxSync_NewQxpass relies on that to detect errors.
    call.set_text(base::errortext, u"");
    return give(session, work(call));
}

// Other programs may have written a number as a text, and the other way round.
bool is_text(const win::registry_value& value) { return value.type == REG_SZ || value.type == REG_EXPAND_SZ; }
// A text must be a decimal number as a whole: "12" gives 12, while "12a", " 12" and an empty text
// give nothing. "-1" becomes the 64-bit pattern of -1, which fits_field turns back into a signed
// number.
std::optional<std::uint64_t> number_in(const win::registry_value& value) {
    if (!is_text(value)) return value.number();
    const std::string text = win::to_utf8(value.text());
    std::int64_t number = 0;
    const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
    const bool is_whole = read.ec == std::errc() && read.ptr == text.data() + text.size();
    return is_whole ? std::optional(static_cast<std::uint64_t>(number)) : std::nullopt;
}
// The counterpart of number_in: a stored number 12 is read as the text "12". A value that is
// neither a text nor a number is left to value.text().
std::u16string text_in(const win::registry_value& value) {
    const auto number = is_text(value) ? std::nullopt : value.number();
    return number ? shr::digits(*number) : value.text();
}

// Numbers below 0 are written as they lie in 16 bits.
bool fits_field(std::uint64_t number) {
    // Accepts -32768 to 65535. The upper half stands for negative numbers: 65535 passes, and the
    // cast to 16 bits in read_settings makes it -1. A value such as 70000 is refused, since the
    // cast would silently change it.
    const auto value = static_cast<std::int64_t>(number);
    return value >= INT16_MIN && value <= UINT16_MAX;
}

// Returns 1 if the key holds at least one of the settings, even when its value could not be used.
// Without any, the result is -1 and the error text stays empty.
int read_settings(sync_call& call) {
    if (call.is_null(base::syncregistrykey)) return call.fail(error::sync_key_is_null);
    // Held as a string of its own, because the loop writes to fields of the same object while the
    // key is still needed.
    const std::u16string key(call.text(base::syncregistrykey));
    bool has_any = false;
    for (const setting& each : settings) {
        // Secrets and settings of the other class count as not found, so they neither change a
        // field nor make the result 1.
        const auto found = each.is == setting::kind::secret || (each.of_client && !call.is_client())
                               ? std::nullopt
                               : sysfunc::get_registry_value(key, each.name);
        if (!found) continue;
        has_any = true;
        // A number that cannot be read, does not fit or equals the row's `nothing` leaves the
        // field alone. For example, a stored programlevel of 0 keeps the level that the object
        // already has.
        if (each.is == setting::kind::text)
            call.set_text(each.field, text_in(*found));
        else if (const auto number = number_in(*found);
                 number && *number != each.nothing && fits_field(*number))
            ob_set_int_field(call.session(), call.object(), each.field, static_cast<std::int16_t>(*number));
    }
    return has_any ? 1 : -1;
}

int write_settings(sync_call& call) {
    const std::u16string key(call.text(base::syncregistrykey));
    // Writing refuses an empty key as well, whereas reading and the revision test only for null.
    if (key.empty()) return call.fail(error::sync_key_required);
    bool is_written = true;
    for (const setting& each : settings) {
        if (each.is == setting::kind::secret || (each.of_client && !call.is_client())) continue;
        // The cast to 16 bits without sign stores -1 as 65535, which read_settings accepts and
        // turns back into -1. Null numbers are stored as the values that number() puts in their
        // place.
        const auto value =
            each.is == setting::kind::text
                ? win::registry_value::of_text(call.text(each.field))
                : win::registry_value::of_number(static_cast<std::uint16_t>(call.number(each)));
        // The call stands on the right of &=, so it is made for every remaining setting even after
        // one has failed. A failure gives -1, with the other values already written.
        is_written &= sysfunc::set_registry_value(key, each.name, value);
    }
    return is_written ? 1 : -1;
}

int revision(sync_call& call) {
    if (call.is_null(base::syncregistrykey)) return call.fail(error::sync_key_is_null);
    const std::u16string key(call.text(base::syncregistrykey));
    const auto found = sysfunc::get_registry_value(key, u"revision");
    // A missing value and a text that is not a number both give -1 without an error text; only a
    // null key sets one.
    const auto number = found ? number_in(*found) : std::nullopt;
    return number ? static_cast<int>(*number) : -1;
}

// Copies what a structure of parameters holds into the object.
std::uint32_t take_parameters(COB_THIS* session, std::uint32_t count) {
    using given_field = system_type::syncparm::field;
    // Pairs of a field in the structure and its field in the object. Here the secrets do enter the
    // object, from where environment() takes them.
    constexpr std::pair<std::uint32_t, std::uint32_t> pairs[]{
        {given_field::text22, client::text22}, {given_field::text23, client::text23},
        {given_field::text24, client::text24}, {given_field::text6, base::text6},
        {given_field::text3, base::text3},     {given_field::password, base::password}};
    arguments given(session, count);
    OB_OBJECT* const parameters = given.object();
    sync_call call(session);
    if (!call.can_work() || !parameters) return give(session, -1);
    for (const auto& [from, to] : pairs) {
        // Tells the fields of qxsync by their numbers: the test needs them to lie above errortext,
        // and the shared fields in this table not to.
        if (to > base::errortext && !call.is_client()) continue;
        // A null field means "not given" and keeps the object's text, so a script can fill in just
        // the fields it wants to change.
        if (ob_get_ptr_field(session, parameters, from))
            call.set_text(to, sysfunc::object_fields(session, parameters).text(from));
    }
    return give(session, 1);
}

std::uint32_t answer_not_here(COB_THIS* session, std::uint32_t) { return give(session, not_here); }
std::uint32_t create(COB_THIS* session, std::uint32_t) {
    OB_OBJECT* const object = session->current_object;
    // Until this has run for an object, its other functions find no part and give -1 or an empty
    // text.
    if (object) sysfunc::parts_of<sync_part>(session).make(session, object, base::client);
    return give(session, object ? 1 : -1);
}
std::uint32_t destroy(COB_THIS* session, std::uint32_t) {
    return sysfunc::end_part<sync_part>(session, base::client);
}
std::uint32_t get_registry(COB_THIS* session, std::uint32_t) {
    // A refused call returns before a sync_call is made, so the fields and the error text stay
    // untouched.
    return sysfunc::is_refused(session, u"GetSyncReg") ? 0 : answer(session, read_settings);
}
std::uint32_t set_registry(COB_THIS* session, std::uint32_t) {
    return sysfunc::is_refused(session, u"SetSyncReg") ? 0 : answer(session, write_settings);
}
std::uint32_t get_revision(COB_THIS* session, std::uint32_t) {
    const bool is_refused = sysfunc::is_refused(session, u"GetObjectRevisionFromRegistry");
    return is_refused ? 0 : answer(session, revision);
}

}  // namespace

// The second name is the function that does the work. The first class can only be destroyed; the
// second has parameters and registry but no runs; the third has everything, with the functions
// that need arguments or a run defined below.
OV_SYSTEM_FUNCTION(fnSyncBase_CreateObject, answer_not_here)
OV_SYSTEM_FUNCTION(fnSyncBase_SetParm, answer_not_here)
OV_SYSTEM_FUNCTION(fnSyncBase_GetSyncReg, answer_not_here)
OV_SYSTEM_FUNCTION(fnSyncBase_SetSyncReg, answer_not_here)
OV_SYSTEM_FUNCTION(fnSyncBase_NewQxpass, answer_not_here)
OV_SYSTEM_FUNCTION(fnSyncBase_Sync, answer_not_here)
OV_SYSTEM_FUNCTION(fnSyncBase_Cancel, answer_not_here)
OV_SYSTEM_FUNCTION(fnSyncBase_GetObjectRevisionFromRegistry, answer_not_here)
OV_SYSTEM_FUNCTION(fnSyncBase_DestroyObject, destroy)

OV_SYSTEM_FUNCTION(fnVkSync_CreateObject, create)
OV_SYSTEM_FUNCTION(fnVkSync_DestroyObject, destroy)
OV_SYSTEM_FUNCTION(fnVkSync_SetParm, take_parameters)
OV_SYSTEM_FUNCTION(fnVkSync_GetSyncReg, get_registry)
OV_SYSTEM_FUNCTION(fnVkSync_SetSyncReg, set_registry)
OV_SYSTEM_FUNCTION(fnVkSync_GetObjectRevisionFromRegistry, get_revision)
OV_SYSTEM_FUNCTION(fnVkSync_NewQxpass, answer_not_here)
OV_SYSTEM_FUNCTION(fnVkSync_Sync, answer_not_here)
OV_SYSTEM_FUNCTION(fnVkSync_Cancel, answer_not_here)

OV_SYSTEM_FUNCTION(fnQxSync_CreateObject, create)
OV_SYSTEM_FUNCTION(fnQxSync_DestroyObject, destroy)
OV_SYSTEM_FUNCTION(fnQxSync_SetParm, take_parameters)
OV_SYSTEM_FUNCTION(fnQxSync_GetSyncReg, get_registry)
OV_SYSTEM_FUNCTION(fnQxSync_SetSyncReg, set_registry)
OV_SYSTEM_FUNCTION(fnQxSync_GetObjectRevisionFromRegistry, get_revision)

OV_EXPORT std::uint32_t fnQxSync_GetCmdString(COB_THIS* session, std::uint32_t) {
    sync_call call(session);
    // This is the line as made from the settings, before the command line event lets a script
    // change it. Secrets are not part of it.
    return sysfunc::give_text(session, call.can_work() ? call.command_line() : std::u16string());
}
OV_EXPORT std::uint32_t fnQxSync_GetDbqxsyncPath(COB_THIS* session, std::uint32_t) {
    const sync_call call(session);
    return sysfunc::give_text(session, call.can_work() ? call.program() : std::u16string());
}

OV_EXPORT std::uint32_t fnQxSync_Sync(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"Sync")) return 0;
    arguments given(session, count);
    // Asked before the argument is read. A command that was passed is used even if it is empty;
    // only a missing argument makes the settings supply the line.
    const bool has_command = given.has_more();
    const std::u16string command(has_command ? given.text() : std::u16string_view());
    return answer(session, [&](sync_call& call) {
        // Tested inside the work and not earlier, because answer() would clear an error text set
        // before it.
        if (given.has_null()) return call.fail(error::sync_command_is_null);
        return call.run(has_command ? command : call.command_line(), {}, true);
    });
}

OV_EXPORT std::uint32_t fnQxSync_NewQxpass(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"NewQxpass")) return 0;
    arguments given(session, count);
    const std::u16string password(given.text());
    return answer(session, [&](sync_call& call) {
        if (password.empty()) return call.fail(error::new_password_required);
        // The new password travels in the environment only. With false as the last argument, no
        // script sees or changes the line, and the program runs a single time.
        const int result = call.run(call.command_line(), password, false);
        if (result != 1 || !call.object()) return result;
        // Status 0 is not enough: an error told during the run also means that the password was
        // not changed. The field keeps the old password in that case, so later runs still use the
        // one that is valid.
        if (!call.text(base::errortext).empty()) return -1;
        call.set_text(base::password, password);
        return 1;
    });
}

OV_EXPORT std::uint32_t fnQxSync_Cancel(COB_THIS* session, std::uint32_t) {
    // Meant to be called while fnQxSync_Sync is still waiting further up the stack, from a script
    // of an event. Without a started run for this object the result is -1, and the error text is
    // not touched.
    services::sync_run* const run = services::sync_run::of(session, session->current_object);
    if (run) run->cancel();
    return give(session, run ? 1 : -1);
}
