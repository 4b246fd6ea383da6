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

// Of the compiled group.
std::u16string entry_of(const std::filesystem::path& file) {
    return file.stem().u16string() + (file.extension() == ".sra" ? u".apl" : u".udo");
}

void run_file(const std::filesystem::path& file) {
    SCOPED_TRACE(file.filename());
    source_program program;
    std::string source = read_file(file);
    ob_group* group = program.add(entry_of(file), source);
    ASSERT_TRUE(group) << program.messages();
    COB_THIS* session = program.session();
    program.start();
    ob_class_hndl handle = ob_class_reference(session, group->id, file.stem().u16string().c_str());
    OB_OBJECT* object = ob_create_obinst(session, handle);
    ASSERT_TRUE(object);
    ob_insert_instance_ref(session, object, &object);
    for (const expected_result& each : results_in(source)) {
        EXPECT_EQ(call_function(session, object, each.function), each.value) << each.function;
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
