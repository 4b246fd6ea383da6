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
        std::size_t end = line.find_last_not_of(' ', line.find('(') - 1) + 1, start = line.rfind(' ', end - 1) + 1;
        found.push_back({line.substr(start, end - start), line.substr(mark + 6)});
    }
    return found;
}

std::string read_file(const std::filesystem::path& path) {
    std::ifstream in(path);
    return {std::istreambuf_iterator<char>(in), {}};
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
    value_texts texts(session);
    OB_OBJECT* object = ob_create_obinst(session, handle);
    ASSERT_TRUE(object);
    ob_insert_instance_ref(session, object, &object);
    for (const expected_result& each : results_in(source)) {
        std::u16string name(each.function.begin(), each.function.end());
        rt_call_target target{0, object, target_object, 0};
        std::uint32_t result = rtRoutineExecByName(session, name.c_str(), &target, nullptr, 0, 0, 0);
        std::string error = session->current_error ? "error " + std::to_string(session->current_error->number) : "";
        expr_stack_slot* returned = rtReturnValGet(session);
        EXPECT_EQ(result ? "failed " + std::to_string(result) : error.empty() && returned ? texts.text(returned->value) : error, each.value)
            << each.function;
        rtReturnValFree(session);
        if (session->current_error) rt_free_error_struct(session, std::exchange(session->current_error, nullptr));
        EXPECT_EQ(session->expr_stack_top, session->expr_stack_base) << each.function;
    }
    ob_clear_instance_ref(session, &object);
}

TEST(SourceFiles, GiveTheirResults) {
    for (const auto& each : std::filesystem::directory_iterator(TEST_DATA "/compiler/run")) run_file(each.path());
}

}  // namespace
