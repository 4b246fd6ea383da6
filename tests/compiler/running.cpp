// Programs whose functions say what they give:
//
//     public function long f ()    // => long 42
//
// Each is called on a new object of the entry's type.
#include <fstream>

#include "sourceprogram.h"

namespace {

struct expected_result {
    std::string function, value;
};

// The functions that a source has results for.
std::vector<expected_result> results_in(const std::string& source) {
    std::vector<expected_result> found;
    std::istringstream lines(source);
    for (std::string line; std::getline(lines, line);) {
        std::size_t mark = line.find("// => ");
        if (mark == line.npos) continue;
        std::size_t end = line.find_last_not_of(' ', line.find('(') - 1) + 1,
                    start = line.rfind(' ', end - 1) + 1;
        found.push_back({line.substr(start, end - start), line.substr(mark + 6)});
    }
    return found;
}

std::string read_file(const std::filesystem::path& path) {
    std::ifstream in(path);
    return {std::istreambuf_iterator<char>(in), {}};
}

std::string text_of(value_texts& texts, const value_record& value) {
    if (is_class_type(value.type))
        return value.is_null()                      ? "null"
               : value.kind() == storage_kind::heap ? "object"
                                                    : "item " + std::to_string(value.as_int());
    return texts.text(value);
}

std::string reported;
void note_error(const rt_error_record* error, std::uint32_t*, std::uint32_t* action) {
    *action = 1;  // nothing else happens
    reported = "error " + std::to_string(error->number) + " in line " + std::to_string(error->line);
}

// What the function gives, or the error that ends it.
std::string call(COB_THIS* session, OB_OBJECT* object, const std::string& function) {
    value_texts texts(session);
    std::u16string name(function.begin(), function.end());
    rt_call_target target{0, object, target_object, 0};
    session->host_error_hook = note_error;
    std::uint32_t result = rtRoutineExecByName(session, name.c_str(), &target, nullptr, 0, 0, 0);
    std::string text = std::exchange(reported, "");
    if (!text.empty()) {
    } else if (result) {
        text = "failed " + std::to_string(result);
    } else if (expr_stack_slot* returned = rtReturnValGet(session)) {
        text = text_of(texts, returned->value);
    }
    rtReturnValFree(session);
    session->stop_requested = 0;
    return text;
}

void run_file(const std::filesystem::path& file) {
    SCOPED_TRACE(file.filename());
    source_program program;
    std::string source = read_file(file);
    ob_group* group = program.add(file.stem().u16string() + u".udo", source);
    ASSERT_TRUE(group) << program.messages();
    COB_THIS* session = program.session();
    session->run_mode = mode_run;
    session->runtime_flag = 1;
    session->development_env = 0;
    ob_class_hndl handle = ob_class_reference(session, group->id, file.stem().u16string().c_str());
    OB_OBJECT* object = ob_create_obinst(session, handle);
    ASSERT_TRUE(object);
    ob_insert_instance_ref(session, object, &object);
    for (const expected_result& each : results_in(source)) {
        EXPECT_EQ(call(session, object, each.function), each.value) << each.function;
        EXPECT_EQ(session->expr_stack_top, session->expr_stack_base) << each.function;
    }
    ob_clear_instance_ref(session, &object);
}

TEST(SourceFiles, GiveTheirResults) {
    const char* other = std::getenv("SOURCES");
    for (const auto& each : std::filesystem::directory_iterator(other ? other : TEST_DATA "/compiler/run"))
        run_file(each.path());
}

}  // namespace
