// Rich-text controls, with a library that writes down what it is asked.
#include "gui/user.h"
#include "scripts/script.h"

TEST(RichTexts, AskTheirLibrary) {
    tests::user user;
    script_program("windows/richtext").run();
}
