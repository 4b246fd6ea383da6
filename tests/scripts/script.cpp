// Each line with an expected result is compiled as several lines, which pass the actual result to the class
// script_results. When the routine has returned, the runner reads the results from there.
#include "script.h"

#include "../../runtime/engine/translation/translations.h"
#include "../runtime/testvalues.h"
#include "app/app.h"
#include "devtools/sources.h"
#include "engine/routineexec.h"
#include "engine/runstate.h"
#include "objmgr/lifetimes.h"
#include "objmgr/linker.h"
#include "win/utf8.h"

namespace fs = std::filesystem;

namespace {

const std::map<std::string, std::string> runner_sources = {
    {"script_results.sru", R"(global type script_results from nonvisualobject
        end type
        shared long checks[], errors[], noted = 0, taken = 0
        shared any values[]
        public subroutine note (long check, long number, any value)
            noted++
            checks[noted] = check
            errors[noted] = number
            values[noted] = value
        end subroutine
        public function long next_check ()
            if taken = noted then
                taken = 0
                noted = 0
                return -1
            end if
            taken++
            return checks[taken]
        end function
        public function long its_error ()
            return errors[taken]
        end function
        public function any its_value ()
            return values[taken]
        end function
    )"},
    {"script_note.srf", R"(global subroutine script_note (long check, long number, any value)
            script_results results = create script_results
            results.note(check, number, value)
        end subroutine
    )"}};

std::vector<std::string> checking_lines(const std::string& code, bool is_statement, std::size_t check) {
    std::string note = "script_note(" + std::to_string(check) + ", ";
    std::vector<std::string> lines{"try"};
    if (is_statement) lines.push_back(code);
    lines.push_back(note + "0, " + (is_statement ? "'no error'" : code) + ")");
    lines.insert(lines.end(), {"catch (runtimeerror script_error)",
                               note + "script_error.number, script_error.text)", "end try"});
    return lines;
}

std::string name_in_head(const std::string& head) {
    std::size_t end = head.find_last_not_of(' ', head.find('(') - 1) + 1,
                start = head.rfind(' ', end - 1) + 1;
    return head.substr(start, end - start);
}

void replace_all(std::string& text, std::string_view from, std::string_view to) {
    for (std::size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size())
        text.replace(at, from.size(), to);
}

bool fits(std::string got, std::string_view expected) {
    if (got == expected) return true;
    if (got.starts_with("null ") || got.starts_with("error ")) return expected == type_in(got);
    got.erase(0, got.find(' ') + 1);
    if (got == expected) return true;
    replace_all(got, "\r", "~r");
    replace_all(got, "\n", "~n");
    replace_all(got, "\t", "~t");
    return '"' + got + '"' == expected;
}

thread_local struct {
    int number = 0, line = 0;
    std::string entry, text;
} reported;

void note_error(const rt_error_record* error, std::uint32_t*, std::uint32_t* action) {
    *action = 1;  // suppresses the usual handling
    std::string group = error->group_name ? win::to_utf8(error->group_name) : "";
    reported = {error->number, error->line, group.substr(0, group.find('.')), win::to_utf8(error->text)};
}

OB_OBJECT* create(COB_THIS* session, const std::string& class_name) {
    std::uint16_t group_id;
    return ob_create_obinst(session,
                            ob_global_reference(session, win::from_utf8(class_name).c_str(), &group_id));
}

}  // namespace

script_program::script_program(const fs::path& source, const replacements& replaced)
    : main_name_(source.stem()) {
    fs::path path = fs::path(test_data()) / source;
    fs::create_directory(folder_.path() / main_name_);
    for (const auto& [name, text] : runner_sources) write_file(folder_.path() / main_name_ / name, text);
    if (fs::is_directory(path))
        for (const auto& each : fs::directory_iterator(path)) {
            if (!each.is_directory()) add(each.path(), replaced);
        }
    else
        add(path, replaced);
    is_compiled_ = compile();
}

void script_program::add(const fs::path& file, const replacements& replaced) {
    std::string source = read_file(file), compiled, entry = file.stem();
    for (const auto& [from, to] : replaced) replace_all(source, from, to);
    bool is_main = entry == main_name_;
    if (file.extension() == ".sra") application_ = entry;
    if (is_main) has_many_objects_ = source.find("// many objects") != source.npos;

    std::istringstream lines(source);
    int number = 0;
    for (std::string text; std::getline(lines, text);) {
        std::size_t value_mark = text.find("// => "), mark = std::min(value_mark, text.find("// fails "));
        check expectation{{file, ++number}, ""};
        if (mark != text.npos)
            expectation.expected =
                mark == value_mark ? text.substr(mark + 6) : "error " + text.substr(mark + 9);
        std::vector<std::string> made{text};
        if (text.starts_with("public ") && text.find("()") != text.npos) {
            std::string routine = name_in_head(text);
            if (is_main && (mark != text.npos || routine.starts_with("test_")))
                tests_.push_back({routine, expectation});
        } else if (mark != text.npos && text.find_first_not_of(' ') != text.find("//")) {
            made = checking_lines(text.substr(0, mark), mark != value_mark, checks_.size());
            checks_.push_back(expectation);
        }
        for (const std::string& each : made) compiled += each + "\n";
        written_lines_[entry].insert(written_lines_[entry].end(), made.size(), number);
    }
    write_file(folder_.path() / main_name_ / file.filename(), compiled);
}

int script_program::written_line(const std::string& entry, std::size_t compiled_line) const {
    auto found = written_lines_.find(entry);
    bool is_known = found != written_lines_.end() && compiled_line - 1 < found->second.size();
    return is_known ? found->second[compiled_line - 1] : static_cast<int>(compiled_line);
}

bool script_program::compile() const {
    test_session session;
    compiler_context* context = ob_open_compiler(session);
    bool is_compiled = ob_compile_program(session, (folder_.path() / main_name_).u16string().c_str(),
                                          library().u16string().c_str());
    for (const compiler_message* each = context->messages; each; each = each->next) {
        fs::path entry = each->entry ? each->entry : u"";
        ADD_FAILURE_AT(entry.c_str(), written_line(entry.stem(), each->line)) << win::to_utf8(each->text);
    }
    ob_close_compiler(session);
    EXPECT_TRUE(is_compiled) << main_name_;
    return is_compiled;
}

void script_program::run() const {
    for (which_loop loop : {which_loop::translated, which_loop::exact}) {
        SCOPED_TRACE(loop == which_loop::exact ? "in the exact loop" : "translated");
        if (script_run each(*this, loop); each) each.run_tests();
        if (testing::Test::HasFailure()) return;
    }
}

script_run::script_run(const script_program& program, which_loop loop, which_session kind)
    : program_(program), kind_(kind), heap_(shr_heap_create(0)), reached_(program.checks_.size()) {
    if (!program) return;
    fs::current_path(folder());
    setenv("HOME", folder().c_str(), 1);
    std::u16string library = program.library().u16string(),
                   application = win::from_utf8(program.application_);
    const char16_t* names[] = {library.c_str()};
    std::uint32_t status;
    const auto create_runtime =
        kind == which_session::with_windows ? FN_RuntimeCreate : FN_RuntimeCreateMinimum;
    session_ = create_runtime(nullptr, application.empty() ? nullptr : application.c_str(), names, 1, heap_,
                              0, nullptr, &status);
    EXPECT_TRUE(session_) << program.main_name_ << " does not start";
    if (!session_) return;
    // A session without windows begins in mode_minimal, in which the call of an object's function ends the
    // script.
    ob_set_mode(session_, mode_run);
    session_->run->host_error_hook = note_error;
    // Loops become machine code in their second round.
    engine::options_of(session_) = {.only_exact = loop == which_loop::exact, .rounds = 2};
    session_->lifetimes->collect_always = loop == which_loop::exact && !program.has_many_objects_;

    results_ = create(session_, "script_results");
    ob_insert_instance_ref(session_, results_, &results_);
    object_ = program.application_ == program.main_name_ ? session_->appl_object
                                                         : create(session_, program.main_name_);
    EXPECT_TRUE(object_) << program.main_name_ << " can't be made";
    if (object_) ob_insert_instance_ref(session_, object_, &object_);
}

script_run::~script_run() {
    if (session_) {
        if (object_) ob_clear_instance_ref(session_, &object_);
        ob_clear_instance_ref(session_, &results_);
        app::close_application(session_, 0);
        (kind_ == which_session::with_windows ? FN_RuntimeDestroy : FN_RuntimeDestroyMinimum)(session_);
    }
    shr_heap_destroy(heap_);
    fs::current_path(former_folder_);
}

std::string script_run::call(OB_OBJECT* object, const std::string& routine) {
    rt_call_target target{0, object, target_object, 0};
    reported = {};
    std::uint32_t result =
        rtRoutineExecByName(session_, win::from_utf8(routine).c_str(), &target, nullptr, 0, 0, 0);
    std::string text;
    if (reported.number)
        text = "error " + std::to_string(reported.number) + " in line " +
               std::to_string(program_.written_line(reported.entry, reported.line));
    else if (result)
        text = "failed " + std::to_string(result);
    else if (expr_stack_slot* returned = rtReturnValGet(session_);
             returned && returned->flags & expr_stack_slot::is_set && returned->value.type)
        text = value_texts(session_).text(returned->value);
    rtReturnValFree(session_);
    session_->stop_requested = 0;
    EXPECT_EQ(session_->expr_stack_top, session_->expr_stack_base) << routine << " left operands";
    return text;
}

std::string script_run::call(const std::string& routine) {
    std::string result = call(object_, routine);
    auto error = reported;
    check_reached_lines();
    reported = error;
    return result;
}

void script_run::check_reached_lines() {
    auto number = [this](const char* routine) { return std::stol(call(results_, routine).substr(5)); };
    for (long index; (index = number("next_check")) >= 0;) {
        const auto& [place, expected] = program_.checks_[index];
        reached_[index] = true;
        long error = number("its_error");
        std::string value = call(results_, "its_value");
        std::string got = error ? "error " + std::to_string(error) : value;
        if (!fits(got, expected))
            ADD_FAILURE_AT(place.file.c_str(), place.number)
                << "expected " << expected << "\n     got " << got << (error ? ": " + value : "");
    }
}

void script_run::run_tests() {
    EXPECT_FALSE(program_.tests_.empty()) << program_.main_name_ << " has no tests";
    for (const auto& [routine, result] : program_.tests_)
        if (std::string got = call(routine); !fits(got, result.expected))
            ADD_FAILURE_AT(result.place.file.c_str(), result.place.number)
                << routine << " should give '" << result.expected << "' but gave '" << got << "' "
                << reported.entry << " " << reported.text;
    if (testing::Test::HasFailure()) return;
    for (std::size_t i = 0; i < reached_.size(); ++i)
        if (const auto& place = program_.checks_[i].place; !reached_[i])
            ADD_FAILURE_AT(place.file.c_str(), place.number) << "was not reached";
}

std::vector<fs::path> programs_below(const fs::path& folder) {
    std::vector<fs::path> found;
    for (const auto& area : fs::directory_iterator(folder))
        for (const auto& each : fs::directory_iterator(area)) found.push_back(each.path());
    std::sort(found.begin(), found.end());
    return found;
}

void register_test(const std::string& suite, const std::string& name, std::function<void()> body) {
    struct made_test : testing::Test {
        explicit made_test(std::function<void()> body) : body_(std::move(body)) {}
        void TestBody() override { body_(); }
        std::function<void()> body_;
    };
    testing::RegisterTest(suite.c_str(), name.c_str(), nullptr, nullptr, __FILE__, __LINE__,
                          [body]() -> testing::Test* { return new made_test(body); });
}
