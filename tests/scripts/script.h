// Test programs: Quillon sources with the expected values beside their lines.
//
//     global type sums from nonvisualobject
//     end type
//
//     public subroutine test_small ()
//         long zero = 0
//         2 + 3                            // => long 5
//         "a" + "b"                        // => ab
//         1 / zero                         // => error 1
//         zero = 1 / zero                  // fails 1
//     end subroutine
//
//     public function long answer ()       // => long 42
//
// A program is one source file, or a folder whose main entry has the folder's name. All tests of the main
// entry are called in their order on one object, the application or a new one. Tests are its subroutines
// test_..., and its functions with an expected result beside their head. An error must not end them, unless
// the expected result is "error N in line L".
//
// In any script, a line with `// =>` is an expression, and one with `// fails` a statement that raises the
// runtime error of that number. The program's first session must reach each such line, and the result must be
// right each time. A value is written as its type and its content (tests/runtime/testvalues.h), or as the
// content alone; a text may stand in double quotes, with ~r, ~n and ~t for those characters.
//
// Each file or folder data/scripts/AREA/NAME is the test AREA.NAME. It runs in translated code, and again in
// the exact loop (engine/loop.h), where a collection precedes each new object, unless the main entry has the
// line "// many objects". Each run has a runtime of its own, and an empty folder as working and home folder.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <map>
#include <string>

#include "../folders.h"
#include "objmgr/session.h"

enum class which_loop { translated, exact };
enum class which_session { with_windows, without_windows };

// Compiles and runs a test program. All that goes wrong is a failure of the running test.
class script_program {
  public:
    // Words in the sources, such as "@CONNECTION@", and the texts that replace them.
    using replacements = std::map<std::string, std::string>;

    // Compiles the program. A relative path starts at tests/data.
    explicit script_program(const std::filesystem::path& source, const replacements& replaced = {});
    // Whether it is compiled.
    explicit operator bool() const { return is_compiled_; }
    std::filesystem::path library() const { return folder_.path() / (main_name_ + ".ovl"); }

    // Runs all tests of the program, in both loops.
    void run() const;

  private:
    friend class script_run;
    struct line {
        std::string file;
        int number;
    };
    struct check {
        line place;
        std::string expected;
    };
    struct test {
        std::string routine;
        check result;
    };

    void add(const std::filesystem::path& file, const replacements& replaced);
    bool compile() const;
    int written_line(const std::string& entry, std::size_t compiled_line) const;

    temporary_folder folder_;
    std::string main_name_;
    bool has_many_objects_ = false, is_compiled_ = false;
    std::string application_;
    std::vector<check> checks_;
    std::vector<test> tests_;
    std::map<std::string, std::vector<int>> written_lines_;  // the sources' line for each compiled one
};

// A running program, for tests that act between its routines. While it exists, its folder is the working
// folder of the process.
class script_run {
  public:
    explicit script_run(const script_program& program, which_loop loop = which_loop::translated,
                        which_session = which_session::with_windows);
    ~script_run();
    script_run(const script_run&) = delete;
    script_run& operator=(const script_run&) = delete;

    // Whether it has started.
    explicit operator bool() const { return object_ != nullptr; }
    COB_THIS* session() const { return session_; }
    OB_OBJECT* object() const { return object_; }
    const std::filesystem::path& folder() const { return folder_.path(); }

    // Calls a routine of the main object and returns its result: "long 5", "" for nothing, or "error 1 in
    // line 7". Checks the expected results that it reaches.
    std::string call(const std::string& routine);
    // Runs all tests, which must reach all lines with expected results.
    void run_tests();

  private:
    std::string call(OB_OBJECT* object, const std::string& routine);
    void check_reached_lines();

    const script_program& program_;
    const which_session kind_;
    temporary_folder folder_;
    std::filesystem::path former_folder_ = std::filesystem::current_path();
    shr_heap* heap_;
    COB_THIS* session_ = nullptr;
    OB_OBJECT *object_ = nullptr, *results_ = nullptr;
    std::vector<bool> reached_;
};

// Returns the programs in the subfolders of a folder, such as AREA/NAME.sru, sorted.
std::vector<std::filesystem::path> programs_below(const std::filesystem::path& folder);
// Adds a test. Called while the test program starts.
void register_test(const std::string& suite, const std::string& name, std::function<void()> body);
